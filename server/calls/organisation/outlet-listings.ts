/*
 * Shows which products of its catalog an outlet lists, with price and shelf, and lets callers
 * change the listing, the shelf and the set of shelves. A shelf may be recorded on the product
 * itself or on the outlet's listing row: `shelfOf` decides which one to read, and `moveToShelf`
 * which one to write, and the two have to agree. The PATCH call checks its shelf moves and sorts
 * its product ids before it opens `store.change`, then makes the moves before the listings.
 */
import { randomUUID } from 'node:crypto';
import { findProductsToChange, searchTextOf } from '../../../src/lib/catalog/product-search';
import { atMerchant, atOutlet, atOutletOfMerchant, outletsAllowing } from '../../auth/access';
import { isListedAt, productsOfCatalog, setListed } from '../../books/catalog/listings';
import { outletUnitOf } from '../../books/catalog/products';
import { pricedUnitAt } from '../../books/catalog/till-prices';
import type { Row, StoreRow } from '../../data/rows';
import type { Writer } from '../../data/store';
import { badRequest, notFound } from '../../http/errors';
import { inputList, optionalFlag, optionalText, requiredText, textList } from '../../http/input';
import { byName, pageOf } from '../../http/query';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const MOST_SHELF_LETTERS = 80;

/** Which of its catalog's products an outlet sells, and on which of its shelves they stand. */
export function outletListingCalls(routes: Router, services: Services): void {
  const { store } = services;

  // Shelves are rows of `product_categories` that belong to one outlet. A missing, deleted or
  // foreign one counts as no shelf.
  const isShelfOf = (outlet: StoreRow, shelf: Row | undefined) => shelf?.store_id === outlet.id && !shelf.deleted_at;
  const shelfNamed = (id: unknown) => store.get('product_categories', String(id));

  /**
   * A product names one shelf, which the tills read. While that is another outlet's, this one keeps its own with its
   * listing, so that neither clears the other's.
   */
  function shelfOf(outlet: StoreRow, product: Row): Row | undefined {
    // Listing rows are found by outlet id and product id joined with a colon. If the product names
    // a shelf of outlet A and B's listing names one of B's, A sees the first and B the second.
    const own = store.get('store_products', `${outlet.id}:${product.id}`)?.shelf_label_id;
    return [shelfNamed(product.shelf_label_id), shelfNamed(own)].find((shelf) => isShelfOf(outlet, shelf));
  }

  routes.get('/merchants/:merchantId/outlets/:outletId/catalog-listings', (call) => {
    const { outlet } = atOutletOfMerchant(services, call, 'products:read');
    const shelfId = call.query.get('shelf_label_id');
    // Filters by the shelf as this outlet sees it and not by the product's own field, which may
    // name another outlet's shelf.
    const onShelf = productsOfCatalog(store, outlet.catalog_id ?? '').filter(
      (product) => !shelfId || shelfOf(outlet, product)?.id === shelfId,
    );
    const found = findProductsToChange(onShelf, call.query.get('search') ?? '', searchTextOf, byName);
    const shown = pageOf(call, found).map((product) => {
      const shelf = shelfOf(outlet, product);
      // The price is the first one present of three: the outlet's own for this unit, the unit's,
      // then the product's. The test is for null or undefined, so a price of 0 counts as set.
      const unit = pricedUnitAt(store, outlet, product);
      const own = outletUnitOf(store, outlet.id, product.id, unit?.uom_id);
      return {
        product_id: product.id,
        name: product.name,
        sku: product.sku ?? null,
        image_url: product.image_thumbnail_url ?? product.image_url ?? null,
        is_listed: isListedAt(store, outlet.id, product.id),
        price_cents: own?.sell_price_cents ?? unit?.sell_price_cents ?? product.price_cents ?? null,
        shelf_label_id: shelf?.id ?? null,
        shelf_label_name: shelf?.name ?? null,
      };
    });
    // `total` counts all that was found, before the page was cut out, so the caller can tell how
    // many pages there are.
    return { products: shown, total: found.length };
  });

  routes.patch('/merchants/:merchantId/outlets/:outletId/catalog-listings', (call) => {
    const { outlet, user } = atOutletOfMerchant(services, call, 'products:update');
    const { body } = call;
    // A product of another organisation or a deleted one looks the same as one that does not
    // exist.
    const find = (id: unknown) => {
      const product = store.get('products', String(id));
      return product?.merchant_id === outlet.merchant_id && !product.deleted_at ? product : undefined;
    };
    // Every move is checked before anything is written, so one unknown product or shelf refuses
    // the whole request.
    const moves = inputList(body, 'shelf_label_updates').map((move) => {
      const product = find(move.product_id);
      // A move without a shelf is valid and takes the product off its shelf.
      const shelfId = optionalText(move, 'shelf_label_id') ?? null;
      const shelf = shelfId && store.get('product_categories', shelfId);
      if (!product) throw notFound('There is no such product.');
      if (shelfId && (!shelf || shelf.store_id !== outlet.id || shelf.deleted_at))
        throw notFound('This outlet has no such category.');
      return { product, shelfId };
    });
    const isListed = optionalFlag(body, 'is_listed');
    const ids = textList(body, 'product_ids');
    // Needed only when products are named; a request that just moves products between shelves may
    // leave it out.
    if (ids.length > 0 && isListed === undefined) throw badRequest('is_listed is required.');
    // What has left the catalog meanwhile can only go off the list.
    const listable = ids.filter((id) => {
      // Ids that fail here are not refused but counted as skipped: of five ids with one from
      // another catalog, four go on and `skipped_count` is 1.
      const product = find(id);
      return product && (!isListed || product.catalog_id === outlet.catalog_id);
    });
    return store.change({ userId: user.id }, (write) => {
      for (const { product, shelfId } of moves) moveToShelf(write, outlet, product, shelfId);
      // `isListed` can be undefined only when no ids were given, so turning it into false then
      // touches nothing.
      const changed = setListed(write, store, { storeId: outlet.id, isListed: Boolean(isListed) }, listable);
      // Each move counts as a change, even when the product already stood on that shelf.
      return { changed_count: changed.length + moves.length, skipped_count: ids.length - listable.length };
    });
  });

  function moveToShelf(write: Writer, outlet: StoreRow, product: Row, shelfId: string | null): void {
    const present = shelfNamed(product.shelf_label_id);
    // A shelf that is deleted or gone is nobody's, so the product's own field may be overwritten.
    // Only a living shelf of another outlet protects it.
    const isForeign = present !== undefined && !present.deleted_at && present.store_id !== outlet.id;
    if (!isForeign) write.put('products', { id: product.id, shelf_label_id: shelfId });
    const key = { store_id: outlet.id, product_id: String(product.id) };
    const listing = store.get('store_products', `${outlet.id}:${product.id}`);
    // When the product itself carries the shelf, the listing's own one is cleared. Left behind, it
    // would come back into view as soon as the product's field no longer named a shelf of this
    // outlet.
    const own = isForeign ? shelfId : null;
    // Stops here if the listing already agrees, which also avoids making a row just to hold null.
    if ((listing?.shelf_label_id ?? null) === own) return;
    // A listing made here starts inactive, because putting a product on a shelf must not put it on
    // sale; an existing one keeps its state.
    write.put('store_products', { ...key, is_active: listing?.is_active ?? false, shelf_label_id: own });
  }

  routes.get('/merchants/:merchantId/shelf-labels', (call) => {
    const { outlet: home, user } = atMerchant(services, call, 'products:read');
    // A move takes the products that name the category themselves, whatever their outlets have it on.
    const moved = call.query.get('catalog_id');
    // With `catalog_id`, the products of that one catalog are counted by the shelf they name
    // themselves, and shelves without any are dropped. Without it, each outlet's own catalog is
    // counted as the outlet sees it, and empty shelves stay with 0.
    const named = moved && countBy(productsOfCatalog(store, moved), (product) => product.shelf_label_id);
    const shelf_labels = outletsAllowing(store, user.id, home.merchant_id, 'products:read').flatMap((outlet) => {
      const shelves = store.ofOutlet('product_categories', outlet.id).filter((row) => !row.deleted_at);
      if (shelves.length === 0) return [];
      const counts =
        named || countBy(productsOfCatalog(store, outlet.catalog_id ?? ''), (product) => shelfOf(outlet, product)?.id);
      // A missing `sort_order` counts as 0, and equal ones are ordered by name.
      return shelves
        .filter(({ id }) => !named || named.has(id))
        .sort((a, b) => Number(a.sort_order ?? 0) - Number(b.sort_order ?? 0) || byName(a, b))
        .map(({ id, name }) => ({
          ...{ id, name, store_id: outlet.id, store_name: outlet.name },
          product_count: counts.get(id) ?? 0,
        }));
    });
    return { shelf_labels };
  });

  routes.post('/merchants/:merchantId/shelf-labels', (call) => {
    // The outlet comes from the body, so the right is checked there first; the next line then
    // makes sure that it belongs to the organisation in the path.
    const { outlet, user } = atOutlet(services, call, requiredText(call.body, 'store_id'), 'products:update');
    if (outlet.merchant_id !== call.params.merchantId) throw notFound('There is no such outlet.');
    // Cut to length before the search below, so that the comparison uses the name as it would be
    // stored.
    const name = requiredText(call.body, 'name').slice(0, MOST_SHELF_LETTERS);
    const shelves = store.ofOutlet('product_categories', outlet.id).filter((row) => !row.deleted_at);
    // Case does not make a new shelf: asking for 'drinks' where 'Drinks' exists gives that row
    // back unchanged, and nothing is written.
    const known = shelves.find((row) => String(row.name).trim().toLowerCase() === name.toLowerCase());
    if (known) return known;
    // With shelves numbered 0 to 2, the new one gets 3 and so stands last.
    const shelf = { id: randomUUID(), store_id: outlet.id, name, sort_order: shelves.length, is_active: true };
    return store.change({ userId: user.id }, (write) => write.put('product_categories', shelf));
  });
}

/**
 * Keys a, b, a give a 2 and b 1. Products without a shelf gather under undefined or null, which
 * the callers never ask for, as they look up shelf ids only.
 */
function countBy(products: readonly Row[], keyOf: (product: Row) => unknown): Map<unknown, number> {
  const counts = new Map<unknown, number>();
  for (const product of products) counts.set(keyOf(product), (counts.get(keyOf(product)) ?? 0) + 1);
  return counts;
}
