import type { FiscalEvent } from '@/lib/fiscal/event';
import type { SalesRecord } from '@/lib/sales/sale-record';
import type { TaxBreakdownSnapshot } from '@/lib/tax';
import type { ReceiptCustomerInfo } from './receipt-rules';

export type { ReceiptCustomerInfo };

type MaybeText = string | null;

export interface ReceiptAppInfo {
  name?: string;
  platform?: string;
  channel?: string;
}

export interface ReceiptStoreInfo {
  name: string;
  location?: MaybeText;
  phone?: MaybeText;
  email?: MaybeText;
  currency_code?: MaybeText;
}

/** Its prices include tax. */
export interface ReceiptLineItem {
  id?: string;
  product_id: string;
  product_name: string;
  quantity: number;
  /** In the unit that was sold. Printed before `quantity`. */
  selected_quantity?: number | null;
  base_quantity?: number | null;
  /** Base units in one of the unit that was sold. */
  conversion_factor?: number | null;
  selected_uom_id?: MaybeText;
  selected_uom_name?: MaybeText;
  selected_uom_abbreviation?: MaybeText;
  unit_price_cents: number;
  subtotal_cents: number;
  /** "price_book" for a partner's price. */
  price_source?: MaybeText;
  /** What everybody else pays. */
  public_unit_price_cents?: number | null;
  returned_quantity?: number | null;
  /** Ordered, and not in the parcel. */
  unsupplied_quantity?: number | null;
  sku?: MaybeText;
  barcode?: MaybeText;
  metadata?: unknown;
}

export interface TenderAmountLine {
  label: string;
  cents: number;
}

export interface ReceiptTransaction {
  id: string;
  store_id: string;
  cashier_id: string;
  cashier_name?: MaybeText;
  /** Milliseconds, or ISO text. */
  transaction_date: number | string;
  /** The goods with their tax, without a delivery fee. */
  total_amount_cents: number;
  subtotal_cents?: number | null;
  tax_cents?: number | null;
  /** What a coupon took off the lines. A sale that was just made has it in its metadata. */
  discount_cents?: number | null;
  tax_breakdown?: TaxBreakdownSnapshot | null;
  payment_method: string;
  payment_reference?: MaybeText;
  /** "completed", "pending", "failed" or "cancelled". */
  status: string;
  items: readonly ReceiptLineItem[];
  customer_phone?: MaybeText;
  customer_email?: MaybeText;
  notes?: MaybeText;
  calc_version?: string;
  synced?: boolean;
  metadata?: Readonly<Record<string, unknown>> | null;
  /** Of an earlier sale that is looked at or printed again. */
  record?: SalesRecord;
  /** What became of it by now: what came back, what is paid and what is still due. */
  standing?: readonly TenderAmountLine[];
}

/** What every receipt is printed from. It is built for one print and never stored. */
export interface ReceiptData {
  app?: ReceiptAppInfo;
  receiptType?: string;
  store: ReceiptStoreInfo;
  /** Absent for a walk-in. */
  customer?: ReceiptCustomerInfo;
  transaction: ReceiptTransaction;
  items: readonly ReceiptLineItem[];
  subtotal: number;
  tax: number;
  total: number;
  fiscal?: FiscalEvent | null;
}
