/*
 * Reads and changes what an outlet uses of its organisation's library, and previews what a change
 * of catalog would do. Each call first resolves the outlet together with the caller's rights.
 * Warehouses and suppliers are stored the other way round, as the outlets that each one serves, so
 * a choice made for one outlet rewrites those lists one by one. Price books are link rows of the
 * outlet itself. All changes of one request are made within a single `store.change`, and the
 * answer is read back afterwards.
 */
import { randomUUID } from 'node:crypto';
import { atOutletOfMerchant, ownRow } from '../../auth/access';
import { currencyOfCatalog } from '../../books/catalog/catalogs';
import { giveCatalog, listingsAfter } from '../../books/catalog/listings';
import { outletsServedBy, type Server, servesOutlet, setServedOutlets } from '../../books/stock/serving';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { conflict } from '../../http/errors';
import { optionalText, requiredText, textList } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/** What of the organisation's library an outlet uses: its catalog, warehouses, suppliers and price books. */
export function outletAssetCalls(routes: Router, services: Services): void {
  const { store } = services;

  const assetsOf = (outlet: StoreRow) => ({
    catalog_id: outlet.catalog_id ?? null,
    catalog_listing_mode: outlet.catalog_listing_mode ?? 'manual',
    warehouse_ids: serversOf(store, outlet, 'warehouse')
      .filter(({ id }) => serves('warehouse', id, outlet))
      .map(idOf),
    supplier_ids: serversOf(store, outlet, 'supplier')
      .filter(({ id }) => serves('supplier', id, outlet))
      .map(idOf),
    price_book_ids: bookLinksOf(store, outlet).map((row) => row.price_book_id),
  });
  // `assetsOf` uses this before it is declared, which works because it runs only when a call comes
  // in, after the set-up is done.
  const serves = (kind: Server, id: unknown, outlet: StoreRow) => servesOutlet(store, kind, String(id), outlet.id);

  routes.get('/merchants/:merchantId/outlets/:outletId/assets', (call) =>
    assetsOf(atOutletOfMerchant(services, call, ['settings:update', 'products:read']).outlet),
  );

  routes.put('/merchants/:merchantId/outlets/:outletId/assets', (call) => {
    const { outlet, user } = atOutletOfMerchant(services, call, 'settings:update');
    const { body } = call;
    const catalogId = optionalText(body, 'catalog_id');
    const catalog = catalogId ? ownRow(store, outlet, 'catalogs', catalogId, 'catalog') : undefined;
    // An outlet that is already on an archived catalog may send its id back along with other
    // changes; only a move to an archived one is refused.
    if (catalog?.is_active === false && outlet.catalog_id !== catalogId)
      throw conflict(`${catalog.name} is archived.`, { code: 'CATALOG_ARCHIVED' });
    return store.change({ userId: user.id }, (write) => {
      if (catalogId) giveCatalog(write, store, outlet, catalogId);
      // A field that is missing or null leaves that part as it is, while an empty list takes
      // everything off. The test must therefore be against null and not for an empty list.
      if (body.warehouse_ids != null) chooseServers(store, outlet, 'warehouse', textList(body, 'warehouse_ids'));
      if (body.supplier_ids != null) chooseServers(store, outlet, 'supplier', textList(body, 'supplier_ids'));
      if (body.price_book_ids != null) chooseBooks(write, store, outlet, textList(body, 'price_book_ids'));
      // `outlet` was read before the change and may still carry the old catalog, so the row is
      // fetched again for the answer.
      return assetsOf(store.get('stores', outlet.id) ?? outlet);
    });
  });

  routes.get('/merchants/:merchantId/outlets/:outletId/catalog-preview', (call) => {
    const { outlet } = atOutletOfMerchant(services, call, 'settings:update');
    // The query value is wrapped in an object so that the check used for bodies also covers it.
    const asked = requiredText({ catalog_id: call.query.get('catalog_id') }, 'catalog_id');
    const catalogId = String(ownRow(store, outlet, 'catalogs', asked, 'catalog').id);
    // Choosing the catalog the outlet already has moves nothing, so all the counts come out as 0.
    const { leaving, joining } =
      outlet.catalog_id === catalogId ? { leaving: [], joining: [] } : listingsAfter(store, outlet, catalogId);
    return {
      catalog_currency: currencyOfCatalog(store, outlet.merchant_id, catalogId),
      outlet_currency: outlet.currency_code,
      products_leaving: leaving.length,
      products_joining: joining.length,
      ...leftBehind(store, outlet, leaving),
    };
  });
}

const idOf = ({ id }: Row) => id;

const TABLES = { warehouse: 'inventory_locations', supplier: 'suppliers' } as const;

/**
 * `inventory_locations` also holds places such as shop floors and agents' bags, so warehouses have
 * to be picked out by type. Suppliers have a table to themselves and need no such test.
 */
const serversOf = (store: Store, outlet: StoreRow, kind: Server): Row[] =>
  store
    .all(TABLES[kind])
    .filter((row) => row.merchant_id === outlet.merchant_id && !row.deleted_at)
    .filter((row) => kind === 'supplier' || row.location_type === 'warehouse');

/** The list is whole: what it leaves out no longer serves this outlet. The other outlets keep theirs. */
export function chooseServers(store: Store, outlet: StoreRow, kind: Server, ids: readonly string[]): void {
  // Called only for its check. It runs over all the ids first, so that one that does not belong
  // here stops the call before any list has been changed.
  for (const id of ids) ownRow(store, outlet, TABLES[kind], id, kind);
  for (const row of serversOf(store, outlet, kind)) {
    const id = String(row.id);
    // Goes on when the present state is already the wanted one. Otherwise, if a warehouse serves A
    // and B and the list for A leaves it out, `others` is [B] and that is what is stored.
    if (servesOutlet(store, kind, id, outlet.id) === ids.includes(id)) continue;
    const others = outletsServedBy(store, kind, id).filter((storeId) => storeId !== outlet.id);
    setServedOutlets(store, kind, id, ids.includes(id) ? [...others, outlet.id] : others);
  }
}

const bookLinksOf = (store: Store, outlet: StoreRow): Row[] =>
  store.ofOutlet('outlet_price_books', outlet.id).filter((row) => !row.deleted_at);

function chooseBooks(write: Writer, store: Store, outlet: StoreRow, ids: readonly string[]): void {
  const links = bookLinksOf(store, outlet);
  // Links that are no longer named are marked with `deleted_at` and keep their rows; `bookLinksOf`
  // then passes over them.
  for (const link of links) {
    if (!ids.includes(String(link.price_book_id)))
      write.put('outlet_price_books', { ...link, deleted_at: store.now().toISOString() });
  }
  // `links` was read before any writing, so an id given twice would get two new links without the
  // Set.
  for (const id of new Set(ids)) {
    ownRow(store, outlet, 'price_books', id, 'price book');
    if (links.some((link) => link.price_book_id === id)) continue;
    write.put('outlet_price_books', { id: randomUUID(), store_id: outlet.id, price_book_id: id });
  }
}

/** Goods and open orders of products that the outlet would no longer sell. */
function leftBehind(store: Store, outlet: StoreRow, productIds: readonly string[]) {
  const leaving = new Set<unknown>(productIds);
  // One entry for each balance row, not for each unit or product: a product held in two vans
  // counts twice. Rows with quantity 0 are left out, negative ones are counted.
  const held = store
    .ofOutlet('inventory_balances', outlet.id)
    .filter((row) => leaving.has(row.product_id) && row.quantity_base && !row.deleted_at)
    .map((row) => store.get('inventory_locations', String(row.location_id))?.location_type);
  // Yields one sale id for each line, so an open order with three leaving products appears three
  // times here. The Set in the answer brings it back to one.
  const orders = store
    .ofOutlet('sale_items', outlet.id)
    .filter((line) => leaving.has(line.product_id) && !line.deleted_at)
    .map((line) => line.sale_id)
    .filter((saleId) => store.get('sales', String(saleId))?.lifecycle_status === 'open');
  // Goods in a warehouse fall into neither count, since only the types `floor` and `agent_bag` are
  // looked for.
  return {
    stranded_floor_stock: held.filter((type) => type === 'floor').length,
    stranded_van_stock: held.filter((type) => type === 'agent_bag').length,
    booked_orders_with_old_lines: new Set(orders).size,
  };
}
