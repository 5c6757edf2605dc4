/*
 * Corrects an order's money label and owed amount with what its ledger shows. A first check picks
 * the orders whose label could be out of date; for those the due amount is worked out from the
 * ledger and the label adjusted to it. The figures function then combines that linked due amount,
 * if the order carries one, with the balance from the order's own fields. Orders are copied, not
 * altered.
 */
import { isDebitRow } from '@/lib/receivables/sale-debt';
import { wholeCents } from '@/lib/sales/cents';
import { creditAppliedCentsFromMetadata, PART_PAID_MONEY_LABEL, saleBalanceDueCents } from '@/lib/sales/part-paid';
import { owedBeforeChequesCents, type SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { PARTLY_RETURNED_LABEL } from '@/lib/sales/sale-money';
import { wordOf } from '@/lib/values/words';
import { orderPaymentMethodLabel } from './commercial-presentation';

// Later payments reach an order through the ledger and aren't written on the sale, so its own label can be wrong.

type Text = string | null;
type Cents = number | null;
type Ledgers = ReadonlyMap<string, SaleLedgerSnapshot>;

export interface LinkedOrder {
  id?: Text;
  totalCents?: Cents;
  paymentMethod?: Text;
  paymentMethodUnknown?: boolean;
  paymentStatus?: Text;
  storeFundsReceived?: boolean;
  amountReceivedCents?: Cents;
  amountPaidCents?: Cents;
  creditAppliedCents?: Cents;
  /** Of what was ordered and not supplied, what nobody paid. */
  unpaidShortSupplyCents?: Cents;
  metadata?: Readonly<Record<string, unknown>> | null;
  moneyStatusLabel?: Text;
  saleChannel?: Text;
  customerId?: Text;
  fulfillmentStatus?: Text;
  /**
   * Set by the ledger correction. Without a finite number here, the figures rest on the order's
   * own balance.
   */
  linkedDueCents?: Cents;
}

export type WithLinkedMoney<Order> = Order & { linkedDueCents?: Cents; paymentMethodLabel?: string };

const isOpenLabel = (label: Text | undefined) =>
  label === 'Unpaid' || label === 'On account' || label === PART_PAID_MONEY_LABEL;
const receivedOf = (order: LinkedOrder) => order.amountReceivedCents ?? order.amountPaidCents;
const creditOf = (order: LinkedOrder) => order.creditAppliedCents ?? creditAppliedCentsFromMetadata(order.metadata);
const isNamed = (order: LinkedOrder) => Boolean(order.customerId?.trim());

/**
 * Open labels need the ledger because a later payment may have reduced the debt. "Paid" is checked
 * only for a named customer's till sale, unless the caller asks for paid ones too. An order
 * without an id has nothing to look up.
 */
export function needsLinkedLedger(order: LinkedOrder, includePaid = false): boolean {
  if (!order.id) return false;
  if (isOpenLabel(order.moneyStatusLabel)) return true;
  // What came back was taken off the customer's debt, of which the rest may still stand.
  if (order.moneyStatusLabel === PARTLY_RETURNED_LABEL) return tenderMayBeInLedger(order);
  return order.moneyStatusLabel === 'Paid' && (includePaid || (order.saleChannel === 'pos' && isNamed(order)));
}

/** How a named customer paid can stand in the ledger alone. */
export const tenderMayBeInLedger = (order: LinkedOrder): boolean =>
  Boolean(order.id) && isNamed(order) && !wordOf(order.saleChannel).startsWith('marketplace');

/**
 * For a total of 10000, a due 4000 turns "Paid" or "Unpaid" into the part-paid label, while a due
 * 10000 turns "Paid" into "Unpaid" and leaves "On account" alone. With nothing due or no total the
 * label stays, as do labels that say something else, such as a partial return.
 */
export function moneyLabelWithLinkedPayments(label: string, totalCents: unknown, linkedDueCents: unknown): string {
  const total = wholeCents(totalCents);
  const due = wholeCents(linkedDueCents);
  if (total === 0 || due === 0 || !(label === 'Paid' || isOpenLabel(label))) return label;
  if (due < total) return PART_PAID_MONEY_LABEL;
  return label === 'Paid' ? 'Unpaid' : label;
}

const moneyOf = (order: LinkedOrder) => ({
  totalCents: order.totalCents ?? 0,
  paymentMethod: order.paymentMethod,
  amountPaidCents: receivedOf(order),
  creditAppliedCents: creditOf(order),
  storeFundsReceived: order.storeFundsReceived,
});

/**
 * Goods that were neither supplied nor paid for aren't asked for: of 10000 with 2000 short, 8000
 * counts as the whole. Measured against the full total, a wholly unpaid order would look part
 * paid.
 */
const askedCentsOf = (order: LinkedOrder): number =>
  wholeCents(wholeCents(order.totalCents) - wholeCents(order.unpaidShortSupplyCents));

/** What was handed over is paid, or stands on an account. A wallet's money that is still held counts as not received. */
const isPaidBeforeReturn = (order: LinkedOrder, ledgers: Ledgers): boolean =>
  order.moneyStatusLabel === PARTLY_RETURNED_LABEL && !ledgers.get(order.id ?? '')?.rows.some(isDebitRow);

function correctionOf(order: LinkedOrder, ledgers: Ledgers) {
  const sale = { id: order.id ?? '', ...moneyOf(order) };
  // A partly returned order without a debit row in its ledger owes nothing more, so the general
  // calculation is skipped for it.
  const linkedDueCents = isPaidBeforeReturn(order, ledgers) ? 0 : owedBeforeChequesCents(sale, ledgers);
  const label = moneyLabelWithLinkedPayments(order.moneyStatusLabel ?? '', askedCentsOf(order), linkedDueCents);
  return { linkedDueCents, moneyStatusLabel: label };
}

export function applyLinkedPaymentMoneyLabel<Order extends LinkedOrder>(order: Order, ledgers: Ledgers): Order {
  if (!needsLinkedLedger(order)) return order;
  const { moneyStatusLabel } = correctionOf(order, ledgers);
  // An unchanged label returns the same object, so a comparison by reference sees no change.
  return moneyStatusLabel === order.moneyStatusLabel ? order : { ...order, moneyStatusLabel };
}

export function applyLinkedPaymentMoney<Order extends LinkedOrder>(
  order: Order,
  ledgers: Ledgers,
  includePaid = false,
): WithLinkedMoney<Order> {
  // The method label is made for each order, whether or not its money needs correcting. It is
  // derived from the label the order came with, not from the corrected one. An unknown payment
  // method is passed as null so that it isn't shown as fact.
  const paymentMethodLabel = orderPaymentMethodLabel({
    ...moneyOf(order),
    saleId: order.id,
    paymentMethod: order.paymentMethodUnknown ? null : order.paymentMethod,
    paymentStatus: order.paymentStatus,
    metadata: order.metadata,
    moneyStatusLabel: order.moneyStatusLabel,
    ledger: ledgers.get(order.id ?? ''),
    fulfillmentStatus: order.fulfillmentStatus,
    orderStatus: order.fulfillmentStatus,
  });
  // The correction is spread last to replace the order's own label. When none is needed, spreading
  // false adds nothing.
  return { ...order, paymentMethodLabel, ...(needsLinkedLedger(order, includePaid) && correctionOf(order, ledgers)) };
}

export function orderMoneyFigures(order: LinkedOrder, { settled = false }: { settled?: boolean } = {}) {
  const total = askedCentsOf(order);
  const received = wholeCents(receivedOf(order));
  const balance = saleBalanceDueCents(total, received, creditOf(order));
  // The ledger can only lower the balance, never raise it above what the order's own fields leave
  // open.
  const due = Number.isFinite(order.linkedDueCents) ? Math.min(balance, wholeCents(order.linkedDueCents)) : balance;
  const isCancelled = ['cancelled', 'canceled'].includes(wordOf(order.fulfillmentStatus));
  // A settled or cancelled order owes nothing, but the received amount below still uses the real
  // due amount, so it doesn't rise as if the rest had been paid.
  const owedCents = settled || isCancelled ? 0 : due;
  // What the ledger took off the balance counts as received: with 2000 received, a balance of 8000
  // and a linked due of 3000, the result is 7000.
  return { owedCents, partPaid: owedCents > 0 && owedCents < total, receivedCents: received + balance - due };
}
