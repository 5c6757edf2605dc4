/*
 * Changes a product on this device and queues the change for the server within one local write.
 * The product's row is read before and after the writing, and both versions go to
 * queueProductUpdate, while the writers of price, cost, listing and shelf give outbox items of
 * their own. The order counts: all writers run before the second read, and their items are queued
 * before the product's own update. A change left undefined leaves its part alone, whereas null is
 * a value to be written.
 */
import { isCatalogListingMode } from '@/db/catalog-listings';
import type { ProductRow } from '@/db/schema/rows';
import { readLocalProductFloorStock } from '@/db/stock';
import { secureStorage } from '@/lib/access/secure-storage';
import type { ExpiryKind } from '@/lib/catalog/expiry';
import { type DiscountFields, discountTime, type PhotoFields, type ProductFields } from '@/lib/catalog/new-product';
import { endOfSample } from '@/lib/catalog/sample-products';
import { type ChosenCategory, chosenCategory } from '@/lib/catalog/taxonomy/chosen';
import { nowIso } from '@/lib/dates/time';
import { endOfTypedDiscount } from '@/lib/pricing/unit-price';
import { type Changes, changesSince } from '@/lib/values/changes';
import { type LocalWrite, type OutboxItem, writeLocally } from '@/services/local-write';
import { setUnitMainCostLocal, setUnitMainPriceLocal } from '../units/main-price';
import { resolveCode } from './identifiers';
import { listingOutboxItem, writeListing, writeShelf } from './listings';
import { queueProductUpdate, readProductRow, setProductColumns } from './product-row';

/** What belongs together is changed together: half of a new discount beside half of the old one would be neither. */
export interface ProductChanges extends Omit<ProductFields, keyof DiscountFields | keyof PhotoFields> {
  discount?: DiscountFields;
  photo?: PhotoFields;
  /** With the details that it asks for. */
  category?: ChosenCategory & { specValues?: object | null };
  name?: string;
  priceCents?: number | null;
  /** Whether the open outlet sells it. */
  isActive?: boolean;
  expiresOn?: string | null;
  expiryKind?: ExpiryKind | null;
}

type UpdatedProduct = ProductRow & { stock_quantity: number };

/**
 * Gives the product as it is afterwards, or null when there is none with that id. A page names its outlet, whose listing is
 * switched: another tab may have opened another one since.
 */
export async function updateProduct(
  id: string,
  changes: Changes<ProductChanges>,
  storeId?: string | null,
): Promise<UpdatedProduct | null> {
  const { isActive, shelfLabelId } = changes;
  // Only these two changes concern an outlet, so the open one is looked up for them alone. That
  // happens ahead of writeLocally, so the write itself needn't wait for the storage.
  const isOfOutlet = isActive !== undefined || shelfLabelId !== undefined;
  const openOutletId = isOfOutlet ? (storeId ?? (await secureStorage.getCurrentStoreId())) : null;
  return writeLocally({ reason: reasonOf(changes), tables: [], label: `updateProduct:${id}` }, async (write) => {
    const now = nowIso();
    const before = await readProductRow(write.db, id);
    if (!before) return null;

    await writeFields(write, before, changes, now);
    const ofUnits = await writePriceAndCost(write, id, changes, now);
    // With no outlet named or open, the product's own store stands in. If that is null as well,
    // writeActive switches the product's row itself.
    const outletId = openOutletId ?? before.store_id;
    const ofListing = isActive === undefined ? [] : await writeActive(write, id, outletId, isActive, now);
    const shelf = { store_id: outletId ?? '', product_id: id, updated_at: now };
    const ofShelf =
      shelfLabelId === undefined ? [] : await writeShelf(write.db, { ...shelf, shelf_label_id: shelfLabelId });

    // Read again only after all the writers, so that it shows whatever they changed in the
    // product's row.
    const after = (await readProductRow(write.db, id)) ?? before;
    // The new price goes first: the server measures the product's discount against it.
    const further = [...ofUnits, ...ofListing, ...ofShelf];
    // Awaited one by one, which keeps the queue in the order of the list: units, then listing,
    // then shelf.
    for (const item of further) await write.enqueue(item);
    // What a new name makes of a sample the server concludes itself: somebody may have set its cost there meanwhile.
    const known = { ...before, ...endOfSample(before, changes.name) };
    // Typed, the same figure is sent.
    if (changes.lowStockThreshold === known.low_stock_threshold) known.low_stock_threshold = before.low_stock_threshold;
    // Suppose the stored cost is 500, the end of the sample makes it 0, and 0 is also what was
    // typed. Then known would say 0 just like the new row, and the typed figure wouldn't stand out
    // as a change. With 500 put back, it does. For a product that was no sample this changes
    // nothing.
    if (changes.costCents === known.cost_cents) known.cost_cents = before.cost_cents;
    await queueProductUpdate(write, known, after);
    // writeLocally was given no tables, because only here is it known which ones were written:
    // products, and those of the queued items.
    write.touch(['products', ...further.map((item) => item.entityType)]);

    // When a listing was switched, the product's row kept its old flag, so the answer takes the
    // state that was asked for at the outlet.
    const is_active = ofListing.length > 0 ? Number(isActive) : after.is_active;
    return { ...after, is_active, stock_quantity: await readLocalProductFloorStock(write.db, id) };
  });
}

export async function toggleActiveStatus(productId: string, isActive: boolean, storeId?: string | null): Promise<void> {
  // The state to compare with is made up as the opposite of the wanted one. So the switch counts
  // as a change even when the product already stands that way.
  const changes = changesSince({ isActive: !isActive }, { isActive });
  if (!(await updateProduct(productId, changes, storeId))) throw new Error('Product not found');
}

/**
 * The switch outranks the price: a change of both is named after the switch. A price cleared to
 * null counts as a plain update.
 */
function reasonOf({ isActive, priceCents }: ProductChanges): string {
  if (isActive !== undefined) return 'product-active-updated';
  return priceCents == null ? 'product-updated' : 'product-price-updated';
}

async function writeFields(
  { db }: LocalWrite,
  before: ProductRow,
  changes: ProductChanges,
  now: string,
): Promise<void> {
  const { name, category, discount, photo } = changes;
  const scope = {
    storeId: before.store_id,
    merchantId: before.merchant_id,
    excludeProductId: before.id,
    name: name ?? before.name ?? '',
  };
  // An untouched code stays undefined and isn't resolved. Any other value, null included, goes
  // through resolveCode together with the name that the product will have after this update.
  const code = (kind: 'sku' | 'barcode') =>
    changes[kind] === undefined ? undefined : resolveCode(db, kind, changes[kind], scope);
  // Filled when this name ends the product's time as a sample. The demo flag, cost and threshold
  // then change in the same write. A typed threshold wins over the one given here, and a typed
  // cost is written afterwards by writePriceAndCost.
  const own = endOfSample(before, name);
  // Discount and photo are written whole, so what they leave out is cleared: a discount of 10
  // percent without a price sets discount_price_cents to null. The discount has to stay below
  // endOfTypedDiscount, so that a new one wins over what a change of base unit does to the old
  // one.
  await setProductColumns(db, before.id, {
    name,
    ...(own && { is_demo: 0, cost_cents: own.cost_cents }),
    description: changes.description,
    sku: await code('sku'),
    barcode: await code('barcode'),
    low_stock_threshold: changes.lowStockThreshold === undefined ? own?.low_stock_threshold : changes.lowStockThreshold,
    ...(category && categoryColumns(category, now)),
    base_uom_id: changes.baseUomId,
    ...(changes.baseUomId && endOfTypedDiscount(before, before.base_uom_id, changes.baseUomId)),
    tax_exempt: changes.taxExempt === undefined ? undefined : Number(changes.taxExempt),
    expires_on: changes.expiresOn,
    expiry_kind: changes.expiryKind,
    ...(discount && {
      discount_price_cents: discount.discountPriceCents ?? null,
      discount_percentage: discount.discountPercentage ?? null,
      discount_start_date: discountTime(discount.discountStartDate),
      discount_end_date: discountTime(discount.discountEndDate),
    }),
    ...(photo && {
      image_url: photo.imageUrl ?? null,
      image_thumbnail_url: photo.imageThumbnailUrl ?? null,
      image_path: photo.imagePath ?? null,
      imagekit_file_id: photo.imagekitFileId ?? null,
    }),
    updated_at: now,
  });
}

/**
 * Details are kept only along with a subcategory. Without one, or without details, an empty object
 * is stored, so those of the former category don't linger.
 */
function categoryColumns(category: NonNullable<ProductChanges['category']>, now: string) {
  const chosen = chosenCategory(category, now);
  return {
    ...chosen,
    classification_manual_override: Number(chosen.classification_manual_override),
    spec_values: JSON.stringify((category.subcategoryId && category.specValues) || {}),
  };
}

async function writePriceAndCost(
  { db }: LocalWrite,
  id: string,
  { priceCents, costCents }: ProductChanges,
  now: string,
): Promise<OutboxItem[]> {
  // Null is handed on to the setters, as only undefined means untouched. The price is finished
  // before the cost begins. Nothing is queued here: updateProduct does that with the items it gets
  // back.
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
  // Here the switch sits on the product's row. The empty list tells updateProduct to take
  // is_active from that row and to queue no listing.
  if (!storeId || !(await isCatalogListingMode(db, storeId))) {
    await setProductColumns(db, productId, { is_active: Number(isActive), updated_at: now });
    return [];
  }
  const change = { store_id: storeId, product_id: productId, is_active: isActive, updated_at: now };
  // The listing is written first, because its new version goes out with the item.
  return [listingOutboxItem({ ...change, version: await writeListing(db, change) })];
}
