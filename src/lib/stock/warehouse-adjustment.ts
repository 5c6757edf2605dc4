import { roundBaseQuantity, stockAfter } from '@/lib/quantities/base';
import { enteredQuantity, TRANSFER_WHOLE_UNIT_MESSAGE } from '@/lib/quantities/entry';
import {
  type PackagingUnit,
  pickPackagingUnitForStockAdjust,
  toBaseQuantity,
  unitsPart,
} from '@/lib/quantities/packaging';
import { type EntryProblem, NO_CHANGE } from './floor-adjustment';

export const COUNT_BASE_STALE_TITLE = 'Recount needed';

const memberOf = (value: unknown, key: string): unknown =>
  typeof value === 'object' && value !== null ? Reflect.get(value, key) : undefined;

/** The server refused a count, because the stock has moved since the figure that it was taken against. */
export const isCountBaseStaleError = (error: unknown): boolean =>
  memberOf(error, 'reason') === 'count_base_stale' ||
  memberOf(memberOf(error, 'payload'), 'code') === 'COUNT_BASE_STALE';

/** It would take more than lies there. */
export const isInsufficientStockError = (error: unknown): boolean =>
  memberOf(memberOf(error, 'payload'), 'code') === 'INSUFFICIENT_STOCK';

export interface WarehouseEntry {
  mode: 'set' | 'change';
  /** What is on the shelf in base units, or in the smallest of one that is broken down; else the signed change in the chosen unit. */
  typed: string;
  unitId?: string | null;
  adjustmentType: string;
  /** Only whole numbers of the unit can lie there. */
  isWholeUnit?: boolean;
}

export interface WarehouseHolding {
  /** The quantity that the person was shown. */
  countBase: number;
  units: readonly PackagingUnit[];
  baseUomId?: string | null;
  /** Parts of a base unit may lie there. */
  allowsFractions: boolean;
}

export const chosenUnit = (
  { unitId, adjustmentType }: Pick<WarehouseEntry, 'unitId' | 'adjustmentType'>,
  { units, baseUomId }: WarehouseHolding,
) => units.find((unit) => unit.uomId === unitId) ?? pickPackagingUnitForStockAdjust(units, baseUomId, adjustmentType);

export function planWarehouseAdjustment(
  entry: WarehouseEntry,
  holding: WarehouseHolding,
): EntryProblem | { quantity_change: number; count_base_quantity?: number } {
  const typed = enteredQuantity(entry.typed);
  const isSet = entry.mode === 'set';
  if (typed === null || (isSet ? typed < 0 : typed === 0)) {
    const message = isSet ? 'Please enter a valid count of 0 or more' : 'Please enter a non-zero number';
    return { title: 'Invalid Quantity', message };
  }
  if (entry.isWholeUnit && !Number.isInteger(typed))
    return { title: 'Invalid Quantity', message: TRANSFER_WHOLE_UNIT_MESSAGE };
  const part = unitsPart(holding.units);
  const exact = isSet
    ? typed * (part ?? 1) - holding.countBase
    : Math.sign(typed) * toBaseQuantity(Math.abs(typed), chosenUnit(entry, holding)?.conversionFactor);
  const after = stockAfter(holding.countBase, exact, part);
  const change = holding.allowsFractions ? roundBaseQuantity(after - holding.countBase) : Math.round(exact);
  if (change === 0) return NO_CHANGE;
  const isCount = isSet || entry.adjustmentType === 'recount';
  return { quantity_change: change, ...(isCount && { count_base_quantity: holding.countBase }) };
}
