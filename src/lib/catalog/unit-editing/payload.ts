/*
 * Translates between the stored rows of a product's units and the payload the editors work on.
 * Reading picks out the base unit, one bought pack and the remaining settings. Writing puts the
 * base first, merges the bought unit in, refuses a faulty payload with an error, and only then
 * makes rows and settles their defaults. Merging with others' changes uses the same rule for
 * defaults, so a flag stays on a unit that may carry it.
 */
import { withOthersRows } from '@/lib/values/changes';
import type { StackEntry } from '../unit-stack';
import { defaultFractionalForUnitType } from '../units';
import { isPositive } from './economics';

// A product's units are stored as one row each. The editors think of a base unit, the unit that is bought, and packs.

interface UnitSettings {
  /**
   * Absent is not the same as false: when rows are made, the three places and selling count as on
   * unless they are false, while a pack is bought only if that is true.
   */
  posEnabled?: boolean;
  marketplaceEnabled?: boolean;
  warehouseEnabled?: boolean;
  isFractional?: boolean;
  minSellQuantity?: number | null;
  maxSellQuantity?: number | null;
  allowBuying?: boolean;
  allowSelling?: boolean;
}

export interface SellingUnit extends UnitSettings {
  uomId: string;
  displayName?: string | null;
  unitType?: string | null;
  conversionFactor: number;
  /** Null without a price of its own; 0 is a price. */
  sellPriceCents: number | null;
  buyCostCents?: number | null;
}

export interface UomConfiguratorPayload {
  baseUomId: string;
  baseUnitType?: string | null;
  basePriceCents: number;
  baseBuyCostCents?: number | null;
  baseDisplayName?: string | null;
  baseAdvanced?: UnitSettings;
  defaults?: { sellUomId?: string; posUomId?: string; marketplaceUomId?: string };
  /**
   * The cost is for the whole unit, not for one base unit. The same unit may stand among the
   * selling units, too.
   */
  purchaseUnit: { uomId: string; conversionFactor: number; isFractional?: boolean; buyCostCents: number | null } | null;
  sellingUnits: SellingUnit[];
}

export const NO_SELLING_UNIT_MESSAGE = 'Choose at least one unit to sell.';

/** Its field asks for what is in the unit, or for how many of it go into another. */
export const missingSizeMessage = (name: string) => `Type the size of ${name}: a number above 0.`;

/**
 * Its message is worded for the user, which is why findDraftProblem shows it and rethrows other
 * errors.
 */
export class UomConfiguratorAdapterError extends Error {
  override name = 'UomConfiguratorAdapterError';
}

/**
 * A cost of 0 is kept. Negative, infinite and missing costs become null, and 33.33 becomes 33.
 */
export const normalizeBuyCostCents = (cents: number | null | undefined): number | null =>
  cents != null && Number.isFinite(cents) && cents >= 0 ? Math.round(cents) : null;

/**
 * Spells out each absent flag. A row without a marketplace flag reads as false here and so stays
 * off when it is written again, where an absent setting would turn it on.
 */
const settingsOf = (row: StackEntry): UnitSettings => ({
  posEnabled: row.pos_enabled !== false,
  marketplaceEnabled: row.marketplace_enabled === true,
  warehouseEnabled: row.warehouse_enabled !== false,
  isFractional: row.is_fractional === true,
  minSellQuantity: row.min_sell_quantity ?? null,
  maxSellQuantity: row.max_sell_quantity ?? null,
  allowBuying: row.allow_buying === true,
  allowSelling: row.allow_selling === true,
});

export function buildPayloadFromStack(stack: readonly StackEntry[], baseId?: string | null): UomConfiguratorPayload {
  // Without a given id, the first row of factor 1 is the base. If there is none either, the id is
  // empty, and buildStackFromPayload refuses such a payload.
  const baseUomId = baseId?.trim() || stack.find((row) => row.conversion_factor === 1)?.uom_id || '';
  const base = stack.find((row) => row.uom_id === baseUomId);
  // A new array, so sorting it below leaves the caller's stack in its order.
  const packs = stack.filter((row) => row.uom_id !== baseUomId);
  // The default among the bought packs wins, else the first bought one. The base unit is never
  // chosen here; its cost travels in the base fields.
  const bought =
    packs.find((row) => row.allow_buying && row.is_default_buy) ?? packs.find((row) => row.allow_buying) ?? null;
  const flagged = (flag: DefaultFlag) => stack.find((row) => row[flag])?.uom_id;
  return {
    baseUomId,
    basePriceCents: base?.sell_price_cents ?? 0,
    baseBuyCostCents: base?.buy_cost_cents ?? null,
    baseDisplayName: base?.display_name ?? null,
    baseAdvanced: base && settingsOf(base),
    defaults: {
      sellUomId: flagged('is_default_sell'),
      posUomId: flagged('is_default_pos'),
      marketplaceUomId: flagged('is_default_marketplace'),
    },
    purchaseUnit: bought && {
      uomId: bought.uom_id,
      conversionFactor: bought.conversion_factor ?? 1,
      isFractional: bought.is_fractional === true,
      buyCostCents: normalizeBuyCostCents(bought.buy_cost_cents),
    },
    sellingUnits: packs
      .sort((a, b) => (a.display_order ?? 0) - (b.display_order ?? 0))
      .map((row) => ({
        ...settingsOf(row),
        uomId: row.uom_id,
        displayName: row.display_name ?? null,
        conversionFactor: row.conversion_factor ?? 1,
        sellPriceCents: row.sell_price_cents ?? null,
        buyCostCents: normalizeBuyCostCents(row.buy_cost_cents),
      })),
  };
}

/**
 * The base unit is built separately, so a copy of it among the selling units would otherwise
 * appear twice.
 */
const packsOf = ({ sellingUnits, baseUomId }: UomConfiguratorPayload) =>
  sellingUnits.filter((unit) => unit.uomId.trim() !== baseUomId.trim());

export function payloadHasSellingUnit(payload: UomConfiguratorPayload): boolean {
  // An absent setting counts as sold, so a payload without base settings passes.
  return [payload.baseAdvanced, ...packsOf(payload)].some((unit) => unit?.allowSelling !== false);
}

export function buildStackFromPayload(payload: UomConfiguratorPayload): StackEntry[] {
  // The base must stay first, since stackRowOf knows it by position 0.
  const units = withPurchaseUnit([baseUnitOf(payload), ...packsOf(payload)], payload.purchaseUnit);
  const problem = problemOf(payload, units);
  if (problem) throw new UomConfiguratorAdapterError(problem);

  const rows = units.map((unit, position) => stackRowOf(unit, position, payload.defaults));
  // Rows carry the defaults as they were asked for, which may be none or a unit that isn't sold.
  // Here each flag is brought down to one eligible row.
  for (const flag of DEFAULT_FLAGS) clampDefaultFlag(rows, flag);
  pickDefaultBuyUnit(rows, payload.baseUomId.trim());
  return rows;
}

function baseUnitOf(payload: UomConfiguratorPayload): SellingUnit {
  const { purchaseUnit: bought } = payload;
  // A bag of 30 bought for 1000 gives 33.33, which is rounded to 33 when the row is made. A factor
  // of 0 gives no finite cost, but problemOf refuses that payload before any row exists.
  const costOfOne = bought?.buyCostCents == null ? null : bought.buyCostCents / bought.conversionFactor;
  // The settings are spread first so that they can't replace the fields below. Unlike a pack, the
  // base is bought unless its settings say otherwise.
  return {
    ...payload.baseAdvanced,
    allowBuying: payload.baseAdvanced?.allowBuying ?? true,
    uomId: payload.baseUomId.trim(),
    displayName: payload.baseDisplayName,
    unitType: payload.baseUnitType,
    conversionFactor: 1,
    sellPriceCents: payload.basePriceCents,
    buyCostCents: payload.baseBuyCostCents ?? costOfOne,
  };
}

function withPurchaseUnit(units: SellingUnit[], bought: UomConfiguratorPayload['purchaseUnit']): SellingUnit[] {
  if (!bought) return units;
  // A unit that is only bought goes to the end, unpriced and not for sale, and so moves no other
  // unit's position.
  if (!units.some(({ uomId }) => uomId === bought.uomId))
    return [...units, { ...bought, sellPriceCents: null, allowBuying: true, allowSelling: false }];
  // A unit already listed keeps its selling side. A null cost leaves the one it has.
  return units.map((unit) =>
    unit.uomId === bought.uomId
      ? { ...unit, allowBuying: true, buyCostCents: bought.buyCostCents ?? unit.buyCostCents }
      : unit,
  );
}

function problemOf(payload: UomConfiguratorPayload, units: readonly SellingUnit[]): string | null {
  // Blank ids come before the search for doubles; otherwise two of them would be reported as
  // listed twice.
  if (units.some(({ uomId }) => !uomId.trim())) return 'A sell unit is required.';
  if (!payloadHasSellingUnit(payload)) return NO_SELLING_UNIT_MESSAGE;
  const bought = payload.purchaseUnit;
  for (const [position, unit] of units.entries()) {
    const name = unit.displayName || 'pack';
    if (units.findIndex(({ uomId }) => uomId === unit.uomId) < position) return `${name} is listed twice.`;
    if (!isPositive(unit.conversionFactor)) return missingSizeMessage(name);
    // The payload can state a carton's size twice, as bought and as sold. With 24 in one and 12 in
    // the other, neither can be preferred.
    if (unit.uomId === bought?.uomId && unit.conversionFactor !== bought.conversionFactor)
      return `One ${name} must hold the same number when it is bought and when it is sold.`;
    // No minimum counts as 0 and no maximum as unlimited, so 5 with no maximum passes, 5 and 5
    // passes, and 5 and 3 is refused.
    if ((unit.minSellQuantity ?? 0) > (unit.maxSellQuantity ?? Number.MAX_VALUE))
      return `The minimum order of ${unit.displayName || 'a unit'} is above its maximum.`;
  }
  return null;
}

function stackRowOf(unit: SellingUnit, position: number, defaults: UomConfiguratorPayload['defaults']): StackEntry {
  const isSold = unit.allowSelling !== false;
  const isBase = position === 0;
  return {
    uom_id: unit.uomId,
    conversion_factor: unit.conversionFactor,
    display_name: unit.displayName?.trim() || null,
    display_order: position,
    allow_buying: unit.allowBuying === true,
    allow_selling: isSold,
    is_default_sell: unit.uomId === defaults?.sellUomId,
    is_default_pos: unit.uomId === defaults?.posUomId,
    is_default_marketplace: unit.uomId === defaults?.marketplaceUomId,
    buy_cost_cents: normalizeBuyCostCents(unit.buyCostCents),
    // A stored 0 would make the pack free on the day it is put on sale.
    sell_price_cents: isSold || isBase ? unit.sellPriceCents : null,
    pos_enabled: unit.posEnabled !== false,
    marketplace_enabled: unit.marketplaceEnabled !== false,
    warehouse_enabled: unit.warehouseEnabled !== false,
    is_fractional: unit.isFractional ?? defaultFractionalForUnitType(unit.unitType),
    min_sell_quantity: unit.minSellQuantity ?? null,
    max_sell_quantity: unit.maxSellQuantity ?? null,
  };
}

type DefaultFlag = 'is_default_sell' | 'is_default_pos' | 'is_default_marketplace';

/**
 * A unit must be sold to be a default at all, and also be enabled in the place that the flag is
 * for.
 */
const MAY_BE_DEFAULT: Record<DefaultFlag, (row: StackEntry) => unknown> = {
  is_default_sell: (row) => row.allow_selling,
  is_default_pos: (row) => row.allow_selling && row.pos_enabled,
  is_default_marketplace: (row) => row.allow_selling && row.marketplace_enabled,
};
const DEFAULT_FLAGS = ['is_default_sell', 'is_default_pos', 'is_default_marketplace'] as const;

/** What was edited here with what others have changed since. Each default stays one unit's: the one chosen here, else theirs. */
export function withOthersUnits<Unit extends StackEntry>(
  edit: Record<'opened' | 'rows', readonly Unit[]>,
  now: readonly Unit[],
): Unit[] {
  // Copied because the flags are rewritten below, which must not reach the lists passed in.
  const units = withOthersRows<Unit>('uom_id', edit, now).map((unit) => ({ ...unit }));
  for (const flag of DEFAULT_FLAGS) {
    const [before, chosen, theirs] = [edit.opened, edit.rows, now].map(
      (list) => list.find((unit) => unit[flag])?.uom_id,
    );
    // With no default chosen here, the merged flags stay as they are.
    if (!chosen) continue;
    // An unchanged choice gives way to theirs: opened with "pc", still "pc" here and "ctn" there
    // gives "ctn". Had "pc" been changed to "box" here, "box" would win.
    const holder = chosen === before ? (theirs ?? chosen) : chosen;
    for (const unit of units) unit[flag] = unit.uom_id === holder;
    // The holder may be gone from the merged units or no longer be sold, so another may have to
    // take over.
    clampDefaultFlag(units, flag);
  }
  return units;
}

/** Leaves the flag on one eligible row: the first that has it, else the base unit, else the last in order. */
export function clampDefaultFlag(rows: StackEntry[], flag: DefaultFlag) {
  const eligible = rows.filter(MAY_BE_DEFAULT[flag]);
  const chosen =
    eligible.find((row) => row[flag]) ??
    eligible.find((row) => row.conversion_factor === 1) ??
    eligible.sort((a, b) => (a.display_order ?? 0) - (b.display_order ?? 0)).at(-1);
  // With no eligible row, nothing is chosen and the flag goes off everywhere.
  for (const row of rows) row[flag] = row === chosen;
}

/**
 * The largest bought pack becomes the default, and the base only if no pack is bought. Of 6 and 24
 * it is 24; between equal sizes the earlier row wins. If nothing is bought, no row is marked.
 */
export function pickDefaultBuyUnit(rows: StackEntry[], baseUomId: string): void {
  const bought = rows.filter((row) => row.allow_buying);
  const [largest] = bought
    .filter((row) => row.uom_id !== baseUomId)
    .sort((a, b) => (b.conversion_factor ?? 1) - (a.conversion_factor ?? 1));
  for (const row of rows) row.is_default_buy = row === (largest ?? bought[0]);
}

/** The units of a product that is sold in one size. */
export function buildDefaultBaseStackPayload(product: {
  baseUomId: string;
  baseUnitType?: string | null;
  priceCents: number;
  costCents: number | null;
}): UomConfiguratorPayload {
  const { baseUomId, baseUnitType = null, priceCents, costCents } = product;
  // The bought unit is the base itself, so withPurchaseUnit puts the cost on the base row instead
  // of adding one. A cost of 0 still counts as a cost; only null means there is none.
  return {
    baseUomId,
    baseUnitType,
    basePriceCents: priceCents,
    purchaseUnit: costCents === null ? null : { uomId: baseUomId, conversionFactor: 1, buyCostCents: costCents },
    sellingUnits: [],
  };
}
