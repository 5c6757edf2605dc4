import {
  addBaseQuantities,
  countInParts,
  inParts,
  isNothing,
  roundBaseQuantity,
  wholePart,
} from '@/lib/quantities/base';
import { type EntryRefusal, entryBaseQuantity, QuantityEntryError } from '@/lib/quantities/entry';
import { QUANTITY_TOLERANCE } from '@/lib/quantities/packaging';
import type { StockloomProduct, StockloomUom } from './snapshot';

/** What was typed, by unit id. A missing unit is 0, and what can't be read is not a number. */
export type QtyByUom = Readonly<Record<string, number>>;

type WithUnits = Pick<StockloomProduct, 'uoms'>;

export const UNKNOWN_UNIT_REASON = 'Pick a unit defined on this product.';
const LOST_UNIT_REASON = 'A product’s units have changed. Enter its quantity again.';

export const productUoms = (product: WithUnits) => product.uoms;

export const uomById = (product: WithUnits, uomId: string): StockloomUom | undefined =>
  product.uoms.find((unit) => unit.id === uomId);

export const baseUom = (product: WithUnits): StockloomUom =>
  product.uoms.find((unit) => unit.factor === 1) ?? product.uoms[0];

/** The smallest unit of a stock unit that is broken down, else the base unit: in it every quantity is a whole number. */
export const looseUom = (product: WithUnits): StockloomUom =>
  wholePart(product.uoms)
    ? product.uoms.reduce((smallest, unit) => (unit.factor < smallest.factor ? unit : smallest))
    : baseUom(product);

export const inLooseUnits = (product: WithUnits, baseQty: number): number => inParts(baseQty, wholePart(product.uoms));

/** The product with the units in which warehouses move it; its base unit when there are none. */
export function inWarehouseUnits(product: StockloomProduct): StockloomProduct {
  const [first = baseUom(product), ...others] = product.uoms.filter((unit) => unit.inWarehouse !== false);
  return { ...product, uoms: [first, ...others] };
}

/** The largest pack; of equals the first. */
export const primaryReceiveUom = (product: WithUnits): StockloomUom =>
  product.uoms.reduce((largest, unit) => (unit.factor > largest.factor ? unit : largest));

/** Half a sack, or a pack of 2.5, leaves part of a base unit too. */
export const productAllowsPartQuantities = (product: {
  uoms: readonly Pick<StockloomUom, 'factor' | 'isFractional'>[];
}): boolean => product.uoms.some((unit) => unit.isFractional || !Number.isInteger(unit.factor));

export const emptyQtyByUom = (product: WithUnits): QtyByUom =>
  Object.fromEntries(product.uoms.map((unit) => [unit.id, 0]));

export const entryInUom = (unit: StockloomUom, qty: number | string, wholeMessage?: string) =>
  entryBaseQuantity(qty, unit.isFractional === true, unit.factor, wholeMessage);

export function requireUomEntry(product: WithUnits, uomId: string, qty: number | string) {
  const unit = uomById(product, uomId);
  if (!unit) throw new QuantityEntryError(UNKNOWN_UNIT_REASON);
  const entry = entryInUom(unit, qty);
  if (!entry.ok) throw new QuantityEntryError(entry.message);
  return { selected: entry.selected, base: entry.base };
}

/** All that was typed, or why it is no quantity. Only an empty field is 0: half a carton must never pass for none. */
export function uomQtyToBase(
  product: WithUnits,
  qtyByUom: QtyByUom,
  wholeMessage?: string,
): { ok: true; base: number } | EntryRefusal {
  let base = 0;
  for (const { uomId, qty } of flattenProductQtyByUom(product, qtyByUom)) {
    const unit = uomById(product, uomId);
    if (!unit) return { ok: false, error: 'invalid', message: LOST_UNIT_REASON };
    const entry = entryInUom(unit, qty, wholeMessage);
    if (!entry.ok) return entry;
    base = addBaseQuantities([base, entry.base]);
  }
  return { ok: true, base };
}

/** Not a number while an entry can't be read. */
export function typedBaseQty(product: WithUnits, qtyByUom: QtyByUom): number {
  const total = uomQtyToBase(product, qtyByUom);
  return total.ok ? total.base : Number.NaN;
}

/** Each unit in which something was typed, also what will be refused: a colleague may have taken the unit away since. */
export const flattenProductQtyByUom = (product: WithUnits, qtyByUom: QtyByUom) =>
  Object.entries({ ...emptyQtyByUom(product), ...qtyByUom }).flatMap(([uomId, qty]) =>
    qty === 0 ? [] : { uomId, qty },
  );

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
  const part = wholePart(product.uoms);
  if (part) {
    const units = [...product.uoms].sort((a, b) => b.factor - a.factor);
    const counts = countInParts(
      Math.max(0, baseQty || 0),
      units.map((unit) => unit.factor),
      part,
    );
    return units.map(({ id: uomId }, at) => ({ uomId, count: counts[at] ?? 0 })).filter(({ count }) => count > 0);
  }
  const base = baseUom(product);
  const packs = product.uoms.filter((unit) => unit.factor > base.factor).sort((a, b) => b.factor - a.factor);
  let rest = Math.max(0, roundBaseQuantity(baseQty) || 0);
  // A rest that is no part any more.
  if (isNothing(rest, product.uoms)) rest = 0;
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
