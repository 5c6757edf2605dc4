import { formatCurrency } from '@/lib/money';
import { lineTotalCents } from '@/lib/money/line-total';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { isRecord } from '@/lib/values/guards';
import { numberOr } from '@/lib/values/server-row';

// Every shelf price includes its tax. Tax is only ever taken out of an amount, line by line, and never added to one.

export interface TaxComponent {
  code: string;
  name: string;
  /** 15 means 15 %. */
  rate_percent: number;
  /** Only false switches it off. */
  enabled?: boolean;
}

export interface TaxComponentAmount extends TaxComponent {
  cents: number;
}

export interface InclusiveTaxSplit {
  displayPrice: number;
  preTaxAmount: number;
  taxAmount: number;
  /** A fraction. */
  taxRate: number;
  taxEnabled: boolean;
  components: TaxComponentAmount[];
  pricing_mode: typeof PRICING_MODE;
}

/** What a sale keeps of its tax. */
export interface TaxBreakdownSnapshot {
  pricing_mode: typeof PRICING_MODE;
  components: TaxComponentAmount[];
}

export interface CartTaxLine {
  quantity: number;
  priceCents: number;
  taxExempt?: boolean;
}

const PRICING_MODE = 'inclusive_flat';

export const GHANA_DEFAULT_TAX_COMPONENTS: readonly Readonly<TaxComponent>[] = [
  { code: 'VAT', name: 'VAT', rate_percent: 15, enabled: true },
  { code: 'NHIL', name: 'NHIL', rate_percent: 2.5, enabled: true },
  { code: 'GETFUND', name: 'GETFund', rate_percent: 2.5, enabled: true },
];

/** Stored lists are JSON that anybody may have written. */
export function readTaxComponents(list: unknown): TaxComponentAmount[] {
  return (Array.isArray(list) ? list : []).filter(isRecord).map((entry) => ({
    code: String(entry.code ?? ''),
    name: String(entry.name || entry.code || 'Tax'),
    rate_percent: Math.max(0, numberOr(entry.rate_percent, 0)),
    cents: signedCents(entry.cents),
    ...(typeof entry.enabled === 'boolean' && { enabled: entry.enabled }),
  }));
}

export function getEnabledComponents(list: unknown): TaxComponent[] {
  return readTaxComponents(list)
    .filter(({ code, enabled, rate_percent }) => code && enabled !== false && rate_percent > 0)
    .map(({ code, name, rate_percent }) => ({ code: code.toUpperCase(), name, rate_percent }));
}

export const effectiveRateFromComponents = (list: unknown): number =>
  getEnabledComponents(list).reduce((sum, { rate_percent }) => sum + rate_percent, 0) / 100;

/** Divided in whole numbers, so that a half is one: floating point makes 12.4999 of 14 / 1.12. */
const withoutTax = (cents: number, rate: number) => Math.round((cents * 1e6) / (1e6 + Math.round(rate * 1e6)));

/** A bare rate above 1 is a percent, any other a fraction. */
export function bareRatePercent(rate: unknown): number {
  const number = numberOr(rate, 0);
  return number > 1 ? number : Number((number * 100).toPrecision(12));
}

/** The outlet's components, or its bare rate as the only one. */
export const componentsOrSingleRate = (
  components: readonly TaxComponent[] | null | undefined,
  rate: unknown,
): readonly TaxComponent[] =>
  components?.length ? components : [{ code: 'TAX', name: 'Tax', rate_percent: bareRatePercent(rate), enabled: true }];

/** The last takes what rounding leaves, so the shares always add up; none takes more than is left. */
function shareOut<T>(cents: number, parts: readonly T[], weightOf: (part: T) => number): (T & { cents: number })[] {
  const total = parts.reduce((sum, part) => sum + weightOf(part), 0);
  let left = cents;
  return parts.map((part, index) => {
    const share = index === parts.length - 1 ? left : Math.min(left, Math.round((cents * weightOf(part)) / total));
    left -= share;
    return { ...part, cents: share };
  });
}

export function decomposeInclusiveFlat(
  amount: number,
  components: unknown,
  { taxEnabled = true, taxExempt = false }: { taxEnabled?: boolean; taxExempt?: boolean } = {},
): InclusiveTaxSplit {
  const displayPrice = wholeCents(amount);
  const kept = taxExempt ? [] : getEnabledComponents(components);
  const taxRate = taxEnabled && displayPrice > 0 ? effectiveRateFromComponents(kept) : 0;
  const preTaxAmount = withoutTax(displayPrice, taxRate);
  const taxAmount = displayPrice - preTaxAmount;
  return {
    displayPrice,
    preTaxAmount,
    taxAmount,
    taxRate,
    taxEnabled: taxRate > 0,
    components: shareOut(taxAmount, kept, (component) => component.rate_percent),
    pricing_mode: PRICING_MODE,
  };
}

export function calculateTaxFromDisplayPrice(amount: number, rate: unknown, enabled: boolean): InclusiveTaxSplit {
  if (enabled && numberOr(rate, 0) > 0) return decomposeInclusiveFlat(amount, componentsOrSingleRate(null, rate));
  return { ...decomposeInclusiveFlat(0, []), displayPrice: amount, preTaxAmount: amount };
}

/** The rate is a fraction. */
export const calculateDisplayPriceFromPreTax = (preTaxCents: number, rate: number, enabled: boolean): number =>
  enabled && rate > 0 ? Math.round(preTaxCents * (1 + rate)) : preTaxCents;

/** 0.125 is "12.5%". */
export const formatStoreTaxRatePercent = (rate: number): string => `${Math.round(rate * 10_000) / 100}%`;

export function formatTaxInfo(split: InclusiveTaxSplit, currencyCode?: string | null): string {
  if (!split.taxEnabled) return 'Tax disabled (0%)';
  if (split.components.length > 1) {
    return split.components.map(({ name, cents }) => `${name}: ${formatCurrency(cents, currencyCode)}`).join(' · ');
  }
  return `Tax (${(split.taxRate * 100).toFixed(2)}%): ${formatCurrency(split.taxAmount, currencyCode)}`;
}

type CartTaxArguments = [
  lines: readonly CartTaxLine[],
  rate: unknown,
  taxEnabled: boolean,
  components?: readonly TaxComponent[] | null,
];

/** Each line is split by itself, as the sale will store it. */
export function calculateCartTaxBreakdown(...[lines, rate, taxEnabled, components]: CartTaxArguments) {
  const applied = componentsOrSingleRate(components, rate);
  const splits = (taxEnabled ? lines : []).map(({ priceCents, quantity, taxExempt }) =>
    decomposeInclusiveFlat(lineTotalCents(priceCents, quantity, null), applied, { taxExempt }),
  );
  const merged = mergeComponentAmounts(...splits.map((split) => split.components));
  return {
    taxCents: sumCents(merged, ({ cents }) => cents),
    components: merged,
    snapshot: buildTaxBreakdownSnapshot(merged),
  };
}

export const calculateCartTax = (...cart: CartTaxArguments): number => calculateCartTaxBreakdown(...cart).taxCents;

/** The part of the cart's total that isn't tax. */
export function calculateCartSubtotal(...cart: CartTaxArguments): number {
  const gross = sumCents(cart[0], (line) => lineTotalCents(line.priceCents, line.quantity, null));
  return scaleInclusiveParts(gross, calculateCartTax(...cart)).subtotalCents;
}

export function scaleInclusiveParts(display: unknown, tax: unknown) {
  const displayCents = wholeCents(display);
  const taxCents = Math.min(displayCents, wholeCents(tax));
  return { displayCents, taxCents, subtotalCents: displayCents - taxCents };
}

/** By code, in the order of first appearance. */
export function mergeComponentAmounts(...lists: unknown[]): TaxComponentAmount[] {
  const merged = new Map<string, TaxComponentAmount>();
  for (const { code, name, rate_percent, cents } of lists.flatMap(readTaxComponents)) {
    const key = code.toUpperCase();
    const first = merged.get(key) ?? { code: key, name, rate_percent, cents: 0 };
    if (key) merged.set(key, { ...first, cents: first.cents + cents });
  }
  return [...merged.values()];
}

const amountsOf = (list: unknown): TaxComponentAmount[] =>
  readTaxComponents(list).map(({ code, name, rate_percent, cents }) => ({ code, name, rate_percent, cents }));

export const buildTaxBreakdownSnapshot = (components?: unknown): TaxBreakdownSnapshot => ({
  pricing_mode: PRICING_MODE,
  components: amountsOf(components),
});

export interface ReturnTaxShare {
  taxCents: number;
  components: TaxComponentAmount[];
}

export function proportionalReturnTax(
  components: unknown,
  saleTaxCents: number,
  returnedCents: number,
  saleTotalCents: number,
): ReturnTaxShare {
  if (!(saleTotalCents > 0 && returnedCents > 0)) return { taxCents: 0, components: [] };
  const taxCents = signedCents((saleTaxCents * Math.min(returnedCents, saleTotalCents)) / saleTotalCents);
  const charged = amountsOf(components);
  const centsOf = ({ cents }: TaxComponentAmount) => cents;
  return { taxCents, components: sumCents(charged, centsOf) > 0 ? shareOut(taxCents, charged, centsOf) : [] };
}
