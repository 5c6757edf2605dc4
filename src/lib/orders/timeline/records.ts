import type { SaleDetail } from '@/lib/sales/sale-record';
import type { CommercialPresentation } from '../commercial-presentation';
import type { OrderTimelineMoneyPresentation } from './money';
import type { TimelineSyncState } from './sync-states';
import type { TimelineReconciliation, TotalsBreakdownLine } from './totals';

export type TimelineTone = 'neutral' | 'success' | 'warning' | 'danger';
export type FormatDate = (instant: string) => string;
export type FormatMoney = (cents: number) => string;

/** One step of a sale's story. A later pass copies a step, and never changes it. */
export interface OrderTimelineEvent {
  /** A fixed prefix and the ids involved. Rules know steps by these prefixes. */
  id: string;
  kind:
    | 'sale_created'
    | 'fulfillment'
    | 'ledger_charge'
    | 'charge_reversed'
    | 'order_cancelled'
    | 'undo_sale'
    | 'tender_payment'
    | 'store_credit'
    | 'change_credit'
    | 'cheque_status';
  at: string;
  title: string;
  detail: string | null;
  detailLines?: string[] | null;
  /** Without a sign. */
  amountCents: number | null;
  /** The whole payment of which this step is a part. */
  sourcePaymentCents?: number | null;
  tone: TimelineTone;
  actorName: string | null;
  creditTransactionId?: string;
  allocationId?: string;
  tenderKey?: string;
  settlementMode?: string;
  chequeStatus?: string;
  chequeCreditTransactionId?: string;
  chequeDetails?: unknown;
  reversedLater?: boolean;
  syncState?: TimelineSyncState;
  customerBalanceAfterCents?: number;
  /** Shown in place of the amount. The last line is the result. */
  debtStoryLines?: string[];
}

export interface LedgerTimelineRow {
  id: string;
  createdAt: string;
  /** Above 0 a charge. */
  amountCents: number;
  type: string;
  chequeDetails: string | null;
  notes: string | null;
  actorName: string | null;
}

export interface FulfillmentMilestone {
  key: string;
  title: string;
  at: string;
  /** The status that needs no step of its own beside this one. */
  coversStatus?: string;
  detail?: string | null;
  actorName?: string | null;
}

export interface PaidTenderLine {
  key: string;
  label: string;
  cents: number;
}

export interface SalePaymentSummary extends OrderTimelineMoneyPresentation {
  paidTowardEarlierBalanceCents: number | null;
  appliedDebtText: string[] | null;
}

export interface OrderTimelineContext {
  shortRef: string;
  channelLabel: string;
  detail: SaleDetail;
  commercial: CommercialPresentation;
  tenderDisplayLabel: string | null;
  ledgerRows: readonly LedgerTimelineRow[];
  ledgerChargeGapCents: number;
  moneySummary: {
    totalCents: number;
    clearedPaidCents: number;
    pendingChequeCents: number;
    owedCents: number;
    storeCreditAppliedCents: number;
    paidByTender: PaidTenderLine[];
    presentation: SalePaymentSummary;
  };
  totalsBreakdown: TotalsBreakdownLine[];
  timeline: OrderTimelineEvent[];
  reconciliation: TimelineReconciliation | null;
  /** What could not be read, to stand in a sentence. */
  loadIssues: string[];
  syncPendingCount: number;
}

/** What a step says unless it knows better. */
export const PLAIN_STEP = { detail: null, amountCents: null, actorName: null, tone: 'neutral' } as const;

export const joinFacts = (...parts: (string | false | null | undefined)[]): string => parts.filter(Boolean).join(' · ');
