import { payableCents } from '@/lib/money';
import { ORDER_EDITED_NOTE } from '@/lib/receivables/payment-notes';
import { isChangeDepositedToStoreCredit } from '@/lib/receivables/running-balance';
import { linkedCollectionCentsFromRows, returnDebtReductionsCents } from '@/lib/receivables/sale-debt';
import type { SalePaymentApplication, SaleUseCreditApplication } from '@/lib/receivables/sale-payments';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { isLegacyPartialPaymentDebit } from '@/lib/sales/sale-charge';
import type { SaleLedgerSnapshot } from '@/lib/sales/sale-due';
import type { SaleDetail } from '@/lib/sales/sale-record';
import { wordOf } from '@/lib/values/words';
import type { CommercialPresentation, OrderMoney } from '../commercial-presentation';
import { wasTakenAlong } from '../fulfillment-mode';
import { dedupeChequeTenderTimelineEvents } from './cheque-steps';
import { clearedPaidCentsForOrderTimeline, isWaitingChequeShare } from './cleared-paid';
import {
  buildOrderTimelineEvents,
  mergeOrderTimelineEvents,
  type UndoFacts,
  undoSaleTimelineEvent,
} from './core-steps';
import {
  buildEscrowSettlementTimelineEvent,
  buildSynthesizedSaleTenderTimelineEvents,
  buildSynthesizedTenderEvent,
  dedupeEscrowOverlayTenderSteps,
  escrowSettlementTimelineAt,
  isEscrowStep,
  shouldSkipEscrowSettlementTimelineEvent,
} from './escrow-steps';
import { channelLabel, isClearedCheque, isOfType, type LedgerRows, sizeOf } from './ledger';
import { buildOrderTimelineMoneyPresentation, pendingChequeLine, pendingChequeLinesFromLedger } from './money';
import type { FormatDate, FulfillmentMilestone, OrderTimelineEvent, PaidTenderLine } from './records';
import { GENERIC_TENDER_KEY } from './settlement-modes';
import {
  buildAllocationTenderTimelineEvents,
  buildPromoTenderTimelineEvents,
  buildUseCreditTimelineEvents,
  COVERED_KEY,
  NOT_COUNTED_DETAIL,
  paidBreakdownShortLabel,
  summarizePaidBreakdownFromTimeline,
} from './tender-steps';
import { buildOrderTotalsBreakdown, buildTimelineReconciliation, promotionCentsOf } from './totals';

// Puts one sale's records together, so that each payment is told once and counts toward the sale that it paid.

export interface SaleStoryFacts {
  detail: SaleDetail;
  updatedAt: string | null;
  buyerPaidAt: string | null;
  storeFundsReceivedAt: string | null;
  cancelledAt: string | null;
  cancelReason: string | null;
  /** What the checkout took of an order that was edited since. */
  takenBeforeEditCents: number;
  /** With what it was collected at the door. */
  doorTender: string | null;
  ledgerRows: LedgerRows;
  snapshot: SaleLedgerSnapshot | null;
  applications: readonly SalePaymentApplication[];
  creditUses: readonly SaleUseCreditApplication[];
  splitChequeIds: ReadonlySet<string>;
  milestones: readonly FulfillmentMilestone[];
  undos: readonly UndoFacts[];
}

export const orderMoneyOf = ({ detail, snapshot }: SaleStoryFacts): OrderMoney => ({
  ...detail,
  saleId: detail.id,
  storeFundsStatus: detail.storeFundsState,
  ledger: snapshot,
});

export const creditUsedLaterCents = (facts: SaleStoryFacts): number => sumCents(facts.creditUses, sizeOf);

const paidOlderDebt = ({ notes }: { notes?: unknown }) => wordOf(notes).startsWith(wordOf(DEBT_CLEARED_NOTE_PREFIX));

/** Money that names the sale, having been taken with it, and went to other debts. */
function paidElsewhereIds(facts: SaleStoryFacts, sharedIds: ReadonlySet<string>): Set<string> {
  const rows = facts.ledgerRows.filter(
    (row) => !sharedIds.has(row.id) && (facts.splitChequeIds.has(row.id) || paidOlderDebt(row)),
  );
  return new Set(rows.map(({ id }) => id));
}

/** A cheque's share that was reversed leaves the cheque's own steps to tell what became of it. */
const sharedPaymentIds = ({ applications }: SaleStoryFacts) =>
  new Set(
    applications
      .filter((share) => share.status !== 'reversed' || wordOf(share.paymentType) !== 'cheque')
      .map((share) => share.creditTransactionId),
  );

const uncounted = (step: OrderTimelineEvent): OrderTimelineEvent => ({ ...step, tenderKey: GENERIC_TENDER_KEY });

/** A till takes a coupon off the total. It is money only on an online order whose total still holds what it pays for. */
function promotionSteps({ detail }: SaleStoryFacts): OrderTimelineEvent[] {
  let takenOff = detail.subtotalCents + detail.taxCents + detail.shippingCents - detail.totalCents;
  const sale = { saleId: detail.id, saleCreatedAt: detail.createdAt, metadata: detail.metadata };
  return buildPromoTenderTimelineEvents(sale).map((step) => {
    if (channelLabel(detail) === 'Online' && Math.max(takenOff, detail.discountCents) < sizeOf(step)) return step;
    takenOff -= sizeOf(step);
    return { ...uncounted(step), detailLines: ['Already taken off the order total'] };
  });
}

function checkoutSteps(facts: SaleStoryFacts, ownRows: LedgerRows, owedCents: number, promotedCents: number) {
  const { detail, applications } = facts;
  const totalCents = detail.totalCents - promotedCents;
  const sale = { ...detail, saleId: detail.id, saleCreatedAt: detail.createdAt, totalCents, ledgerRows: ownRows };
  if (wordOf(detail.paymentMethod) === 'cheque') {
    const amountCents = wholeCents(detail.metadata.splitCashReceivedCents) && wholeCents(detail.amountReceivedCents);
    return amountCents > 0 ? [buildSynthesizedTenderEvent({ ...sale, amountCents })] : [];
  }
  const isPartPaid = ownRows.some(isLegacyPartialPaymentDebit);
  const tender = buildSynthesizedSaleTenderTimelineEvents({
    ...sale,
    // What paid the rest of a part payment later says nothing of the checkout.
    ledgerRows: ownRows.filter((row) => !isPartPaid || isOfType(row, 'debit') || isChangeDepositedToStoreCredit(row)),
    saleOwedCents: owedCents,
    useCreditAllocCents: creditUsedLaterCents(facts),
    takenCents: facts.takenBeforeEditCents,
  });
  if (shouldSkipEscrowSettlementTimelineEvent({ ...sale, applications })) return tender;
  const escrow = buildEscrowSettlementTimelineEvent({
    ...sale,
    at: escrowSettlementTimelineAt({ ...facts, ...detail }),
    storeFundsStatus: detail.storeFundsState,
    // The sale's paid figure grows with later payments, which have steps of their own.
    amountPaidCents: tender[0]?.amountCents ?? detail.amountPaidCents,
  });
  return escrow ? [...tender, escrow] : tender;
}

function takenOffRowsOf({ detail, snapshot }: SaleStoryFacts, unpaidCents: number): PaidTenderLine[] {
  const returned = Math.min(unpaidCents, returnDebtReductionsCents(snapshot?.rows));
  const short = Math.min(unpaidCents - returned, detail.unpaidShortSupplyCents);
  return [
    { key: 'returned', label: 'Goods returned', cents: returned },
    { key: 'short', label: 'Short supplied', cents: short },
  ].filter(({ cents }) => cents > 0);
}

const paidCentsOf = (steps: readonly OrderTimelineEvent[], hasGrown = false) =>
  sumCents(summarizePaidBreakdownFromTimeline(steps, { hasGrown }), ({ cents }) => cents);

/** How the sale stands, and how much of it other money on the customer's account has covered. */
type Standing = CommercialPresentation & { coveredCents: number };

function buildSteps(facts: SaleStoryFacts, commercial: Standing, formatDate: FormatDate) {
  const { detail, ledgerRows, applications } = facts;
  const sale = { saleId: detail.id, saleCreatedAt: detail.createdAt, formatDate };
  const sharedIds = sharedPaymentIds(facts);
  const elsewhereIds = paidElsewhereIds(facts, sharedIds);
  const ownRows = ledgerRows.filter(({ id }) => !elsewhereIds.has(id));
  const core = buildOrderTimelineEvents({
    ...facts,
    ...sale,
    fulfillmentStatus: detail.fulfillmentStatus,
    // What was taken along was delivered when it was sold; a refund changes the record later.
    fulfillmentStatusAt: wasTakenAlong(detail) ? null : facts.updatedAt,
    fulfillmentMilestones: facts.milestones,
    saleOwedCents: commercial.owedCents,
    allocationPaymentCreditIds: sharedIds,
  }).map((step) =>
    elsewhereIds.has(step.creditTransactionId ?? '')
      ? { ...uncounted(step), detailLines: [...(step.detailLines ?? []), NOT_COUNTED_DETAIL] }
      : step,
  );
  const promotions = promotionSteps(facts);
  // A cancelled order owes nothing, whether or not it was ever paid.
  const wasNeverPaid = commercial.key === 'cancelled' && detail.amountPaidCents === 0;
  const unpaidCents = wasNeverPaid ? detail.totalCents : commercial.owedCents + commercial.coveredCents;
  const steps = mergeOrderTimelineEvents(
    core,
    promotions,
    checkoutSteps(facts, ownRows, unpaidCents, paidCentsOf(promotions)),
    buildAllocationTenderTimelineEvents({ ...sale, applications }),
    buildUseCreditTimelineEvents({ rows: facts.creditUses }),
    facts.undos.flatMap((undo) => undoSaleTimelineEvent(undo) ?? []),
  );
  return { steps: dedupeEscrowOverlayTenderSteps(dedupeChequeTenderTimelineEvents(steps)), ownRows, sharedIds };
}

/** Cash on delivery from somebody without an account leaves only the sale's paid mark. */
function doorstepSteps(
  { detail, buyerPaidAt, updatedAt, doorTender: paymentMethod }: SaleStoryFacts,
  amountCents: number,
): OrderTimelineEvent[] {
  if (amountCents <= 0 || !detail.buyerPaid || !isCodPaymentMethodName(detail.paymentMethod)) return [];
  const saleCreatedAt = buyerPaidAt ?? updatedAt ?? detail.createdAt;
  return [
    buildSynthesizedTenderEvent({
      saleId: detail.id,
      saleCreatedAt,
      paymentMethod,
      amountCents,
      detail: 'Collected on delivery',
    }),
  ];
}

/** What a cleared cheque brought beyond the sale, or a delivery that is less by now, stays on the customer's account. */
function withoutSurplus(lines: PaidTenderLine[], tenders: readonly string[], surplusCents: number): PaidTenderLine[] {
  const paid = lines.find(({ key }) => tenders.includes(key));
  if (surplusCents <= 0) return lines;
  return lines.map((line) => (line === paid ? { ...line, cents: wholeCents(line.cents - surplusCents) } : line));
}

/** Older debt that the checkout paid without writing shares is among what the snapshot calls collected. */
const unsharedOlderDebtCents = ({ rows }: SaleLedgerSnapshot) =>
  linkedCollectionCentsFromRows(rows.filter((row) => !row.allocated && paidOlderDebt(row)));

export function tellSaleStory(facts: SaleStoryFacts, commercial: Standing, formatDate: FormatDate) {
  const { detail, applications, snapshot } = facts;
  const { owedCents, coveredCents, allocationsIncomplete } = commercial;
  const orderCancelled = commercial.key === 'cancelled';
  const { steps, ownRows, sharedIds } = buildSteps(facts, commercial, formatDate);

  // Change that was kept as credit pays the order once it costs more.
  const hasGrown = !orderCancelled && ownRows.some((row) => isOfType(row, 'debit') && row.notes === ORDER_EDITED_NOTE);
  const toldCents = paidCentsOf(steps, hasGrown) + coveredCents;
  const takenOffRows = takenOffRowsOf(facts, wholeCents(detail.totalCents - toldCents - owedCents));
  const payableCents = detail.totalCents - sumCents(takenOffRows, ({ cents }) => cents);
  const timeline = mergeOrderTimelineEvents(steps, doorstepSteps(facts, payableCents - toldCents - owedCents));
  const unsharedRows = ownRows.filter(({ id }) => !sharedIds.has(id));
  const covered = { key: COVERED_KEY, label: paidBreakdownShortLabel(COVERED_KEY), cents: coveredCents };
  const doorTenders = isCodPaymentMethodName(detail.paymentMethod) ? ['cash', 'momo'] : [];
  const paidByTender = withoutSurplus(
    [
      ...summarizePaidBreakdownFromTimeline(timeline, { ledgerRows: ownRows, hasGrown }),
      ...(coveredCents > 0 ? [covered] : []),
    ],
    unsharedRows.some(isClearedCheque) ? ['cheque'] : doorTenders,
    toldCents - payableCents,
  );

  const clearedPaidCents = clearedPaidCentsForOrderTimeline({
    totalCents: payableCents,
    ledgerRows: ownRows,
    ledgerSnapshot: snapshot && {
      ...snapshot,
      collectedCents: snapshot.collectedCents - unsharedOlderDebtCents(snapshot),
    },
    applications,
    useCreditAllocCents: creditUsedLaterCents(facts),
    metadata: detail.metadata,
    // Owing nothing proves no payment once the order is cancelled.
    paymentMethod: orderCancelled ? null : detail.paymentMethod,
    owedCents,
    offLedgerCents:
      coveredCents +
      paidCentsOf(timeline.filter((step) => isEscrowStep(step) || /^tender-(synth|coupon|voucher)-/.test(step.id))),
  });
  const presentation = buildOrderTimelineMoneyPresentation({
    ...commercial,
    totalCents: detail.totalCents,
    ledgerOwedCents: owedCents,
    paidByTender,
    takenOffRows,
    clearedPaidCents,
    orderCancelled,
    pendingChequeRows: [
      ...pendingChequeLinesFromLedger(unsharedRows),
      ...applications.filter(isWaitingChequeShare).map((share) => pendingChequeLine(share.creditTransactionId, share)),
    ],
  });
  const storyLeftCents = orderCancelled
    ? null
    : wholeCents(payableCents - sumCents(paidByTender, ({ cents }) => cents));
  const reconciliation = buildTimelineReconciliation({ storyLeftCents, owedCents, allocationsIncomplete });
  return { timeline, paidByTender, clearedPaidCents, presentation, reconciliation };
}

/** A till stores its subtotal with the coupon off already; the lines take it off once. Tax is whole, as on the receipt. */
export function totalsOfSale(sale: SaleDetail, currencyCode: string) {
  const isNet = sale.subtotalCents + sale.taxCents + sale.shippingCents === sale.totalCents;
  const couponCents = isNet ? promotionCentsOf(sale.metadata, 'coupon') : 0;
  const taxCents = payableCents(sale.taxCents, currencyCode);
  const subtotalCents = sale.subtotalCents + couponCents + sale.taxCents - taxCents;
  return buildOrderTotalsBreakdown({ ...sale, subtotalCents, taxCents });
}
