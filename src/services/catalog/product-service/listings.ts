import type { LocalDb } from '@/db';
import type { OutboxItem } from '@/services/local-write';

export interface ListingChange {
  store_id: string;
  product_id: string;
  is_active: boolean;
  version?: number;
  updated_at: string;
}

/** Lists a product at an outlet or takes it off, and keeps the outlet's price. Gives the listing's new version. */
export async function writeListing(
  db: LocalDb,
  { store_id, product_id, is_active, updated_at }: ListingChange,
): Promise<number | undefined> {
  await db.runAsync(
    `INSERT INTO store_products (store_id, product_id, is_active, price_cents, version, updated_at) VALUES (?, ?, ?, NULL, 1, ?)
     ON CONFLICT(store_id, product_id)
     DO UPDATE SET is_active = excluded.is_active, version = COALESCE(version, 0) + 1, updated_at = excluded.updated_at`,
    [store_id, product_id, Number(is_active), updated_at],
  );
  const listing = await db.getFirstAsync<{ version: number }>(
    'SELECT version FROM store_products WHERE store_id = ? AND product_id = ?',
    [store_id, product_id],
  );
  return listing?.version;
}

export function listingOutboxItem(change: ListingChange): OutboxItem {
  return {
    entityType: 'store_products',
    entityId: `${change.store_id}:${change.product_id}`,
    operation: 'update',
    payload: change,
  };
}
