/*
 * Assembles what an order's timeline view needs to know about one sale: its steps, its money
 * summary, its totals and how much of it still waits to sync. The facts are read first, then the
 * commercial status and owed amount are settled from them, and both go into the story, whose
 * result is dressed with payment breakdowns, sync states and customer balances. Cents are carried
 * throughout and turned into text through one formatter bound to the currency. A failed read of
 * the batch or of the payment breakdown is listed in loadIssues, and the rest of the result is
 * still built.
 */
import { formatCurrency } from '@/lib/money';
import {
  asPaidIf,
  type CommercialPresentation,
  commercialPresentationWithResolvedOwed,
  commercialWhenMoneyDisplayFullyPaid,
  commercialWhenSaleHeaderFullyPaid,
  deriveOrderCommercialPresentation,
  ledgerOwedCentsOf,
} from '@/lib/orders/commercial-presentation';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { orderTimelineLedgerChargeGapCents } from '@/lib/orders/timeline/charge-gap';
import { defaultTimelineDate } from '@/lib/orders/timeline/cheque-steps';
import { channelLabel, storeCreditAppliedCentsFromRows } from '@/lib/orders/timeline/ledger';
import type { FormatDate, OrderTimelineContext, OrderTimelineEvent } from '@/lib/orders/timeline/records';
import {
  creditUsedLaterCents,
  orderMoneyOf,
  type SaleStoryFacts,
  tellSaleStory,
  totalsOfSale,
} from '@/lib/orders/timeline/story';
import { annotateTimelineSyncStates } from '@/lib/orders/timeline/sync-states';
import { deriveOrderTimelineTenderLabel } from '@/lib/orders/timeline/tender-label';
import { annotateCustomerBalances, buildCustomerBalanceIndex } from '@/lib/receivables/running-balance';
import { paidTowardEarlierBalanceCents } from '@/lib/sales/paid-labels';
import { loadCustomerLedgerRows, loadStoredCustomerBalanceCents } from '@/services/receivables/running-balance';
import { loadSaleLinkedLedgerBySale } from '@/services/receivables/sale-ledger';
import { listSalePaymentApplications, listSaleUseCreditApplications } from '@/services/receivables/shares/read';
import { saleEntityId } from '@/services/sales/recording/push-payload';
import { getSaleDetail } from '@/services/sales/records/sale-records';
import { loadAppliedDebtBreakdown, resolveOrderSaleOwedCents } from './owed';
import {
  loadFulfillmentMilestones,
  loadLedgerTimelineRows,
  loadSaleReturns,
  loadSaleStamps,
  loadSplitSaleChequeIds,
  loadTimelineSyncStates,
  undoFactsOf,
} from './reads';

/**
 * The sync queue belongs here because step states and syncPendingCount come from it, so a change
 * in the queue alters the result even when no sale row changes.
 */
export const ORDER_TIMELINE_TABLES = [
  'sales',
  'sale_items',
  'transactions',
  'transaction_items',
  'orders',
  'customers',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
  'fulfillment_batches',
  'sync_queue',
];

/**
 * Having its own class lets a caller tell an absent sale from a failed read with instanceof.
 */
export class SaleNotOnDeviceError extends Error {
  constructor() {
    super('Sale not found');
  }
}

/** One sale's story, from this device's tables alone. Only a build that isn't read-only may ask for a sync. */
export async function buildOrderTimelineContextLocal(
  storeId: string,
  saleId: string,
  currencyCode: string,
  { readOnly = false, formatDate = defaultTimelineDate }: { readOnly?: boolean; formatDate?: FormatDate } = {},
): Promise<OrderTimelineContext> {
  const formatMoney = (cents: number) => formatCurrency(cents, currencyCode);
  const loadIssues: string[] = [];
  // If the batch read fails, the steps timed by the batch are left out and this label is added. A
  // missing sale rejects the whole build instead.
  const facts = await loadFacts(storeId, saleId, () => loadIssues.push('the fulfilment batch'));
  const { detail, ledgerRows, applications } = facts;
  // This has to come before the story, which takes the resolved status and the covered cents as
  // input. A read-only build passes false here, which rules out the sync.
  const { commercial, coveredCents } = await resolveCommercial(facts, !readOnly);
  const { timeline, presentation, reconciliation, ...paid } = tellSaleStory(
    facts,
    { ...commercial, coveredCents },
    formatDate,
  );
  const appliedDebtText = await loadAppliedDebtBreakdown({
    storeId,
    saleId,
    customerId: detail.customerId,
    applications,
    formatMoney,
    onIssue: () => loadIssues.push('the payment breakdown'),
  });
  // Queue rows are matched by entity id, and a sale may be queued under its plain id or under the
  // form saleEntityId gives, so both are looked up for the sale and its undos. A cancellation's
  // undo repeats the sale's own id, which does no harm because the lookup removes duplicates.
  const syncStates = await loadTimelineSyncStates([
    ...[saleId, ...facts.undos.map((undo) => undo.saleId)].flatMap((id) => [
      id,
      saleEntityId({ id, store_id: storeId }),
    ]),
    ...[...ledgerRows, ...facts.creditUses].map(({ id }) => id),
    ...applications.flatMap((share) => [share.allocationId, share.creditTransactionId]),
  ]);

  // In moneySummary the remaining story fields are spread first, so the fields named after them
  // win. Store credit adds what the ledger rows show to what was used later: 1000 and 500 cents
  // give 1500. An earlier-balance amount of 0 and an empty breakdown both become null.
  return {
    shortRef: formatShortOrderReference(saleId),
    channelLabel: channelLabel(detail),
    detail,
    commercial: commercialWhenMoneyDisplayFullyPaid(commercial, presentation),
    tenderDisplayLabel: deriveOrderTimelineTenderLabel(orderMoneyOf(facts), ledgerRows, formatMoney),
    ledgerRows,
    ledgerChargeGapCents: orderTimelineLedgerChargeGapCents(detail.totalCents, ledgerRows, {
      ...detail,
      orderCancelled: presentation.orderCancelled,
      txnMetadata: detail.metadata,
      useCreditAllocCents: creditUsedLaterCents(facts),
    }),
    moneySummary: {
      ...paid,
      totalCents: presentation.totalCents,
      pendingChequeCents: presentation.pendingChequeCents,
      owedCents: presentation.owedCents,
      storeCreditAppliedCents: storeCreditAppliedCentsFromRows(ledgerRows) + creditUsedLaterCents(facts),
      presentation: {
        ...presentation,
        paidTowardEarlierBalanceCents: paidTowardEarlierBalanceCents(detail.metadata) || null,
        appliedDebtText: appliedDebtText.length > 0 ? appliedDebtText : null,
      },
    },
    totalsBreakdown: totalsOfSale(detail, currencyCode),
    timeline: await withCustomerBalances(annotateTimelineSyncStates(timeline, syncStates), detail.customerId),
    reconciliation,
    loadIssues,
    syncPendingCount: syncStates.size,
  };
}

/**
 * The detail is read first, so an absent sale throws before the other reads start. cancelUndo is
 * taken out of the stamps because it becomes an entry in undos, placed after the standing returns
 * and dated by the cancellation.
 */
async function loadFacts(storeId: string, saleId: string, onIssue: () => void): Promise<SaleStoryFacts> {
  const detail = await getSaleDetail(storeId, saleId);
  if (!detail) throw new SaleNotOnDeviceError();
  const { cancelUndo, ...stamps } = await loadSaleStamps(saleId);
  const ledgerRows = await loadLedgerTimelineRows(saleId);
  return {
    ...stamps,
    detail,
    ledgerRows,
    snapshot: (await loadSaleLinkedLedgerBySale([saleId])).get(saleId) ?? null,
    applications: await listSalePaymentApplications(saleId),
    creditUses: await listSaleUseCreditApplications(saleId),
    splitChequeIds: await loadSplitSaleChequeIds(ledgerRows),
    milestones: await loadFulfillmentMilestones({ ...stamps, onIssue }),
    undos: [
      ...(await loadSaleReturns(saleId)),
      ...(cancelUndo ? [undoFactsOf(saleId, stamps.cancelledAt, cancelUndo)] : []),
    ],
  };
}

/**
 * Settles the status in stages, since some statuses must not be overruled by the owed amount. A
 * cancelled or returned sale leaves at once with nothing covered and no debt lookup. A pending
 * cheque keeps its status and takes only the resolved figures, leaving before the later steps
 * could call it paid.
 */
async function resolveCommercial(
  facts: SaleStoryFacts,
  trySyncWhenIncomplete: boolean,
): Promise<{ commercial: CommercialPresentation; coveredCents: number }> {
  const order = orderMoneyOf(facts);
  const listed = deriveOrderCommercialPresentation(order);
  if (listed.key === 'cancelled' || listed.key === 'returned') return { commercial: listed, coveredCents: 0 };
  // The detail calls the sale's key id, so saleId is passed separately. coveredCents is split off
  // to keep it out of the commercial presentation.
  const { coveredCents, ...owed } = await resolveOrderSaleOwedCents({
    ...facts.detail,
    saleId: facts.detail.id,
    ledgerPathOwedCents: ledgerOwedCentsOf(order),
    ledgerSnapshot: facts.snapshot,
    trySyncWhenIncomplete,
  });
  if (listed.key === 'pending_cheque') return { commercial: { ...listed, ...owed }, coveredCents };
  const resolved = commercialWhenSaleHeaderFullyPaid(order, commercialPresentationWithResolvedOwed(order, owed));
  // Cover counts as payment only when it leaves nothing owed and no shares are lacking. With 5000
  // cents of debt, cover of 5000 leaves 0 and passes, while cover of 3000 leaves 2000 and doesn't.
  const isCovered = coveredCents > 0 && owed.owedCents === 0 && !owed.allocationsIncomplete;
  return { commercial: asPaidIf(isCovered, resolved), coveredCents };
}

async function withCustomerBalances(
  steps: OrderTimelineEvent[],
  customerId: string | null,
): Promise<OrderTimelineEvent[]> {
  // The customer's whole ledger is loaded only if some step is tied to a credit transaction.
  // Otherwise the steps come back as they were.
  if (!customerId || !steps.some((step) => step.creditTransactionId)) return steps;
  const index = buildCustomerBalanceIndex(await loadCustomerLedgerRows(customerId));
  return annotateCustomerBalances(steps, index, await loadStoredCustomerBalanceCents(customerId));
}
