import type { AgreedPriceApproval } from '@/lib/cart/records';
import type { TransactionItem } from '@/lib/checkout/transaction-items';
import type { AllocationLine } from '../allocation/oldest-first';
import type { DeliverySource, FulfillmentMode } from '../delivery-source';
import type { ChequeCheckoutPayload } from './tender-metadata';

/*
 * What the checkout hands on to the books. All of it but the lines is stored with the sale, where other devices and releases
 * read it: a name stays. There is no room for other names, as a misspelt figure would be booked as none.
 */

/** A sale, whatever pays it. */
export type SaleRecord = DeliverySource & {
  store_id: string;
  cashier_id?: string | null;
  cashier_name?: string;
  /** Of a named customer. */
  customer_id?: string | null;
  /** Also of a walk-in. */
  customerId?: string;
  customerName?: string | null;
  institutionName?: string | null;
  departmentName?: string | null;
  isWalkIn?: boolean;
  partner_id?: string | null;
  price_book_id?: string | null;
  price_book_name?: string;
  subtotal_cents: number;
  tax_cents: number;
  total_cents: number;
  tax_breakdown?: unknown;
  coupon_code?: string;
  coupon_discount_cents?: number;
  partner_benefit_claimed?: boolean;
  pos_partner_benefit_validation?: unknown;
  agreed_price_approval?: AgreedPriceApproval;
  notes?: string;
  visit_id?: string | null;
  source?: Readonly<Record<string, unknown>>;
};

/** What a tender adds to it. */
export type TenderRecord = {
  /** Cash that was handed over, and what went back of it. */
  amountReceived?: number;
  change?: number;
  cashTenderCents?: number | null;
  /** Of it, what pays this sale, and what older debts. */
  salePaidCents?: number;
  debtCleared?: number;
  olderAllocationLines?: readonly AllocationLine[];
  creditApplied?: number;
  /** What stays owed of a part payment, or the change that is kept as store credit. */
  newCredit?: number;
  isPartial?: boolean;
  changeToCredit?: boolean;
  originalTotal?: number;
  /** Cash before a cheque. */
  splitCashReceivedCents?: number;
  chequeDetails?: ChequeRecord | ChequeCheckoutPayload;
  /** Store credit pays all of it, or all that another tender has not. */
  settleWithStoreCredit?: boolean;
  recordTenderRemainder?: boolean;
  payment_ref?: string;
  customerEmail?: string;
  isCoD?: boolean;
  isOnAccount?: boolean;
  fulfillmentMode?: FulfillmentMode;
  fulfillment_mode?: FulfillmentMode;
  fulfillmentStatus?: string;
  fulfillment_status?: string;
};

export type ChequeRecord = {
  cheque_number: string;
  bank_code: string;
  cheque_date: string;
  due_date: string;
  /** As written on the cheque. */
  amount_cents?: number | null;
  photo_url?: string | null;
};

/** The checkout's line always has them all. Only what no line can be booked without is asked for here. */
export type LineRecord = Pick<TransactionItem, 'product_id' | 'product_name' | 'quantity' | 'unit_price_cents'> &
  Partial<TransactionItem>;

export type CheckoutRecord = SaleRecord & TenderRecord & { cartItems: readonly LineRecord[] };
