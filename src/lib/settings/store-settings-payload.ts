/**
 * Turns a stored settings row, whose values may be text, numbers, booleans or missing, into the
 * payload for the server. The builder passes each kind of column through its own small reader,
 * which decides what a missing or unreadable value becomes. JSON columns are parsed, switches
 * become booleans with a default per setting, and some fields, such as the currency and the
 * timestamps, go through unparsed. The payload type is derived from the builder, so a field added
 * there changes the type as well.
 */
type Stored = Readonly<Record<string, unknown>>;

const FRIDAY = 5;

/**
 * Zero and false count as present. Number(null) and Number('') are both 0, so the numeric readers
 * ask this first.
 */
const isMissing = (value: unknown) => value === null || value === undefined || value === '';

export function parseStoreSettingsJsonField(value: unknown): unknown {
  if (isMissing(value)) return null;
  if (typeof value !== 'string') return value;
  try {
    return JSON.parse(value);
  } catch {
    // Text that isn't JSON goes on as it stands instead of failing the whole payload.
    return value;
  }
}

/**
 * Any other spelling, the text "true" among them, gives the fallback.
 */
export function toStoreSettingsSyncBoolean(value: unknown, fallback: boolean): boolean {
  if (value === 1 || value === '1' || value === true) return true;
  return value === 0 || value === '0' || value === false ? false : fallback;
}

/** 0 is Sunday. */
export function toRenderWeekday(value: unknown): number {
  const day = isMissing(value) ? FRIDAY : Number(value);
  // Fractions and days outside the week become Friday: 7 and 2.5 give 5, while "0" stays 0.
  return Number.isInteger(day) && day >= 0 && day <= 6 ? day : FRIDAY;
}

/** For the settings in which 0 means something: no warning, no lock. */
const zeroOrMore = (value: unknown, fallback: number) =>
  isMissing(value) || Number.isNaN(Number(value)) ? fallback : Number(value);

/**
 * Null stands for no usable limit, and 0 stays a limit of 0: "1250.4" gives 1250, -1 gives null.
 */
function creditLimitOf(value: unknown): number | null {
  const cents = isMissing(value) ? Number.NaN : Number(value);
  return Number.isFinite(cents) && cents >= 0 ? Math.round(cents) : null;
}

/** The outlet's settings row as the server takes it. */
export function buildStoreSettingsPayload(storeId: string, row: Stored) {
  const json = parseStoreSettingsJsonField;
  const flag = toStoreSettingsSyncBoolean;
  const discountCap = row.max_product_discount_percent;
  // For the two intervals and the version, 0 falls back as unreadable text does, to 15, 60 and 1;
  // auto_lock_minutes keeps its 0.
  return {
    store_id: storeId,
    receipt_template: json(row.receipt_template),
    tax_configuration: json(row.tax_configuration),
    payment_methods: json(row.payment_methods),
    delivery_pricing_policy: json(row.delivery_pricing_policy),
    offline_mode_enabled: flag(row.offline_mode_enabled, true),
    sync_interval_minutes: Number(row.sync_interval_minutes) || 15,
    bootstrap_interval_minutes: Number(row.bootstrap_interval_minutes) || 60,
    auto_lock_minutes: zeroOrMore(row.auto_lock_minutes, 30),
    low_stock_alert_enabled: flag(row.low_stock_alert_enabled, true),
    low_stock_threshold: zeroOrMore(row.low_stock_threshold, 10),
    auto_backup_enabled: flag(row.auto_backup_enabled, true),
    currency_code: row.currency_code ?? null,
    timezone: row.timezone ?? null,
    business_hours: json(row.business_hours),
    max_product_discount_percent: discountCap === null || discountCap === undefined ? null : Number(discountCap),
    block_partner_minimum_order: flag(row.block_partner_minimum_order, false),
    block_business_credit_limit: Number(row.block_business_credit_limit) === 1 ? 1 : 0,
    default_credit_limit_cents: creditLimitOf(row.default_credit_limit_cents),
    van_settlement_frequency: row.van_settlement_frequency || 'weekly',
    cash_up_enabled_for_cashiers: flag(row.cash_up_enabled_for_cashiers, true),
    van_render_weekday: toRenderWeekday(row.van_render_weekday),
    version: Number(row.version) || 1,
    created_at: row.created_at,
    updated_at: row.updated_at,
  };
}

export type StoreSettingsPayload = ReturnType<typeof buildStoreSettingsPayload>;
