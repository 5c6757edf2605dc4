/*
 * Explains amounts per pack level, works selling prices out from costs and a gross margin, and
 * picks the rows and warnings to show while prices are being filled in. One eligibility check,
 * `canFillPrice`, governs the fill itself, its preview and the list of ids to fill, so the three
 * agree on which rows change. Margins are meant to pass through `marginPercent` first, since the
 * fill divides by what the margin leaves over.
 */
import { formatCurrency, getCurrencySymbol, isCfaFranc, moneyWithSign } from '@/lib/money';
import { clearAiPending } from './ai-packaging';
import { readMoney, toCentsPrecision } from './money';
import type { BulkReview } from './review';
import type { BulkProductRow } from './row';
import { levelAmounts, rowPackaging } from './row-packaging';
import { bulkRowHasWarning } from './row-problems';
import { say, unitSaid } from './said';

// Which unit of a pack a typed cost or price is for, and prices worked out from costs.

export type AmountKind = 'cost' | 'price';

/** "Juice: cost ₵180.00 per Carton → ₵15.00 per Bottle": how an amount is read, once its unit is named. */
export function formatPriceBasisExample(row: BulkProductRow, kind: AmountKind): string | null {
  const { levels } = rowPackaging(row);
  const [outer, inner] = [levels[0], levels.at(-1)];
  // With a single level there is no second unit to compare, so there is no example.
  if (levels.length < 2 || !outer || !inner) return null;
  const amountOf = (level: typeof outer) => levelAmounts(row, level)[kind === 'cost' ? 'cost' : 'sell'];
  const [whole, each] = [amountOf(outer), amountOf(inner)];
  const money = (amount: number) => moneyWithSign(getCurrencySymbol(row.currency), amount);
  // A missing or zero amount drops its half of the sentence; if both halves drop, the result is
  // null.
  const parts = [
    whole && `${kind === 'cost' ? 'cost' : 'selling price'} ${money(whole)} per ${outer.name}`,
    each && `${money(each)} per ${inner.name}`,
  ].filter(Boolean);
  return parts.length ? `${row.name.trim() || 'Example product'}: ${parts.join(' → ')}` : null;
}

/**
 * A typed price is left alone, even one that can't be read as money, because only blank text
 * passes.
 */
export const canFillPrice = (row: BulkProductRow): boolean =>
  !row.publishedProductId && !row.price.trim() && (readMoney(row.cost) ?? 0) > 0;

/** A gross margin in per cent; null for what is none. */
export function marginPercent(text: string): number | null {
  // At 100 the divisor in `fillPriceFromMargin` would be zero, and above it the price would turn
  // negative.
  const margin = readMoney(text);
  return margin !== null && margin < 100 ? margin : null;
}

export function fillPriceFromMargin(row: BulkProductRow, margin: number): BulkProductRow {
  if (!canFillPrice(row)) return row;
  // The margin is taken from the price, not added to the cost: a cost of 90 at 25% gives 90 / 0.75
  // = 120, not 112.50.
  const worked = (readMoney(row.cost) ?? 0) / (1 - margin / 100);
  // CFA francs are rounded to whole francs, yet still written with two decimals, as "120.00".
  const amount = (isCfaFranc(row.currency) ? Math.round(worked) : toCentsPrecision(worked)).toFixed(2);
  // The price is given for the unit that the cost is for. Naming another unit would scale the two
  // differently and lose the margin.
  return { ...say(clearAiPending(row), 'price', { amount, of: unitSaid(row, 'cost') }), touched: true };
}

export interface MarginPreviewLine {
  id: string;
  name: string;
  cost: string;
  sell: string;
}

/**
 * Runs the real fill on each row and keeps only the resulting price, so the preview can't drift
 * from what is applied. Unknown ids and rows that can't be filled don't use up `limit`.
 */
export function marginFillPreviewLines(
  rowsById: ReadonlyMap<string, BulkProductRow>,
  ids: readonly string[],
  margin: number,
  limit = 3,
): MarginPreviewLine[] {
  const lines: MarginPreviewLine[] = [];
  for (const id of ids) {
    const row = rowsById.get(id);
    if (lines.length === limit) break;
    if (row && canFillPrice(row))
      lines.push({
        id,
        name: row.name.trim() || 'Unnamed',
        cost: row.cost,
        sell: fillPriceFromMargin(row, margin).price,
      });
  }
  return lines;
}

const missingPrices = ({ reasons }: BulkReview) => reasons.filter(({ code }) => code === 'price').map(({ row }) => row);

export const missingPriceFillIds = (review: BulkReview): string[] =>
  missingPrices(review)
    .filter(canFillPrice)
    .map(({ id }) => id);

/**
 * Unlike `missingPriceFillIds`, this keeps rows without a usable cost, whose price has to be typed
 * by hand.
 */
export const pinnedMissingPriceRowIds = (review: BulkReview, cap: number): string[] =>
  missingPrices(review)
    .slice(0, cap)
    .map(({ id }) => id);

/** What is listed stays listed while it is being filled in. */
export const mergePinnedPriceRowIds = (pinned: readonly string[], review: BulkReview, cap: number): string[] => [
  ...pinned,
  ...pinnedMissingPriceRowIds(review, cap)
    .filter((id) => !pinned.includes(id))
    .slice(0, Math.max(0, cap - pinned.length)),
];

export function pricesStageWarningMessages(review: BulkReview, rows: readonly BulkProductRow[]): string[] {
  // Published rows are left out of this count, whatever their prices.
  const dear = rows.filter((row) => !row.publishedProductId && bulkRowHasWarning(row)).length;
  const placeholders = review.placeholderPrices.length;
  return [
    ...(dear ? [`${dear} ${dear === 1 ? 'product has' : 'products have'} cost higher than selling price.`] : []),
    ...(placeholders
      ? [
          `${placeholders} use a ${formatCurrency(100, review.placeholderPrices[0]?.currency)} placeholder selling price — check that this is intentional.`,
        ]
      : []),
  ];
}
