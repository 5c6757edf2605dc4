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

interface ShelfChange extends Omit<ListingChange, 'is_active'> {
  shelf_label_id: string | null;
}

/**
 * Puts a product on one of the outlet's shelves. A product names one shelf: while that is another outlet's, this one's choice
 * stands in its own listing, so that neither clears the other's.
 */
export async function writeShelf(
  db: LocalDb,
  { store_id, product_id, shelf_label_id, updated_at }: Omit<ShelfChange, 'version'>,
): Promise<OutboxItem[]> {
  const other = await db.getFirstAsync(
    `SELECT 1 FROM products p JOIN product_categories pc ON pc.id = p.shelf_label_id
     WHERE p.id = ? AND pc.deleted_at IS NULL AND pc.store_id IS NOT ?`,
    [product_id, store_id],
  );
  if (!other) await db.runAsync('UPDATE products SET shelf_label_id = ? WHERE id = ?', [shelf_label_id, product_id]);
  const own = other ? shelf_label_id : null;
  const written = await db.runAsync(
    `UPDATE store_products SET shelf_label_id = ?1, version = COALESCE(version, 0) + 1, updated_at = ?2
     WHERE store_id = ?3 AND product_id = ?4 AND shelf_label_id IS NOT ?1`,
    [own, updated_at, store_id, product_id],
  );
  return written.changes === 0 ? [] : [listingOutboxItem({ store_id, product_id, shelf_label_id: own, updated_at })];
}

export function listingOutboxItem(change: ListingChange | ShelfChange): OutboxItem {
  return {
    entityType: 'store_products',
    entityId: `${change.store_id}:${change.product_id}`,
    operation: 'update',
    payload: change,
  };
}
