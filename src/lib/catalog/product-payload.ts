import { computeProductChangedFields } from '@/lib/sync/push/product-rebase';
import { readRecord, type ServerRow } from '@/lib/values/server-row';

/** A product as it travels to the server. */
export type ProductPayload = Record<string, unknown>;

function wholeNumber<Otherwise>(value: unknown, otherwise: Otherwise): number | Otherwise {
  if (typeof value === 'number') return Number.isFinite(value) ? Math.trunc(value) : otherwise;
  return typeof value === 'string' && /^-?\d+$/.test(value.trim()) ? Number.parseInt(value, 10) : otherwise;
}

const AS_STORED = [
  'id',
  'store_id',
  'name',
  'description',
  'sku',
  'barcode',
  'image_url',
  'image_thumbnail_url',
  'image_path',
  'imagekit_file_id',
  'base_uom_id',
  'tracking_type',
  'metadata',
  'discount_start_date',
  'discount_end_date',
  'created_at',
  'updated_at',
];
const NULL_WHEN_ABSENT = [
  'merchant_id',
  'catalog_id',
  'shelf_label_id',
  'taxonomy_leaf_id',
  'classification_status',
  'classification_source',
  'classification_confidence',
  'classified_at',
  'classification_error',
  'expires_on',
  'expiry_kind',
  // Seven packets of a carton are an alert, too.
  'low_stock_threshold',
];
const WHOLE_OR_NULL = ['cost_cents', 'discount_price_cents', 'discount_percentage'];

/** The whole product, from its row or from the record that is about to become one. */
export function buildProductSyncPayload(
  product: object,
  { also_list_at_store_ids: alsoAt }: { also_list_at_store_ids?: readonly string[] | null } = {},
): ProductPayload {
  const row: ServerRow = { ...product };
  return {
    ...Object.fromEntries(AS_STORED.map((key) => [key, row[key]])),
    ...Object.fromEntries(NULL_WHEN_ABSENT.map((key) => [key, row[key] ?? null])),
    ...Object.fromEntries(WHOLE_OR_NULL.map((key) => [key, wholeNumber(row[key], null)])),
    tenant_id: row.store_id,
    spec_schema_version: wholeNumber(row.spec_schema_version, 1),
    spec_values: readRecord(row.spec_values) ?? {},
    classification_manual_override: Boolean(row.classification_manual_override),
    price_cents: wholeNumber(row.price_cents, 0),
    stock_quantity: row.stock_quantity ?? 0,
    is_active: row.is_active !== 0 && row.is_active !== false,
    tax_exempt: Boolean(row.tax_exempt),
    version: wholeNumber(row.version, 1),
    ...(alsoAt?.length ? { also_list_at_store_ids: alsoAt } : {}),
  };
}

/** Where a product belongs is said once, when it is made. */
export const PRODUCT_HOME = ['store_id', 'merchant_id', 'catalog_id', 'created_at'];
/** Its stock moves by records of its own. */
const NOT_EDITED = [...PRODUCT_HOME, 'id', 'tenant_id', 'stock_quantity', 'version'];
/** What an update may change. */
export const PRODUCT_FIELDS = Object.keys(buildProductSyncPayload({})).filter((name) => !NOT_EDITED.includes(name));

export function reconcileProductChangedFieldsAfterHydrate(
  base: ProductPayload,
  merged: ProductPayload,
): string[] | null {
  const changed = computeProductChangedFields(base, merged);
  return changed.length > 0 ? changed : null;
}

/** The update that leads from one row to the other; null when the server would see no difference. */
export function productUpdatePayload(
  before: object,
  after: object,
): (ProductPayload & { changed_fields: string[] }) | null {
  const payload = buildProductSyncPayload(after);
  const changed_fields = reconcileProductChangedFieldsAfterHydrate(buildProductSyncPayload(before), payload);
  return changed_fields && { ...payload, changed_fields };
}

/** What was queued, with whatever it lacks taken from the product as it is now. */
export function layOverProduct(base: ProductPayload, queued: ProductPayload): ProductPayload {
  const held = Object.entries(queued).filter(([, value]) => value !== undefined);
  const { changed_fields: named, ...merged } = { ...base, ...Object.fromEntries(held) };
  const changed_fields = settleChangedFields(named, base, merged);
  return {
    ...merged,
    ...(!merged.name && base.name ? { name: base.name } : {}),
    ...(changed_fields !== undefined && { changed_fields }),
  };
}

function settleChangedFields(named: unknown, base: ProductPayload, merged: ProductPayload): unknown {
  if (!Array.isArray(named)) return named;
  return named.length > 0 ? named.map(String) : (reconcileProductChangedFieldsAfterHydrate(base, merged) ?? undefined);
}

/** The update with the names of its changed fields; null when it changes nothing. */
export function withChangedFields(base: ProductPayload, update: ProductPayload): ProductPayload | null {
  const named = Array.isArray(update.changed_fields) ? update.changed_fields.filter(Boolean) : [];
  const changed_fields = named.length > 0 ? named : reconcileProductChangedFieldsAfterHydrate(base, update);
  return changed_fields && { ...update, changed_fields };
}
