import { isCatalogListingMode } from '@/db/catalog-listings';
import { onTurn } from '@/db/on-turn';
import { nowIso } from '@/lib/dates/time';
import { apiClient } from '@/services/api';
import {
  announceQueuedRows,
  type LocalWrite,
  OPEN_ROW_SQL,
  requestSync,
  settleOutboxRows,
  writeLocally,
} from '@/services/local-write';
import { listingOutboxItem, writeListing } from './listings';
import { readProductRow, setProductColumns } from './product-row';

/** Takes a product off sale at its home outlet. Its row stays, and an update brings it back. False when there is none. */
export async function deleteProduct(productId: string): Promise<boolean> {
  const change = { reason: 'product-unlisted', tables: [], label: `deleteProduct:${productId}`, askForSync: false };
  const unlisted = await writeLocally(change, (write) => unlist(write, productId));
  if (!unlisted) return false;
  try {
    await apiClient.delete(
      `/products/${encodeURIComponent(productId)}?store_id=${encodeURIComponent(unlisted.storeId)}`,
    );
    // An older change that still waits would list the product again: then this one has to follow it.
    if (!unlisted.followsAnother) await onTurn(change.label, (db) => settleOutboxRows(db, [unlisted.outboxId]));
    announceQueuedRows();
  } catch (error) {
    console.warn('[productService] Unlist queued for sync:', error);
  }
  requestSync();
  return true;
}

async function unlist({ db, enqueue, touch }: LocalWrite, productId: string) {
  const storeId = (await readProductRow(db, productId))?.store_id;
  if (!storeId) return null;
  const change = { store_id: storeId, product_id: productId, is_active: false, updated_at: nowIso() };
  if (await isCatalogListingMode(db, storeId)) await writeListing(db, change);
  else await setProductColumns(db, productId, { is_active: 0, updated_at: change.updated_at });
  touch(['products', 'store_products']);

  const item = listingOutboxItem(change);
  const older = await db.getFirstAsync(
    `SELECT 1 FROM sync_queue WHERE entity_type = ? AND entity_id = ? AND ${OPEN_ROW_SQL}`,
    [item.entityType, item.entityId],
  );
  return { storeId, followsAnother: older !== null, outboxId: await enqueue(item) };
}
