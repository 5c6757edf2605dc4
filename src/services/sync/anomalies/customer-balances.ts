import { type ReadDb, withLocalDb } from '@/db';
import { readCreditReloadOwed } from '@/db/marks/credit-reload-owed';
import { signedCents } from '@/lib/sales/cents';
import { filledText } from '@/lib/values/server-row';
import { engineState } from '@/services/local-write/engine-state';
import { OPEN_ROW_SQL } from '@/services/local-write/open-rows';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { hasUnsentAccountWork } from '@/services/sync/local-store/customers';
import { fetchAnomalyServerCounts, getLastPullServerCounts, isServerCounts } from '@/services/sync/server-counts';
import { membershipIdDigest } from '@/services/sync/server-refresh/catalog-drift';
import { isBehind } from './verdict';

/**
 * Whether the outlet's customers owe here what they owe at the server. Null while that can't be told; false also where the
 * server doesn't say.
 */
export async function hasServerBalances(storeId: string): Promise<boolean | null> {
  const first = await compareOnce(storeId);
  // A colleague's payment may be announced, and written here, before a pull brings it. Twice in a row is no chance.
  return first === false ? compareOnce(storeId) : first;
}

async function compareOnce(storeId: string): Promise<boolean | null> {
  const { pullRan } = await triggerForegroundSync('background');
  if (pullRan === false) return null;
  const cycleStart = engineState.lastStartMs;
  const pulled = getLastPullServerCounts({ storeId });
  // Where another tab syncs, this one hears nothing of it.
  const counts = isServerCounts(pulled) ? pulled : await fetchAnomalyServerCounts();
  const theirs = filledText(counts?.customer_balances_digest);
  if (!counts || !theirs) return false;
  if ((await withLocalDb((db) => digestBalances(db, storeId))) === theirs) return true;
  const isAhead = await withLocalDb((db) => isAheadOfServer(db, storeId));
  return isAhead || engineState.lastStartMs !== cycleStart || (await isBehind(storeId, counts)) ? null : false;
}

/** Most customers owe nothing, and whoever stays only on this device is unknown at the server. */
async function digestBalances(db: ReadDb, storeId: string): Promise<string> {
  const owing = await db.getAllAsync<{ id: string; cents: number }>(
    `SELECT id, credit_balance_cents AS cents FROM customers
     WHERE store_id = ? AND credit_balance_cents <> 0 AND deleted_at IS NULL AND version IS NOT 0`,
    [storeId],
  );
  return membershipIdDigest(owing.map(({ id, cents }) => `${id}:${signedCents(cents)}`));
}

/** Accounts whose unsent money has moved them here alone, and customers whom the server doesn't know or still has. */
async function isAheadOfServer(db: ReadDb, storeId: string): Promise<boolean> {
  const open = `SELECT 1 FROM sync_queue WHERE ${OPEN_ROW_SQL} AND entity_type = 'customers' AND operation <> 'update'`;
  return (
    (await hasUnsentAccountWork(db, storeId)) ||
    (await db.getFirstAsync(open)) !== null ||
    (await readCreditReloadOwed(db, storeId)) !== null
  );
}
