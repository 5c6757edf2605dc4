/*
 * Lists and exports the products across an organisation's catalogs. Both routes share one search,
 * which checks access and applies the catalog and text filters. The list then filters by status,
 * cuts a page, and builds the full record for that page only. Prices are worked out per outlet,
 * from the outlet's own price down to the catalog's, while stock is summed over the outlets whose
 * inventory the caller may read.
 */
import { hasProductStatus } from '../../../src/lib/catalog/merchant-products';
import { findProducts, findProductsToChange, searchTextOf } from '../../../src/lib/catalog/product-search';
import { buildCsv } from '../../../src/lib/documents/csv';
import { atMerchant, outletsAllowing } from '../../auth/access';
import { currencyOfCatalog } from '../../books/catalog/catalogs';
import { inWords, outletUnitOf, unitsWithBase } from '../../books/catalog/products';
import { defaultSellUnitOf, isOn, pricedUnitAt } from '../../books/catalog/till-prices';
import type { Row, StoreRow } from '../../data/rows';
import { byName, pageOf } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/** The products of all of an organisation's catalogs, a page at a time. */
export function productListCalls(routes: Router, services: Services): void {
  const { store } = services;

  function find(call: Call) {
    const { outlet: home, user } = atMerchant(services, call, 'products:read');
    const catalogId = call.query.get('catalog_id')?.trim() ?? '';
    // A catalog_id of "none" finds the products without a catalog; an empty one finds them all.
    const isAsked = (product: Row) =>
      product.merchant_id === home.merchant_id &&
      !product.deleted_at &&
      (!catalogId || (product.catalog_id ?? 'none') === catalogId);
    // Handed back as a function, because each figure needs its own right and the export asks for
    // no outlets.
    const outlets = (right: string) => outletsAllowing(store, user.id, home.merchant_id, right);
    const products = store.all('products').filter(isAsked);
    const search = call.query.get('to_change') ? findProductsToChange : findProducts;
    return { products: search(products, call.query.get('search') ?? '', searchTextOf, byName), outlets };
  }

  /** An outlet with another catalog can't sell it at all. */
  const sellersOf = (product: Row, outlets: readonly StoreRow[]) =>
    outlets.filter((outlet) => product.catalog_id && outlet.catalog_id === product.catalog_id);
  // Listings are keyed by outlet and product together, so there is at most one for each pair.
  const listingAt = (outlet: StoreRow, product: Row) => store.get('store_products', `${outlet.id}:${product.id}`);
  const isActive = (product: Row) => isOn(product.is_active);

  // Only outlets that sell from the product's catalog count. A listing has a single flag here, so
  // it serves as both is_listed and is_active.
  function hasStatus(product: Row, outlets: readonly StoreRow[], status: string): boolean {
    const listings = sellersOf(product, outlets).map((outlet) => {
      const isListed = Boolean(listingAt(outlet, product)?.is_active);
      return { is_listed: isListed, is_active: isListed };
    });
    return hasProductStatus({ is_active: isActive(product), listings }, status);
  }

  const nameOf = (uomId: unknown) => store.get('global_units', String(uomId))?.name ?? null;

  function recordOf(product: Row, outlets: readonly StoreRow[], stockedAt: ReadonlySet<unknown>) {
    // A unit that says nothing about allow_selling counts as sold; only an explicit false takes it
    // out.
    const sold = unitsWithBase(store, product).filter((unit) => unit.allow_selling ?? true);
    const unit = defaultSellUnitOf(store, product);
    // The base unit's own price goes first, then the product's, then null. A price of 0 is kept,
    // since ?? passes over only null and undefined.
    const basePrice =
      unitsWithBase(store, product).find((row) => row.uom_id === product.base_uom_id)?.sell_price_cents ??
      product.price_cents ??
      null;
    const priceOf = (row: Row | undefined) => ({
      price_cents: row?.sell_price_cents ?? basePrice,
      label: row ? (row.display_name ?? nameOf(row.uom_id)) : null,
    });
    // Adds up base units at the outlets in stockedAt alone, so two people with different rights
    // can see different figures for one product.
    const held = store
      .ofProduct('inventory_balances', String(product.id))
      .filter((row) => stockedAt.has(row.store_id) && !row.deleted_at)
      .reduce((sum, row) => sum + Number(row.quantity_base ?? 0), 0);
    // Rounding to four places takes off what adding fractions leaves behind: 0.1 + 0.2 is sent as
    // 0.3, not 0.30000000000000004.
    return {
      id: product.id,
      name: product.name,
      sku: product.sku ?? null,
      barcode: product.barcode ?? null,
      catalog_id: product.catalog_id ?? null,
      currency_code: currencyOfCatalog(store, product.merchant_id, product.catalog_id),
      shelf_label_id: product.shelf_label_id ?? null,
      taxonomy_leaf_id: product.taxonomy_leaf_id ?? null,
      is_active: isActive(product),
      image_url: product.image_thumbnail_url ?? product.image_url ?? null,
      updated_at: product.updated_at,
      uom_name: nameOf(product.base_uom_id),
      ...inWords(store, product.id, { stock_quantity: Number(held.toFixed(4)) }),
      base_price_cents: basePrice,
      default_sell_unit: unit ? { uom_id: unit.uom_id, ...priceOf(unit) } : null,
      sellable_unit_count: sold.length,
      has_alternate_sell_units: sold.length > 1,
      listings: sellersOf(product, outlets).map((outlet) => {
        const listing = listingAt(outlet, product);
        const priced = pricedUnitAt(store, outlet, product);
        // The outlet's own price for the unit it sells by, or null when it follows the catalog.
        // With a catalog price of 900, an outlet price of 850 gives an effective 850, and null
        // gives 900.
        const price = outletUnitOf(store, outlet.id, product.id, priced?.uom_id)?.sell_price_cents ?? null;
        return {
          store_id: outlet.id,
          is_listed: Boolean(listing?.is_active),
          is_active: Boolean(listing?.is_active),
          marketplace_enabled: isOn(listing?.marketplace_enabled),
          marketplace_override: listing?.marketplace_enabled == null ? null : Boolean(listing.marketplace_enabled),
          price_cents: price,
          catalog_price: priceOf(priced),
          effective_price_cents: price ?? priceOf(priced).price_cents,
        };
      }),
    };
  }

  routes.get('/merchants/:merchantId/catalog', (call) => {
    const { products, outlets } = find(call);
    // Two rights, two sets: who may read products but not inventory gets the listings with a stock
    // of 0.
    const [sellers, stocked] = [outlets('products:read'), new Set(outlets('inventory:read').map(({ id }) => id))];
    const record = (product: Row) => recordOf(product, sellers, stocked);
    const status = call.query.get('status');
    // The status filter has to come before paging, so that total counts the matches on all pages
    // and each page is full where there are enough.
    const shown = status ? products.filter((product) => hasStatus(product, sellers, status)) : products;
    return {
      products: pageOf(call, shown).map(record),
      total: shown.length,
      stores: sellers.map(({ id, name, catalog_id, currency_code }) => ({ id, name, catalog_id, currency_code })),
    };
  });

  routes.get('/merchants/:merchantId/catalog/export', (call) => {
    // Takes everything the search finds, without status or paging. The price is the product's own:
    // 9000 cents become "90.00", and a product without one gets "0.00".
    const rows = find(call).products.map((product) => [
      String(product.name),
      String(product.sku ?? ''),
      String(product.barcode ?? ''),
      (Number(product.price_cents ?? 0) / 100).toFixed(2),
    ]);
    return { csv: buildCsv(['Name', 'SKU', 'Barcode', 'Price'], rows) };
  });
}
