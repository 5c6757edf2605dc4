import { isCfaFranc, payableCents, unformatMoney } from '@/lib/money';
import { lineTotalCents } from '@/lib/money/line-total';

// A seller may agree a lower price with a customer; the screens call it Dynamic Pricing.

export const DYNAMIC_PRICING_PERMISSION = ['agreed_prices', 'approve'] as const;
export const DYNAMIC_PRICING_ADDON_ROLE_KEY = 'dynamic_pricing';

export interface PricedLine {
  id: string;
  quantity: number;
  unitPriceCents: number;
}

type Cost = number | null | undefined;

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

/** Of the price. Null without a cost, and for goods given away. */
export function marginPercent(priceCents: number, costCents: Cost): number | null {
  const margin = costCents != null && costCents > 0 ? ((priceCents - costCents) / priceCents) * 100 : Number.NaN;
  return Number.isFinite(margin) ? margin : null;
}

export const isBelowCost = (priceCents: number, costCents: Cost): boolean =>
  Number.isFinite(costCents) && priceCents < Number(costCents);

export const givenAwayCents = (
  priorUnitCents: number,
  agreedUnitCents: number,
  quantity: number,
  currency?: string | null,
): number =>
  Number.isFinite(quantity) && quantity > 0
    ? Math.max(0, lineTotalCents(priorUnitCents - agreedUnitCents, quantity, currency))
    : 0;

/** A customer who pays what was agreed would owe a few coins more: the shop gives up to this many away instead. */
const MOST_COINS_GIVEN = 10;

/**
 * New unit prices by line id. It only lowers. Where no line can take the last coins, the total is a little below the target,
 * and with hundreds of pieces it may be above.
 */
export function spreadTargetTotalAcrossLines(
  lines: readonly PricedLine[],
  targetCents: number,
  currency?: string | null,
): Map<string, number> {
  const totalOf = (line: PricedLine) => line.quantity * line.unitPriceCents;
  const current = lines.reduce((sum, line) => sum + totalOf(line), 0);
  const prices = new Map(lines.map((line) => [line.id, line.unitPriceCents]));
  if (!(targetCents > 0 && targetCents < current)) return prices;

  const totalAt = (line: PricedLine, price: number) => lineTotalCents(price, line.quantity, currency);
  let remainder = targetCents;
  const sold = lines.filter(({ quantity }) => quantity > 0);
  for (const line of sold) {
    const price = Math.max(
      0,
      payableCents(Math.round(totalOf(line) * (targetCents / current)) / line.quantity, currency),
    );
    prices.set(line.id, price);
    remainder -= totalAt(line, price);
  }
  const priceOf = (line: PricedLine) => prices.get(line.id) ?? 0;

  const coin = isCfaFranc(currency) ? 100 : 1;
  const withRest = sold.map((line) => {
    const share = totalAt(line, priceOf(line)) + remainder;
    const nearest = payableCents(share / line.quantity, currency);
    const price = totalAt(line, nearest) > share ? nearest - coin : nearest;
    return { line, price, given: share - totalAt(line, price) };
  });
  const [taker] = withRest
    .filter(({ line, price, given }) => price >= 0 && price <= line.unitPriceCents && given <= MOST_COINS_GIVEN * coin)
    .sort((a, b) => a.given - b.given || totalOf(b.line) - totalOf(a.line));
  if (currency && taker) return prices.set(taker.line.id, taker.price);

  const largest = lines.reduce((best, line) => (totalOf(line) > totalOf(best) ? line : best));
  return prices.set(largest.id, Math.max(0, priceOf(largest) + payableCents(remainder / largest.quantity, currency)));
}

/** A draft that is no amount leaves its line's price as it is. */
export function mergePriceDraftsIntoLines<Line extends PricedLine>(
  lines: readonly Line[],
  drafts: Readonly<Record<string, string | undefined>>,
): Line[] {
  return lines.map((line) => {
    const typed = unformatMoney(drafts[line.id]?.replace(/[^\d.,]/g, '') ?? '');
    const unitPriceCents = /\d/.test(typed) ? Math.round(Number(typed) * 100) : Number.NaN;
    return Number.isFinite(unitPriceCents) ? { ...line, unitPriceCents } : line;
  });
}

export const isManagerOrOwnerRole = (role: string | null | undefined): boolean =>
  ['owner', 'manager'].includes(role?.trim().toLowerCase() ?? '');

/** Being listed counts only while the grants aren't known. */
export const shouldSkipDynamicPriceApproval = (who: {
  hasPermission: boolean;
  grantsKnown: boolean;
  selfIsListedApprover: boolean;
}): boolean => who.hasPermission || (!who.grantsKnown && who.selfIsListedApprover);

/** From the unit's cost up to its price before the agreement. */
export function agreedPriceSliderBounds(topCents: number, costCents: Cost): { minCents: number; maxCents: number } {
  const maxCents = Math.max(0, Math.round(topCents));
  return { minCents: clamp(Number.isFinite(costCents) ? Math.round(Number(costCents)) : 0, 0, maxCents), maxCents };
}

export const agreedPriceSliderRatio = (valueCents: number, min: number, max: number): number =>
  max > min ? clamp((valueCents - min) / (max - min), 0, 1) : 0;

export const agreedPriceCentsFromSliderRatio = (ratio: number, min: number, max: number): number =>
  max > min ? Math.round(min + clamp(ratio, 0, 1) * (max - min)) : max;

export const agreedPriceCentsFromSliderDrag = (
  startCents: number,
  dx: number,
  trackWidth: number,
  min: number,
  max: number,
): number =>
  max > min && trackWidth > 0 ? clamp(Math.round(startCents + (dx / trackWidth) * (max - min)), min, max) : startCents;
