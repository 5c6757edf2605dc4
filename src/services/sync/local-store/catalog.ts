import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { writeRows } from '@/db/write-rows';
import { isLocalFileImageRef, pickPrimaryImage, planProductImageMerge } from '@/lib/catalog/product-images';
import { groupBy } from '@/lib/values/group-by';
import { filledText, numberOr, readRecord, type ServerRow } from '@/lib/values/server-row';
import {
  applyPriceTierRows,
  applyProductRows,
  applySellOptionRows,
  applyStoreProductListings,
  applyUomStackRows,
} from '@/services/catalog/catalog-rows';
import { readUnsentChanges, readUnsentRows } from '@/services/local-write/unsent-work';
import { replaceRows } from './replace-rows';

// Each step replaces one list of the outlet's catalogue and keeps what this device has changed and not sent yet.

/** The outlet's own products and those of the merchant's catalogue that it lists. Binds the outlet twice. */
const OUTLET_PRODUCT_IDS =
  'SELECT id FROM products WHERE store_id = ? UNION SELECT product_id FROM store_products WHERE store_id = ?';
const OF_OUTLET_PRODUCTS = `product_id IN (${OUTLET_PRODUCT_IDS})`;

const CATEGORIES = mapRows('product_categories', { defaults: { sort_order: 0, version: 1 } });

export async function replaceCategories(
  db: LocalDb,
  storeId: string,
  categories: readonly ServerRow[],
  now: string,
): Promise<void> {
  const scope = { table: 'product_categories', where: 'store_id = ?', params: [storeId] };
  await replaceRows(db, scope, categories, (rows) =>
    // Products are shared, and name the shelves of the outlet that made them.
    applyMappedRows(db, CATEGORIES, rows, now, (category) => ({
      ...category,
      store_id: filledText(category.store_id) ?? filledText(category.tenant_id) ?? storeId,
    })),
  );
}

export async function replaceProducts(
  db: LocalDb,
  storeId: string,
  products: readonly ServerRow[],
  now: string,
): Promise<void> {
  const scope = { table: 'products', where: 'store_id = ?', params: [storeId] };
  if (products.length === 0) console.warn('[LocalStoreService] No products to insert!', storeId);
  const rows = products.map((product) => ({ ...product, store_id: product.store_id ?? product.tenant_id ?? storeId }));
  await replaceRows(db, scope, rows, (free) => applyProductRows(db, free, { now }));
}

/**
 * The images to keep when the outlet's products are replaced: those with unsent changes, and photos that are only on
 * this device. Read them before the products go.
 */
export async function snapshotPreservedProductImages(db: LocalDb, storeId: string): Promise<ProductImage[]> {
  const rows = await db.getAllAsync(`SELECT * FROM product_images WHERE ${OF_OUTLET_PRODUCTS}`, [storeId, storeId]);
  if (rows.length === 0) return [];
  const unsent = await readUnsentRows(db, 'product_images');
  return rows.map(readImage).filter((image) => unsent.ids.has(image.id ?? '') || isHereOnly(image));
}

/** An uploaded image keeps the path it has at the image host, which looks like a file's; its address tells. */
function isHereOnly(image: ProductImage): boolean {
  return isLocalFileImageRef(image.image_path, image.image_url) && !/^https?:/i.test(image.image_url ?? '');
}

const IMAGES = mapRows('product_images', {
  aliases: { image_thumbnail_url: ['thumbnail_url'] },
  defaults: { metadata: 'null', version: 1 },
});

export async function replaceProductImages(
  db: LocalDb,
  storeId: string,
  serverImages: readonly ServerRow[],
  preservedImages: readonly ProductImage[],
  now: string,
): Promise<void> {
  const products = await db.getAllAsync<{ id: string }>(OUTLET_PRODUCT_IDS, [storeId, storeId]);
  const productIds = new Set<unknown>(products.map(({ id }) => id));
  const { deletedIds } = await readUnsentRows(db, 'product_images');
  // Deleting all images of a product travels as one change under the product's id.
  const isDeletedHere = (image: ProductImage) =>
    deletedIds.has(image.id ?? '') || deletedIds.has(image.product_id ?? '');

  const { toWrite } = planProductImageMerge<ProductImage>({
    preservedImages: preservedImages.filter((image) => productIds.has(image.product_id)),
    serverImages: serverImages
      .map(readImage)
      .filter((image) => productIds.has(image.product_id) && !image.deleted_at && !isDeletedHere(image)),
  });
  await db.runAsync(`DELETE FROM product_images WHERE ${OF_OUTLET_PRODUCTS}`, [storeId, storeId]);
  await applyMappedRows(db, IMAGES, toWrite, now);
  await showPrimaryImages(db, toWrite, now);
}

type ProductImage = ReturnType<typeof readImage>;

/** Names what the rules read; the rest of the row comes along. */
function readImage(row: ServerRow) {
  return {
    ...row,
    id: filledText(row.id),
    product_id: filledText(row.product_id),
    display_order: numberOr(row.display_order, 0),
    uploaded_at: filledText(row.uploaded_at),
    created_at: filledText(row.created_at),
    deleted_at: filledText(row.deleted_at),
    image_path: filledText(row.image_path),
    image_url: filledText(row.image_url),
    image_thumbnail_url: filledText(row.image_thumbnail_url) ?? filledText(row.thumbnail_url),
    imagekit_file_id: filledText(row.imagekit_file_id),
  };
}

/** The product carries a copy of its first image, so that lists need no join. */
async function showPrimaryImages(db: LocalDb, images: readonly ProductImage[], now: string): Promise<void> {
  const byProduct = groupBy(images, (image) => image.product_id);
  const primary = [...byProduct.values()].flatMap((ofProduct) => pickPrimaryImage(ofProduct) ?? []);
  await writeRows(
    db,
    `UPDATE products SET image_path = ?, image_url = ?, image_thumbnail_url = ?, imagekit_file_id = ?, updated_at = ?
     WHERE id = ?`,
    primary,
    (image) => [
      image.image_path,
      image.image_url,
      image.image_thumbnail_url,
      image.imagekit_file_id,
      now,
      image.product_id,
    ],
  );
}

const GLOBAL_UNITS = mapRows('global_units', {
  defaults: { conversion_factor: 1, updated_at: (unit, now) => filledText(unit.created_at) ?? now },
});

/** Units are shared by all outlets of the device. */
export async function replaceGlobalUnits(db: LocalDb, units: readonly ServerRow[], now: string): Promise<void> {
  await replaceRows(db, { table: 'global_units', where: 'TRUE' }, units, (rows) =>
    applyMappedRows(db, GLOBAL_UNITS, rows, now),
  );
}

const isLive = (row: ServerRow) => !row.deleted_at;

export async function replaceProductUomStacks(
  db: LocalDb,
  storeId: string,
  stacks: readonly ServerRow[],
  now: string,
): Promise<void> {
  const scope = { table: 'product_uom_stacks', where: OF_OUTLET_PRODUCTS, params: [storeId, storeId] };
  await replaceRows(db, scope, stacks.filter(isLive), (rows) => applyUomStackRows(db, rows, { now }));
}

/** A product whose price ladder was changed here keeps the whole ladder: half of each would be neither. */
export async function replaceProductPriceTiers(
  db: LocalDb,
  storeId: string,
  tiers: readonly ServerRow[],
  now: string,
): Promise<void> {
  const changes = await readUnsentChanges(db, ['product_price_tiers']);
  const changedProducts = changes.map(({ payload }) => readRecord(payload)?.product_id);
  const held = await db.getAllAsync<ServerRow>(
    `SELECT * FROM product_price_tiers
     WHERE product_id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [JSON.stringify(changedProducts.filter((id) => typeof id === 'string'))],
  );

  const where = `store_id = ? OR ${OF_OUTLET_PRODUCTS}`;
  const scope = { table: 'product_price_tiers', where, params: [storeId, storeId, storeId] };
  await replaceRows(db, scope, tiers.filter(isLive), (rows) => applyPriceTierRows(db, rows, { now }));
  await applyPriceTierRows(db, held, { now });
}

export async function replaceStoreProducts(
  db: LocalDb,
  storeId: string,
  listings: readonly ServerRow[],
  now: string,
): Promise<void> {
  // A product that was made here is listed by the server only once it gets there.
  const made = (await readUnsentChanges(db, ['products'])).filter(({ operation }) => operation === 'create');
  const scope = {
    table: 'store_products',
    where: 'store_id = ? AND product_id NOT IN (SELECT value FROM json_each(?))',
    params: [storeId, JSON.stringify(made.map(({ entity_id }) => entity_id))],
    key: ['store_id', 'product_id'],
  };
  const rows = listings.map((listing) => ({ ...listing, store_id: listing.store_id ?? storeId }));
  await replaceRows(db, scope, rows, (free) => applyStoreProductListings(db, free, { now }));
}

export async function replaceSellOptions(
  db: LocalDb,
  storeId: string,
  options: readonly ServerRow[],
  now: string,
): Promise<void> {
  const key = ['store_id', 'product_id', 'uom_id'];
  const scope = { table: 'store_product_sell_options', where: 'store_id = ?', params: [storeId], key };
  const rows = options.map((option) => ({ ...option, store_id: option.store_id ?? storeId }));
  await replaceRows(db, scope, rows.filter(isLive), (free) => applySellOptionRows(db, free, { now }));
}
