/*
 * Updates local customer records after a push, in one of two ways: the pushed customer takes over
 * the server's version and owner fields, or it gives way to another record that the server kept.
 * Both write in a transaction and only log a failure, so the caller carries on.
 */
import { withDbTransaction } from '@/db/db-queue';
import type { ServerRow } from '@/lib/server-row';
import type { OutboxEntry } from '@/lib/sync/outbox-row';
import type { PushResult } from '@/lib/sync/push-result';
import { adoptMergedCustomerInDb, repointLiveCartAndParked, syncService } from '@/services/sync-service';
import { localDataEvents } from '@/stores/local-data-events';

/** The next change of the customer must name the version that the server just gave it. */
export async function adoptCustomerVersionFromPush(row: OutboxEntry, { row: saved }: PushResult): Promise<void> {
  const customerId = row.entity_id.trim();
  const version = saved?.version;
  if (!saved || !customerId || typeof version !== 'number' || !Number.isFinite(version)) return;
  // Only owner columns that the server sent are written. For a saved row with version 5 and
  // created_by null, the update sets version to 5 and created_by to NULL, and leaves
  // primary_owner_id alone. The WHERE clause spares a local row that is already at version 6.
  const owner = (['primary_owner_id', 'created_by'] as const).filter((column) => column in saved);
  try {
    // While another change of this customer waits, the local row is left as it is.
    if (await syncService.hasPending('customers', customerId)) return;
    await withDbTransaction(
      (db) =>
        db.runAsync(
          `UPDATE customers SET ${['version', ...owner].map((column) => `${column} = ?`).join(', ')}
           WHERE id = ? AND COALESCE(version, 0) <= ?`,
          [version, ...owner.map((column) => textOrNull(saved, column)), customerId, version],
        ),
      `customer-version-adopt:${customerId}`,
    );
  } catch (error) {
    console.warn('[backgroundSync] Failed to adopt customer version after push', error);
  }
}

const textOrNull = (row: ServerRow, column: string) => (row[column] == null ? null : String(row[column]));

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

/** The outlet knew the pushed customer already: everything here moves to the record that stays. */
export async function adoptMergedCustomerFromPush(row: OutboxEntry, result: PushResult): Promise<void> {
  const loserId = row.entity_id.trim();
  const winnerId = (result.winner_id ?? String(result.row?.id ?? '')).trim();
  if (!loserId || !winnerId || loserId === winnerId) return;
  try {
    // Without a row from the server, the id is all that is known of the winner.
    const winner = result.row ?? { id: winnerId };
    await withDbTransaction((db) => adoptMergedCustomerInDb(db, { loserId, winner }), 'customer-merge-adopt');
    // Runs after the transaction, so a merge that failed leaves the cart alone.
    repointLiveCartAndParked(loserId, winnerId);
    localDataEvents.emit({ source: 'background-sync', reason: 'CUSTOMER_MERGED', tables: CUSTOMER_TABLES });
  } catch (error) {
    console.warn('[backgroundSync] Failed to adopt merged customer after push', error);
  }
}
