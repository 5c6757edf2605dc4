/*
 * Finds a product's catalog tier changes that still wait in the sync queue and tells whether one
 * of them was refused for good. Rows picked by type go through a filter on their payload, then
 * through a check of reason, status and error text. A failure that may pass by itself doesn't
 * count.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { isServerFaultPushError } from '@/db/faults/server-fault';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { OPEN_ROW_SQL } from '@/services/local-write';

/** Failures that say nothing about the tiers themselves: the next try may go through. */
const PASSING_FAILURE =
  /network|offline|no internet|unreachable|(can.?t|cannot|could not|couldn.t|unable to) (reach|connect)|failed to fetch|connection|time(d)? ?out|took too long|abort|try again|temporar|unavailable|too many requests|rate.?limit|session expired|not authenticated|sign in|not arrived yet|(http|status)\D{0,8}(408|429|5\d\d)/i;

export function isDefiniteTierRefusalMessage(text: string | null | undefined): boolean {
  // Blank or missing text proves no refusal, and neither does "HTTP 503", which the pattern takes
  // for passing.
  const error = text?.trim();
  return Boolean(error) && !isServerFaultPushError({ error }) && !PASSING_FAILURE.test(error ?? '');
}

/** The unsent changes of a product's catalog tiers. Those of an outlet or a price book are somebody else's save. */
export async function readOpenCatalogTierRows(db: ReadDb, productId: string): Promise<OutboxEntry[]> {
  const rows = await db.getAllAsync<OutboxEntry>(
    `SELECT * FROM sync_queue WHERE entity_type = 'product_price_tiers' AND ${OPEN_ROW_SQL}`,
  );
  // The query doesn't look into payloads; one that parses to nothing drops out here.
  return rows.filter((row) => {
    const tier = parseQueuePayload(row.payload);
    return tier?.product_id === productId && !tier.store_id && !tier.price_book_id;
  });
}

export function isDefinitelyRefused({ retry_policy_reason: reason, sync_status, last_error }: OutboxEntry): boolean {
  // These two reasons decide whatever the status is; the error text counts just for a failed row.
  if (reason === 'needs_review' || reason === 'non_retriable') return true;
  return sync_status === 'failed' && reason !== 'server_fault' && isDefiniteTierRefusalMessage(last_error);
}

export async function productCatalogTierQueueHasDefiniteRefusal(productId: string): Promise<boolean> {
  return (await withLocalDb((db) => readOpenCatalogTierRows(db, productId))).some(isDefinitelyRefused);
}
