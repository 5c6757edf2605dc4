/*
 * Takes products from a shared library or a typed list into a merchant's catalog. The library and
 * normalize routes only read and prepare, and the profile routes keep one setting per merchant.
 * Publishing does the writing: it first checks the request id, catalog, codes, units, twin and
 * stock, and then stores product, units, listings, opening stock and the request id in one change.
 * That stored id is what makes a repeated request fail instead of making a second product. It also
 * records the session, by which a look-alike from another device is told from one's own.
 */
import { randomUUID } from 'node:crypto';
import { skuLetters } from '../../../src/lib/catalog/product-codes';
import { barcodeKey } from '../../../src/lib/intake/library';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '../../../src/lib/stock/low-stock';
import { atMerchant, atNamedOutlet } from '../../auth/access';
import { may } from '../../auth/roles';
import { catalogsOf } from '../../books/catalog/catalogs';
import { outletsListingAll } from '../../books/catalog/listings';
import { readPack } from '../../books/catalog/pack-reading';
import { libraryBarcode, libraryFacets, searchProductLibrary } from '../../books/catalog/product-library';
import { productWithCode, receiveOpeningStock, unitsOf } from '../../books/catalog/products';
import { isLeaf } from '../../books/catalog/taxonomy';
import { refuseClosedPlace } from '../../books/stock/serving';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import {
  type Input,
  inputList,
  oneOf,
  optionalCents,
  optionalFlag,
  optionalName,
  optionalNumber,
  optionalText,
  requiredName,
  requiredNumber,
} from '../../http/input';
import { queryInput } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const IMPORT = ['products:import', 'products:create'];
const PROFILES = ['single', 'packs', 'weighed', 'mix'] as const;
const MOST_ROWS = 50;
const MOST_LEVELS = 7;

/** Many products at once: the library to pick from, and each picked or typed product on its way into a catalog. */
export function productIntakeCalls(routes: Router, services: Services): void {
  const { store } = services;

  // The outlet that the call names must belong to the merchant in the path; otherwise it is
  // answered as if it didn't exist.
  function atIntake(call: Call, right: string | string[]) {
    const at = atNamedOutlet(services, call, right);
    if (at.outlet.merchant_id !== call.params.merchantId) throw notFound('There is no such outlet.');
    return at;
  }

  routes.get('/merchants/:merchantId/product-intake/library', (call) => {
    const { outlet } = atMerchant(services, call, IMPORT);
    const query = queryInput(call);
    // Missing, zero or unreadable limits become 50, and the rest is held between 1 and 100: "500"
    // gives 100, "-5" gives 1, "12.7" gives 12.
    const limit = Math.min(100, Math.max(1, Math.trunc(Number(query.limit)) || 50));
    // A cursor is a position in the filtered list and goes before the page number. Without one,
    // page 3 at a limit of 50 starts at 100.
    const from = Math.max(0, Number(query.cursor) || (Number(query.page || 1) - 1) * limit);
    const allCountries = query.all_countries === 'true';
    // Barcodes are compared by their key on both sides. Deleted products and barcodes without a
    // key add nothing.
    const sold = new Set(
      store
        .having('products', 'catalog_id', query.catalog_id)
        .flatMap((row) => (row.deleted_at ? [] : (barcodeKey(row.barcode) ?? []))),
    );
    const search = {
      merchantId: outlet.merchant_id,
      text: optionalText(query, 'q') ?? '',
      channelId: optionalText(query, 'channel_id'),
      categoryId: optionalText(query, 'category_id'),
      allCountries,
    };
    // Entries already in the catalog are marked and, if asked, hidden before the page is cut.
    // Cutting first would leave pages short and make the cursor miscount.
    const found = searchProductLibrary(store, search)
      .map((entry) => ({ ...entry, in_catalog: sold.has(barcodeKey(entry.barcode) ?? '') }))
      .filter((entry) => query.hide_added !== 'true' || !entry.in_catalog);
    // With 120 found and a limit of 50 the cursors are "50", "100" and then null.
    const next = from + limit;
    return {
      products: found.slice(from, next),
      next_cursor: next < found.length ? String(next) : null,
      has_more: next < found.length,
      country: 'GH',
      all_countries: allCountries,
      ...(query.facets !== 'none' && { facets: libraryFacets(store, search) }),
    };
  });

  routes.get('/merchants/:merchantId/product-intake/profile', (call) => {
    const { outlet } = atMerchant(services, call, IMPORT);
    return {
      profile: store.get('intake_profiles', outlet.merchant_id)?.profile ?? null,
      reviewed_unit_flags: true,
    };
  });

  routes.patch('/merchants/:merchantId/product-intake/profile', (call) => {
    const { outlet, user, member } = atMerchant(services, call, IMPORT);
    // How everybody's products begin isn't for whoever may import a few.
    if (!may(member, 'settings:update') && member.role !== 'manager') throw forbidden('Your role does not allow this.');
    const profile = oneOf(call.body, 'profile', PROFILES);
    // The merchant's id is also the row's id, so a new choice replaces the old one and there is
    // one profile per merchant.
    store.change({ userId: user.id }, (write) =>
      write.put('intake_profiles', { id: outlet.merchant_id, merchant_id: outlet.merchant_id, profile }),
    );
    return { profile };
  });

  routes.post('/merchants/:merchantId/product-intake/normalize', (call) => {
    atIntake(call, IMPORT);
    // Rows after the fiftieth are left out without an error, so a longer list has to come in
    // parts.
    const rows = inputList(call.body, 'rows').slice(0, MOST_ROWS);
    return {
      rows: rows.map((row) =>
        readPack({
          ref: requiredName(row, 'ref'),
          name: optionalName(row, 'name', 240) ?? '',
          uom: optionalName(row, 'uom'),
          packaging: optionalName(row, 'packaging'),
          price: optionalNumber(row, 'price'),
          unitPrice: optionalNumber(row, 'unit_price'),
        }),
      ),
    };
  });

  routes.post('/merchants/:merchantId/product-intake/publish', (call) => {
    const { outlet, user, member, session } = atIntake(call, IMPORT);
    const { body } = call;
    const requestId = requiredName(body, 'request_id');
    // The client's request id is the key of the row. The merchant is compared before anything is
    // told, so the product id of another merchant's request isn't given away.
    const before = store.get('intake_requests', requestId);
    if (before && before.merchant_id !== outlet.merchant_id) throw notFound('There is no such request.');
    // Its first answer got lost.
    if (before)
      throw conflict('This product was imported before.', {
        code: 'INTAKE_ALREADY_IMPORTED',
        product_id: before.product_id,
      });

    const catalog = catalogsOf(store, outlet.merchant_id).find(({ id }) => id === body.catalog_id);
    if (!catalog) throw notFound('There is no such catalog.');
    const wanted = productOf(body, store, outlet);
    const levels = levelsOf(body, store);
    // Looked for only when the caller asks with unless_in_catalog. Without the flag, a second
    // product of the same name and pack goes through.
    const twin =
      optionalFlag(body, 'unless_in_catalog') && twinOf(store, String(catalog.id), wanted, levels, session.id);
    if (twin)
      throw conflict(`${twin.name} is in this catalog already.`, {
        code: 'NAME_EXISTS',
        existing_id: twin.id,
        existing_name: twin.name,
      });
    // The right to adjust stock, the outlet's catalog and the named place matter only above zero.
    // With 0 or no quantity, a location that was sent isn't even looked up.
    const quantity = optionalNumber(body, 'stock_quantity', { min: 0, max: 999_999.9999 }) ?? 0;
    if (quantity > 0 && !may(member, 'inventory:adjust'))
      throw forbidden('Opening stock needs the right to adjust stock.', { permission: 'inventory:adjust' });
    if (quantity > 0 && outlet.catalog_id !== catalog.id)
      throw conflict(`${outlet.name} doesn’t sell from this catalog, so it can’t keep stock of it.`, {
        code: 'NOT_IN_CATALOG',
      });
    const locationId = quantity > 0 ? placeNamed(store, outlet, optionalText(body, 'location')) : undefined;

    // Nothing is awaited between the lookup of the request id and this call, so two equal requests
    // to one process can't both pass the lookup. The refusals above come before the first write.
    return store.change({ userId: user.id }, (write) => {
      const productId = randomUUID();
      // levelsOf has made sure that there is a last level and that its factor is 1.
      const base = levels.at(-1);
      // The product carries the base unit's price and cost. If only the box has a price, say
      // 54,000, the product's own price is 0 and the box keeps its price in its stack row.
      const product = write.put('products', {
        ...wanted,
        id: productId,
        store_id: outlet.id,
        merchant_id: outlet.merchant_id,
        catalog_id: catalog.id,
        base_uom_id: base?.uom_id ?? null,
        price_cents: base?.sell_price_cents ?? 0,
        cost_cents: base?.buy_cost_cents ?? null,
        tracking_type: 'none',
        is_active: true,
      });
      for (const [index, level] of levels.entries())
        write.put('product_uom_stacks', stackOf(productId, level, index, levels.length));
      // Outlets that list everything in the catalog get the product at once, and so does the
      // importing outlet if it sells from this catalog. The set keeps an outlet that qualifies
      // both ways from being written twice.
      const listing = new Set(outletsListingAll(store, catalog.id).map(({ id }) => id));
      if (outlet.catalog_id === catalog.id) listing.add(outlet.id);
      for (const store_id of listing) write.put('store_products', { store_id, product_id: productId, is_active: true });
      // The quantity is in base units: 12 with a box of 6 means 12 pieces, not 12 boxes.
      if (quantity > 0)
        receiveOpeningStock(write, store, { storeId: outlet.id, productId, quantity, by: user.id, locationId });
      // Part of the same change as the product, because it is what a repeat is recognised by.
      // twinOf reads the session_id later.
      write.put('intake_requests', {
        id: requestId,
        merchant_id: outlet.merchant_id,
        product_id: productId,
        session_id: session.id,
      });
      const uom_stacks = unitsOf(store, productId);
      return { product: { ...product, uom_stacks }, units: levels.map(({ unit }) => unit) };
    });
  });
}

/**
 * The same name and pack, from another device: two people may bring in one list at once, before either till has heard of the
 * other's products. What one list has twice, its own device has asked about.
 */
function twinOf(store: Store, catalogId: string, { name }: Row, levels: readonly Level[], sessionId: string) {
  // The 1 stands in when there are no units, so a product without stack rows compares like one
  // sold by the piece.
  const largest = (units: readonly number[]) => Math.max(1, ...units);
  const pack = largest(levels.map(({ factor }) => factor));
  // Products that this same session imported never count as twins.
  const isOwn = ({ id }: Row) =>
    store.ofProduct('intake_requests', String(id)).some(({ session_id }) => session_id === sessionId);
  // Names must match exactly, and so must the largest factor: a box of 6 and a box of 12 under one
  // name are different products.
  return store
    .having('products', 'name', name)
    .filter((row) => row.catalog_id === catalogId && !row.deleted_at && !isOwn(row))
    .find(({ id }) => largest(unitsOf(store, id).map((unit) => Number(unit.conversion_factor))) === pack);
}

/** Free codes for a product that comes without any. */
function newCodes(store: Store, merchantId: string, name: string) {
  const letters = skuLetters(name);
  const codesAt = (number: number) => ({
    sku: `${letters}-${number}`,
    barcode: libraryBarcode('GH', 100_000 + number),
  });
  // One number makes both codes, so it is free only if neither the SKU nor the barcode is in use
  // at this merchant.
  const isTaken = ({ sku, barcode }: ReturnType<typeof codesAt>) =>
    productWithCode(store, merchantId, 'sku', sku, null) ||
    productWithCode(store, merchantId, 'barcode', barcode, null);
  // Starts after the count of the merchant's products, deleted ones included, to keep the search
  // short. With 41 products it tries 42 first, giving a SKU that ends in -42 and a barcode made
  // from 100042, and goes up until both are free.
  let number = store.having('products', 'merchant_id', merchantId).length + 1;
  while (isTaken(codesAt(number))) number += 1;
  return codesAt(number);
}

function productOf(body: Input, store: Store, outlet: StoreRow): Row {
  const name = requiredName(body, 'name', 240);
  const given = { sku: optionalName(body, 'sku'), barcode: optionalName(body, 'barcode') };
  // The barcode comes first, so a product that clashes on both is refused for its barcode.
  for (const column of ['barcode', 'sku'] as const) {
    const other = productWithCode(store, outlet.merchant_id, column, given[column], null);
    if (other)
      throw conflict(`${other.name} has this ${column === 'sku' ? 'SKU' : 'barcode'} already.`, {
        code: column === 'sku' ? 'SKU_EXISTS' : 'BARCODE_EXISTS',
        existing_id: other.id,
        existing_name: other.name,
      });
  }
  const leaf = optionalText(body, 'taxonomy_leaf_id');
  if (leaf && !isLeaf(leaf)) throw badRequest('That category is not on offer. Choose again.');
  const shelf = optionalText(body, 'shelf_label_id');
  // Shelves belong to one outlet, so an id from another outlet is refused like one that doesn't
  // exist.
  if (shelf && store.get('product_categories', shelf)?.store_id !== outlet.id)
    throw badRequest(`There is no such shelf at ${outlet.name}.`);
  // Codes are made as soon as one is missing, but a given code is kept: with a SKU and no barcode,
  // only the made barcode is used.
  const made = given.sku && given.barcode ? given : newCodes(store, outlet.merchant_id, name);
  return {
    name,
    sku: given.sku ?? made.sku ?? null,
    barcode: given.barcode ?? made.barcode ?? null,
    shelf_label_id: shelf ?? null,
    low_stock_threshold: optionalNumber(body, 'low_stock_threshold', { min: 0 }) ?? DEFAULT_LOW_STOCK_THRESHOLD,
    tax_exempt: optionalFlag(body, 'tax_exempt') ?? false,
    classification_status: leaf ? 'classified' : 'pending',
    ...(leaf && { taxonomy_leaf_id: leaf }),
  };
}

/**
 * One pack size as sent and checked, with factor counting the base units in it. A null price means
 * none was given, and is_fractional stays undefined when it wasn't sent, so that stackOf can leave
 * the column out.
 */
interface Level {
  uom_id: string;
  unit: Row;
  name: string;
  factor: number;
  sell_price_cents: number | null;
  buy_cost_cents: number | null;
  is_fractional: boolean | undefined;
  allow_selling: boolean;
}

/** Outermost first; the last is the base unit. */
function levelsOf(body: Input, store: Store): Level[] {
  const levels = inputList(body, 'levels').map((level): Level => {
    const unit = store.get('global_units', requiredName(level, 'uom_id'));
    if (!unit) throw badRequest('There is no such unit.', { errors: { levels: 'a known unit' } });
    return {
      uom_id: String(unit.id),
      unit,
      name: requiredName(level, 'name', 40),
      factor: requiredNumber(level, 'factor', { min: 1 }),
      sell_price_cents: optionalCents(level, 'sell_price_cents') ?? null,
      buy_cost_cents: optionalCents(level, 'buy_cost_cents') ?? null,
      is_fractional: optionalFlag(level, 'is_fractional'),
      allow_selling: optionalFlag(level, 'allow_selling') ?? true,
    };
  });
  // One to seven levels, ending in factor 1: factors 6, 1 pass, while 1, 6 or a lone 6 fail. An
  // empty list has no last level and fails too.
  const isSound = levels.length > 0 && levels.length <= MOST_LEVELS && levels.at(-1)?.factor === 1;
  if (!isSound || new Set(levels.map(({ uom_id }) => uom_id)).size < levels.length)
    throw badRequest('Each unit stands once, the smallest last.', { errors: { levels: 'different units' } });
  // A price of 0 counts as no price here, and a price on a unit that isn't sold doesn't help.
  if (!levels.some(({ allow_selling, sell_price_cents }) => allow_selling && sell_price_cents))
    throw badRequest('Choose at least one unit to sell, with a price.', { errors: { levels: 'a price' } });
  return levels;
}

/**
 * Display order runs against the position in the list: of box and piece, the box gets 1 and the
 * piece 0. A single level is base and outermost at once, so it becomes the default for selling and
 * for buying.
 */
function stackOf(productId: string, level: Level, index: number, count: number): Row {
  const isBase = index === count - 1;
  // What remains in "prices" is uom_id, sell_price_cents and buy_cost_cents, which go into the row
  // under the same names.
  const { unit, name, factor, is_fractional, allow_selling, ...prices } = level;
  return {
    ...prices,
    id: randomUUID(),
    product_id: productId,
    conversion_factor: factor,
    display_name: unit.name === name ? null : name,
    display_order: count - 1 - index,
    allow_selling,
    allow_buying: true,
    is_default_sell: isBase,
    is_default_pos: isBase,
    is_default_marketplace: isBase,
    // Goods come in by the largest pack.
    is_default_buy: index === 0,
    ...(is_fractional !== undefined && { is_fractional }),
  };
}

/** A place by its id, or by the name that a list gives it. */
function placeNamed(store: Store, outlet: StoreRow, named: string | undefined): string | undefined {
  if (!named) return undefined;
  const word = named.toLowerCase();
  // A warehouse of the merchant serves any of its outlets, other places only their own. An id has
  // to match exactly, a name in any case: "BACK ROOM" finds "Back room".
  const place = store
    .having('inventory_locations', 'merchant_id', outlet.merchant_id)
    .filter((row) => row.location_type === 'warehouse' || row.store_id === outlet.id)
    .find((row) => !row.deleted_at && (row.id === named || String(row.name).toLowerCase() === word));
  if (!place) throw badRequest(`“${named}” is no place of ${outlet.name}.`, { errors: { location: 'a known place' } });
  refuseClosedPlace(store, outlet, place);
  return String(place.id);
}
