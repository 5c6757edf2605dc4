import type { Json, Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { outletsWithCatalog } from './catalogs';

/** "auto_all" lists every product of the catalog, new ones too; "manual" only what somebody turns on. */
export type ListingMode = 'auto_all' | 'manual';

export const isListedAt = (store: Store, storeId: string, productId: unknown): boolean =>
  Boolean(store.get('store_products', `${storeId}:${productId}`)?.is_active);

/** The shelf on which an outlet has the product, as its till names it. One that was removed is none. */
export function shelfNameAt(store: Store, storeId: string, product: Row | undefined): string | null {
  const own = store.get('store_products', `${storeId}:${product?.id}`)?.shelf_label_id;
  const shelf = store.get('product_categories', String(own ?? product?.shelf_label_id));
  return shelf && !shelf.deleted_at ? String(shelf.name) : null;
}

/** Writes only what changes, as every written row goes to every till of the outlet. Gives the ids that it changed. */
export function setListed(
  write: Writer,
  store: Store,
  { storeId, isListed }: { storeId: string; isListed: boolean },
  productIds: readonly string[],
): string[] {
  const changed = productIds.filter((productId) => isListedAt(store, storeId, productId) !== isListed);
  for (const product_id of changed) write.put('store_products', { store_id: storeId, product_id, is_active: isListed });
  return changed;
}

export const productsOfCatalog = (store: Store, catalogId: Json | undefined): Row[] =>
  store.having('products', 'catalog_id', catalogId).filter((product) => !product.deleted_at);

export const listedAt = (store: Store, storeId: string): string[] =>
  store
    .ofOutlet('store_products', storeId)
    .filter((listing) => listing.is_active)
    .map((listing) => String(listing.product_id));

/** What an outlet's list loses and gains with another catalog. */
export function listingsAfter(store: Store, outlet: StoreRow, catalogId: string | null) {
  const sold = catalogId ? productsOfCatalog(store, catalogId).map((product) => String(product.id)) : [];
  const isSold = new Set(sold);
  const leaving = listedAt(store, outlet.id).filter((id) => !isSold.has(id) && !store.get('products', id)?.deleted_at);
  return { leaving, joining: sold.filter((id) => !isListedAt(store, outlet.id, id)) };
}

/**
 * The only way an outlet comes to another catalog: what it no longer sells goes off its list, and with "auto_all" the
 * whole catalog comes on. Its stock stays where it is. The catalog that it has already changes nothing, so what was
 * turned off there by hand stays off.
 */
export function giveCatalog(
  write: Writer,
  store: Store,
  outlet: StoreRow,
  catalogId: string | null,
  mode: ListingMode = 'auto_all',
): { unlisted: string[]; listed: string[] } {
  if ((outlet.catalog_id ?? null) === catalogId) return { unlisted: [], listed: [] };
  const { leaving, joining } = listingsAfter(store, outlet, catalogId);
  write.put('stores', { id: outlet.id, catalog_id: catalogId, catalog_listing_mode: mode });
  return {
    unlisted: setListed(write, store, { storeId: outlet.id, isListed: false }, leaving),
    listed: mode === 'auto_all' ? setListed(write, store, { storeId: outlet.id, isListed: true }, joining) : [],
  };
}

/** The outlets that sell whatever comes into the catalog. */
export const outletsListingAll = (store: Store, catalogId: unknown): StoreRow[] =>
  outletsWithCatalog(store, catalogId).filter((outlet) => outlet.catalog_listing_mode === 'auto_all');
