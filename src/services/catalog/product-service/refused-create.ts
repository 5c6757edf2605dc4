import type { LocalDb } from '@/db';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { withoutLocalQueueKeys } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';

// The server may refuse a new product itself: another till has given its barcode away meanwhile. Then it knows neither
// the product nor what belongs to it, and waits for a person.

/** What the refused change said; it is gone from the outbox, for the caller to send anew or to give up. */
export async function takeRefusedCreate(db: LocalDb, productId: string): Promise<QueuePayload | null> {
  const refused = await db.getFirstAsync<Pick<OutboxEntry, 'id' | 'payload'>>(
    `SELECT id, payload FROM sync_queue WHERE entity_type = 'products' AND entity_id = ? AND operation = 'create'
       AND sync_status = 'failed' AND retry_policy_reason IN ('needs_review', 'non_retriable')`,
    [productId],
  );
  if (!refused) return null;
  await db.runAsync('DELETE FROM sync_queue WHERE id = ?', [refused.id]);
  return withoutLocalQueueKeys(parseQueuePayload(refused.payload)) ?? {};
}

/** Units, prices, pictures and stock of a product that was given up would wait for it for ever. Gives what they said. */
export async function dropUnsentPartsOf(db: LocalDb, productId: string): Promise<OutboxEntry[]> {
  const parts = `FROM sync_queue WHERE sync_status IN ('pending', 'failed') AND json_valid(payload)
    AND json_extract(payload, '$.product_id') = ? AND entity_type IN ('product_uom_stacks', 'product_price_tiers',
      'product_images', 'inventory', 'store_products', 'store_product_sell_options')`;
  const dropped = await db.getAllAsync<OutboxEntry>(`SELECT * ${parts}`, [productId]);
  await db.runAsync(`DELETE ${parts}`, [productId]);
  return dropped;
}
