/*
 * Checks each line of a sale against the store's listings and writes a single row, under the
 * sale's own id, holding the lines that don't match. Product and listing are read as they stand
 * when the call is made, not as they were at the sale.
 */
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput } from '../../http/input';

/** A till may sell offline what the outlet no longer offers. The sale is kept, and noted for somebody to look at. */
export function noteListingExceptions(write: Writer, store: Store, sale: Row, lines: readonly Row[]): void {
  const exceptions = lines.flatMap((line) => {
    const cause = causeOf(store, sale, String(line.product_id));
    return cause ? [{ ...cause, product_id: line.product_id ?? null, product_name: line.product_name ?? null }] : [];
  });
  if (exceptions.length === 0) return;
  const { fulfillment_status: fulfillment = 'not_required' } = asInput(sale.metadata);
  const kind = fulfillment === 'not_required' ? 'sale' : 'order';
  write.put('listing_exceptions', {
    id: sale.id,
    store_id: sale.store_id,
    kind,
    created_at: sale.created_at,
    exceptions,
  });
}

function causeOf(store: Store, sale: Row, productId: string): { timing: string | null; reason: string } | null {
  const product = store.get('products', productId);
  if (!product) return null;
  const listing = store.get('store_products', `${sale.store_id}:${productId}`);
  const catalogId = store.get('stores', String(sale.store_id))?.catalog_id;
  // Comes before the plain test for a missing listing, which would otherwise report these products
  // as not_listed. If either catalog id is empty, the product falls through to that test.
  if (!listing && catalogId && product.catalog_id && product.catalog_id !== catalogId)
    return { timing: null, reason: 'off_catalog' };
  if (!listing) return { timing: 'never_listed', reason: 'not_listed' };
  if (product.is_active === false) return { timing: null, reason: 'product_inactive' };
  if (listing.is_active) return null;
  // With a listing last updated at 10:05, a sale made at 10:00 gives sold_before_delist, and one
  // made at 10:05 or later gives sold_after_delist.
  const wasListed = Date.parse(String(sale.created_at)) < Date.parse(String(listing.updated_at));
  return { timing: wasListed ? 'sold_before_delist' : 'sold_after_delist', reason: 'not_listed' };
}
