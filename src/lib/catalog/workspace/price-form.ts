import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { dollarsToCents, fieldAmount, typedAmount } from '@/lib/money';
import { activeDiscountCents, calculateDiscountPercent, lessPercent } from '@/lib/pricing/unit-price';
import type { ScreenProduct } from './screen-product';

/** As typed. An empty price or cost keeps the stored one; an empty discount ends it. */
export interface PriceForm {
  price: string;
  cost: string;
  discountPrice: string;
  discountPercentage: string;
  /** "YYYY-MM-DD" */
  startDate: string;
  endDate: string;
}

export interface PriceEntry {
  priceCents: number;
  costCents: number | null;
  discountPriceCents: number | null;
  discountPercentage: number | null;
  discountStartDate: string | null;
  discountEndDate: string | null;
}

export interface Notice {
  title: string;
  message: string;
}

type Priced = Pick<ScreenProduct, 'price_cents' | 'cost_cents' | Extract<keyof ScreenProduct, `discount_${string}`>>;

export const NO_DISCOUNT = { discountPrice: '', discountPercentage: '', startDate: '', endDate: '' };

/** Null for an empty field, not-a-number for one that holds no amount. */
export const typedCents = (text: string): number | null => (text.trim() ? dollarsToCents(typedAmount(text)) : null);

export function openPriceForm(product: Priced, timeZone: string, currency?: string | null): PriceForm {
  const day = (time?: string | null) =>
    Number.isNaN(Date.parse(time ?? '')) ? '' : businessDateInTimezone(Date.parse(time ?? ''), timeZone);
  return {
    price: '',
    cost: '',
    discountPrice: product.discount_price_cents ? fieldAmount(product.discount_price_cents, currency) : '',
    discountPercentage: product.discount_percentage ? String(product.discount_percentage) : '',
    startDate: day(product.discount_start_date),
    endDate: day(product.discount_end_date),
  };
}

/** Price and percentage say one discount in two ways: the one typed last holds. */
export function typeInto(form: PriceForm, field: keyof PriceForm, text: string): PriceForm {
  const next = { ...form, [field]: text };
  if (field === 'discountPrice') return { ...next, discountPercentage: '' };
  const followsPercentage = field === 'discountPercentage' || (field === 'price' && form.discountPercentage !== '');
  return followsPercentage ? { ...next, discountPrice: '' } : next;
}

const refuse = (title: string, message: string) => ({ refusal: { title, message } });
const isBetween = (value: number, above: number, below = Number.POSITIVE_INFINITY) => value > above && value < below;

/** With a percentage, the discount price in the form only shows what it comes to. */
const saidDiscount = ({ discountPrice, discountPercentage, startDate, endDate }: PriceForm) =>
  [discountPercentage ? `${discountPercentage}%` : discountPrice, startDate, endDate].join();

/** Holds something that a save would take. */
export const isPriceTyped = (form: PriceForm, opened: PriceForm): boolean =>
  Boolean(form.price || form.cost) || saidDiscount(form) !== saidDiscount(opened);

/** Its own fields were changed, or it is a running percentage of the price that was typed for every outlet. */
export function setsDiscount(form: PriceForm, opened: PriceForm, isOutletPrice: boolean, today: string): boolean {
  const isRunning = !form.endDate || form.endDate >= today;
  const follows = !isOutletPrice && form.price !== '' && form.discountPercentage !== '' && isRunning;
  return follows || saidDiscount(form) !== saidDiscount(opened);
}

export function readPriceForm(
  form: PriceForm,
  product: Priced,
  outlet: {
    timeZone: string;
    discountCapPercent: number | null;
    currency?: string | null;
    /** Where the typed price is one outlet's alone: the discount holds at all of them. */
    sharedPriceCents?: number | null;
  },
): { entry: PriceEntry } | { refusal: Notice } {
  const priceCents = typedCents(form.price) ?? product.price_cents;
  const costCents = typedCents(form.cost) ?? (product.cost_cents || null);
  const typedDiscount = typedCents(form.discountPrice);
  const percentage = form.discountPercentage.trim() ? Number.parseInt(form.discountPercentage, 10) : null;
  const listCents = (percentage && outlet.sharedPriceCents) || priceCents;
  const discountPriceCents = percentage ? lessPercent(listCents, percentage, outlet.currency) : typedDiscount;

  if (!isBetween(priceCents, 0)) return refuse('Invalid Price', 'Please enter a valid selling price greater than 0.');
  if (costCents !== null && !isBetween(costCents, -1)) {
    return refuse('Invalid Cost', 'Please enter a valid cost price (0 or greater).');
  }
  if (percentage !== null && !isBetween(percentage, 0, 100)) {
    return refuse('Invalid Discount Percentage', 'Discount percentage must be between 1 and 99.');
  }
  if (discountPriceCents !== null && !isBetween(discountPriceCents, 0, listCents)) {
    return refuse('Invalid Discount Price', 'Discount price must be greater than 0 and less than selling price.');
  }
  if (form.startDate && form.endDate && form.endDate < form.startDate) {
    return refuse('Invalid Discount Dates', 'The end date cannot be before the start date.');
  }
  const cap = outlet.discountCapPercent;
  const byPrice = typedDiscount === null ? 0 : calculateDiscountPercent(priceCents, typedDiscount);
  if (cap !== null && Math.max(percentage ?? 0, byPrice) > cap) {
    return refuse('Discount cap exceeded', `In-store discounts cannot exceed ${cap}% for this store.`);
  }
  const period = discountPeriod(discountPriceCents === null ? NO_DISCOUNT : form, outlet.timeZone);
  return { entry: { priceCents, costCents, discountPriceCents, discountPercentage: percentage, ...period } };
}

type SavedDiscount = Pick<PriceEntry, Extract<keyof PriceEntry, `discount${string}`>>;

/** What a customer pays for what costs `listCents`: today, and once a discount that begins later does. */
export function paidCents(
  { discountPriceCents, discountPercentage, discountStartDate, discountEndDate }: SavedDiscount,
  listCents: number,
  currency: string | null | undefined,
  now = Date.now(),
): { today: number; later: number } {
  const row = {
    discount_price_cents: discountPriceCents,
    discount_percentage: discountPercentage,
    discount_start_date: discountStartDate,
    discount_end_date: discountEndDate,
  };
  const at = (time: number) =>
    Math.min(activeDiscountCents(row, listCents, currency, new Date(time)) ?? listCents, listCents);
  return { today: at(now), later: at(Math.max(now, Date.parse(discountStartDate ?? '') || 0)) };
}

/** From the first instant of the one day to the last of the other, at the outlet. */
function discountPeriod({ startDate, endDate }: Pick<PriceForm, 'startDate' | 'endDate'>, timeZone: string) {
  const dayAfter = endDate && storeLocalDayBounds(endDate, timeZone).endExclusiveIso;
  return {
    discountStartDate: startDate ? storeLocalDayBounds(startDate, timeZone).startIso : null,
    discountEndDate: dayAfter ? new Date(Date.parse(dayAfter) - 1).toISOString() : null,
  };
}
