import { PRODUCT_FIELDS, PRODUCT_HOME } from '../../../src/lib/catalog/product-payload';
import { chosenCategory } from '../../../src/lib/catalog/taxonomy/chosen';
import { calculateDiscountPercent } from '../../../src/lib/pricing/unit-price';
import { PRODUCT_KEPT_CODE } from '../../../src/lib/sync/push/push-rejection';
import { outletsAllowing } from '../../auth/access';
import { keptByOutlet, outletKeepingProduct } from '../../auth/product-rights';
import { may } from '../../auth/roles';
import { showFirstImage } from '../../books/catalog/images';
import { outletsListingAll } from '../../books/catalog/listings';
import {
  catalogPriceOf,
  LONGEST_UNIT,
  outletFigures,
  productWithCode,
  receiveOpeningStock,
  retireProduct,
  unitsOf,
} from '../../books/catalog/products';
import { removeSampleStock, withEndOfSample } from '../../books/catalog/samples';
import { isLeaf } from '../../books/catalog/taxonomy';
import { letCostsFollow, unitCostsOf } from '../../books/catalog/unit-prices';
import { isFigure, type Row } from '../../data/rows';
import { keyOf } from '../../data/tables';
import { type Input, optionalName, pickColumns, requiredName } from '../../http/input';
import { type Books, type Entity, type Operation, Refused } from '../operation';
import { denied } from '../rights';
import { columnsOf, currentRow, putPayload, refuseForeignRow, requireRealId, rowOf, waitFor } from '../rules';

const products: Entity = {
  permission: ({ kind }) => `products:${kind === 'upsert' ? 'update' : kind}`,
  apply(operation, books) {
    const { payload, entityId, outlet } = operation;
    requireRealId(entityId);
    const before = currentRow({ table: 'products', key: entityId }, operation, books);
    if (operation.kind === 'delete' && before?.is_demo)
      removeSampleStock(books.write, books.store, outlet.id, entityId);
    if (operation.kind === 'delete') return before && retire(operation, books);
    if (!before && operation.kind === 'update')
      throw new Refused('PRODUCT_PATCH_REJECTED', 'There is no such product.');

    const named = payload.changed_fields;
    const edited = Array.isArray(named) ? PRODUCT_FIELDS.filter((field) => named.includes(field)) : PRODUCT_FIELDS;
    const columns = pickColumns(columnsOf(payload), before ? edited : [...PRODUCT_HOME, ...PRODUCT_FIELDS]);
    // A device keeps the tree for long: the product stays, and waits for a category that there is.
    if (columns.taxonomy_leaf_id != null && !isLeaf(columns.taxonomy_leaf_id))
      Object.assign(columns, chosenCategory({}, operation.queuedAt), { spec_values: {} });
    if (!before && !columns.name) throw new Refused('23502', 'A product needs a name.');
    refuseTakenCode('sku', 'SKU_EXISTS', columns, operation, books);
    refuseTakenCode('barcode', 'BARCODE_EXISTS', columns, operation, books);
    const row = books.write.put('products', {
      ...(!before && { catalog_id: outlet.catalog_id ?? null, store_id: outlet.id }),
      ...withEndOfSample(before, columns),
      id: entityId,
      merchant_id: outlet.merchant_id,
    });
    if ('discount_price_cents' in columns || 'discount_percentage' in columns)
      refuseAboveCap(row, before, outlet.id, books);
    const home = (payload.list_at_store ?? payload.listAtStore) === false ? [] : [outlet.id];
    if (!before)
      listAt([...home, ...otherOutletsAllowed(operation, books), ...followers(row, operation, books)], row, books);
    // Where the opening stock travels as a movement of its own, the record says 0.
    const quantity = payload.stock_quantity;
    if (!before && isFigure(quantity) && quantity > 0) {
      receiveOpeningStock(books.write, books.store, {
        storeId: outlet.id,
        productId: entityId,
        quantity,
        by: operation.author.id,
      });
    }
    return { row };
  },
};

/** A discount that stood before is left alone: the cap may be newer than it. */
function refuseAboveCap(product: Row, before: Row | undefined, storeId: string, { store }: Books): void {
  const cap = store.get('store_settings', storeId)?.max_product_discount_percent;
  const { discount_price_cents: cents, discount_percentage: percentage } = product;
  if (!isFigure(cap) || cap <= 0) return;
  if (cents === before?.discount_price_cents && percentage === before?.discount_percentage) return;
  // Older tills charge the price that was sent beside a percentage: it is one of the catalog's price, at every outlet.
  const base = unitsOf(store, product.id).find((unit) => unit.uom_id === product.base_uom_id) ?? {};
  const listCents = percentage ? catalogPriceOf(product, base) : outletFigures(store, storeId)(product).price_cents;
  const byPrice = Number(cents) > 0 ? calculateDiscountPercent(Number(listCents), Number(cents)) : 0;
  if (Math.max(byPrice, Number(percentage) || 0) <= cap) return;
  throw new Refused('DISCOUNT_CAP_EXCEEDED', `In-store discounts cannot exceed ${cap}% for this store.`, {
    retryable: false,
  });
}

function retire({ entityId, queuedAt, author }: Operation, { store, write }: Books) {
  const product = store.get('products', entityId);
  const keeper = product && !product.deleted_at && outletKeepingProduct(store, author.id, product);
  if (keeper) throw new Refused(PRODUCT_KEPT_CODE, keptByOutlet(keeper, product), { non_retriable: true });
  return { row: retireProduct(write, store, entityId, { userId: author.id, at: queuedAt }) };
}

function otherOutletsAllowed({ payload, author, outlet }: Operation, { store }: Books): string[] {
  const allowed = outletsAllowing(store, author.id, outlet.merchant_id, 'products:create');
  return textList(payload.also_list_at_store_ids).filter((asked) => allowed.some(({ id }) => id === asked));
}

/** Other outlets that sell whatever comes into their catalog. At its own the author decides. */
const followers = (product: Row, { outlet }: Operation, { store }: Books): string[] =>
  outletsListingAll(store, product.catalog_id).flatMap(({ id }) => (id === outlet.id ? [] : [id]));

function listAt(storeIds: string[], product: Row, { store, write }: Books): void {
  for (const storeId of new Set(storeIds)) {
    if (store.get('stores', storeId)?.merchant_id !== product.merchant_id) continue;
    write.put('store_products', { store_id: storeId, product_id: product.id, is_active: true });
  }
}

function refuseTakenCode(
  column: 'sku' | 'barcode',
  code: string,
  columns: Row,
  { entityId, outlet }: Operation,
  { store }: Books,
): void {
  const taken = productWithCode(store, outlet.merchant_id, column, columns[column], entityId);
  if (taken) {
    throw new Refused(code, `Another product has this ${column === 'sku' ? 'SKU' : 'barcode'}.`, {
      existing_name: taken.name ?? null,
      retryable: false,
    });
  }
}

const textList = (value: unknown) =>
  Array.isArray(value) ? value.filter((entry): entry is string => typeof entry === 'string') : [];

const categories: Entity = {
  permission: () => 'products:update',
  apply(operation, books) {
    const { payload, entityId, outlet } = operation;
    const named = books.store.get('product_categories', entityId) && payload.changed_fields;
    const columns = columnsOf(payload);
    return {
      row: putPayload('product_categories', operation, books, {
        store_id: outlet.id,
        ...(Array.isArray(named) ? pickColumns(columns, [...named.map(String), 'updated_at']) : columns),
        id: entityId,
      }),
    };
  },
};

/** Rows that hang on a product: its packs, tiers and pictures. */
const productPart = (table: string, permission = 'products:update'): Entity => ({
  permission: () => permission,
  apply(operation, books) {
    const { payload, entityId } = operation;
    const dropsAll = table === 'product_images' && payload.delete_all === true;
    const productId = dropsAll ? payload.id : (payload.product_id ?? books.store.get(table, entityId)?.product_id);
    refuseForeignRow('products', productId, operation, books);
    if (!rowOf('products', productId, operation, books)) throw waitFor('products', productId);
    if (dropsAll) {
      dropImages(productId, operation, books);
      showFirstImage(books.write, books.store, productId);
      return undefined;
    }
    // A picture whose id is the image host's is queued under its product's.
    const id = entityId === productId ? (payload.id ?? entityId) : entityId;
    // A photo that still waits on its device is moved or deleted there alone.
    if (table === 'product_images' && !payload.image_url && !books.store.get(table, String(id))) return undefined;
    const keep = payload.keep_tier_ids;
    const row = putPayload(table, operation, books, {
      ...(payload.thumbnail_url && { image_thumbnail_url: payload.thumbnail_url }),
      ...columnsOf(payload, ['keep_tier_ids', 'costs_follow']),
      id,
      product_id: productId,
    });
    if (table === 'product_price_tiers' && Array.isArray(keep)) dropOtherTiers(row, keep, operation, books);
    if (table === 'product_images') showFirstImage(books.write, books.store, productId);
    return { row };
  },
});

const tierRows = productPart('product_price_tiers');

/** Volume prices of the catalog, of this outlet, or of a price book: each has its own people. */
const tiers: Entity = {
  ...tierRows,
  apply(operation, books) {
    const known = books.store.get('product_price_tiers', operation.entityId);
    for (const tier of [known, operation.payload]) {
      if (tier?.store_id && tier.store_id !== operation.outlet.id) throw denied('products:update');
      if (tier?.price_book_id && !may(operation.member, 'price_books:update')) throw denied('price_books:update');
    }
    return tierRows.apply(operation, books);
  },
};

const unitRows = productPart('product_uom_stacks');

const units: Entity = {
  ...unitRows,
  apply(operation, books) {
    const factor = operation.payload.conversion_factor;
    if (factor != null && !(isFigure(factor) && factor > 0))
      throw new Refused('INVALID_AMOUNT', 'A pack must hold more than nothing.', { retryable: false });
    // The till's conclusion. The server has drawn its own from the typed cost, by what others have changed meanwhile.
    if (operation.payload.cost_followed) return undefined;
    const { store, write } = books;
    const product = operation.payload.costs_follow && store.get('products', String(operation.payload.product_id));
    const before = product ? unitCostsOf(store, product) : [];
    const saved = unitRows.apply(operation, books);
    const unit = store.get('product_uom_stacks', operation.entityId);
    if (product) letCostsFollow(write, store, product.id, { before, typed: [unit?.uom_id] });
    dropTwins(unit, operation, books);
    takeDefaults(unit, operation, books);
    return saved;
  },
};

/** Two tills may each have chosen another default without knowing of each other. The later choice holds. */
function takeDefaults(chosen: Row | undefined, { payload }: Operation, { store, write }: Books): void {
  if (!chosen || chosen.deleted_at) return;
  for (const flag of ['is_default_buy', 'is_default_sell', 'is_default_pos', 'is_default_marketplace']) {
    const others = payload[flag] ? unitsOf(store, chosen.product_id) : [];
    for (const { id, ...other } of others)
      if (id !== chosen.id && other[flag]) write.put('product_uom_stacks', { id, [flag]: false });
  }
}

/** Two tills may have added the same unit without knowing of each other. A product has each unit once: the later one. */
function dropTwins(saved: Row | undefined, { queuedAt }: Operation, { store, write }: Books): void {
  if (!saved || saved.deleted_at) return;
  const twins = unitsOf(store, saved.product_id).filter(({ id, uom_id }) => id !== saved.id && uom_id === saved.uom_id);
  for (const { id } of twins) write.put('product_uom_stacks', { id, deleted_at: queuedAt });
}

function dropImages(productId: unknown, { queuedAt }: Operation, { store, write }: Books): void {
  for (const image of store.all('product_images')) {
    if (image.product_id === productId && !image.deleted_at) {
      write.put('product_images', { ...image, deleted_at: queuedAt });
    }
  }
}

/** A saved set of tiers is complete: what it doesn't name is gone, also a tier that the device never saw. */
function dropOtherTiers(saved: Row, keep: readonly unknown[], { queuedAt }: Operation, { store, write }: Books): void {
  const others = store
    .all('product_price_tiers')
    .filter((tier) => tier.product_id === saved.product_id && tier.id !== saved.id && !tier.deleted_at)
    .filter((tier) => ['store_id', 'price_book_id'].every((of) => (tier[of] ?? null) === (saved[of] ?? null)))
    .filter((tier) => !keep.includes(tier.id));
  for (const tier of others) write.put('product_price_tiers', { ...tier, deleted_at: queuedAt });
}

const unitColumns = (payload: Input): Row => ({
  ...pickColumns(payload, ['is_active', 'conversion_factor']),
  name: requiredName(payload, 'name', LONGEST_UNIT),
  abbreviation: optionalName(payload, 'abbreviation', LONGEST_UNIT) ?? null,
  type: optionalName(payload, 'type', LONGEST_UNIT) ?? null,
  parent_id: optionalName(payload, 'parent_id', LONGEST_UNIT) ?? null,
});

/** Units are shared by all merchants: everybody may add one, nobody changes it. */
const globalUnits: Entity = {
  permission: () => 'products:update',
  apply({ entityId, payload }, { store, write }) {
    const known = store.get('global_units', entityId);
    return { row: known ?? write.put('global_units', { ...unitColumns(payload), id: entityId }) };
  },
};

const listings = (table: string): Entity => ({
  permission: () => 'products:update',
  apply(operation, books) {
    const { shelf_label_id: shelfId } = operation.payload;
    if (shelfId) refuseForeignRow('product_categories', shelfId, operation, books);
    return {
      row: putPayload(table, operation, books, { ...columnsOf(operation.payload), store_id: operation.outlet.id }),
    };
  },
});

/**
 * A deleted row only says that the outlet followed the catalog until now: the next price of its own brings it back. A
 * change of the price alone leaves a unit that was switched off where it is.
 */
const sellOptions: Entity = {
  permission: () => 'products:update',
  apply(operation, books) {
    const key = keyOf('store_product_sell_options', { ...operation.payload, store_id: operation.outlet.id });
    const isNew = !books.store.get('store_product_sell_options', key);
    const payload = { deleted_at: null, ...(isNew && { is_active: true }), ...operation.payload };
    return listings('store_product_sell_options').apply({ ...operation, payload }, books);
  },
};

export const CATALOG: Record<string, Entity> = {
  products,
  product_categories: categories,
  product_uom_stacks: units,
  product_price_tiers: tiers,
  product_images: productPart('product_images', 'product_media:update'),
  global_units: globalUnits,
  store_products: listings('store_products'),
  store_product_sell_options: sellOptions,
};
