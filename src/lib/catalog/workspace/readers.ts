/*
 * Turns loosely typed rows into the records that the product workspace uses. Each reader goes
 * field by field through the same few converters, so ids come out as text, and an optional amount
 * that is absent stays null instead of turning into 0. The listing builder then joins units that
 * are already in that shape with one outlet's option rows, and works out for each unit both the
 * outlet's own choice and what results from it. Nothing is kept between calls and the rows passed
 * in are not changed.
 */
import { isRecord } from '@/lib/values/guards';
import { numberOr, type ServerRow } from '@/lib/values/server-row';
import { parseSpecValues } from '../taxonomy/spec-form';
import { STACK_FLAGS } from '../unit-stack';
import type { BookRate, OutletListing, WorkspaceProduct, WorkspaceTier, WorkspaceUnit } from './data';

/**
 * Numbers become strings, so an id sent as 7 matches one stored as '7'. An empty string passes
 * through unchanged, so the ?? fallbacks below do not replace it.
 */
const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : null);
/**
 * Null means "not set" and must stay distinct from 0, so numberOr sees a value only when there is
 * one.
 */
const figure = (value: unknown) => (value == null ? null : numberOr(value, 0));
/**
 * Only true and 1 count. The strings '1' and 'true' give false.
 */
const isSet = (flag: unknown) => flag === true || flag === 1;

/** From the server's record, or from this device's row. */
export function readWorkspaceProduct(row: ServerRow): WorkspaceProduct {
  // Images that do not come as an array give an empty list, and entries that are no records are
  // dropped.
  const images = Array.isArray(row.images) ? row.images.filter(isRecord) : [];
  // A row without is_active counts as active, since just 0 and false switch it off. An image's
  // is_primary works the other way round and needs a true or 1.
  return {
    id: text(row.id) ?? '',
    merchant_id: text(row.merchant_id),
    catalog_id: text(row.catalog_id),
    currency_code: text(row.currency_code),
    name: text(row.name) ?? '',
    sku: text(row.sku),
    barcode: text(row.barcode),
    description: text(row.description),
    base_uom_id: text(row.base_uom_id),
    price_cents: numberOr(row.price_cents, 0),
    cost_cents: figure(row.cost_cents),
    is_active: row.is_active !== 0 && row.is_active !== false,
    taxonomy_leaf_id: text(row.taxonomy_leaf_id),
    spec_schema_version: figure(row.spec_schema_version),
    spec_values: parseSpecValues(row.spec_values),
    shelf_label_id: text(row.shelf_label_id),
    low_stock_threshold: figure(row.low_stock_threshold),
    version: figure(row.version),
    updated_at: text(row.updated_at),
    images: images.map((image) => ({
      id: text(image.id),
      url: text(image.url),
      sort_order: figure(image.sort_order),
      is_primary: isSet(image.is_primary),
    })),
  };
}

/** Flags become true or false; one that is missing stays so. */
export function normalizeProductUomItem(row: ServerRow): WorkspaceUnit {
  // A null flag is left out, not set to false: later code takes a missing flag as on, so a false
  // here would switch the unit off.
  const flags = STACK_FLAGS.filter((flag) => row[flag] != null).map((flag) => [flag, isSet(row[flag])] as const);
  return {
    ...Object.fromEntries(flags),
    id: text(row.id) ?? undefined,
    uom_id: text(row.uom_id) ?? '',
    conversion_factor: figure(row.conversion_factor),
    display_name: text(row.display_name),
    uom_name: text(row.uom_name) ?? undefined,
    uom_abbr: text(row.uom_abbreviation ?? row.uom_abbr),
    display_order: figure(row.display_order),
    sell_price_cents: figure(row.sell_price_cents),
    buy_cost_cents: figure(row.buy_cost_cents),
    min_sell_quantity: figure(row.min_sell_quantity),
    max_sell_quantity: figure(row.max_sell_quantity),
    discount_price_cents: figure(row.discount_price_cents),
    discount_percentage: figure(row.discount_percentage),
    discount_start_date: text(row.discount_start_date),
    discount_end_date: text(row.discount_end_date),
    deleted_at: text(row.deleted_at),
  };
}

export const mapReaderUnits = (units?: readonly ServerRow[] | null) => (units ?? []).map(normalizeProductUomItem);

/**
 * A missing upper quantity stays null, while a missing lower one becomes 0. A channel outside the
 * three listed becomes null.
 */
export const readWorkspaceTier = (row: ServerRow): WorkspaceTier => ({
  uomId: text(row.uom_id) ?? '',
  minQuantity: numberOr(row.min_quantity, 0),
  maxQuantity: figure(row.max_quantity),
  unitPriceCents: numberOr(row.unit_price_cents, 0),
  channel: (['b2c', 'b2b', 'both'] as const).find((channel) => channel === row.channel) ?? null,
});

export function mapReaderPricing(pricing?: { tiers?: readonly ServerRow[]; book_rates?: readonly ServerRow[] } | null) {
  // A rate without a price reads as 0 here, whereas a unit without one keeps null.
  const bookRates = (pricing?.book_rates ?? []).map(
    (rate): BookRate => ({
      priceBookId: text(rate.price_book_id) ?? '',
      priceBookName: text(rate.price_book_name) ?? '',
      uomId: text(rate.uom_id) ?? '',
      sellPriceCents: numberOr(rate.sell_price_cents, 0),
    }),
  );
  return { tiers: (pricing?.tiers ?? []).map(readWorkspaceTier), bookRates };
}

export const CHANNEL_CONTROLS_PROTOCOL_VERSION = 2;

/** A row of `store_product_sell_options`. */
export interface OutletOptionRow {
  uom_id: string;
  /**
   * Null counts as active.
   */
  is_active: number | null;
  /**
   * Null leaves the choice to the catalog; 0 and 1 are the outlet's own.
   */
  pos_enabled: number | null;
  marketplace_enabled: number | null;
  sell_price_cents: number | null;
}

export function buildLocalListing(outlet: {
  storeId: string;
  storeName: string;
  currency: string | null;
  listed: boolean;
  protocolVersion: number;
  units: readonly WorkspaceUnit[];
  options: readonly OutletOptionRow[];
}): OutletListing {
  // Keeps three states apart: null for no choice, false for 0, true for 1. The ?? fallbacks below
  // depend on that null.
  const said = (flag: number | null | undefined) => (flag == null ? null : isSet(flag));
  return {
    store_id: outlet.storeId,
    store_name: outlet.storeName,
    currency_code: outlet.currency,
    listed: outlet.listed,
    channel_controls_active: outlet.protocolVersion >= CHANNEL_CONTROLS_PROTOCOL_VERSION,
    units: outlet.units.map((unit) => {
      // A unit without a row gives undefined, and the first row wins if there are several.
      const own = outlet.options.find(({ uom_id }) => uom_id === unit.uom_id);
      const pos_override = said(own?.pos_enabled);
      const marketplace_override = said(own?.marketplace_enabled);
      const catalog_pos_enabled = unit.pos_enabled !== false;
      // With the catalog on, a pos_enabled of 0 gives override false and result false; null gives
      // override null and result true. has_override is true as soon as a row exists, even if all
      // its choices are null.
      return {
        uom_id: unit.uom_id,
        is_active: said(own?.is_active) ?? true,
        pos_override,
        marketplace_override,
        catalog_pos_enabled,
        pos_enabled: pos_override ?? catalog_pos_enabled,
        marketplace_enabled: marketplace_override ?? unit.marketplace_enabled !== false,
        sell_price_cents: own?.sell_price_cents ?? null,
        has_override: own !== undefined,
      };
    }),
  };
}
