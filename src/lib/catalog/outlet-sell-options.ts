/*
 * Works out which units of a product an outlet's till can sell, and which of them it starts with.
 * Database rows are reduced to one for each unit, turned into options with real booleans, and then
 * overlaid with the outlet's own settings. Only after that are units that can't be sold at the
 * till filtered out, so an override can open or close a unit there. The default is picked last,
 * from what is left.
 */
import type { DiscountFields, ProductSellOptions, SellOption } from './product';
import { resolveUnitPriceCents } from './unit-price';
import { normalizeUnitType } from './units';

/** A unit of a product as the database has it, flags as 0 and 1. */
export interface UnitRow extends DiscountFields {
  product_id: string;
  uom_id: string;
  uom_name: string | null;
  uom_abbreviation: string | null;
  uom_type: string | null;
  display_name: string | null;
  display_order: number | null;
  conversion_factor: number | null;
  /**
   * Null means no here, while a null pos_enabled or marketplace_enabled means yes.
   */
  allow_selling: number | null;
  is_default_sell: number | null;
  is_default_pos: number | null;
  sell_price_cents: number | null;
  pos_enabled: number | null;
  marketplace_enabled: number | null;
  is_fractional: number | null;
  min_sell_quantity: number | null;
  max_sell_quantity: number | null;
}

/** What an outlet says of one unit. */
export interface OutletUnitOverride {
  product_id: string;
  uom_id: string;
  is_active: number | null;
  sell_price_cents: number | null;
  pos_enabled: number | null;
  marketplace_enabled: number | null;
}

/** The units of one product that the outlet's till sells. Of several rows of a unit the first counts. */
export function sellOptionsAtOutlet(
  rows: readonly UnitRow[],
  overrides: readonly OutletUnitOverride[],
): ProductSellOptions {
  // Repeats go before the weighing check, so isWeighed compares only the rows that count.
  const units = rows
    .filter((row, index) => rows.findIndex(({ uom_id }) => uom_id === row.uom_id) === index)
    .map((row, _, own) => ({ ...toSellOption(row), is_weighed: isWeighed(row, own) }));
  // Overrides are matched by unit alone and their product_id isn't compared, so the caller must
  // pass those of this product only.
  const offered = overrides.length > 0 ? units.flatMap((unit) => withOverride(unit, overrides)) : units;
  const sell_options = offered.filter((option) => option.allow_selling && option.pos_enabled);
  // The till's own mark goes before the general one. Both are sought among the sellable options,
  // so a closed unit can't become the default.
  const marked =
    sell_options.find((option) => option.is_default_pos) ?? sell_options.find((option) => option.is_default_sell);
  // The count is taken before overrides and filters: above 0 with no options, it tells that the
  // product has units but none is open at this till.
  return { sell_options, default_sell_option: marked ?? sell_options[0] ?? null, sell_option_unit_rows: units.length };
}

const sizeOf = (row: UnitRow) => row.conversion_factor ?? 1;

/**
 * True for a unit with a smaller one of type mass beside it: a sack of factor 50 next to a
 * kilogram of factor 1 is weighed, the kilogram itself isn't.
 */
const isWeighed = (row: UnitRow, units: readonly UnitRow[]): boolean =>
  units.some((unit) => sizeOf(unit) < sizeOf(row) && normalizeUnitType(unit.uom_type) === 'mass');

function toSellOption(row: UnitRow): SellOption {
  return {
    uom_id: row.uom_id,
    uom_name: row.uom_name,
    uom_abbreviation: row.uom_abbreviation,
    uom_type: row.uom_type,
    display_name: row.display_name,
    display_order: row.display_order ?? 0,
    conversion_factor: row.conversion_factor ?? 1,
    allow_selling: row.allow_selling === 1,
    is_default_sell: row.is_default_sell === 1,
    is_default_pos: row.is_default_pos === 1,
    sell_price_cents: row.sell_price_cents,
    pos_enabled: (row.pos_enabled ?? 1) === 1,
    marketplace_enabled: (row.marketplace_enabled ?? 1) === 1,
    is_fractional: row.is_fractional === 1,
    min_sell_quantity: row.min_sell_quantity,
    max_sell_quantity: row.max_sell_quantity,
    discount_price_cents: row.discount_price_cents,
    discount_percentage: row.discount_percentage,
    discount_start_date: row.discount_start_date,
    discount_end_date: row.discount_end_date,
  };
}

/**
 * Keeps three answers apart: null says nothing and leaves the product's setting, 1 is yes, any
 * other number is no.
 */
const said = (flag: number | null | undefined): boolean | null => (flag == null ? null : flag === 1);

function withOverride(option: SellOption, overrides: readonly OutletUnitOverride[]): SellOption[] {
  const own = overrides.find(({ uom_id }) => uom_id === option.uom_id);
  // An override whose is_active is null removes the unit as well; a unit without an override
  // stays.
  if (own && own.is_active !== 1) return [];
  const marketplace_override = said(own?.marketplace_enabled);
  const pos_override = said(own?.pos_enabled);
  return [
    {
      ...option,
      marketplace_override,
      pos_override,
      marketplace_enabled: marketplace_override ?? option.marketplace_enabled,
      pos_enabled: pos_override ?? option.pos_enabled,
      sell_price_cents: resolveUnitPriceCents({
        outletPriceCents: own?.sell_price_cents,
        unitPriceCents: option.sell_price_cents,
      }),
    },
  ];
}
