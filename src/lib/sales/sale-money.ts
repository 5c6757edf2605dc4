/*
 * Decides from a sale's status words and cent amounts where its money is, how to label that, and
 * whether it still counts as owed. A StoreFundsState is settled first, from the sale's own funds
 * word or else from its order's escrow and payout, and goes in with the other facts. The label,
 * the amounts and the list views are then read from those facts, which stay unchanged.
 * Cancellation and refund words are looked at before any outstanding amount is worked out. No
 * state is kept between calls.
 */
import { saleTicketGoodsDueCents } from '@/lib/receivables/sale-debt';
import { trimmedText, wordOf } from '@/lib/values/words';
import { wholeCents } from './cents';
import { isSalePartPaid, PART_PAID_MONEY_LABEL } from './part-paid';
import { isCodPaymentMethodName } from './payment-methods';

// The questions that every list asks of a sale's status words and money, so that all of them agree.

/** Where the outlet's money for a sale is. */
export type StoreFundsState =
  | 'paid_out'
  | 'held_in_escrow'
  | 'awaiting_buyer_confirmation'
  | 'queued'
  | 'disputed'
  | 'failed'
  | 'unpaid'
  | 'not_applicable';

export type SalesMoneyView = 'all' | 'outstanding' | 'received';

export interface SaleMoneyFacts {
  paymentStatus?: string | null;
  buyerPaymentStatus?: string | null;
  buyerPaid?: boolean;
  displayStatusKey?: string | null;
  orderStatus?: string | null;
  fulfillmentStatus?: string | null;
  lifecycleStatus?: string | null;
  totalCents?: number | null;
  amountPaidCents?: number | null;
  creditAppliedCents?: number | null;
  paymentMethod?: string | null;
  storeFundsReceived?: boolean;
  storeFundsState?: StoreFundsState;
}

/**
 * The position in the list is the rank, so the order of the rows carries meaning and words in one
 * row are equals. Cancellation wins only because its row is last; a new stage must go in above it.
 */
const FULFILLMENT_RANKS: readonly (readonly string[])[] = [
  ['placed', 'pending'],
  ['assigned', 'processing'],
  ['packing'],
  ['packed'],
  ['shipped', 'out_for_delivery'],
  ['delivered', 'fulfilled'],
  ['cancelled', 'canceled'],
];

/**
 * A word that isn't listed gets -1 and so loses to every listed one, even to "placed" at 0.
 */
const rankOf = (status: string) => FULFILLMENT_RANKS.findIndex((words) => words.includes(wordOf(status)));

/** Of two words on one sale the one that is further along, the first on a tie. A cancellation always wins. */
export function coalesceFulfillmentStatus(first?: string | null, second?: string | null): string | null {
  const [preferred, other] = [trimmedText(first), trimmedText(second)];
  if (!preferred || !other) return preferred ?? other;
  // Only a strictly higher rank replaces the first word: "packing" (2) and "delivered" (5) give
  // "delivered", while "shipped" and "out_for_delivery" are both 4 and the first stays.
  return rankOf(other) > rankOf(preferred) ? other : preferred;
}

const STATE_OF_FUNDS_STATUS: ReadonlyMap<string, StoreFundsState> = new Map([
  ['received', 'paid_out'],
  ['in_escrow', 'held_in_escrow'],
  ['awaiting_buyer_confirmation', 'awaiting_buyer_confirmation'],
  ['payout_queued', 'queued'],
  // Held for a dispute, not in the ordinary course.
  ['held', 'disputed'],
  ['failed_payout', 'failed'],
  ['reversed', 'failed'],
  ['not_received', 'unpaid'],
]);

/**
 * A missing word and one that the map doesn't know both come out as "not_applicable", which has no
 * label of its own.
 */
export const storeFundsStatusToState = (status?: string | null): StoreFundsState =>
  STATE_OF_FUNDS_STATUS.get((status ?? '').toLowerCase()) ?? 'not_applicable';

const HELD_ESCROW_STATUSES = [
  'held_in_escrow',
  'held_manual',
  'funds_captured',
  'awaiting_payment',
  'escrowed',
  'in_escrow',
];

/** For a sale that doesn't say so itself: by its order's escrow and payout. */
export function resolveStoreFundsState(sale: {
  escrowStatus?: string | null;
  payoutStatus?: string | null;
  hasOrder: boolean;
  buyerPaid: boolean;
  revenueRecognized: boolean;
}): StoreFundsState {
  // `||` makes an empty escrow word count as no escrow too, just like a null.
  const escrow = (sale.escrowStatus || 'not_applicable').toLowerCase();
  const payout = (sale.payoutStatus ?? '').toLowerCase();
  if (!sale.hasOrder || escrow === 'not_applicable') return sale.buyerPaid ? 'paid_out' : 'unpaid';
  // From here on the order of the tests settles what happens when escrow and payout disagree. A
  // payout that is "paid" wins over a disputed escrow, and a "failed" payout wins over a release
  // that is still queued.
  if (escrow === 'released' || payout === 'paid' || sale.revenueRecognized) return 'paid_out';
  if (escrow === 'disputed') return 'disputed';
  if (escrow === 'release_failed' || payout === 'failed') return 'failed';
  if (escrow === 'release_queued' || payout === 'queued') return 'queued';
  if (escrow === 'awaiting_buyer_confirmation') return escrow;
  if (HELD_ESCROW_STATUSES.includes(escrow) || payout === 'held' || payout === 'on_hold') return 'held_in_escrow';
  // The escrow word is unknown here, so a paid sale isn't claimed to be either paid out or held.
  return sale.buyerPaid ? 'not_applicable' : 'unpaid';
}

export const PARTLY_RETURNED_LABEL = 'Partly returned';

const PAYMENT_STATUS_LABELS: ReadonlyMap<unknown, string> = new Map([
  ['failed', 'Payment failed'],
  ['refunded', 'Returned'],
  ['partially_refunded', PARTLY_RETURNED_LABEL],
]);

const FUNDS_STATE_LABELS: Partial<Record<StoreFundsState, string>> = {
  held_in_escrow: 'In escrow',
  awaiting_buyer_confirmation: 'Awaiting buyer',
  queued: 'Payout queued',
  disputed: 'Disputed',
  failed: 'Payout failed',
};

export function moneyStatusLabelFor(sale: SaleMoneyFacts): string {
  // "paid_out", "unpaid" and "not_applicable" have no entry among the labels and fall through to
  // the tests on part payment, credit and buyer.
  const state = sale.storeFundsState ?? 'not_applicable';
  const isHeld = state === 'held_in_escrow' || state === 'awaiting_buyer_confirmation';
  // With cash on delivery the escrow can be open before the buyer has paid anything, so the label
  // says that the cash is still due.
  const isCodDue = isHeld && isCodPaymentMethodName(sale.paymentMethod) && !sale.buyerPaid;
  const label =
    PAYMENT_STATUS_LABELS.get(sale.paymentStatus) ?? (isCodDue ? 'In escrow · CoD due' : FUNDS_STATE_LABELS[state]);
  if (label) return label;
  if (isSalePartPaid(sale)) return PART_PAID_MONEY_LABEL;
  // Has to come before the test of `buyerPaid`, or a sale settled by credit alone without that
  // flag would be called "Unpaid".
  if (coveredFullyByStoreCredit(sale)) return 'Covered by credit';
  if (!sale.buyerPaid) return 'Unpaid';
  return sale.storeFundsReceived || state === 'paid_out' ? 'Paid out' : 'Buyer paid';
}

const CANCELLED = ['cancelled', 'canceled', 'voided'];
/**
 * Wider than the list above: an order that is "returned" ends collection, but that word alone
 * doesn't take the sale out of the outstanding amounts.
 */
const CLOSING_STATUSES = [...CANCELLED, 'void', 'returned', 'refunded'];

export function isSaleExcludedFromOutstanding(sale: SaleMoneyFacts): boolean {
  return (
    ['refunded', 'partially_refunded', ...CANCELLED].includes(wordOf(sale.paymentStatus)) ||
    sale.displayStatusKey?.toLowerCase() === 'cancelled' ||
    CANCELLED.includes(wordOf(sale.orderStatus))
  );
}

/** No further payment is offered or followed up on such a sale. */
export function isSaleClosedForCollection(sale: SaleMoneyFacts): boolean {
  const statuses = [sale.orderStatus, sale.fulfillmentStatus, sale.lifecycleStatus];
  return isSaleExcludedFromOutstanding(sale) || statuses.some((status) => CLOSING_STATUSES.includes(wordOf(status)));
}

/**
 * A partly refunded sale is excluded as well, so it shows 0 here whatever is left open on it.
 */
export const saleOutstandingCents = (sale: SaleMoneyFacts): number =>
  isSaleExcludedFromOutstanding(sale) ? 0 : saleTicketGoodsDueCents(sale);

/** The money that the outlet took for the sale. Store credit is none. */
export function salesTenderReceivedCents(sale: SaleMoneyFacts): number {
  if (!sale.storeFundsReceived) return 0;
  const [total, credit, paid] = [
    wholeCents(sale.totalCents),
    wholeCents(sale.creditAppliedCents),
    wholeCents(sale.amountPaidCents),
  ];
  const net = wholeCents(total - credit);
  // The amount paid counts only beside store credit. Total 1000, credit 300 and paid 500 give
  // min(500, 700) = 500; with nothing recorded as paid it is 700, and without credit the whole
  // 1000.
  return credit > 0 && paid > 0 ? Math.min(paid, net) : net;
}

/**
 * The test for a total above 0 keeps a free sale, where 0 >= 0 would hold, from being shown as
 * covered by credit.
 */
const coveredFullyByStoreCredit = (sale: SaleMoneyFacts): boolean =>
  wholeCents(sale.totalCents) > 0 && wholeCents(sale.creditAppliedCents) >= wholeCents(sale.totalCents);

export function matchesSalesMoneyView(received: boolean, view: SalesMoneyView, sale?: SaleMoneyFacts | null): boolean {
  if (view !== 'outstanding' && view !== 'received') return true;
  // Such a sale is in neither of the two views, only under "all", since it is neither owed nor
  // money taken.
  if (sale && (isSaleExcludedFromOutstanding(sale) || coveredFullyByStoreCredit(sale))) return false;
  return received === (view === 'received');
}
