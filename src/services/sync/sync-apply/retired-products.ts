/*
 * Retires a product in the local database within one named transaction and then tells the
 * listeners which tables changed. Without a product id it does neither.
 */
import { withDbTransaction } from '@/db/db-queue';
import { RETIRED_PRODUCT_TABLES, writeRetiredCatalogProductLocal } from '@/services/catalog/retired-products';
import { type LocalDataSource, localDataEvents } from '@/stores/local-data-events';

/** For a product that the server has retired; nothing is queued. */
export async function applyRetiredCatalogProductLocally(
  productId: string | null | undefined,
  source: LocalDataSource,
  reason = 'product:retire',
): Promise<void> {
  if (!productId) return;
  await withDbTransaction((db) => writeRetiredCatalogProductLocal(db, productId), `product:retire:${productId}`);
  // Sent only after the transaction has finished; if that throws, no event goes out.
  localDataEvents.emit({ source, reason, tables: RETIRED_PRODUCT_TABLES });
}
