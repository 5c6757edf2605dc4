/*
 * Turns membership ids, product prices and store settings into plain texts that can be compared by
 * hash. Each projection puts its fields in a fixed order and passes them to small writers, which
 * bring different forms of one value, such as 1 and true, or JSON text and an object, to the same
 * characters. Product rows are written first and sorted afterwards, so the order in which they
 * were read doesn't matter.
 */
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';

// The texts that device and server each hash over their own copy. One character's difference counts as drift, so nothing
// here changes without the server. All sorting is by UTF-16 code units.

export function canonicalizeMembershipIds(values: readonly unknown[]): string {
  // Duplicates stay, so an id that is there twice changes the text.
  return values.map(textOf).filter(Boolean).sort().join('\n');
}

/** What one product sells at. */
export interface CatalogValue {
  readonly id: string | null;
  readonly is_active: unknown;
  readonly sellOptions: readonly ServerRow[];
  readonly tiers: readonly ServerRow[];
  readonly stacks: readonly ServerRow[];
}

export function projectCatalogValueLine({ id, is_active, sellOptions, tiers, stacks }: CatalogValue): string {
  return [
    id,
    flag(is_active),
    items(sellOptions, (option) => [option.uom_id, flag(option.is_active), whole(option.sell_price_cents)]),
    items(tiers, (tier) => [
      tier.id,
      tier.uom_id,
      decimal(tier.min_quantity),
      whole(tier.unit_price_cents),
      tier.channel,
      tier.store_id ?? '',
    ]),
    items(stacks, (stack) => [stack.id, stack.uom_id, decimal(stack.conversion_factor)]),
  ].join('\t');
}

export const projectCatalogValueLines = (products: readonly CatalogValue[]): string[] =>
  products
    .filter(({ id }) => id)
    .map(projectCatalogValueLine)
    .sort();

function items(rows: readonly ServerRow[], fields: (row: ServerRow) => unknown[]): string {
  // Null and undefined become the word null here, whereas decimal and whole give an empty text for
  // them. Changing one into the other changes the hash.
  const written = rows.map((row) => fields(row).map((field) => String(field ?? null)));
  return written
    .map((parts) => parts.join(':'))
    .sort()
    .join(',');
}

const SETTINGS_TEXTS = {
  tax_configuration: stableStringify,
  max_product_discount_percent: whole,
  payment_methods: stableStringify,
  pos_payment_methods: stableStringify,
  marketplace_checkout_payment_methods: stableStringify,
  delivery_pricing_policy: stableStringify,
  currency_code: stableStringify,
  stock_authority: stableStringify,
  low_stock_threshold: whole,
  low_stock_alert_enabled: flag,
  block_business_credit_limit: stableStringify,
  default_credit_limit_cents: stableStringify,
};

export const STORE_SETTINGS_DIGEST_FIELDS = Object.keys(SETTINGS_TEXTS);

export function projectStoreSettingsLine(settings: ServerRow | null): string {
  // No row gives an empty text, but a row without values still gives every field name, with 0 for
  // the alert flag.
  if (!settings) return '';
  return Object.entries(SETTINGS_TEXTS)
    .map(([field, write]) => `${field}=${write(settings[field])}`)
    .join('\t');
}

/** The same text for the same value, whether it is kept as JSON text or as an object, in whatever order of keys. */
export function stableStringify(value: unknown): string {
  // Trimming only serves the test, so ' GHS ' keeps its blanks. Strings inside parsed JSON pass
  // through here too: they are written without quotes, and unpacked in turn if they look like
  // JSON.
  if (typeof value === 'string') return /^(\{.*\}|\[.*\])$/s.test(value.trim()) ? stringifyJsonText(value) : value;
  if (typeof value === 'boolean') return flag(value);
  if (typeof value === 'number') return decimal(value);
  if (Array.isArray(value)) return `[${value.map(stableStringify).join(',')}]`;
  if (!isRecord(value)) return '';
  const keys = Object.keys(value).sort();
  return `{${keys.map((key) => `${JSON.stringify(key)}:${stableStringify(value[key])}`).join(',')}}`;
}

function stringifyJsonText(text: string): string {
  try {
    // What was parsed is an object or array, not the same string again, so the two functions can't
    // call each other forever.
    return stableStringify(JSON.parse(text));
  } catch {
    return text;
  }
}

const textOf = (value: unknown): string => String(value ?? '');

function flag(value: unknown): string {
  return value === false || value === 0 || value == null ? '0' : '1';
}

function decimal(value: unknown): string {
  return value != null && value !== '' && Number.isFinite(Number(value)) ? String(Number(value)) : '';
}

function whole(value: unknown): string {
  // A price of 0 gets past the && because decimal gives the text '0', which is truthy; only an
  // empty text stops there.
  return decimal(value) && String(Math.round(Number(value)));
}
