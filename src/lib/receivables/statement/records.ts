import type { SalesRecord } from '@/lib/sales/sale-record';
import type { PaidLater } from '../debt-lines';
import type { UseCreditHistoryGroup } from '../payment-wording';

// Every balance here is above 0 when the customer owes, and below it when they hold store credit.

type Text = string | null;

export interface StatementLedgerRow {
  id: string;
  store_id: Text;
  transaction_id: Text;
  type: Text;
  notes: Text;
  amount_cents: number | null;
  cheque_details: Text;
  recorded_by: Text;
  visit_id: Text;
  created_at: Text;
}

export type StatementSale = Pick<
  SalesRecord,
  'id' | 'createdAt' | 'totalCents' | 'paymentMethod' | 'buyerPaid' | 'metadata'
> & { itemNames?: readonly string[] };

/** Goods that came back, as this device and the server both tell it. */
export interface StatementReturn {
  id: string;
  sale_id: string;
  total_cents: number;
  metadata: unknown;
  created_at: string;
}

export interface PaymentSplitPart {
  amountCents: number;
  status: string;
  earlierBalance: boolean;
  orderRef?: Text;
  saleId?: Text;
  serverNote?: Text;
}

export interface CustomerStatementSources extends PaidLater {
  ledger: readonly StatementLedgerRow[];
  sales: readonly StatementSale[];
  cancelledSaleIds: ReadonlySet<string>;
  returns: readonly StatementReturn[];
  paymentSplits: ReadonlyMap<string, readonly PaymentSplitPart[]>;
  creditUses: readonly UseCreditHistoryGroup[];
  savedBalanceCents: number;
  pendingUploadCount: number;
  lastSyncedAt: Text;
  /** Only the viewer's own sales are among `sales`. */
  restricted: boolean;
}

export type StatementRowKind = 'sale' | 'return' | 'payment' | 'refund' | 'adjustment';

export interface StatementEntry {
  id: string;
  kind: StatementRowKind;
  at: string;
  title: string;
  orderId: Text;
  transaction?: StatementLedgerRow;
  /** With a payment's split. */
  notes: string;
  /** Without it, for the screen, which draws the split as lines. */
  remark: string;
  splits?: readonly PaymentSplitPart[];
  method: Text;
  amountCents: number;
  effectCents: number;
  searchText: string;
  cancelledOrder: boolean;
}

export interface StatementRow extends StatementEntry {
  balanceCents: number;
}

/** Days of the outlet, both included. An empty one is open. */
export interface StatementPeriod {
  from: string;
  to: string;
}

export interface CustomerStatement extends StatementPeriod, PaidLater {
  lastSyncedAt: Text;
  pendingUploadCount: number;
  openingCents: number;
  salesCents: number;
  returnsCents: number;
  paymentsCents: number;
  refundsCents: number;
  adjustmentsCents: number;
  closingCents: number;
  authoritativeBalanceCents: number;
  differenceCents: number;
  pendingChequesCents: number;
  restricted: boolean;
  /** May be given to the customer. */
  reconciled: boolean;
  warnings: string[];
  /** Oldest first. */
  rows: StatementRow[];
}
