import { isCatalogListingMode } from '@/db/catalog-listings';
import type { ProductRow } from '@/db/schema/rows';
import { readLocalProductFloorStock } from '@/db/stock';
import { secureStorage } from '@/lib/access/secure-storage';
import type { ExpiryKind } from '@/lib/catalog/expiry';
import { discountTime, type ProductFields } from '@/lib/catalog/new-product';
import { type ChosenCategory, chosenCategory } from '@/lib/catalog/taxonomy/chosen';
import { nowIso } from '@/lib/dates/time';
import { type LocalWrite, type OutboxItem, writeLocally } from '@/services/local-write';
import { setUnitMainCostLocal, setUnitMainPriceLocal } from '../units/main-price';
import { resolveCode } from './identifiers';
import { listingOutboxItem, writeListing } from './listings';
import { queueProductUpdate, readProductRow, setProductColumns } from './product-row';

/** A field that is left out keeps its value. */
export interface UpdateProductInput extends ProductFields, ChosenCategory {
  id: string;
  /** The details that the category asks for; they are saved with it. */
  specValues?: object | null;
  name?: string;
  priceCents?: number | null;
  /** Whether the open outlet sells it. */
  isActive?: boolean;
  expiresOn?: string | null;
  expiryKind?: ExpiryKind | null;
}

type UpdatedProduct = ProductRow & { stock_quantity: number };

/** Gives the product as it is afterwards, or null when there is none with that id. */
export async function updateProduct(input: UpdateProductInput): Promise<UpdatedProduct | null> {
  const { id, isActive } = input;
  const openOutletId = isActive === undefined ? null : await secureStorage.getCurrentStoreId().catch(() => null);
  return writeLocally({ reason: reasonOf(input), tables: [], label: `updateProduct:${id}` }, async (write) => {
    const now = nowIso();
    const before = await readProductRow(write.db, id);
    if (!before) return null;

    await writeFields(write, before, input, now);
    const ofUnits = await writePriceAndCost(write, input, now);
    const ofListing =
      isActive === undefined ? [] : await writeActive(write, id, openOutletId ?? before.store_id, isActive, now);

    const after = (await readProductRow(write.db, id)) ?? before;
    // The new price goes first: the server measures the product's discount against it.
    const further = [...ofUnits, ...ofListing];
    for (const item of further) await write.enqueue(item);
    await queueProductUpdate(write, before, after);
    write.touch(['products', ...further.map((item) => item.entityType)]);

    const is_active = ofListing.length > 0 ? Number(isActive) : after.is_active;
    return { ...after, is_active, stock_quantity: await readLocalProductFloorStock(write.db, id) };
  });
}

export async function toggleActiveStatus(productId: string, isActive: boolean): Promise<void> {
  if (!(await updateProduct({ id: productId, isActive }))) throw new Error('Product not found');
}

function reasonOf({ isActive, priceCents }: UpdateProductInput): string {
  if (isActive !== undefined) return 'product-active-updated';
  return priceCents == null ? 'product-updated' : 'product-price-updated';
}

async function writeFields(
  { db }: LocalWrite,
  before: ProductRow,
  input: UpdateProductInput,
  now: string,
): Promise<void> {
  const scope = {
    storeId: before.store_id,
    merchantId: before.merchant_id,
    excludeProductId: before.id,
    name: input.name ?? before.name ?? '',
  };
  const code = (kind: 'sku' | 'barcode') =>
    input[kind] === undefined ? undefined : resolveCode(db, kind, input[kind], scope);
  const time = (date: Date | string | null | undefined) => (date === undefined ? undefined : discountTime(date));
  await setProductColumns(db, before.id, {
    name: input.name,
    // A sample under a new name is the merchant's own product, and stays when the samples are cleared.
    is_demo: before.is_demo && input.name && input.name !== before.name ? 0 : undefined,
    description: input.description,
    sku: await code('sku'),
    barcode: await code('barcode'),
    low_stock_threshold: input.lowStockThreshold,
    shelf_label_id: input.shelfLabelId,
    ...(input.subcategoryId !== undefined && categoryColumns(input, now)),
    base_uom_id: input.baseUomId,
    tax_exempt: input.taxExempt === undefined ? undefined : Number(input.taxExempt),
    expires_on: input.expiresOn,
    expiry_kind: input.expiryKind,
    discount_price_cents: input.discountPriceCents,
    discount_percentage: input.discountPercentage,
    discount_start_date: time(input.discountStartDate),
    discount_end_date: time(input.discountEndDate),
    image_url: input.imageUrl,
    image_thumbnail_url: input.imageThumbnailUrl,
    image_path: input.imagePath,
    imagekit_file_id: input.imagekitFileId,
    updated_at: now,
  });
}

function categoryColumns(input: UpdateProductInput, now: string) {
  const chosen = chosenCategory(input, now);
  return {
    ...chosen,
    classification_manual_override: Number(chosen.classification_manual_override),
    spec_values: JSON.stringify((input.subcategoryId && input.specValues) || {}),
  };
}

async function writePriceAndCost(
  { db }: LocalWrite,
  { id, priceCents, costCents }: UpdateProductInput,
  now: string,
): Promise<OutboxItem[]> {
  return [
    ...(priceCents === undefined ? [] : await setUnitMainPriceLocal(db, id, priceCents, now)),
    ...(costCents === undefined ? [] : await setUnitMainCostLocal(db, id, costCents, now)),
  ];
}

/** Where the outlet has listings, its own is switched and the merchant's other outlets go on selling. */
async function writeActive(
  { db }: LocalWrite,
  productId: string,
  storeId: string | null,
  isActive: boolean,
  now: string,
): Promise<OutboxItem[]> {
  if (!storeId || !(await isCatalogListingMode(db, storeId))) {
    await setProductColumns(db, productId, { is_active: Number(isActive), updated_at: now });
    return [];
  }
  const change = { store_id: storeId, product_id: productId, is_active: isActive, updated_at: now };
  return [listingOutboxItem({ ...change, version: await writeListing(db, change) })];
}
