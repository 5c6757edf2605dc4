import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import { hasOpenCreditOutboxForCustomerIn } from '@/db/outbox-sql';
import { TAKEN_AT_KEY } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { CUSTOMER_MERGED_REVIEW_COPY } from '@/lib/sync/review/customer-merge';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { rememberSurvivor } from '@/services/customers/move-rows';
import { existingIds, readUnsentRows } from '@/services/local-write/unsent-work';
import { showKeptNotice } from '@/services/messages/kept-notice';
import { adoptMergedCustomerInDb, repointLiveCartAndParked } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';
import type { AnsweredRow } from './types';

const ADOPT_VERSION = `
  UPDATE customers SET version = ?1,
    primary_owner_id = CASE WHEN ?2 THEN ?3 ELSE primary_owner_id END,
    created_by = CASE WHEN ?4 THEN ?5 ELSE created_by END
  WHERE id = ?6 AND COALESCE(version, 0) <= ?1 AND NOT EXISTS (
    SELECT 1 FROM sync_queue WHERE entity_type = 'customers' AND entity_id = ?6
      AND sync_status IN ('pending', 'processing', 'failed'))`;

/**
 * The next change of a customer must name the version that the server just gave it. What the server had lost came onto a
 * record that this device hasn't seen yet, with edits of others: naming its version would undo them.
 */
export async function adoptCustomerVersionFromPush(saved: readonly AnsweredRow[]): Promise<void> {
  const versions = saved.flatMap(({ row, result: { row: customer } }) => {
    const customerId = row.entity_id.trim();
    const version = customer?.version;
    if (!customer || !customerId || typeof version !== 'number' || !Number.isFinite(version)) return [];
    if (parseQueuePayload(row.payload)?.[TAKEN_AT_KEY]) return [];
    const column = (name: string) => [Number(name in customer), customer[name] == null ? null : String(customer[name])];
    return [[version, ...column('primary_owner_id'), ...column('created_by'), customerId]];
  });
  if (versions.length === 0) return;
  try {
    await withDbTransaction((db) => db.runRowsAsync(ADOPT_VERSION, versions), 'outbox:adopt-customer-versions');
  } catch (error) {
    console.warn('[backgroundSync] Failed to adopt customer version after push', error);
  }
}

const CUSTOMER_TABLES = [
  'customers',
  'sales',
  'transactions',
  'credit_transactions',
  'orders',
  'agent_visits',
  'customer_service_covers',
  'agent_route_stops',
];

/** The outlet knew a pushed customer already: everything here moves to the record that stays. */
export interface CustomerMerge {
  loserId: string;
  loserName: string | null;
  winner: ServerRow;
  /** The server had carried the change out before. */
  isRepeated: boolean;
}

/** Takes the merges over inside the turn that marks their rows, and gives those that went through. */
export async function adoptMergedCustomerFromPush(
  saved: readonly AnsweredRow[],
  turn: QueueToken,
): Promise<CustomerMerge[]> {
  const adopted: CustomerMerge[] = [];
  for (const merge of saved.flatMap(readMerge)) {
    try {
      await withDbTransaction((db) => adoptMerge(db, merge), 'customer-merge-adopt', turn);
      adopted.push(merge);
    } catch (error) {
      console.warn('[backgroundSync] Failed to adopt merged customer after push', error);
    }
  }
  return adopted;
}

async function adoptMerge(db: LocalDb, merge: CustomerMerge): Promise<void> {
  const { loserId, winner } = merge;
  await adoptMergedCustomerInDb(db, { loserId, winner: (await keepsOwnCopy(db, merge)) ? { id: winner.id } : winner });
}

/**
 * True when this device knows the customer who stays better than the answer does. A repeated answer tells of them as they
 * were then; and no answer holds what is unsent here, be it a new name or money that has moved their balance.
 */
async function keepsOwnCopy(db: LocalDb, { winner, isRepeated }: CustomerMerge): Promise<boolean> {
  const id = String(winner.id);
  if (!(await existingIds(db, 'customers', [id])).has(id)) return false;
  if (isRepeated || (await readUnsentRows(db, 'customers')).ids.has(id)) return true;
  return hasOpenCreditOutboxForCustomerIn(db, id);
}

function readMerge({ row, result }: AnsweredRow): CustomerMerge[] {
  const loserId = row.entity_id.trim();
  const winnerId = String(result.winner_id || result.row?.id || '').trim();
  if (row.entity_type !== 'customers' || !loserId || !winnerId || winnerId === loserId) return [];
  const loserName = filledText(parseQueuePayload(row.payload)?.name);
  return [{ loserId, loserName, winner: { ...result.row, id: winnerId }, isRepeated: result.idempotent_hit === true }];
}

/** After the commit: the open sales follow, screens read anew, and the person hears why a name is gone from the list. */
export function announceMergedCustomers(merges: readonly CustomerMerge[]): void {
  for (const { loserId, winner } of merges) {
    rememberSurvivor(loserId, String(winner.id));
    repointLiveCartAndParked(loserId, String(winner.id));
  }
  if (merges.length === 0) return;
  localDataEvents.emit({ source: 'background-sync', reason: 'CUSTOMER_MERGED', tables: CUSTOMER_TABLES });
  // Every new device brings a walk-in customer of its own, which concerns nobody.
  const news = merges.filter((merge) => !merge.isRepeated && !merge.winner.is_default);
  // A payment sends its customer along once more, and both answers tell of the merge.
  for (const { loserName, winner } of new Map(news.map((merge) => [merge.loserId, merge])).values()) {
    const which =
      !loserName || loserName === winner.name ? `It is ${winner.name}.` : `${loserName} is now ${winner.name}.`;
    showKeptNotice({ title: 'Customer already saved', message: `${CUSTOMER_MERGED_REVIEW_COPY} ${which}` });
  }
}
