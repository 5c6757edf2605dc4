import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import { entryBaseQuantity, QuantityEntryError } from '@/lib/quantities/entry';
import { QUANTITY_TOLERANCE } from '@/lib/quantities/packaging';
import type { StockloomProduct, StockloomUom } from './snapshot';

/** What was typed, by unit id. A missing unit is 0. */
export type QtyByUom = Readonly<Record<string, number>>;

type WithUnits = Pick<StockloomProduct, 'uoms'>;

export const UNKNOWN_UNIT_REASON = 'Pick a unit defined on this product.';

export const productUoms = (product: WithUnits) => product.uoms;

export const uomById = (product: WithUnits, uomId: string): StockloomUom | undefined =>
  product.uoms.find((unit) => unit.id === uomId);

export const baseUom = (product: WithUnits): StockloomUom =>
  product.uoms.find((unit) => unit.factor === 1) ?? product.uoms[0];

/** The product with the units in which warehouses move it; its base unit when there are none. */
export function inWarehouseUnits(product: StockloomProduct): StockloomProduct {
  const [first = baseUom(product), ...others] = product.uoms.filter((unit) => unit.inWarehouse !== false);
  return { ...product, uoms: [first, ...others] };
}

/** The largest pack; of equals the first. */
export const primaryReceiveUom = (product: WithUnits): StockloomUom =>
  product.uoms.reduce((largest, unit) => (unit.factor > largest.factor ? unit : largest));

/** Half a sack, or a pack of 2.5, leaves part of a base unit too. */
export const productAllowsPartQuantities = (product: WithUnits): boolean =>
  product.uoms.some((unit) => unit.isFractional || !Number.isInteger(unit.factor));

export const emptyQtyByUom = (product: WithUnits): QtyByUom =>
  Object.fromEntries(product.uoms.map((unit) => [unit.id, 0]));

export const entryInUom = (unit: StockloomUom, qty: number | string) =>
  entryBaseQuantity(qty, unit.isFractional === true, unit.factor);

export function requireUomEntry(product: WithUnits, uomId: string, qty: number | string) {
  const unit = uomById(product, uomId);
  if (!unit) throw new QuantityEntryError(UNKNOWN_UNIT_REASON);
  const entry = entryInUom(unit, qty);
  if (!entry.ok) throw new QuantityEntryError(entry.message);
  return { selected: entry.selected, base: entry.base };
}

/** A quantity that its unit refuses adds nothing. */
export function uomQtyToBase(product: WithUnits, qtyByUom: QtyByUom): number {
  const entries = product.uoms.map((unit) => entryInUom(unit, qtyByUom[unit.id] ?? 0));
  return addBaseQuantities(entries.map((entry) => (entry.ok ? entry.base : 0)));
}

export const flattenProductQtyByUom = (product: WithUnits, qtyByUom: QtyByUom) =>
  product.uoms.map((unit) => ({ uomId: unit.id, qty: qtyByUom[unit.id] ?? 0 })).filter(({ qty }) => qty > 0);

export const flattenCatalogQtyByUom = (
  products: readonly StockloomProduct[],
  qtyByProduct: Readonly<Record<string, QtyByUom>>,
) =>
  products.flatMap((product) => {
    const typed = qtyByProduct[product.id];
    return typed ? flattenProductQtyByUom(product, typed).map((line) => ({ productId: product.id, ...line })) : [];
  });

export function secondaryPackCount(product: WithUnits, qtyByUom: QtyByUom): number {
  const primary = primaryReceiveUom(product);
  return flattenProductQtyByUom(product, qtyByUom).filter(({ uomId }) => uomId !== primary.id).length;
}

/** Whole packs, the largest first, and the rest in the base unit. Units that get nothing are left out. */
export function breakdownStock(product: WithUnits, baseQty: number): { uomId: string; count: number }[] {
  const base = baseUom(product);
  const packs = product.uoms.filter((unit) => unit.factor > base.factor).sort((a, b) => b.factor - a.factor);
  let rest = Math.max(0, roundBaseQuantity(baseQty) || 0);
  const parts = packs.map((pack) => {
    let count = Math.floor((rest + QUANTITY_TOLERANCE) / pack.factor);
    // One pack of 2.5 out of 3 would leave a half that a whole base unit can't be typed as.
    if (!base.isFractional && Number.isInteger(rest) && !Number.isInteger(count * pack.factor)) count = 0;
    rest = roundBaseQuantity(rest - count * pack.factor);
    return { uomId: pack.id, count };
  });
  return [...parts, { uomId: base.id, count: roundBaseQuantity(rest / base.factor) }].filter(({ count }) => count > 0);
}

export const qtyByUomFromBase = (product: WithUnits, baseQty: number): QtyByUom => ({
  ...emptyQtyByUom(product),
  ...Object.fromEntries(breakdownStock(product, baseQty).map(({ uomId, count }) => [uomId, count])),
});
