/*
 * Builds the rows for a new product from what a caller fills in: the product itself and the units
 * it is sold in. The caller first settles the id, codes, base unit and catalog, then passes them
 * in, since nothing here makes them up or writes anything. Optional input becomes an explicit null
 * or a default, and switches of the product become 0 or 1. Unit rows take their price from the
 * product's input where they name none, so both builders should get the same input.
 */
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { jsonText } from '@/lib/values/server-row';
import { normalizeExpiresOn, normalizeExpiryKind } from './expiry';
import { type ChosenCategory, chosenCategory } from './taxonomy/chosen';
import { flagsOf, STACK_CHANNEL_FLAGS, STACK_USE_FLAGS, type StackFlag } from './unit-stack';

export interface DiscountFields {
  discountPriceCents?: number | null;
  discountPercentage?: number | null;
  discountStartDate?: Date | string | null;
  discountEndDate?: Date | string | null;
}

export interface PhotoFields {
  imageUrl?: string | null;
  imageThumbnailUrl?: string | null;
  imagePath?: string | null;
  imagekitFileId?: string | null;
}

/** What a person can change of a product. Null clears a field; for the two codes it asks for a made-up one. */
export interface ProductFields extends DiscountFields, PhotoFields {
  description?: string | null;
  sku?: string | null;
  /**
   * Like the SKU, this isn't copied from the input into a new record; newProductRecord takes both
   * codes from its settled values.
   */
  barcode?: string | null;
  costCents?: number | null;
  /** In base units. */
  lowStockThreshold?: number | null;
  shelfLabelId?: string | null;
  baseUomId?: string | null;
  taxExempt?: boolean;
}

/** A switch that isn't mentioned is on. */
interface NewStackInput extends Partial<Record<Exclude<StackFlag, 'is_fractional'>, boolean | number | string | null>> {
  id?: string | null;
  /**
   * Wins over uomId when both are filled in; an entry with neither is dropped.
   */
  uom_id?: string | null;
  uomId?: string | null;
  /**
   * Text is turned into a number; null, 0 and text that is no number count as 1.
   */
  conversion_factor?: number | string | null;
  sell_price_cents?: number | null;
  buy_cost_cents?: number | null;
  /** Off unless it is mentioned. */
  is_fractional?: boolean | null;
  display_order?: number | null;
}

export interface CreateProductInput extends ProductFields, ChosenCategory {
  /** The product's home outlet. */
  storeId: string;
  name: string;
  priceCents: number;
  id?: string | null;
  merchantId?: string | null;
  catalogId?: string | null;
  specValues?: object | null;
  /** On the floor at the start, in base units. */
  stockQuantity?: number | null;
  /**
   * Empty text counts as "none", as a missing value does.
   */
  trackingType?: string | null;
  metadata?: object | string | null;
  expiresOn?: string | null;
  expiryKind?: string | null;
  uomStacks?: readonly NewStackInput[] | null;
  listAtStore?: boolean;
  alsoListAtStoreIds?: readonly string[] | null;
  /** Writes on this device only. */
  skipSyncEnqueue?: boolean;
}

/**
 * Blank text counts as missing: an explicit "  " beside a store catalog "main" gives "main". Null
 * means that neither names a catalog.
 */
export function resolveCreateCatalogId(explicitId?: string | null, storeCatalogId?: string | null): string | null {
  return explicitId?.trim() || storeCatalogId?.trim() || null;
}

export function discountTime(date: Date | string | null | undefined): string | null {
  if (!date) return null;
  // Text with a day but no time, in year-month-day form, is read as midnight UTC, so the local day
  // can differ.
  const time = new Date(date);
  // Thrown while the record is being built, so a bad date yields no record at all instead of one
  // without its discount period.
  if (Number.isNaN(time.getTime())) throw new Error('A date of the discount is not a valid date.');
  return time.toISOString();
}

/** The product's row, but for its merchant and catalog. */
export function newProductRecord(
  input: CreateProductInput,
  settled: { id: string; sku: string; barcode: string; base_uom_id: string },
  now: string,
) {
  // Most defaults use ??, so a cost, stock or threshold of 0 is kept as 0 and only null or a
  // missing value is replaced. Both timestamps come from the same now and are equal at the start.
  return {
    ...settled,
    store_id: input.storeId,
    name: input.name,
    description: input.description ?? null,
    shelf_label_id: input.shelfLabelId ?? null,
    ...chosenCategory(input, now),
    spec_values: JSON.stringify(input.specValues ?? {}),
    price_cents: input.priceCents,
    cost_cents: input.costCents ?? null,
    stock_quantity: input.stockQuantity ?? 0,
    low_stock_threshold: input.lowStockThreshold ?? DEFAULT_LOW_STOCK_THRESHOLD,
    is_active: 1,
    image_url: input.imageUrl ?? null,
    image_thumbnail_url: input.imageThumbnailUrl ?? null,
    image_path: input.imagePath ?? null,
    imagekit_file_id: input.imagekitFileId ?? null,
    tracking_type: input.trackingType || 'none',
    metadata: jsonText(input.metadata),
    discount_price_cents: input.discountPriceCents ?? null,
    discount_percentage: input.discountPercentage ?? null,
    discount_start_date: discountTime(input.discountStartDate),
    discount_end_date: discountTime(input.discountEndDate),
    tax_exempt: input.taxExempt === true ? 1 : 0,
    expires_on: normalizeExpiresOn(input.expiresOn),
    expiry_kind: normalizeExpiryKind(input.expiryKind),
    created_at: now,
    updated_at: now,
  };
}

/**
 * The merchant may be unknown, but the catalog may not: a null from resolveCreateCatalogId has to
 * be dealt with before this type is met.
 */
export type NewProduct = ReturnType<typeof newProductRecord> & { merchant_id: string | null; catalog_id: string };

/** The units of a new product; the base unit alone when none is named. Null for an id leaves it to the writer. */
export function newProductStacks(input: CreateProductInput, baseUomId: string) {
  const named = (input.uomStacks ?? []).flatMap((entry) => {
    const uom_id = entry.uom_id || entry.uomId;
    return uom_id ? [{ ...entry, uom_id }] : [];
  });
  // With skipSyncEnqueue and no named unit the list stays empty. Otherwise the base unit gets an
  // entry with factor 1, the product's price and its use and channel flags on.
  const entries: typeof named = named.length > 0 || input.skipSyncEnqueue ? named : [{ uom_id: baseUomId }];
  return entries.map((entry) => ({
    id: entry.id?.trim() || null,
    uom_id: entry.uom_id,
    conversion_factor: Number(entry.conversion_factor) || 1,
    display_order: entry.display_order ?? 0,
    sell_price_cents: entry.sell_price_cents ?? input.priceCents,
    buy_cost_cents: entry.buy_cost_cents ?? null,
    is_fractional: entry.is_fractional === true,
    ...flagsOf(
      [...STACK_USE_FLAGS, ...STACK_CHANNEL_FLAGS],
      (flag) => ![false, 0, '0'].some((off) => off === entry[flag]),
    ),
  }));
}
