/*
 * Registers the calls that list, show, edit and unlist products, tell what deleting one would
 * touch, and add sample products. Handlers go through the access helpers for the outlet or product
 * before their own reads and writes of the store. An edit runs through a fixed chain: version,
 * sent fields, codes in use, base unit, and then one change that writes the unit row, the product
 * and the costs that depend on it. A refusal on the way therefore leaves nothing half saved.
 */
import { randomUUID } from 'node:crypto';
import { chosenCategory } from '../../../src/lib/catalog/taxonomy/chosen';
import { endOfTypedDiscount } from '../../../src/lib/pricing/unit-price';
import { addBaseQuantities } from '../../../src/lib/quantities/base';
import { atNamedOutlet, atProduct, ownRow } from '../../auth/access';
import { keptByOutlet, outletKeepingProduct } from '../../auth/product-rights';
import { outletsOfMerchant } from '../../books/catalog/catalogs';
import { isListedAt } from '../../books/catalog/listings';
import { productsAtOutlet, productWithCode, receiveOpeningStock, unitsOf } from '../../books/catalog/products';
import { pieceIdOf, withEndOfSample } from '../../books/catalog/samples';
import { isLeaf } from '../../books/catalog/taxonomy';
import { discountOf } from '../../books/catalog/till-prices';
import { letCostsFollow, unitCostsOf } from '../../books/catalog/unit-prices';
import type { Json, Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest, conflict } from '../../http/errors';
import {
  asInput,
  type Input,
  optionalCents,
  optionalFlag,
  optionalNumber,
  optionalText,
  requiredCents,
  requiredText,
} from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

const SAMPLES = [
  { name: 'Sample rice 5 kg', sku: 'SAMPLE-RICE', price_cents: 12000, quantity: 20 },
  { name: 'Sample cooking oil 1 L', sku: 'SAMPLE-OIL', price_cents: 3800, quantity: 24 },
  { name: 'Sample drinking water 1.5 L', sku: 'SAMPLE-WATER', price_cents: 600, quantity: 60 },
];

/** What an outlet sells. */
export function productCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  routes.get('/products', (call) => {
    if (!call.query.get('store_id')) throw badRequest('Ask with store_id.');
    const { outlet } = atNamedOutlet(services, call);
    // With envelope=1 the caller gets the listing and sell-option rows themselves, stamped with
    // the server's time, instead of the finished product list.
    if (call.query.get('envelope') === '1')
      return { ...listingsOf(store, outlet.id), complete: true, as_of: now().toISOString() };
    // Listings whose product is absent, deleted or in another catalog than the outlet's drop out.
    // Absent ones must go first, because the next filter reads columns of the product.
    const listed = store
      .ofOutlet('store_products', outlet.id)
      .map((listing) => store.get('products', String(listing.product_id)))
      .filter((product) => product !== undefined)
      .filter((product) => !product.deleted_at && product.catalog_id === outlet.catalog_id)
      .sort((a, b) => String(a.name).localeCompare(String(b.name)));
    return productsAtOutlet(store, outlet.id, listed);
  });

  routes.get('/products/:productId', (call) => {
    const { outlet, product } = atProduct(services, call, 'products:read');
    return productsAtOutlet(store, outlet.id, [product])[0];
  });

  // What goes with it once it is deleted: that takes it off every outlet, warehouse and van.
  routes.get('/products/:productId/delete-impact', (call) => {
    const { product, user } = atProduct(services, call, 'products:delete');
    const keeper = outletKeepingProduct(store, user.id, product);
    // A sale can hold the product on several lines and must count once: lines of sales A, A and B
    // give two sales.
    const saleIds = new Set(store.having('sale_items', 'product_id', product.id).map((line) => String(line.sale_id)));
    const sales = [...saleIds].map((id) => store.get('sales', id)).filter((sale) => sale && !sale.deleted_at);
    const held = store.having('inventory_balances', 'product_id', product.id).filter((row) => !row.deleted_at);
    // A sale with a negative total stays out of salesCount but can still count as an open order.
    // The refusal is null unless an outlet was found that keeps the product.
    return {
      salesCount: sales.filter((sale) => Number(sale?.total_cents) >= 0).length,
      stockQuantity: addBaseQuantities(held.map((row) => Number(row.quantity_base))),
      sellers: outletsOfMerchant(store, String(product.merchant_id))
        .filter((outlet) => isListedAt(store, outlet.id, product.id))
        .map(({ name }) => name),
      refusal: keeper ? keptByOutlet(keeper, product) : null,
      openOrdersCount: sales.filter((sale) => sale?.lifecycle_status === 'open').length,
    };
  });

  routes.put('/products/:productId', (call) => {
    const { outlet, user, product } = atProduct(services, call, 'products:update');
    // No figure like others: since the server came back from a copy, a version is as large as a time.
    if ((call.body.version ?? product.version) !== product.version) {
      // A body without a version is compared with the stored one itself and passes. A sent 3
      // against a stored 4 ends here.
      throw conflict('This product was changed elsewhere. Look at it again, then save.', { code: 'VERSION_CONFLICT' });
    }
    // Holds the sent fields and no others, so the "in" checks below can tell a field that was left
    // out from one that was cleared to null.
    const changes = productChanges(call.body, now());
    // Runs before anything is written, and in the order of CODES: if both codes are taken, the
    // answer names the SKU.
    for (const [column, word, code] of CODES) {
      const other = productWithCode(store, outlet.merchant_id, column, changes[column], product.id);
      if (other) throw conflict(`${other.name} has this ${word} already.`, { code });
    }
    const baseId = changes.base_uom_id ?? product.base_uom_id;
    // The unit may have no row of its own. That is refused when the caller asks for a new base
    // unit; otherwise the product is still saved and the write to the unit row is skipped.
    const base = unitsOf(store, product.id).find((unit) => unit.uom_id === baseId);
    if (changes.base_uom_id && !base) throw badRequest('This product has no such unit.');
    return store.change({ userId: user.id }, (write) => {
      // Tills read price and cost from the base unit first.
      const ofBase = {
        ...('price_cents' in changes && { sell_price_cents: changes.price_cents }),
        ...('cost_cents' in changes && { buy_cost_cents: changes.cost_cents }),
      };
      // Taken ahead of the writes, so that it holds the costs from before this edit;
      // letCostsFollow needs them.
      const before = unitCostsOf(store, product);
      // A put merges into the stored row, so the id and the changed prices are enough. A sent
      // price of 500 without a cost gives just sell_price_cents 500 and leaves the unit's cost
      // alone.
      if (base && Object.keys(ofBase).length > 0) write.put('product_uom_stacks', { id: base.id, ...ofBase });
      const discount = endOfTypedDiscount(discountOf(product), product.base_uom_id, baseId);
      // Later entries win on a shared column: the caller's changes come after the discount, and
      // the id comes last.
      const saved = write.put('products', {
        ...discount,
        ...withEndOfSample(product, changes),
        id: product.id,
      });
      // Runs when a cost was sent, even one cleared to null. The base unit is passed as typed,
      // since its cost was given by hand.
      if ('cost_cents' in changes) letCostsFollow(write, store, product.id, { before, typed: [baseId] });
      return saved;
    });
  });

  // Only takes it off the outlet's list, as a pushed listing does.
  routes.delete('/products/:productId', (call) => {
    const { outlet } = atNamedOutlet(services, call, ['products:delete', 'products:update']);
    const product = ownRow(store, outlet, 'products', call.params.productId, 'product');
    // The product row isn't written, so the listings at other outlets stay as they are.
    store.change({}, (write) =>
      write.put('store_products', { store_id: outlet.id, product_id: product.id, is_active: false }),
    );
    return { success: true };
  });

  routes.post('/stores/:storeId/seed-products', (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'products:create');
    // Looks at the whole merchant, not just this outlet. Once one outlet has all the samples,
    // seeding a second outlet of the same merchant adds none.
    const own = store.all('products').filter((row) => row.merchant_id === outlet.merchant_id && !row.deleted_at);
    // The SKUs in SAMPLES are in capitals, so stored ones are trimmed and raised before comparing:
    // " sample-oil " counts as present. With rice and oil there, just the water is added.
    const missing = SAMPLES.filter(({ sku }) => !own.some((row) => String(row.sku).trim().toUpperCase() === sku));
    const products = store.change({}, (write) =>
      missing.map(({ quantity, ...sample }): Row => {
        const productId = randomUUID();
        const owners = { store_id: outlet.id, merchant_id: outlet.merchant_id, catalog_id: outlet.catalog_id };
        const product = write.put('products', {
          id: productId,
          ...owners,
          ...sample,
          base_uom_id: pieceIdOf(store),
          is_active: true,
        });
        write.put('store_products', { store_id: outlet.id, product_id: productId, is_active: true });
        // The quantity was split off the sample above because it isn't a column of the product: it
        // is booked as stock here and returned as stock_quantity.
        receiveOpeningStock(write, store, { storeId: outlet.id, productId, quantity, by: user.id });
        return { ...product, stock_quantity: quantity };
      }),
    );
    return { message: `${products.length} sample products added.`, count: products.length, products };
  });
}

/**
 * Column, word for the message and error code. It may stand below productCalls because a handler
 * reads it when a request comes in, after the module has loaded.
 */
const CODES = [
  ['sku', 'SKU', 'SKU_EXISTS'],
  ['barcode', 'barcode', 'BARCODE_EXISTS'],
] as const;

/**
 * The keys are also the list of what a caller may edit. Apart from the category fields, a body key
 * that isn't named here is ignored, so a new editable column needs its reader here.
 */
const FIELD_READERS: Record<string, (body: Input, key: string) => Json | undefined> = {
  name: requiredText,
  description: optionalText,
  sku: optionalText,
  barcode: optionalText,
  price_cents: requiredCents,
  cost_cents: optionalCents,
  // A flag that is sent but reads as nothing counts as active, where the other readers would leave
  // null.
  is_active: (body, key) => optionalFlag(body, key) ?? true,
  low_stock_threshold: (body, key) => optionalNumber(body, key, { min: 0 }),
  shelf_label_id: optionalText,
  base_uom_id: requiredText,
};

/**
 * A reader runs when its key is in the body, so a required name may be left out of an edit but not
 * sent empty. { sku: 'A1', other: 1 } gives { sku: 'A1' }.
 */
function productChanges(body: Input, now: Date): Row {
  const sent = Object.entries(FIELD_READERS).filter(([key]) => key in body);
  const fields = Object.fromEntries(sent.map(([key, read]) => [key, read(body, key) ?? null]));
  return { ...fields, ...('taxonomy_leaf_id' in body && categoryOf(body, now)) };
}

/** A category comes with the details that it asks for. */
function categoryOf(body: Input, now: Date): Row {
  // An empty value clears the category: it skips the check for a leaf, and the details below
  // become {}. Details sent without a category are dropped, so none stay behind from the former
  // one.
  const subcategoryId = optionalText(body, 'taxonomy_leaf_id');
  if (subcategoryId && !isLeaf(subcategoryId)) throw badRequest('That category is not on offer. Choose again.');
  const specSchemaVersion = optionalNumber(body, 'spec_schema_version', { min: 0 });
  return {
    ...chosenCategory({ subcategoryId, specSchemaVersion }, now.toISOString()),
    spec_values: (subcategoryId && asInput(body.spec_values)) || {},
  };
}

/**
 * Each listing also says whether its product is active. A product that isn't found, or has no such
 * flag, counts as active.
 */
function listingsOf(store: Store, storeId: string) {
  const ofOutlet = (table: string) => store.ofOutlet(table, storeId).filter((row) => !row.deleted_at);
  return {
    listings: ofOutlet('store_products').map((listing) => ({
      ...listing,
      product_is_active: store.get('products', String(listing.product_id))?.is_active ?? true,
    })),
    sell_options: ofOutlet('store_product_sell_options'),
  };
}
