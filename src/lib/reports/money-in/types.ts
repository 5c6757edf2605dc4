import { MONEY_KINDS } from '@/lib/sales/tenders';
import type { UndoLeg } from '@/lib/sales/undo/legs';
import type { TenderedSale } from '../sale-rules';

export const METHOD_KEYS = MONEY_KINDS;
export const SOURCE_KEYS = ['todays_sales', 'old_debts', 'van_field', 'credit_topup'] as const;
export const LINE_KEYS = [...METHOD_KEYS, ...SOURCE_KEYS, 'refunds'] as const;

export type MoneyInMethod = (typeof METHOD_KEYS)[number];
type MoneyInSource = (typeof SOURCE_KEYS)[number];
export type MoneyInLine = (typeof LINE_KEYS)[number];

export type SaleKind = 'goods' | 'payment_only' | 'account_collect';

/** Its total is above 0, also for a return. */
export interface MoneyInSale extends TenderedSale {
  id: string;
  placedAt: string;
  storeFundsReceivedAt: string | null;
  /** Of an order that was called off at a till, which notes what became of its money. */
  cancellation?: {
    at: string;
    byUserId: string | null;
    /** Out of whose drawer, where whoever did it counts no cash. */
    drawerUserId: string | null;
    legs: readonly UndoLeg[];
  };
  /** When its money was handed back as a whole, and by whom. */
  voided?: { at: string; byUserId: string | null; wasSaleSent: boolean };
  cashierId: string | null;
  /** Who took the money at the door, where that was noted. */
  collectedById: string | null;
  customerId: string | null;
  customerName: string | null;
  /** Of an order that was edited: what it cost at its checkout, and what was paid there. */
  beforeEdit?: { totalCents: number; paidCents: number };
  /** What is held of it, where the server says so. */
  escrowHeldCents?: number;
  lifecycleStatus: string;
  returnCents: number;
  isReturn: boolean;
  deleted: boolean;
  synced: boolean;
  saleKind: SaleKind;
  source: Readonly<Record<string, unknown>>;
}

export interface MoneyInLedgerRow {
  id: string;
  type: string;
  /** Below 0 for a payment. */
  amountCents: number;
  createdAt: string;
  chequeDetails: unknown;
  visitId: string | null;
  recordedBy: string | null;
  customerId: string | null;
  customerName: string | null;
  transactionId: string | null;
  notes: string | null;
  /** The void of its sale took it off the account again. */
  isReversed: boolean;
  deleted: boolean;
  synced: boolean;
}

export interface MoneyInAllocation {
  creditTransactionId: string;
  saleId?: string | null;
  amountCents: number;
  status: string;
  deleted: boolean;
}

export interface MoneyInBooks {
  sales: readonly MoneyInSale[];
  ledger: readonly MoneyInLedgerRow[];
  allocations: readonly MoneyInAllocation[];
  balanceAllocations: readonly MoneyInAllocation[];
}

export interface MoneyInScope {
  /** "own" is the money that `actorId` took; anything else the whole shop's. */
  scope: string;
  actorId?: string | null;
}

export interface MoneyInInput extends MoneyInBooks, MoneyInScope {
  timezone?: string | null;
  businessDates: readonly string[];
  allDates: boolean;
}

export interface MoneyInEvent {
  id: string;
  kind: 'sale_tender' | 'ledger' | 'refund';
  amountCents: number;
  method: MoneyInMethod;
  /** The tender had no known name, and its money is counted as cash. */
  methodNotRecorded: boolean;
  source: MoneyInSource;
  at: string;
  businessDate: string;
  /** In whose drawer it is, or was. */
  actorId: string | null;
  /** Somebody who counts no cash paid it out of there. The device that counts it may not have heard. */
  namesDrawer?: boolean;
  /** Of a refund, what a manager fetched from elsewhere: it never was in a drawer. */
  broughtCents?: number;
  saleId: string | null;
  ledgerId: string | null;
  customerId: string | null;
  customerName: string | null;
  synced: boolean;
  chequeDetails?: unknown;
}

export interface MoneyInChequePipeline {
  totalCents: number;
  count: number;
  issuedCount: number;
  depositedCount: number;
}

/** Money that a void has taken out of the books. It lay in a drawer all the same, until it was handed back. */
export interface VoidedMoney {
  taken: MoneyInEvent;
  handedBack: MoneyInEvent;
}

/** Ties the tenders of money in to what the day close calls received. */
export interface MoneyInDayCloseCheck {
  receivedCents: number;
  saleTimeDatedInPeriodCents: number;
  fundsDatedOutsidePlacedDayCents: number;
  adjustmentCents: number;
  chequeAdjustmentCents: number;
}

export interface MoneyInResult {
  totalCents: number;
  /** Beside the total, not taken off it. */
  refundsCents: number;
  /** Paid for the period's sales, and not yet released to the shop. */
  heldCents: number;
  pendingSyncCount: number;
  methodNotRecordedCount: number;
  chequePipeline: MoneyInChequePipeline;
  byMethod: { key: MoneyInMethod; cents: number; count: number }[];
  bySource: { key: MoneyInSource; cents: number; count: number }[];
  /** Newest first, as are the refunds. */
  events: MoneyInEvent[];
  refunds: MoneyInEvent[];
  voided: VoidedMoney[];
  lifetimeBySale: ReadonlyMap<string, number>;
  dayClose: MoneyInDayCloseCheck;
  timezone: string;
  businessDates: string[];
}

/** What the steps of the model know of the period. */
export interface MoneyInCalendar {
  saleOf(saleId: string | null): MoneyInSale | undefined;
  isPlacedInPeriod(saleId: string | null): boolean;
  /** Null for what is no time. */
  dateOf(instant: string | null): string | null;
}
