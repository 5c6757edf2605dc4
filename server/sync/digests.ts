/*
 * Turns rows into SHA-256 digests that come out equal for equal data, whatever order the rows come
 * in. Values are first written as text in a fixed form and joined into lines, which digestOf sorts
 * and hashes. The catalog digest has a line for each listed product, the settings digest a single
 * one. Another separator, field order or number format would change a digest though the data
 * stayed the same.
 */
import { createHash } from 'node:crypto';
import type { Json, Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';

// Written apart from the application's, on purpose: a mistake that both shared would hide every drift.

export const digestOf = (lines: readonly string[]): string =>
  createHash('sha256').update(lines.toSorted().join('\n')).digest('hex');

/**
 * Missing and empty values both become empty text, distinct from 0; '12.50' and 12.5 both become
 * 12.5.
 */
const number = (value: Json | undefined) => (value == null || value === '' ? '' : `${Number(value)}`);
const rounded = (value: Json | undefined) => number(value) && `${Math.round(Number(value))}`;

/** What the listed products sell at: their units, their volume prices, and what the outlet changes about them. */
export function catalogValuesOf(store: Store, storeId: string, productIds: readonly string[]) {
  // Each listed product starts with three empty lists. The filter in add relies on push returning
  // the new length, which is never 0, so a row is counted exactly when it was written. A row of an
  // unlisted product finds no lists and drops out.
  const fields = new Map<unknown, string[][]>(productIds.map((id) => [id, [[], [], []]]));
  const add = (field: number, rows: readonly Row[], write: (row: Row) => string) =>
    rows.filter((row) => !row.deleted_at && fields.get(row.product_id)?.[field]?.push(write(row))).length;

  const options = add(
    0,
    store.ofOutlet('store_product_sell_options', storeId),
    (row) => `${row.uom_id}:${(row.is_active ?? true) ? 1 : 0}:${rounded(row.sell_price_cents)}`,
  );
  // Tiers of a price book stay out; one that names no store holds for this outlet too.
  const tiers = add(
    1,
    store.all('product_price_tiers').filter((row) => !row.price_book_id && (row.store_id ?? storeId) === storeId),
    ({ id, uom_id = null, min_quantity, unit_price_cents, channel = null, store_id }) =>
      `${id}:${uom_id}:${number(min_quantity ?? 0)}:${rounded(unit_price_cents ?? 0)}:${channel}:${store_id ?? ''}`,
  );
  const units = add(
    2,
    store.all('product_uom_stacks'),
    (row) => `${row.id}:${row.uom_id}:${number(row.conversion_factor ?? 1)}`,
  );
  // Sorting inside each list makes row order irrelevant. A product p1 without any rows still has
  // its line: p1, 1 and three empty parts.
  const lines = [...fields].map(([id, items]) => [id, 1, ...items.map((list) => list.sort().join())].join('\t'));
  return {
    catalog_value_digest: digestOf(lines),
    store_product_sell_options: options,
    product_price_tiers: tiers,
    product_uom_stacks: units,
  };
}

/** What holds for a setting that the outlet never made. */
const unsetSettingsOf = (outlet: StoreRow): Row => ({
  tax_configuration: { tax_included: false, default_tax_rate: Number(outlet.tax_rate ?? 0) },
  payment_methods: ['cash', 'card', 'mobile'],
  currency_code: outlet.currency_code,
  stock_authority: 'legacy',
  low_stock_threshold: 10,
  low_stock_alert_enabled: true,
});

export function settingsDigestOf(outlet: StoreRow, made: Row | undefined): string {
  if (!made) return digestOf([]);
  // A key that is present in the made settings wins even when it is null, and is then written as
  // empty, not as the default.
  const settings = { ...unsetSettingsOf(outlet), ...made };
  const field = (name: string, write: (value: Json | undefined) => string = canonical) =>
    `${name}=${write(settings[name])}`;
  // All fields share one line, so the sort in digestOf can't move them.
  const line = [
    field('tax_configuration'),
    field('max_product_discount_percent', rounded),
    field('payment_methods'),
    field('pos_payment_methods'),
    field('marketplace_checkout_payment_methods'),
    field('delivery_pricing_policy'),
    field('currency_code'),
    field('stock_authority'),
    field('low_stock_threshold', rounded),
    field('low_stock_alert_enabled', (value) => (value ? '1' : '0')),
    field('block_business_credit_limit'),
    field('default_credit_limit_cents'),
  ];
  return digestOf([line.join('\t')]);
}

function canonical(value: Json | undefined): string {
  if (value == null) return '';
  if (typeof value === 'string') {
    // Only text that holds an object or a list is unwrapped, so a setting stored as JSON text
    // matches the same one stored as a value. The text '5' stays as it is.
    try {
      const inner: Json = JSON.parse(value);
      return inner && typeof inner === 'object' ? canonical(inner) : value;
    } catch {
      return value;
    }
  }
  if (typeof value !== 'object') return `${Number(value)}`;
  if (Array.isArray(value)) return `[${value.map(canonical)}]`;
  const entries = Object.entries(value).filter(([, inner]) => inner !== undefined);
  // Key order is evened out, list order is not: {b: true, a: 2} gives {"a":2,"b":1}.
  entries.sort(([a], [b]) => (a < b ? -1 : 1));
  return `{${entries.map(([key, inner]) => `${JSON.stringify(key)}:${canonical(inner)}`)}}`;
}
