/*
 * Works out a new price for each unit from one operation, judges it, and turns the rows that
 * really change into save requests. buildReviewRows picks a start with startOf, or takes a price
 * typed for that row, sends it through adjustCents and adds warnings. Its rows then feed
 * countReview for the totals and toSaveChanges for the request. A price that gets through is in
 * cents, from 0 to MAX_PRICE_CENTS; anything else becomes a failure with a reason instead of being
 * clamped. keptPricesOf serves single typed prices and shares only the test for a dearer volume
 * price.
 */
import type { WorkspaceTier } from '@/lib/catalog/workspace/data';
import { isCfaFranc } from '@/lib/money';
import { isTillTier } from '../unit-price';
import { MAX_PRICE_CENTS } from './money-cells';
import type { BulkUnitRow } from './rows';

// What a price change comes to for each unit, before anything is saved.

/** A value that isn't typed yet is not a number. */
export type PriceOp =
  | { kind: 'exact'; cents: number }
  | { kind: 'amount'; direction: 'add' | 'subtract'; cents: number }
  | { kind: 'percent'; direction: 'increase' | 'decrease'; percent: number };

/**
 * 'invalid' is about what goes in, 'negative' and 'overflow' are about what comes out. An exact
 * price of -5 therefore fails as 'negative', but an amount of -5 as 'invalid'.
 */
export type AdjustFailure = 'invalid' | 'negative' | 'overflow' | 'no_start_price';
export type Adjusted = { ok: true; cents: number } | { ok: false; reason: AdjustFailure };

export type PriceWarning =
  | 'used_public_fallback'
  | 'zero_price'
  | 'below_cost'
  | 'above_public'
  | 'outlets_keep_own_price'
  | 'volume_price_above';

export interface ReviewOptions {
  /** Whose prices are edited: the catalog's public ones, or a price book's. */
  editor: 'catalog' | 'book';
  /**
   * Matters only for a price book. Unless it is 'public', the book's own price is the start
   * wherever there is one.
   */
  startValue?: 'current' | 'public';
  /** Typed for single rows, in place of the operation. */
  manual: ReadonlyMap<string, number>;
  excluded: ReadonlySet<string>;
  currency?: string | null;
}

export interface PriceReviewRow {
  row: BulkUnitRow;
  start_cents: number | null;
  /**
   * Null whenever invalid_reason is set, on an excluded row too.
   */
  proposed_cents: number | null;
  state: 'changed' | 'unchanged' | 'excluded' | 'invalid';
  invalid_reason?: AdjustFailure;
  warnings: PriceWarning[];
  manually_edited: boolean;
  /** The operation started from the public price, which the server then checks too. */
  usedPublicStart: boolean;
}

export interface ReviewCounts {
  changed: number;
  unchanged: number;
  excluded: number;
  invalid: number;
  with_warnings: number;
  /** Changed units whose volume prices stay as they are. */
  keep_volume_prices: number;
}

export interface PriceSaveChange {
  product_id: string;
  uom_id: string;
  /** Null takes a price book's price away. */
  sell_price_cents: number | null;
  expected_token: string;
  expected_public_token?: string;
}

const failed = (reason: AdjustFailure): Adjusted => ({ ok: false, reason });

/** Rounded once, at the end, in steps of so many cents. */
function rounded(raw: number, step = 1): Adjusted {
  // Adding 0 turns -0 into 0: 1 cent less 150% is -0.5, which Math.round makes -0, and that passes
  // as a price of 0. From 3 cents it is -1.5, rounded to -1, and fails.
  const cents = Math.round(raw / step) * step + 0;
  // Infinity ends here as well, and its sign decides between the two reasons.
  if (!Number.isFinite(cents) || cents > MAX_PRICE_CENTS) return failed(cents < 0 ? 'negative' : 'overflow');
  return cents < 0 ? failed('negative') : { ok: true, cents };
}

export function adjustCents(start: number | null, op: PriceOp, currency?: string | null): Adjusted {
  // An exact price needs no start, so a unit without a price can still be given one.
  if (op.kind === 'exact') return Number.isFinite(op.cents) ? rounded(op.cents) : failed('invalid');
  const by = op.kind === 'amount' ? op.cents : op.percent;
  // Checked before the start, so that a value not typed yet reads as 'invalid' even on a unit
  // without a price.
  if (!Number.isFinite(by) || by < 0) return failed('invalid');
  if (start === null) return failed('no_start_price');
  if (!Number.isFinite(start) || start < 0) return failed('invalid');
  if (op.kind === 'amount') return rounded(op.direction === 'add' ? start + by : start - by);
  // Only percentages are brought to whole francs, in steps of 100 cents: 15000 plus 7% is 16050
  // and becomes 16100.
  const step = isCfaFranc(currency) ? 100 : 1;
  // Multiplying before dividing keeps whole percentages exact up to the last step: 1005 * 110 /
  // 100 is 1105.5, which rounds to 1106.
  return rounded((start * (op.direction === 'increase' ? 100 + by : 100 - by)) / 100, step);
}

function startOf(row: BulkUnitRow, { editor, startValue }: ReviewOptions) {
  // A book starts from the public price when asked to, or when it has no price of its own for the
  // unit.
  const isPublic = editor === 'book' && (startValue === 'public' || row.current_cents === null);
  // A product that nobody has priced yet costs 0. Worked out from that, partners would have it free for good.
  const cents = isPublic ? row.public_cents || null : row.current_cents;
  // A start that was asked for isn't a fallback and gives no warning.
  const fallback = isPublic && startValue !== 'public' && cents !== null;
  return { cents, isPublic: isPublic && cents !== null, fallback };
}

/** One that was dearer before is meant so. */
const isDearerNow = (volumeCents: number, cents: number, beforeCents: number | null): boolean =>
  volumeCents > cents && volumeCents <= (beforeCents ?? Number.POSITIVE_INFINITY);

function warningsOf(
  row: BulkUnitRow,
  proposed: number,
  changed: boolean,
  editor: ReviewOptions['editor'],
): PriceWarning[] {
  const above = editor === 'book' && row.public_cents !== null && proposed > row.public_cents;
  const kept = editor === 'catalog' && row.outlet_override_count > 0 && changed;
  // Zero can't be dearer than a proposed price, so a book, an unchanged unit or one without volume
  // prices gets no such warning. With 1000 lowered to 900, a volume price of 950 warns, while one
  // of 1200 was dearer already and doesn't.
  const volume = editor === 'catalog' && changed ? (row.highest_volume_price_cents ?? 0) : 0;
  return [
    ...(proposed === 0 ? (['zero_price'] as const) : []),
    ...(row.cost_cents !== null && proposed < row.cost_cents ? (['below_cost'] as const) : []),
    ...(above ? (['above_public'] as const) : []),
    ...(kept ? (['outlets_keep_own_price'] as const) : []),
    ...(isDearerNow(volume, proposed, row.current_cents) ? (['volume_price_above'] as const) : []),
  ];
}

/** A unit for which somebody types a single price. */
export interface RepricedUnit {
  cents: number | null;
  beforeCents: number | null;
  costCents?: number | null;
  tiers: readonly Pick<WorkspaceTier, 'minQuantity' | 'maxQuantity' | 'unitPriceCents' | 'channel'>[];
  /** What the outlet charges instead. */
  outletCents?: number | null;
}

/** What stays as it is under the new price. */
export function keptPricesOf(
  { cents, beforeCents, costCents = null, tiers, outletCents = null }: RepricedUnit,
  money: (cents: number) => string,
): { text: string; isWarning: boolean }[] {
  const own = `This outlet has a price of its own, ${money(outletCents ?? 0)}, and keeps it.`;
  // Nothing is said about volume prices until a price is there that differs from the one before.
  const atTills = cents === null || cents === beforeCents ? [] : tiers.filter(isTillTier);
  return [
    ...(outletCents === null ? [] : [{ text: own, isWarning: false }]),
    ...atTills.map((tier) => {
      const { minQuantity: from, maxQuantity: to, unitPriceCents: kept } = tier;
      const range = to === null ? `From ${from}` : `For ${from === to ? from : `${from} to ${to}`}`;
      const isDearer = isDearerNow(kept, cents ?? 0, beforeCents);
      // Being dearer than a single unit goes first in the text; a loss is named only where that
      // doesn't apply.
      const isLoss = costCents !== null && kept < costCents;
      const warning = isDearer ? ', more than a single one costs' : isLoss ? ', less than it cost' : '';
      return { text: `${range} it stays at ${money(kept)} each${warning}.`, isWarning: isDearer || isLoss };
    }),
  ];
}

export const buildReviewRows = (rows: readonly BulkUnitRow[], op: PriceOp, options: ReviewOptions): PriceReviewRow[] =>
  rows.map((row) => {
    const start = startOf(row, options);
    // A typed 0 is a price as well, so only undefined means that the operation applies.
    const typed = options.manual.get(row.key);
    const result =
      typed === undefined
        ? adjustCents(start.cents, op, options.currency)
        : adjustCents(null, { kind: 'exact', cents: typed });
    const proposed = result.ok ? result.cents : null;
    const excluded = options.excluded.has(row.key);
    // Exclusion wins over a failure, so an excluded row doesn't count as invalid although its
    // reason is kept. A unit without a price counts as changed with any valid result, 0 included.
    const state = excluded
      ? 'excluded'
      : !result.ok
        ? 'invalid'
        : proposed === row.current_cents
          ? 'unchanged'
          : 'changed';
    return {
      row,
      start_cents: start.cents,
      proposed_cents: proposed,
      state,
      ...(!result.ok && { invalid_reason: result.reason }),
      warnings: [
        ...(start.fallback ? (['used_public_fallback'] as const) : []),
        ...(proposed === null ? [] : warningsOf(row, proposed, state === 'changed', options.editor)),
      ],
      manually_edited: typed !== undefined,
      usedPublicStart: start.isPublic,
    };
  });

export function countReview(rows: readonly PriceReviewRow[]): ReviewCounts {
  const counts = { changed: 0, unchanged: 0, excluded: 0, invalid: 0, with_warnings: 0, keep_volume_prices: 0 };
  for (const { row, state, warnings } of rows) {
    // The states double as keys of the counts, and each row has one state, so these four add up to
    // the number of rows.
    counts[state] += 1;
    if (warnings.length) counts.with_warnings += 1;
    if (state === 'changed' && row.highest_volume_price_cents != null) counts.keep_volume_prices += 1;
  }
  return counts;
}

export const toSaveChanges = (rows: readonly PriceReviewRow[]): PriceSaveChange[] =>
  rows.flatMap(({ row, state, proposed_cents, usedPublicStart }) => {
    // A null must not get through here, since in a save it would take a book's price away.
    if (state !== 'changed' || proposed_cents === null) return [];
    const { product_id, uom_id, snapshot_token, public_snapshot_token } = row;
    const change = { product_id, uom_id, sell_price_cents: proposed_cents, expected_token: snapshot_token };
    // The public token goes along only if the public price was the start; otherwise a change to
    // that price has no bearing on this one.
    return usedPublicStart && public_snapshot_token != null
      ? [{ ...change, expected_public_token: public_snapshot_token }]
      : [change];
  });
