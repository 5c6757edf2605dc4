/*
 * Looks up in the sync queue how far the given money rows have come on their way to the server.
 */
import { withLocalDb } from '@/db';
import {
  type MoneyOutboxRow,
  type MoneyRowSyncStates,
  moneyRowSyncStateById,
} from '@/lib/receivables/follow-up/money-sync';

/** A row that has reached the server is left out. */
export async function loadMoneyRowSyncStates(ids: readonly (string | null | undefined)[]): Promise<MoneyRowSyncStates> {
  // Missing and repeated ids are dropped. The rest travel as one JSON parameter, so their number
  // doesn't change the SQL.
  const wanted = [...new Set(ids.filter(Boolean))];
  if (wanted.length === 0) return new Map();
  const rows = await withLocalDb((db) =>
    db.getAllAsync<MoneyOutboxRow>(
      'SELECT entity_id, sync_status, retry_policy_reason FROM sync_queue WHERE entity_id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(wanted)],
    ),
  );
  return moneyRowSyncStateById(rows);
}
