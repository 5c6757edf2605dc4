import type { SellUnit } from '@/lib/cart/unit-quantity';
import type { PriceTier } from '@/lib/catalog/product';
import { payableCents } from '@/lib/money';
import { lineTotalCents } from '@/lib/money/line-total';
import { tierPriceCents } from '@/lib/pricing/unit-price';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { calculateCartTax, type StoreTaxConfig } from '@/lib/tax';
import { isRecord } from '@/lib/values/guards';
import { trimmedText, wordOf } from '@/lib/values/words';

// Changing the lines of an order that is booked and not yet taken up.

export const BOOKING_EDIT_SYNCING_MESSAGE = 'This order is still syncing. Try again in a moment.';
export const OFFLINE_BOOKING_EDIT_NOTE = "You're offline. Go online to edit this order.";
/** The refusal when the order isn't as it was opened. */
export const BOOKING_CHANGED = 'BOOKING_CHANGED';

/** What the till asks this customer for one, and for one of many. */
export interface TillPrices {
  unit_price_cents: number;
  price_tiers?: readonly Pick<PriceTier, 'channel' | 'min_quantity' | 'max_quantity' | 'unit_price_cents'>[];
}

interface OrderedLine extends TillPrices {
  /** Of a line that the order has, whose price is the one that it was ordered at. */
  ordered?: {
    quantity: number;
    /** Somebody approved the price for this quantity, and for no more. */
    is_agreed: boolean;
    now: TillPrices;
  };
}

export interface BookingOption extends SellUnit, OrderedLine {
  product_id: string;
  product_name: string;
  selected_uom_id?: string | null;
  selected_uom_name?: string | null;
  selected_uom_abbreviation?: string | null;
  tax_exempt?: boolean;
}

export const tillPriceCents = (prices: TillPrices, quantity: number): number =>
  tierPriceCents(prices.price_tiers, quantity) ?? prices.unit_price_cents;

/** A line keeps its price, unless the till would ask another for the new quantity. */
export function bookingPriceCents({ ordered, ...line }: OrderedLine, quantity: number): number {
  if (!ordered) return tillPriceCents(line, quantity);
  const now = tillPriceCents(ordered.now, quantity);
  const isKept = ordered.is_agreed
    ? quantity <= ordered.quantity
    : now === tillPriceCents(ordered.now, ordered.quantity);
  return isKept ? line.unit_price_cents : now;
}

/** A discount, and the goods that it was given on. */
export interface BookingDiscount {
  discount_cents: number;
  goods_cents: number;
}

export const discountOnGoods = (
  { discount_cents, goods_cents }: BookingDiscount,
  goodsCents: number,
  currencyCode: string | null | undefined,
): number => (goods_cents > 0 ? payableCents((discount_cents * goodsCents) / goods_cents, currencyCode) : 0);

type BookingLine = BookingOption & { id: string; quantity: number };

export interface BookingPayment {
  buyer_payment_status?: string | null;
  amount_paid_cents?: number | null;
  /** What the order has put on the customer's account. */
  charged_ledger_cents?: number | null;
}

export interface BookingEditContext {
  items: BookingLine[];
  products: { productId: string; productName: string; sku: string | null; options: BookingOption[] }[];
  totals: { subtotal_cents: number; tax_cents: number; total_cents: number };
  discount?: BookingDiscount;
  customer_id?: string | null;
  payment?: BookingPayment;
  /** Stands for the lines as they were read. */
  snapshot_token?: string;
  readOnly: boolean;
}

/** `fixedCents` is what the order's total holds beside its lines, such as a discount. */
export function computeRepBookingEditTotals(edit: {
  lines: readonly { quantity: number; unitPriceCents: number; taxExempt?: boolean }[];
  taxConfig: Pick<StoreTaxConfig, 'taxEnabled' | 'taxRate' | 'components'>;
  fixedCents?: number;
  currencyCode?: string | null;
}) {
  const { taxRate, taxEnabled, components } = edit.taxConfig;
  const lines = edit.lines
    .filter(({ quantity }) => Number.isFinite(quantity) && quantity > 0)
    .map(({ unitPriceCents, quantity, taxExempt }) => ({
      quantity: 1,
      priceCents: lineTotalCents(unitPriceCents, quantity, edit.currencyCode),
      taxExempt,
    }));
  const gross = sumCents(lines, (line) => line.priceCents);
  const taxCents = taxEnabled ? calculateCartTax(lines, taxRate, true, components) : 0;
  return { subtotalCents: gross - taxCents, taxCents, totalCents: gross + (edit.fixedCents ?? 0) };
}

/** How much of the total the customer has paid, in money or store credit. */
export function resolveCoveredCents(payment: BookingPayment, previousTotalCents: number): number {
  if (wordOf(payment.buyer_payment_status) === 'paid') return previousTotalCents;
  const uncharged = previousTotalCents - (payment.charged_ledger_cents ?? previousTotalCents);
  return Math.min(previousTotalCents, Math.max(wholeCents(payment.amount_paid_cents), uncharged));
}

/** An order that shrinks first owes less; only what was paid beyond its new total becomes store credit. */
export const accountMoveForTotalChange = (order: {
  previousTotalCents: number;
  nextTotalCents: number;
  coveredCents: number;
}) => ({
  toDebtCents: wholeCents(order.nextTotalCents - order.previousTotalCents),
  toStoreCreditCents: wholeCents(order.coveredCents - order.nextTotalCents),
});

export function bookingEditMoneyPreview(edit: {
  payment?: BookingPayment;
  previousTotalCents: number;
  nextTotalCents: number;
  customerName?: string | null;
  formatMoney(cents: number): string;
}): string | null {
  if (!edit.payment) return null;
  const move = accountMoveForTotalChange({
    ...edit,
    coveredCents: resolveCoveredCents(edit.payment, edit.previousTotalCents),
  });
  const name = trimmedText(edit.customerName) ?? 'the customer';
  if (move.toDebtCents > 0)
    return `${edit.formatMoney(move.toDebtCents)} will be added to ${name}'s outstanding balance`;
  return move.toStoreCreditCents > 0
    ? `${edit.formatMoney(move.toStoreCreditCents)} will go to ${name}'s store credit`
    : null;
}

const wordsIn = (record: unknown) =>
  isRecord(record) ? (trimmedText(record.error) ?? trimmedText(record.message)) : null;

/** Without the wrapping and the code that a server may put around its sentence. */
export function plainBookingEditText(text: string): string {
  const trimmed = text.trim();
  if (!/^[{[]/.test(trimmed)) return trimmed.replace(/^[A-Z][A-Z0-9_]{3,}\b[:\s-]+/, '').trim() || trimmed;
  try {
    const inner = wordsIn(JSON.parse(trimmed));
    return inner ? plainBookingEditText(inner) : trimmed;
  } catch {
    return trimmed;
  }
}

export function bookingEditErrorMessage(error: unknown, fallback = 'Could not update this order.'): string {
  const text = wordsIn(isRecord(error) && error.payload) ?? (error instanceof Error ? error.message : '');
  return plainBookingEditText(text) || fallback;
}
