/**
 * Describes how an outlet's data on a device differs from the server's, and judges what that
 * means. One table maps the fields of the details to kinds; the list of kinds, the repair question
 * and the fallback severity all rest on it. The support output reads the fields directly instead,
 * so a new field has to be added there as well as in the table. Nothing here compares figures:
 * whoever fills the details has already done that.
 */
export type AnomalySeverity = 'info' | 'warn' | 'error';

/**
 * Numbers by default, for counts; digests use strings.
 */
export interface Mismatch<Figure = number> {
  local: Figure;
  server: Figure;
}

/** How an outlet's data on this device differs from the server's, or why that isn't known. */
export interface AnomalyDetails {
  storeId?: string;
  /**
   * Here and in the other mismatch fields, presence alone means a difference. Null or a missing
   * field means none, and an object with equal figures would still be reported.
   */
  productsMismatch?: Mismatch | null;
  productsDigestMismatch?: Mismatch<string> | null;
  catalogValueDigestMismatch?: Mismatch<string> | null;
  uomStacksMismatch?: Mismatch | null;
  priceTiersMismatch?: Mismatch | null;
  sellOptionsMismatch?: Mismatch | null;
  inventoryMismatch?: Mismatch | null;
  /**
   * The server's figures may be null, and the object raises its kind even then.
   */
  locationBalanceMismatch?: {
    localCount: number;
    serverCount: number | null;
    localSum: number;
    serverSum: number | null;
  } | null;
  ordersMismatch?: Mismatch | null;
  settingsMismatch?: Mismatch | null;
  settingsDigestMismatch?: Mismatch<string> | null;
  /** Outbox rows that keep failing. */
  pendingErrorsCount?: number;
  verificationStale?: { lastVerifiedAtMs: number | null; staleAfterMs: number } | null;
  localQueryFailed?: boolean;
  lastDigestClient?: string;
  lastDigestServer?: string;
  severity?: AnomalySeverity;
  /**
   * An empty remainingKinds differs from a missing one: empty means that nothing is left and
   * lowers the severity, while missing leaves the judgement to the other fields.
   */
  reconcilerOutcome?: { remainingKinds?: readonly string[]; healedKinds?: readonly string[] };
}

type Details = AnomalyDetails | null | undefined;

/** Each kind with the fields that raise it, in the order in which kinds are always listed. */
const KINDS = [
  [
    'products',
    [
      'productsMismatch',
      'productsDigestMismatch',
      'catalogValueDigestMismatch',
      'uomStacksMismatch',
      'priceTiersMismatch',
      'sellOptionsMismatch',
    ],
  ],
  ['inventory', ['inventoryMismatch']],
  ['location_balances', ['locationBalanceMismatch']],
  ['orders', ['ordersMismatch']],
  ['settings', ['settingsMismatch', 'settingsDigestMismatch']],
  ['pending_errors', ['pendingErrorsCount']],
  ['verification_stale', ['verificationStale', 'localQueryFailed']],
] as const;

/**
 * Derived from the table, so a new row widens the type by itself. This needs the table's "as
 * const"; without it the names would be plain strings.
 */
export type AnomalyKind = (typeof KINDS)[number][0];

/**
 * A field counts when it is truthy, so a pendingErrorsCount of 0 raises nothing. Several fields of
 * one row give their kind once: price tiers and unit stacks together yield just "products".
 */
export function listAnomalyKinds(details: Details): AnomalyKind[] {
  return KINDS.filter(([, fields]) => fields.some((field) => details?.[field])).map(([kind]) => kind);
}

/**
 * Orders, pending errors and a stale check are left out, so on their own they never make
 * hasEscalatableMismatch true.
 */
const REPAIRABLE: readonly AnomalyKind[] = ['products', 'inventory', 'location_balances', 'settings'];

export const hasEscalatableMismatch = (details: Details): boolean =>
  listAnomalyKinds(details).some((kind) => REPAIRABLE.includes(kind));

/**
 * The first source that has an answer decides: a severity already set, then what the reconciler
 * left over, then the fields themselves. A product mismatch with an empty remainingKinds is
 * therefore "info", though the mismatch is still in the details.
 */
export function computeAnomalySeverity(details: Details): AnomalySeverity {
  if (details?.severity) return details.severity;
  const remaining = details?.reconcilerOutcome?.remainingKinds;
  // The remaining kinds are free strings, and both spellings have to count as failing uploads.
  if (remaining?.includes('pending_errors') || remaining?.includes('pendingErrors')) return 'error';
  // An empty array is truthy, so it ends here as "info" and does not reach the checks of the
  // fields.
  if (remaining) return remaining.length > 0 ? 'warn' : 'info';
  if (details?.pendingErrorsCount || details?.localQueryFailed) return 'error';
  return listAnomalyKinds(details).length > 0 ? 'warn' : 'info';
}

/** The figures, for support. */
export function anomalyValuesPayload(details: Details) {
  // Null says that there were no details at all. Otherwise each key is present, with null for an
  // unknown figure and 0 for no pending errors. A digest recorded on its own goes before the one
  // inside the mismatch.
  if (!details) return null;
  return {
    products: details.productsMismatch ?? null,
    inventory: details.inventoryMismatch ?? null,
    locationBalances: details.locationBalanceMismatch ?? null,
    orders: details.ordersMismatch ?? null,
    settings: details.settingsMismatch ?? null,
    pendingErrors: details.pendingErrorsCount ?? 0,
    lastDigestClient: details.lastDigestClient ?? details.productsDigestMismatch?.local ?? null,
    lastDigestServer: details.lastDigestServer ?? details.productsDigestMismatch?.server ?? null,
  };
}

/** One short line for each difference, such as "products(local=120,server=118)". */
export function listAnomalyCountDiffs(details: Details): string[] {
  if (!details) return [];
  // The array of pairs turns into text inside the template, which joins it with bare commas: local
  // 120 and server 118 become "products(local=120,server=118)". Missing figures are passed on as
  // null or undefined.
  const withFigures = (name: string, figures: object | null | undefined) =>
    figures && `${name}(${Object.entries(figures).map((pair) => pair.join('='))})`;
  const lines = [
    withFigures('products', details.productsMismatch),
    withFigures('inventory', details.inventoryMismatch),
    withFigures('store_settings', details.settingsMismatch),
    withFigures('floor_balances', details.locationBalanceMismatch),
    withFigures('product_uom_stacks', details.uomStacksMismatch),
    withFigures('product_price_tiers', details.priceTiersMismatch),
    withFigures('store_product_sell_options', details.sellOptionsMismatch),
    details.productsDigestMismatch && 'products_id_digest',
    details.catalogValueDigestMismatch && 'catalog_value_digest',
    details.settingsDigestMismatch && 'store_settings_digest',
    details.pendingErrorsCount && withFigures('pending_sync_errors', { count: details.pendingErrorsCount }),
    details.localQueryFailed && 'local_query_failed',
  ];
  // Entries that don't apply are null, undefined, false or 0 by now, and the check for strings
  // drops them all.
  return lines.filter((line) => typeof line === 'string');
}
