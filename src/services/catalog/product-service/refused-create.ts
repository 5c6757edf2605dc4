import type { LocalDb } from '@/db';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { withoutLocalQueueKeys } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';

// The server may refuse a new product itself: another till has given its barcode away meanwhile. Then it knows neither
// the product nor what belongs to it, and waits for a person.

/**
 * What the refused change and later ones of the product said. They are gone from the outbox, for the caller to send anew
 * or to give up: a later one would be sent after what takes its place, and undo it.
 */
export async function takeRefusedCreate(db: LocalDb, productId: string): Promise<QueuePayload | null> {
  const rows = await db.getAllAsync<Pick<OutboxEntry, 'id' | 'operation' | 'payload' | 'retry_policy_reason'>>(
    `SELECT id, operation, payload, retry_policy_reason FROM sync_queue
     WHERE entity_type = 'products' AND entity_id = ? AND operation IN ('create', 'update')
       AND sync_status IN ('pending', 'failed') ORDER BY created_at`,
    [productId],
  );
  const refused = rows.find(
    ({ operation, retry_policy_reason: reason }) =>
      operation === 'create' && (reason === 'needs_review' || reason === 'non_retriable'),
  );
  if (!refused) return null;
  await db.runRowsAsync(
    'DELETE FROM sync_queue WHERE id = ?',
    rows.map(({ id }) => [id]),
  );
  const said = { ...withoutLocalQueueKeys(parseQueuePayload(refused.payload)) };
  for (const row of rows) {
    const update = row === refused ? null : parseQueuePayload(row.payload);
    for (const name of Array.isArray(update?.changed_fields) ? update.changed_fields : []) {
      said[String(name)] = update?.[String(name)];
    }
  }
  return said;
}

/** What belongs to a product that was given up would wait for it for ever, as would its own updates. Gives what they said. */
export async function dropUnsentPartsOf(db: LocalDb, productId: string): Promise<OutboxEntry[]> {
  const parts = `FROM sync_queue WHERE sync_status IN ('pending', 'failed') AND json_valid(payload)
    AND (json_extract(payload, '$.product_id') = ?1 AND entity_type IN ('product_uom_stacks', 'product_price_tiers',
        'product_images', 'inventory', 'store_products', 'store_product_sell_options')
      OR entity_type = 'products' AND entity_id = ?1 AND operation = 'update')`;
  const dropped = await db.getAllAsync<OutboxEntry>(`SELECT * ${parts}`, [productId]);
  await db.runAsync(`DELETE ${parts}`, [productId]);
  return dropped;
}
