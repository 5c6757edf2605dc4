/*
 * Lists, creates, changes and archives a merchant's catalogs, searches their products and moves
 * products between them. Each route settles the merchant and the caller's right before anything
 * else, and the answers that describe a catalog share recordOf. A move has two halves: planMove
 * only reads and works out which outlets lose or gain products, and move writes exactly that plan.
 * Until the caller confirms, the transfer route answers with the plan as a preview.
 */
import { findProducts, searchTextOf } from '../../../src/lib/catalog/product-search';
import { atMerchant, outletsAllowing, ownRow } from '../../auth/access';
import {
  addCatalog,
  catalogsOf,
  currencyOfCatalog,
  defaultCatalogOf,
  makeDefaultCatalog,
  outletsOfMerchant,
  outletsWithCatalog,
} from '../../books/catalog/catalogs';
import { isListedAt, listedAt, outletsListingAll, productsOfCatalog, setListed } from '../../books/catalog/listings';
import type { Json, Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { badRequest, conflict, forbidden } from '../../http/errors';
import { oneOf, optionalFlag, optionalText, requiredText, textList } from '../../http/input';
import { byName, pageOf } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * A row without is_active counts as in use; only an explicit false archives it.
 */
const isInUse = (row: Row) => row.is_active !== false;
const refOf = ({ id, name }: StoreRow) => ({ id, name });
/**
 * Case doesn't matter, nor do spaces around the stored value: a stored " Drinks " equals an asked
 * "drinks".
 */
const isSameName = (a: unknown, b: string) => String(a).trim().toLowerCase() === b.toLowerCase();

/** A merchant's catalogs: which there are, who sells from them, and what they hold. */
export function catalogCalls(routes: Router, services: Services): void {
  const { store } = services;

  // Finds the catalog from the path through the outlet that atMerchant settled on, and passes on
  // the user and outlet for the routes that need them.
  function inCatalog(call: Call, right: string) {
    const at = atMerchant(services, call, right);
    return { ...at, catalog: ownRow(store, at.outlet, 'catalogs', call.params.catalogId, 'catalog') };
  }

  // The caller passes the count in, so that the list of catalogs can count all products once
  // instead of once per catalog.
  function recordOf(catalog: Row, productCount: number) {
    const merchantId = String(catalog.merchant_id);
    const outlets = outletsWithCatalog(store, catalog.id);
    return {
      id: catalog.id,
      name: catalog.name,
      code: catalog.code ?? null,
      is_default: defaultCatalogOf(store, merchantId)?.id === catalog.id,
      is_active: isInUse(catalog),
      product_count: productCount,
      currency_code: currencyOfCatalog(store, merchantId, catalog.id),
      assigned_stores: outlets.map(refOf),
    };
  }
  const countOf = (catalog: Row) => productsOfCatalog(store, catalog.id).length;

  routes.get('/merchants/:merchantId/catalogs', (call) => {
    const { outlet: at, user } = atMerchant(services, call, 'products:read');
    const { merchant_id } = at;
    // Used for choosing_stores below: the outlets that sell from a catalog, are not set to
    // auto_all, and where this user may create products.
    const allowed = outletsAllowing(store, user.id, merchant_id, 'products:create').map(({ id }) => id);
    const counts = new Map<Json | undefined, number>();
    // One pass over the products of the whole store. Those of other merchants are counted under
    // their own catalog ids, which the list below doesn't look up.
    for (const { catalog_id, deleted_at } of store.all('products')) {
      if (!deleted_at) counts.set(catalog_id, (counts.get(catalog_id) ?? 0) + 1);
    }
    return catalogsOf(store, merchant_id).map((catalog) => ({
      ...recordOf(catalog, counts.get(catalog.id) ?? 0),
      choosing_stores: outletsWithCatalog(store, catalog.id)
        .filter((outlet) => outlet.catalog_listing_mode !== 'auto_all' && allowed.includes(outlet.id))
        .map(refOf),
    }));
  });

  routes.post('/merchants/:merchantId/catalogs', (call) => {
    const { outlet, user } = atMerchant(services, call, 'products:create');
    const name = requiredText(call.body, 'name');
    const code = freeCode(store, outlet.merchant_id, optionalText(call.body, 'code'));
    // Only a catalog in use holds its name, so the name of an archived one can be given again.
    const known = catalogsOf(store, outlet.merchant_id).find((row) => isInUse(row) && isSameName(row.name, name));
    // The answer may have been lost, and somebody tries once more.
    const isRepeat = known && countOf(known) === 0 && outletsWithCatalog(store, known.id).length === 0;
    if (known && !isRepeat) throw nameTaken(known);
    return store.change({ userId: user.id }, (write) => {
      const catalog = known ?? addCatalog(write, { merchantId: outlet.merchant_id, name, code });
      if (optionalFlag(call.body, 'is_default')) makeDefaultCatalog(write, store, catalog);
      // The row is read again so that the answer shows it as it stands after makeDefaultCatalog.
      // The count is 0 because the catalog is either new or an empty one used again.
      return recordOf(store.get('catalogs', String(catalog.id)) ?? catalog, 0);
    });
  });

  routes.patch('/merchants/:merchantId/catalogs/:catalogId', (call) => {
    const { catalog, user } = inCatalog(call, 'products:update');
    const { body } = call;
    const merchantId = String(catalog.merchant_id);
    // Testing with "in" tells a field that wasn't sent from one that was. A missing name or code
    // stays as it is, while a code sent without a value becomes null.
    const name = 'name' in body ? requiredText(body, 'name') : undefined;
    const others = catalogsOf(store, merchantId).filter((row) => row.id !== catalog.id && isInUse(row));
    const namesake = name && others.find((row) => isSameName(row.name, name));
    if (namesake) throw nameTaken(namesake);
    // archive set to true wins over is_active. If neither is sent, the result is undefined and the
    // state isn't touched.
    const isActive = optionalFlag(body, 'archive') ? false : optionalFlag(body, 'is_active');
    // Only the step from in use to archived is examined; archiving an archived catalog again
    // passes without this check.
    if (isActive === false && isInUse(catalog)) refuseNeeded(store, catalog);
    const changes = {
      ...(name && { name }),
      ...('code' in body && { code: freeCode(store, merchantId, optionalText(body, 'code'), catalog.id) }),
      ...(isActive !== undefined && { is_active: isActive }),
    };
    return store.change({ userId: user.id }, (write) => {
      const changed = write.put('catalogs', { id: catalog.id, ...changes });
      // Tests the row as it is after the change: one request may bring a catalog back and make it
      // the default, but an archived one can't become the default.
      if (optionalFlag(body, 'is_default') && isInUse(changed)) makeDefaultCatalog(write, store, changed);
      return recordOf(store.get('catalogs', String(catalog.id)) ?? changed, countOf(catalog));
    });
  });

  routes.get('/merchants/:merchantId/catalogs/:catalogId/detail', (call) => {
    const { catalog } = inCatalog(call, 'products:read');
    // Serves as the filter for the outlets' lists below, so that an outlet's number counts only
    // products of this catalog.
    const ids = new Set(productsOfCatalog(store, catalog.id).map((product) => String(product.id)));
    const outlets = outletsOfMerchant(store, String(catalog.merchant_id));
    const users = outlets.filter((outlet) => outlet.catalog_id === catalog.id);
    return {
      ...recordOf(catalog, ids.size),
      counts: { products: ids.size, outlets: users.length },
      outlets: users.map((outlet) => ({
        ...refOf(outlet),
        listed_product_count: listedAt(store, outlet.id).filter((id) => ids.has(id)).length,
      })),
      // Nobody sells from two catalogs.
      other_outlets: outlets
        .filter((outlet) => outlet.catalog_id !== catalog.id)
        .map((outlet) => ({ ...refOf(outlet), listed_product_count: 0 })),
    };
  });

  const listProducts = (call: Call) => {
    const { catalog } = inCatalog(call, 'products:read');
    const { query } = call;
    const outlets = outletsWithCatalog(store, catalog.id);
    // Each key is a query parameter and applies only when it has a value; several together must
    // all hold. not_sold and placeholder_price don't look at the value itself. A price that is
    // missing or zero counts as a placeholder.
    const filters: Record<string, (product: Row, value: string) => boolean> = {
      category_id: (product, id) => product.shelf_label_id === id,
      sold_at_store_id: (product, id) => isListedAt(store, id, product.id),
      not_sold: (product) => !outlets.some(({ id }) => isListedAt(store, id, product.id)),
      placeholder_price: (product) => !product.price_cents,
    };
    const asked = Object.entries(filters).filter(([key]) => query.get(key));
    const narrowed = productsOfCatalog(store, catalog.id).filter((product) =>
      asked.every(([key, holds]) => holds(product, query.get(key) ?? '')),
    );
    // Filters and search come before the paging, so total below is the number of all matches and
    // not just those on the page.
    const found = findProducts(narrowed, query.get('search') ?? '', searchTextOf, byName);
    const shown = pageOf(call, found).map((product) => ({
      id: product.id,
      name: product.name,
      sku: product.sku ?? null,
      barcode: product.barcode ?? null,
      price_cents: product.price_cents ?? null,
      is_active: isInUse(product),
      image_url: product.image_thumbnail_url ?? product.image_url ?? null,
      shelf_label_id: product.shelf_label_id ?? null,
    }));
    return { products: shown, total: found.length };
  };
  routes.get('/merchants/:merchantId/catalogs/:catalogId/detail/products', listProducts);
  routes.get('/merchants/:merchantId/catalogs/:catalogId/products', listProducts);

  routes.post('/merchants/:merchantId/catalogs/:catalogId/transfer', (call) => {
    const { catalog, outlet, user } = inCatalog(call, 'products:update');
    const { body } = call;
    const action = oneOf(body, 'action', ['move']);
    const target = ownRow(store, outlet, 'catalogs', body.target_catalog_id, 'catalog');
    if (target.id === catalog.id) throw badRequest('These products are in that catalog already.');
    if (!isInUse(target)) throw conflict(`${target.name} is archived.`, { code: 'CATALOG_ARCHIVED' });
    // The plan is made anew with every request. A confirmed move therefore follows the lists and
    // stock of that moment, not those of an earlier preview.
    const plan = planMove(store, chosenProducts(store, catalog, body), target);
    // It takes them off these outlets' lists, which only somebody who may edit the lists can do.
    const allowed = new Set(outletsAllowing(store, user.id, outlet.merchant_id, 'products:update').map(({ id }) => id));
    // Names the first losing outlet whose products this user may not update. The test comes before
    // the preview, so they don't get to see a plan they couldn't carry out.
    const foreign = plan.losing.find((entry) => !allowed.has(entry.outlet.id))?.outlet;
    if (foreign)
      throw forbidden(`${foreign.name} sells these products, and you can’t change what it sells.`, {
        permission: 'products:update',
      });
    const preview = {
      action,
      target_catalog: { id: target.id, name: target.name },
      product_count: plan.ids.length,
      outlets_losing: plan.losing.map(({ outlet: { id, name }, ids }) => ({ id, name, product_count: ids.length })),
      outlets_gaining: plan.gaining.map(refOf),
      stranded_product_count: plan.stranded,
      needs_stock_confirmation: plan.stranded > 0,
    };
    if (optionalFlag(body, 'confirm') !== true) return preview;
    // Stranded stock needs its own confirmation on top of confirm; without it nothing is written.
    if (plan.stranded > 0 && optionalFlag(body, 'confirm_stock') !== true) {
      const message = 'Some of these products are in stock where they will no longer be sold. Confirm that first.';
      throw conflict(message, { code: 'STOCK_NOT_CONFIRMED' });
    }
    return store.change({ userId: user.id }, (write) => ({ ...preview, ...move(write, store, plan, target) }));
  });
}

const nameTaken = ({ name }: Row) => conflict(`There is a catalog called ${name} already.`, { code: 'NAME_EXISTS' });

/**
 * ownId lets a catalog keep its own code when it's changed. Unlike names, codes are compared
 * without regard to whether the other catalog is archived. No code gives null, which clears the
 * field.
 */
function freeCode(store: Store, merchantId: string, code: string | undefined, ownId?: Json): string | null {
  const owner = code && catalogsOf(store, merchantId).find((row) => row.id !== ownId && isSameName(row.code, code));
  if (owner) throw conflict(`${owner.name} has this code already.`, { code: 'CODE_EXISTS' });
  return code ?? null;
}

/** An outlet without a catalog sells nothing, and a new one starts with the default. */
function refuseNeeded(store: Store, catalog: Row): void {
  // Both conditions stand in the way of archiving. An outlet that still sells from the catalog is
  // reported first, by name.
  const [outlet] = outletsWithCatalog(store, catalog.id);
  if (outlet) {
    throw conflict(`${outlet.name} sells from this catalog. Give it another one first.`, { code: 'CATALOG_IN_USE' });
  }
  if (defaultCatalogOf(store, String(catalog.merchant_id))?.id === catalog.id) {
    throw conflict('This is the default catalog. Make another one the default first.', { code: 'CATALOG_IS_DEFAULT' });
  }
}

/**
 * A category takes precedence, and product ids sent along with it are ignored. Ids that aren't in
 * this catalog drop out without an error, so the result may be shorter than the request or empty.
 */
function chosenProducts(store: Store, catalog: Row, body: Call['body']): Row[] {
  const category = optionalText(body, 'category_id');
  const ids = new Set(textList(body, 'product_ids'));
  if (!category && ids.size === 0) throw badRequest('Choose products or a category.');
  return productsOfCatalog(store, catalog.id).filter((product) =>
    category ? product.shelf_label_id === category : ids.has(String(product.id)),
  );
}

/** On its floor or in one of its vans. */
const isOnSaleAt = (store: Store, outlet: StoreRow, productId: string): boolean =>
  store
    .ofProduct('inventory_balances', productId)
    .filter((row) => row.store_id === outlet.id && row.quantity_base && !row.deleted_at)
    .map((row) => store.get('inventory_locations', String(row.location_id))?.location_type)
    .some((type) => type === 'floor' || type === 'agent_bag');

type MovePlan = ReturnType<typeof planMove>;

function planMove(store: Store, products: readonly Row[], target: Row) {
  const ids = products.map((product) => String(product.id));
  const outlets = outletsOfMerchant(store, String(target.merchant_id));
  // An outlet loses products if it sells from another catalog than the target and lists at least
  // one of them. With products A, B and C, an outlet that lists A and B enters with those two, and
  // one that lists none is left out.
  const losing = outlets
    .filter((outlet) => outlet.catalog_id !== target.id)
    .map((outlet) => ({ outlet, ids: ids.filter((id) => isListedAt(store, outlet.id, id)) }))
    .filter((entry) => entry.ids.length > 0);
  // Each product counts once, however many losing outlets have it on sale. If A is on the floor of
  // two of them and B of none, stranded is 1.
  const isStranded = (id: string) =>
    losing.some((entry) => entry.ids.includes(id) && isOnSaleAt(store, entry.outlet, id));
  return { ids, losing, gaining: outletsListingAll(store, target.id), stranded: ids.filter(isStranded).length };
}

/**
 * Writes the plan as it stands and checks nothing itself; rights and confirmations are the
 * caller's task. An empty plan moves nothing and answers with a count of 0.
 */
function move(write: Writer, store: Store, { ids, losing, gaining }: MovePlan, target: Row) {
  for (const id of ids) write.put('products', { id, catalog_id: target.id });
  // A losing outlet gives up only the products it listed, while each outlet that lists the whole
  // target catalog below gets all the moved ones.
  for (const { outlet, ids: listed } of losing)
    setListed(write, store, { storeId: outlet.id, isListed: false }, listed);
  for (const { id } of gaining) setListed(write, store, { storeId: id, isListed: true }, ids);
  return { moved_count: ids.length };
}
