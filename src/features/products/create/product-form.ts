/*
 * Holds a new product as typed text, checks it in two parts and turns it into the values that are
 * saved. The two validate functions give the first problem they meet, or null when the step may go
 * on. Only then should productFieldsOf be called, since it parses the same text again without
 * reporting problems.
 */
import { type ExpiryKind, normalizeExpiresOn } from '@/lib/catalog/expiry';
import type { FormProblem } from '@/lib/catalog/unit-editing/draft-problems';
import type { GlobalUnitChoice } from '@/lib/catalog/unit-editing/unit-choices';
import { unformatMoney } from '@/lib/money';
import { parseOptionalCostCents, parseRequiredPriceCents } from '@/lib/money/typed-amount';
import type { SavedCategory } from '../category/ProductCategoryWizardModal';

/** A new product as it is typed. */
export interface ProductForm {
  name: string;
  barcode: string;
  sku: string;
  description: string;
  /**
   * Kept as text, like price and cost, so that half-typed input can stand in the field until it is
   * checked.
   */
  lowStock: string;
  shelfLabelId: string | null;
  category: SavedCategory | null;
  taxExempt: boolean;
  expiryKind: ExpiryKind | null;
  expiresOn: string;
  price: string;
  cost: string;
  unit: GlobalUnitChoice | null;
  alsoListAtStoreIds: string[];
}

export const EMPTY_PRODUCT_FORM: ProductForm = {
  name: '',
  barcode: '',
  sku: '',
  description: '',
  lowStock: '',
  shelfLabelId: null,
  category: null,
  taxExempt: false,
  expiryKind: null,
  expiresOn: '',
  price: '',
  cost: '',
  unit: null,
  alsoListAtStoreIds: [],
};

/**
 * Blank gives undefined, meaning no threshold, which differs from 0. "7 units" gives 7 because
 * parseInt stops at the first character that isn't a digit, and "abc" gives NaN.
 */
const lowStockOf = ({ lowStock }: ProductForm) =>
  lowStock.trim() === '' ? undefined : Number.parseInt(unformatMoney(lowStock), 10);

/** A day that the calendar lacks, such as 30 February, comes back as another. */
function isRealDay(text: string): boolean {
  const day = normalizeExpiresOn(text);
  // 2027-02-30 either rolls over to 2027-03-02, which doesn't start with the typed day, or becomes
  // an invalid date, whose toJSON is null. Both come out as false.
  return day !== null && new Date(day).toJSON()?.startsWith(day) === true;
}

/** Whether a code is taken is asked of the database, not here. */
export function validateAboutProductFields(form: ProductForm): FormProblem | null {
  if (!form.name.trim()) return { title: 'Name needed', message: 'Please type the product name.' };
  // Written as "not at least 0" because NaN fails every comparison: a test for "less than 0" would
  // let "abc" through. Blank counts as 0 here and passes.
  if (!((lowStockOf(form) ?? 0) >= 0)) return { title: 'Check low-stock number', message: 'Use 0 or a higher number.' };
  if (form.expiresOn.trim() && !isRealDay(form.expiresOn))
    return { title: 'Check the shelf-life date', message: 'Type it as YYYY-MM-DD, or leave it blank.' };
  return null;
}

export function validatePricingFields({ unit, price, cost }: ProductForm): FormProblem | null {
  if (!unit?.name.trim())
    return { title: 'Choose a unit', message: 'Pick what one item is — a piece, bottle, tin, or similar.' };
  if (parseRequiredPriceCents(price) === null)
    return { title: 'Price needed', message: 'Please enter a selling price greater than 0.' };
  // A blank cost is allowed, so the parser's invalid flag is tested and not whether there is a
  // number.
  if (parseOptionalCostCents(cost).invalid)
    return { title: 'Check cost price', message: 'Cost must be 0 or more. Leave it blank if you do not know it.' };
  return null;
}

/** Of a form that has passed both checks. */
export function productFieldsOf(form: ProductForm) {
  // The unit, the category and the other outlets are left out, as the caller has to resolve or
  // merge them itself. The 0 for a missing price only satisfies the type, since a checked form has
  // a price.
  return {
    name: form.name.trim(),
    description: form.description.trim() || null,
    sku: form.sku.trim(),
    barcode: form.barcode.trim(),
    priceCents: parseRequiredPriceCents(form.price) ?? 0,
    costCents: parseOptionalCostCents(form.cost).cents,
    lowStockThreshold: lowStockOf(form),
    shelfLabelId: form.shelfLabelId,
    taxExempt: form.taxExempt,
    expiresOn: normalizeExpiresOn(form.expiresOn),
    expiryKind: form.expiryKind,
  };
}
