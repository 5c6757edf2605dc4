/*
 * Turns a product into the strings and choices of an editable form, and the form back into the
 * fields to save. Opening converts the stored threshold from the base unit into one that reads
 * well. Validation returns messages by field, and an empty object means the form may be saved. The
 * changes are found by running both the opened and the edited form through the same conversion, so
 * validate before asking for them.
 */
import { type ExpiryKind, normalizeExpiresOn, normalizeExpiryKind } from '@/lib/catalog/expiry';
import type { WorkspaceUnit } from '@/lib/catalog/workspace/data';
import type { ScreenProduct } from '@/lib/catalog/workspace/screen-product';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { unformatMoney } from '@/lib/money';
import { enteredQuantity } from '@/lib/quantities/entry';
import {
  fromBaseQuantityForEdit,
  type PackagingUnit,
  pickDefaultPackagingUnit,
  stackRowsToPackagingUnits,
  toBaseQuantity,
} from '@/lib/quantities/packaging';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import { changesSince } from '@/lib/values/changes';

export interface DetailsForm {
  name: string;
  description: string;
  sku: string;
  barcode: string;
  /** Counted in `thresholdUnit`. */
  threshold: string;
  /**
   * Null when no unit could be picked; the conversion on saving then gets no factor.
   */
  thresholdUnit: PackagingUnit | null;
  taxExempt: boolean;
  expiryKind: ExpiryKind | null;
  expiresOn: string;
  shelfLabelId: string | null;
}

export type DetailsErrors = Partial<Record<'name' | 'threshold' | 'expiresOn', string>>;

export function openDetailsForm(product: ScreenProduct, stack: readonly WorkspaceUnit[]): DetailsForm {
  const units = stackRowsToPackagingUnits(stack);
  const usual = pickDefaultPackagingUnit(units, product.base_uom_id);
  // The unit the product names as its base comes first; without a match, the one with factor 1
  // stands in.
  const base =
    units.find(({ uomId }) => uomId === product.base_uom_id) ?? units.find((unit) => unit.conversionFactor === 1);
  const { qty, unit } = fromBaseQuantityForEdit(
    product.low_stock_threshold ?? DEFAULT_LOW_STOCK_THRESHOLD,
    usual,
    base,
    units,
  );
  return {
    name: product.name,
    description: product.description ?? '',
    sku: product.sku ?? '',
    barcode: product.barcode ?? '',
    threshold: String(qty),
    thresholdUnit: unit,
    taxExempt: product.tax_exempt === 1,
    expiryKind: normalizeExpiryKind(product.expiry_kind),
    expiresOn: normalizeExpiresOn(product.expires_on) ?? '',
    shelfLabelId: product.shelf_label_id,
  };
}

/**
 * A cleared field counts as 0, while text that gives no quantity becomes NaN, which validation
 * turns down.
 */
const thresholdOf = (form: DetailsForm) => enteredQuantity(unformatMoney(form.threshold) || '0') ?? Number.NaN;

export function validateDetailsForm(form: DetailsForm): DetailsErrors {
  const day = normalizeExpiresOn(form.expiresOn);
  const isDate = day !== null && addCalendarDay(day, 0) === day;
  // A condition that fails spreads false, which adds no key. The result so holds keys for faulty
  // fields only, and the sheet can count them.
  return {
    ...(!form.name.trim() && { name: 'Enter the name of the product.' }),
    ...(!(Number.isFinite(thresholdOf(form)) && thresholdOf(form) >= 0) && {
      threshold: 'Enter a quantity of 0 or more.',
    }),
    ...(form.expiresOn.trim() !== '' && !isDate && { expiresOn: 'Enter the date as YYYY-MM-DD.' }),
  };
}

/**
 * Blank optional texts become null, so clearing a field is saved as having no value.
 */
const fieldsOf = (form: DetailsForm) => ({
  name: form.name.trim(),
  description: form.description.trim() || null,
  sku: form.sku.trim() || null,
  barcode: form.barcode.trim() || null,
  lowStockThreshold: toBaseQuantity(thresholdOf(form), form.thresholdUnit?.conversionFactor),
  taxExempt: form.taxExempt,
  shelfLabelId: form.shelfLabelId,
  expiryKind: form.expiryKind,
  expiresOn: normalizeExpiresOn(form.expiresOn),
});

/**
 * Converting both sides keeps mere form from counting as a change: "Milk " equals "Milk", and an
 * untouched threshold of 7 packets is compared with 7 packets and not with the stored, rounded
 * 0.2917.
 */
export const detailsChanges = (form: DetailsForm, opened: DetailsForm) =>
  changesSince(fieldsOf(opened), fieldsOf(form));
