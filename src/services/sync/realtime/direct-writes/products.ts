/*
 * Applies product changes and removals from the socket to the local catalogue. An update passes
 * through `writeProduct`, which checks age and unsent edits before it writes, and screens are told
 * only if something was written. A removal takes one of two paths: a product merely unlisted is
 * hidden and keeps its quantities, any other is handed to the shared routine for retired products.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { sumPendingStockDelta } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import { filledText } from '@/lib/values/server-row';
import { applyRetiredCatalogProductLocally } from '@/services/sync/sync-apply/retired-products';
import { readUnsentIndex } from '@/services/sync/sync-apply/unsent-index';
import { readEventStoreId } from '../event-filter';
import { type Announcement, leavesItToTheCycle, noteReceived, readAnnouncement, tellScreens } from './announcement';
import { asFlag, asSent, asSentOr, isStale, pickColumns, readVersion, updateColumns } from './columns';

/**
 * A key that isn't listed here is dropped, so column names don't come from the payload. The
 * function beside each name turns the sent value into what the column stores.
 */
const PRODUCT_COLUMNS = {
  name: asSent,
  price_cents: asSent,
  stock_quantity: asSent,
  description: asSent,
  sku: asSent,
  barcode: asSent,
  is_active: asFlag,
  metadata: asSent,
  taxonomy_leaf_id: asSent,
  spec_schema_version: asSentOr(1),
  spec_values: asSentOr('{}'),
  classification_status: asSentOr('pending'),
  classification_source: asSent,
  classification_confidence: asSent,
  classification_manual_override: asFlag,
  classification_error: asSent,
  classified_at: asSent,
};

export async function onProductUpdate(payload: unknown): Promise<void> {
  const event = readAnnouncement(payload);
  const { id } = event;
  noteReceived('product:update', `id=${id} v=${event.version}`);
  if (!id || leavesItToTheCycle('product update', id)) return;
  const storeId = await readEventStoreId(payload);
  // The checks and the write share one transaction, so no local edit can slip in between them.
  const isWritten = await withDbTransaction((db) => writeProduct(db, id, storeId, event), `socket:product:${id}`);
  if (!isWritten) return;
  console.log('[RealtimeSync] Updated product', id);
  tellScreens('socket:product:update', ['products']);
}

async function writeProduct(
  db: LocalDb,
  id: string,
  storeId: string | null,
  { changes, version, timestamp }: Announcement,
): Promise<boolean> {
  const localVersion = await readVersion(db, 'products', id);
  if (isStale(localVersion, version)) {
    console.log('[RealtimeSync] Ignored stale product update', id, localVersion, version);
    return false;
  }
  const product = { id, storeId };
  if ((await readUnsentIndex(db, [product])).has(product, 'products')) return false;

  const values = pickColumns(PRODUCT_COLUMNS, changes);
  // Rows are counted, not their sum: an unsent +2 and -2 cancel out, yet the server's figure still
  // lacks both. The other columns go ahead.
  const unsentStock = await sumPendingStockDelta(db, { storeId, productId: id });
  if (unsentStock.rows > 0) values.delete('stock_quantity');
  if (values.size === 0) return false;

  // Without a version in the event the local one goes up by one, so 1 becomes 2. This comes after
  // the check for empty values; otherwise an event with nothing to write would raise the version,
  // and a real update of that version would then be ignored as stale.
  values.set('version', version ?? (localVersion ?? 0) + 1);
  values.set('updated_at', timestamp ?? filledText(changes?.updated_at) ?? nowIso());
  await updateColumns(db, 'products', id, values);
  return true;
}

export async function onProductDelete(sent: unknown): Promise<void> {
  const { id, payload } = readAnnouncement(sent);
  console.log('[RealtimeSync] Received product:delete', id);
  if (!id) return;
  // An event marked both unlisted and retired counts as retired.
  if (payload.unlisted === true && payload.retired !== true) {
    const storeId = await readEventStoreId(sent);
    const at = filledText(payload.deleted_at) ?? nowIso();
    return withDbTransaction((db) => hideUnlisted(db, id, storeId, at), `socket:product:unlist:${id}`);
  }
  try {
    await applyRetiredCatalogProductLocally(id, 'realtime-sync', 'product:delete');
  } catch (error) {
    console.warn('[RealtimeSync] Failed to apply retired catalog product', error);
  }
}

/**
 * Quantities remain. Where the outlet has listings, only the listing goes: the product is other outlets' too, and listing
 * it again changes nothing but the listing, so a product marked as deleted would never come back.
 */
async function hideUnlisted(db: LocalDb, id: string, storeId: string | null, at: string): Promise<void> {
  const listing = await db.runAsync(
    'UPDATE store_products SET is_active = 0, updated_at = ? WHERE store_id = ? AND product_id = ?',
    [at, storeId, id],
  );
  // No row changed means that this outlet has no listing for the product, so the product itself
  // has to be hidden.
  if (listing.changes > 0) return;
  await db.runAsync('UPDATE products SET deleted_at = ?1, is_active = 0, updated_at = ?1 WHERE id = ?2', [at, id]);
  await db.runAsync('UPDATE inventory SET deleted_at = ?1, updated_at = ?1 WHERE product_id = ?2', [at, id]);
}
