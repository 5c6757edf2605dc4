/*
 * Turns a payment onto a customer's account into the ReceiptData that a sale has, with a footer
 * text to go under it. transactionOf presents the ledger row as a completed sale of one line, and
 * buildCustomerAccountReceiptData adds the store, the customer and the footer. Amounts are in
 * cents up to the point where balanceLine formats them. A balance that is null or left out means
 * it isn't known, which differs from a balance of 0.
 */
import { formatCurrencyInFull } from '@/lib/money';
import { creditRowBalanceAmount, type LedgerAmount } from '@/lib/receivables/credit-balance';
import { formatCreditNotes } from '@/lib/receivables/credit-notes';
import { type PaidLater, paidLaterText } from '@/lib/receivables/debt-lines';
import { signedCents } from '@/lib/sales/cents';
import { readRecord } from '@/lib/values/server-row';
import { formatAccountCreditReceiptTender, isChequeRow } from './ledger-tenders';
import type { ReceiptData, ReceiptTransaction } from './receipt-data';
import { buildReceiptAppInfo, RECEIPT_THANKS } from './receipt-rules';
import { generateStoreInfo, type ReceiptOutlet } from './sale-receipt';

const RECEIPT_TYPE = 'Account Receipt';

type Text = string | null;

export interface AccountReceiptInput {
  customer: {
    id: string;
    name?: Text;
    phone?: Text;
    email?: Text;
    is_default?: number | boolean | null;
    institution_name?: Text;
    department_name?: Text;
  };
  /** The payment's row in the customer's ledger. */
  creditTx: {
    /**
     * Becomes the id of the receipt's transaction as well.
     */
    id: string;
    store_id?: Text;
    amount_cents?: number | null;
    type?: Text;
    cheque_details?: unknown;
    recorded_by?: Text;
    created_at?: Text;
    notes?: Text;
  };
  selectedStore?: ReceiptOutlet | null;
  currencyCode?: Text;
  /** Above 0 the customer still owes, below it they have store credit. */
  balanceAfterCents?: number | null;
  /** What of it nobody asks for today. */
  paidLater?: PaidLater;
  /** How the payment was split over sales. */
  breakdownText?: Text;
}

/** The balance is newer: another till may have taken the same debt. */
const withoutOwed = (breakdown?: Text) => breakdown?.replace(/^Customer still owes.*$/m, '');

/**
 * The sign chooses the label and the amount is shown without it: -500 reads as "Store credit" for
 * 500 cents, and 0 as "Account balance". paidLaterText still gets the signed figure, along with
 * the same formatter so that the currency matches.
 */
function balanceLine(cents: number, later: PaidLater | undefined, currency: string): string {
  const label = cents > 0 ? 'Due' : cents < 0 ? 'Store credit' : 'Account balance';
  const money = (amount: number) => formatCurrencyInFull(amount, currency);
  return `${label}: ${money(Math.abs(cents))}${later ? paidLaterText(later, cents, money) : ''}`;
}

function transactionOf({ customer, creditTx, balanceAfterCents }: AccountReceiptInput): ReceiptTransaction {
  // Whatever sign the ledger gives a payment, the receipt shows it as a positive amount.
  const cents = Math.abs(signedCents(creditTx.amount_cents));
  const isCheque = isChequeRow(creditTx);
  // Cheque details are read only for a cheque. Any other payment carries null, even if its row has
  // something there.
  const cheque = isCheque ? readRecord(creditTx.cheque_details) : null;
  // The payment poses as one product with quantity 1, so the unit price, the subtotal and the
  // total are the same number of cents.
  const line = { product_id: 'account-credit-received', product_name: 'Account credit received', quantity: 1 };
  // A missing or unreadable created_at makes Date.parse return NaN, and the current time is used.
  // A payment that is neither a cheque nor mobile money counts as cash.
  return {
    id: creditTx.id,
    store_id: creditTx.store_id ?? '',
    cashier_id: creditTx.recorded_by || 'cashier',
    transaction_date: Date.parse(creditTx.created_at ?? '') || Date.now(),
    tax_cents: 0,
    total_amount_cents: cents,
    payment_method: isCheque ? 'cheque' : creditTx.type === 'mobile_money' ? 'mobile_money' : 'cash',
    status: 'completed',
    items: [{ ...line, unit_price_cents: cents, subtotal_cents: cents }],
    notes: formatCreditNotes(creditTx.notes) || undefined,
    customer_phone: customer.phone || undefined,
    customer_email: customer.email || undefined,
    metadata: {
      accountReceipt: true,
      receiptType: RECEIPT_TYPE,
      customerName: customer.name,
      customerId: customer.id,
      customerIsWalkIn: Boolean(customer.is_default),
      institutionName: customer.institution_name || undefined,
      departmentName: customer.department_name || undefined,
      creditTransactionType: creditTx.type,
      creditBalanceAfterCents: balanceAfterCents,
      receiptTenderLabel: formatAccountCreditReceiptTender(creditTx),
      cheque_details: cheque,
      chequeDetails: cheque,
    },
  };
}

/** The receipt for money that a customer paid onto their account, and the text under it. */
export function buildCustomerAccountReceiptData(input: AccountReceiptInput) {
  const { customer, selectedStore: outlet, balanceAfterCents: balance } = input;
  // The outlet's currency comes first, then the caller's, and cedis when neither is given. The
  // balance line uses the same one.
  const currency_code = outlet?.currency_code || input.currencyCode || 'GHS';
  const transaction = transactionOf(input);
  // The location is set after the spread, so it replaces the one from generateStoreInfo with the
  // city or the first address line. With no tax, the subtotal and the total are both the amount
  // paid.
  const receiptData: ReceiptData = {
    app: buildReceiptAppInfo(),
    receiptType: RECEIPT_TYPE,
    store: { ...generateStoreInfo(outlet), location: outlet?.city || outlet?.address_line1, currency_code },
    customer: {
      id: customer.id,
      name: customer.name ?? undefined,
      phone: customer.phone ?? undefined,
      email: customer.email ?? undefined,
      isWalkIn: Boolean(customer.is_default),
    },
    transaction,
    items: transaction.items,
    subtotal: transaction.total_amount_cents,
    tax: 0,
    total: transaction.total_amount_cents,
  };
  // With a known balance the breakdown loses its own "Customer still owes" line, since two figures
  // could contradict each other. Without one that line stays. The null checks let a balance of 0
  // through, so a settled account gets its line too.
  const footer = [
    (balance == null ? input.breakdownText : withoutOwed(input.breakdownText))?.trim(),
    transaction.notes && `Notes: ${transaction.notes}`,
    balance != null && balanceLine(balance, input.paidLater, currency_code),
    RECEIPT_THANKS,
  ];
  // Parts that are false, undefined or empty drop out here, so they leave no blank lines between
  // the others.
  return { receiptData, customFooter: `${footer.filter(Boolean).join('\n')}\n` };
}

/** The footer as a note on the screen, which has its own line of thanks. */
export const accountReceiptLookNote = (footer: string): string =>
  footer
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && line !== RECEIPT_THANKS)
    .join('\n');

/** The running balance up to and including a row; null when the row isn't among them. */
export function ledgerBalanceThroughRow(rows: readonly (LedgerAmount & { id: string })[], rowId: string) {
  const at = rows.findIndex(({ id }) => id === rowId);
  // A missing row gives null, so that it can't be taken for a balance of 0.
  return at < 0 ? null : rows.slice(0, at + 1).reduce((sum, row) => sum + creditRowBalanceAmount(row), 0);
}
