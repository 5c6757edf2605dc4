/*
 * Turns an order's header amounts, status words and ledger rows into one money status with a
 * label, a tender summary and an owed amount. The derivation works out the amounts first and then
 * takes the first status whose condition holds, so the order of its checks is the priority of the
 * statuses. The later functions take such a presentation and correct it, with an amount resolved
 * from payment shares or to "paid" when other totals cover the sale. Returned and cancelled sales
 * pass through those corrections unchanged. No function alters its input: a correction is a new
 * object.
 */
import { deriveOrderTenderSummary, isChequeRow, type TenderRow } from '@/lib/receipts/ledger-tenders';
import {
  CHEQUE_BOUNCED_STATUS_LABEL,
  CHEQUE_DEPOSITED_LABEL,
  CHEQUE_ISSUED_LABEL,
  chequeDetailsOf,
} from '@/lib/receipts/payment-labels';
import { chequeStatus } from '@/lib/receivables/credit-balance';
import {
  ledgerDebtSaleChequeWaitingCents,
  openChequeCents,
  returnDebtReductionsCents,
  type SaleLedgerRow,
} from '@/lib/receivables/sale-debt';
import { signedCents, wholeCents } from '@/lib/sales/cents';
import { ESCROW_STATE_HELD_SUFFIX, escrowTenderKeyForSale, escrowTimelineTitle } from '@/lib/sales/escrow-titles';
import { creditAppliedCentsFromMetadata, isSalePartPaid, PART_PAID_MONEY_LABEL } from '@/lib/sales/part-paid';
import { owedBeforeChequesCents, paymentFollowUpDueCents, type SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import { wordOf } from '@/lib/values/words';

// How a sale stands with its money: the same in every list and timeline that shows it.

export { CHEQUE_BOUNCED_STATUS_LABEL };
export const ESCROW_HELD_LABEL = ESCROW_STATE_HELD_SUFFIX;

type Text = string | null;
type Cents = number | null;

export interface OrderMoney {
  saleId?: Text;
  totalCents?: Cents;
  paymentMethod?: Text;
  paymentStatus?: Text;
  lifecycleStatus?: Text;
  orderStatus?: Text;
  fulfillmentStatus?: Text;
  amountPaidCents?: Cents;
  amountReceivedCents?: Cents;
  creditAppliedCents?: Cents;
  metadata?: Readonly<Record<string, unknown>> | null;
  storeFundsReceived?: boolean;
  storeFundsStatus?: Text;
  moneyStatusLabel?: Text;
  saleChannel?: Text;
  ledger?: SaleLedgerSnapshot | null;
}

const STATUSES = {
  returned: { label: 'Returned', tone: 'danger' },
  cancelled: { label: 'Cancelled', tone: 'danger' },
  pending_cheque: { label: 'Pending cheque', tone: 'warning' },
  bounced_cheque: { label: CHEQUE_BOUNCED_STATUS_LABEL, tone: 'danger' },
  escrow: { label: ESCROW_HELD_LABEL, tone: 'success' },
  paid: { label: 'Paid', tone: 'success' },
  partial: { label: PART_PAID_MONEY_LABEL, tone: 'warning' },
  unpaid: { label: 'Unpaid', tone: 'warning' },
} as const;

export type CommercialStatusKey = keyof typeof STATUSES;

export interface ResolvedOwed {
  owedCents: number;
  /** The shares of its payments don't add up. */
  allocationsIncomplete: boolean;
  allocationsIncompleteMessage: string | null;
}

export interface CommercialPresentation extends ResolvedOwed {
  key: CommercialStatusKey;
  statusLabel: string;
  /**
   * Null outside escrow, and also when the escrow wording has already become the status label.
   */
  escrowSubtitle: string | null;
  tenderSummary: string;
  pendingChequeCents: number;
}

const CANCELLED = ['cancelled', 'canceled', 'voided'];
const COMPLETE = { allocationsIncomplete: false, allocationsIncompleteMessage: null };
const NOTHING_OWED = { owedCents: 0, ...COMPLETE };

const status = (key: CommercialStatusKey) => ({ key, statusLabel: STATUSES[key].label });

/** Nothing that is learnt of its money later makes such a sale paid or owed again. */
const isUndone = ({ key }: { key: string }) => key === 'returned' || key === 'cancelled';

/**
 * Accepts any string, so a key that isn't in the table gets "neutral" instead of failing.
 */
export const commercialStatusBadgeTone = (key: string) =>
  Object.entries(STATUSES).find(([known]) => known === key)?.[1].tone ?? 'neutral';

export const escrowHeldPresentationLabel = (order: OrderMoney): string =>
  escrowTimelineTitle(escrowTenderKeyForSale(order), 'held');

export const ledgerHasUnclearedCheque = (rows?: readonly SaleLedgerRow[] | null): boolean => openChequeCents(rows) > 0;

/**
 * A cheque without a readable status counts as open, and so does a bounced one: only "cleared" and
 * "cancelled" close it.
 */
export const chequeRowIsOpen = (row: TenderRow): boolean =>
  isChequeRow(row) && !['cleared', 'cancelled'].includes(chequeStatus(row.cheque_details) ?? '');

/**
 * One status for each cheque row of the ledger, where a missing status reads as "pending". Empty
 * without a ledger.
 */
const chequeStatusesOf = ({ ledger }: OrderMoney) =>
  (ledger?.rows ?? []).filter(isChequeRow).map((row) => chequeStatus(row.cheque_details) ?? 'pending');

/**
 * The received amount stands in only when the paid amount is null or undefined, so a paid amount
 * of 0 is kept. A credit of 0 is kept likewise, and the metadata is read only when the field holds
 * no finite number.
 */
const headerOf = (order: OrderMoney) => ({
  totalCents: wholeCents(order.totalCents),
  amountPaidCents: signedCents(order.amountPaidCents ?? order.amountReceivedCents),
  creditAppliedCents: Number.isFinite(order.creditAppliedCents)
    ? signedCents(order.creditAppliedCents)
    : creditAppliedCentsFromMetadata(order.metadata),
});

/**
 * Decides from status words alone, before any money is looked at. Null means that the sale stands
 * and its amounts decide.
 */
function undoneKey(order: OrderMoney): CommercialStatusKey | null {
  const [payment, lifecycle] = [wordOf(order.paymentStatus), wordOf(order.lifecycleStatus)];
  // Comes before the cancelled check, so an order that is both refunded and cancelled shows as
  // returned.
  if (payment === 'refunded' || lifecycle === 'returned') return 'returned';
  const isCancelled =
    CANCELLED.includes(payment) ||
    CANCELLED.includes(wordOf(order.orderStatus || order.fulfillmentStatus)) ||
    ['cancelled', 'voided'].includes(lifecycle);
  // A partial refund overrules every cancelled word: such a sale goes on to be judged by its
  // amounts.
  return isCancelled && payment !== 'partially_refunded' ? 'cancelled' : null;
}

const isInEscrow = (order: OrderMoney) =>
  ['held_in_escrow', 'awaiting_buyer_confirmation'].includes(wordOf(order.storeFundsStatus)) ||
  /escrow|awaiting buyer/.test(wordOf(order.moneyStatusLabel));

/**
 * Builds the two arguments that the owed calculations take. The sale and its ledger must share one
 * id for the lookup to match, so an order without a sale id uses the empty string for both.
 * Without a ledger the map is empty.
 */
function ledgerPathOf({ ledger, paymentMethod, storeFundsReceived, ...order }: OrderMoney) {
  const id = order.saleId ?? '';
  const sale = { ...headerOf(order), id, paymentMethod, storeFundsReceived };
  return [sale, new Map(ledger ? [[id, ledger]] : [])] as const;
}

/** With what a waiting cheque is to pay. */
export const ledgerOwedCentsOf = (order: OrderMoney): number =>
  undoneKey(order) ? 0 : owedBeforeChequesCents(...ledgerPathOf(order));

/**
 * The facts are gathered once and go into whichever status is chosen. An earlier check hides the
 * later ones: with a cheque still waiting, for instance, the sale shows as pending even if part of
 * it is paid.
 */
export function deriveOrderCommercialPresentation(order: OrderMoney): CommercialPresentation {
  const { ledger } = order;
  const header = headerOf(order);
  const owedCents = paymentFollowUpDueCents(...ledgerPathOf(order));
  const pendingChequeCents = ledgerDebtSaleChequeWaitingCents(ledger);
  const escrowSubtitle = isInEscrow(order) ? escrowHeldPresentationLabel(order) : null;
  const facts = { tenderSummary: deriveOrderTenderSummary(order), escrowSubtitle, pendingChequeCents, owedCents };
  const as = (key: CommercialStatusKey): CommercialPresentation => ({ ...status(key), ...facts, ...COMPLETE });

  const undone = undoneKey(order);
  // The derived amounts are overwritten here, as a sale that was undone has nothing left to
  // collect and no cheque to wait for.
  if (undone) return { ...as(undone), pendingChequeCents: 0, owedCents: 0 };
  if (pendingChequeCents > 0) return as('pending_cheque');
  // A bounced cheque matters only while something is owed. Once another payment has covered it,
  // the sale falls through to the later checks.
  if (owedCents > 0 && chequeStatusesOf(order).includes('bounced')) return as('bounced_cheque');
  // The escrow wording moves from the subtitle to the label, so it doesn't appear twice. While
  // money is still owed, it stays a subtitle under another status.
  if (escrowSubtitle && owedCents <= 0) return { ...as('escrow'), statusLabel: escrowSubtitle, escrowSubtitle: null };
  // Less than the total pays a sale in full when goods came back for the rest.
  if (owedCents <= 0 && returnDebtReductionsCents(ledger?.rows) > 0) return as('paid');
  // Runs before the plain owed check, so a sale that the header shows as part paid isn't called
  // paid merely because nothing is due for follow-up.
  if (isSalePartPaid({ ...header, buyerPaymentStatus: order.paymentStatus })) return as('partial');
  if (owedCents <= 0) return as('paid');
  // With a total of 10000, an owed 4000 gives "partial" and an owed 10000 gives "unpaid".
  return as(owedCents < header.totalCents ? 'partial' : 'unpaid');
}

/**
 * The cheque prefix is added only while a cheque is pending; for other statuses the tender summary
 * stands alone. A caller that already has the presentation can pass it to avoid deriving it again.
 */
export function orderPaymentMethodLabel(order: OrderMoney, shown = deriveOrderCommercialPresentation(order)): string {
  if (shown.key !== 'pending_cheque') return shown.tenderSummary;
  const linked = chequeStatusesOf(order);
  // Cheque rows in the ledger take precedence, and the sale's own metadata is read only when there
  // are none.
  const statuses = linked.length > 0 ? linked : [chequeStatus(chequeDetailsOf(order.metadata))];
  // One cheque still pending holds back the deposited label: "deposited" with "cleared" counts as
  // deposited, "deposited" with "pending" as issued.
  const areDeposited = statuses.includes('deposited') && !statuses.includes('pending');
  return `${areDeposited ? CHEQUE_DEPOSITED_LABEL : CHEQUE_ISSUED_LABEL} · ${shown.tenderSummary}`;
}

/** Corrected by an owed amount that the payments' shares gave. */
export function commercialPresentationWithResolvedOwed(order: OrderMoney, resolved: ResolvedOwed) {
  const base = deriveOrderCommercialPresentation(order);
  const owedCents = wholeCents(resolved.owedCents);
  const { allocationsIncomplete } = resolved;
  if (isUndone(base)) return base;
  // With complete shares, an amount that agrees with the derived one keeps the status, so a
  // pending or bounced cheque isn't relabelled as merely partial. Otherwise the amount decides:
  // 3000 of 10000 becomes "partial".
  if (!allocationsIncomplete && (owedCents === base.owedCents || owedCents === 0)) return { ...base, owedCents };
  return {
    ...base,
    ...status(owedCents > 0 && owedCents < wholeCents(order.totalCents) ? 'partial' : 'unpaid'),
    owedCents,
    allocationsIncomplete,
    allocationsIncompleteMessage: allocationsIncomplete ? resolved.allocationsIncompleteMessage : null,
  };
}

/**
 * Also clears the owed amount and the incomplete-shares warning, which would contradict the new
 * status. The tender summary and the pending cheque amount stay as they were.
 */
export const asPaidIf = (isPaid: boolean, shown: CommercialPresentation): CommercialPresentation =>
  isPaid && !isUndone(shown) ? { ...shown, ...status('paid'), ...NOTHING_OWED } : shown;

export function commercialWhenSaleHeaderFullyPaid(order: OrderMoney, shown: CommercialPresentation) {
  const { totalCents, amountPaidCents, creditAppliedCents } = headerOf(order);
  // Payments and applied credit count together: 7000 paid and 3000 of credit cover a total of
  // 10000. A total of 0 is never covered, so an order without a known total isn't turned into a
  // paid one.
  const isCovered = totalCents > 0 && wholeCents(amountPaidCents) + wholeCents(creditAppliedCents) >= totalCents;
  // A header can count a cheque as paid before it clears, so a waiting or bounced cheque blocks
  // the correction.
  const hangsOnCheque = shown.pendingChequeCents > 0 || shown.key === 'bounced_cheque';
  return asPaidIf(isCovered && !hangsOnCheque && shown.key !== 'paid', shown);
}

export function commercialWhenMoneyDisplayFullyPaid(
  shown: CommercialPresentation,
  display: { totalCents: number; paidTotalCents: number; owedCents: number; sumsAlign: boolean },
) {
  const { totalCents, paidTotalCents, owedCents, sumsAlign } = display;
  const addsUp = totalCents > 0 && paidTotalCents >= totalCents && owedCents <= 0 && sumsAlign;
  // Lifts only the warning about incomplete shares. A presentation whose shares are complete keeps
  // its status, even if the displayed totals would cover the sale.
  return asPaidIf(addsUp && shown.allocationsIncomplete, shown);
}
