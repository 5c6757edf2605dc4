/*
 * Saves the create form, again and again if need be, while keeping it one product. The caller
 * passes back the SavedProduct it got last time: null leads to create, anything else to
 * saveChanges, which writes only what differs from that earlier form. A changed sell unit takes
 * its own path through the units draft, because packs and tiers hang on it.
 */
import { buildDefaultBaseStackPayload, buildStackFromPayload } from '@/lib/catalog/unit-editing/payload';
import { type GlobalUnitChoice, normalizeUnitKey } from '@/lib/catalog/unit-editing/unit-choices';
import { draftFromStored, withUnit } from '@/lib/catalog/unit-editing/units-draft';
import { changesSince } from '@/lib/values/changes';
import { productService } from '@/services/catalog/product-service';
import { loadEditableUnits, saveUnitsDraft } from '@/services/catalog/units/edit-units';
import { loadDeviceUnitCatalog, resolveCatalogUnitId } from '@/services/catalog/units/global-units';
import { createProduct } from '@/services/stock/new-product';
import { type ProductForm, productFieldsOf } from './product-form';

/** Whose the new product is. */
export interface ProductHome {
  storeId: string;
  merchantId: string | null;
  catalogId: string | null;
  /** False for a product of a catalog from which the open outlet doesn't sell. */
  listAtStore: boolean;
}

export interface SavedProduct {
  id: string;
  /** As it was saved, with the codes that were made up for it. */
  form: ProductForm;
}

/** The first save makes the product. Every later one changes it. */
export async function saveProduct(
  form: ProductForm,
  home: ProductHome,
  saved: SavedProduct | null,
): Promise<SavedProduct> {
  const { unit } = form;
  // The form's type allows no unit, though validatePricingFields refuses it earlier. This guards
  // callers that skip that check.
  if (!unit) throw new Error('A sell unit is required.');
  const product = await (saved ? saveChanges(form, unit, saved) : create(form, unit, home));
  // Codes made up during the save go back into the form. The next save compares with this form, so
  // they must be in it to count as unchanged.
  return { id: product.id, form: { ...form, sku: product.sku ?? '', barcode: product.barcode ?? '' } };
}

async function create(form: ProductForm, unit: GlobalUnitChoice, home: ProductHome) {
  const fields = productFieldsOf(form);
  // The unit needs an id first, as both the product and its base stack refer to it.
  const baseUomId = await resolveCatalogUnitId(unit);
  const uomStacks = buildStackFromPayload(
    buildDefaultBaseStackPayload({ ...fields, baseUomId, baseUnitType: unit.type }),
  );
  // Spreading a null category adds nothing, so a product without one simply lacks those fields.
  return createProduct({
    ...home,
    ...fields,
    ...form.category,
    baseUomId,
    uomStacks,
    alsoListAtStoreIds: form.alsoListAtStoreIds,
  });
}

async function saveChanges(form: ProductForm, unit: GlobalUnitChoice, { id, form: savedForm }: SavedProduct) {
  // Names are compared by key, so a change of spelling that gives the same key isn't a new unit.
  // The unit goes first: if it is refused, the error comes before any other field is written.
  if (normalizeUnitKey(unit.name) !== normalizeUnitKey(savedForm.unit?.name ?? '')) await changeBaseUnit(id, unit);
  // Both forms pass through the same parsing, so "5" and "5 " are no change if they parse to the
  // same cents.
  const fieldsOf = (one: ProductForm) => ({ ...productFieldsOf(one), category: one.category ?? undefined });
  const product = await productService.update(id, changesSince(fieldsOf(savedForm), fieldsOf(form)));
  if (!product) throw new Error('Product not found');
  return product;
}

/** Packs and bulk prices that were set up meanwhile stay. */
async function changeBaseUnit(productId: string, unit: GlobalUnitChoice): Promise<void> {
  const draft = draftFromStored(await loadEditableUnits(productId, null), await loadDeviceUnitCatalog());
  // A unit can't be the base and a pack of the same product at once, so this stops before anything
  // is saved.
  if (draft.packs.some((pack) => normalizeUnitKey(pack.unit.name) === normalizeUnitKey(unit.name)))
    throw new Error(`${unit.name} is a pack of this product already. Choose another unit.`);
  const result = await saveUnitsDraft(productId, { ...draft, base: withUnit(draft.base, unit) }, null);
  // Only a rejection is an error. A change that was queued offline counts as saved.
  if (result.status === 'rejected') throw new Error(result.message);
}
