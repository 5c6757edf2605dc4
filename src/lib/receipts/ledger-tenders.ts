import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { CHANGE_TO_CREDIT_NOTE_PREFIX, DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { methodName, TENDERS, tendersThat } from '@/lib/sales/tenders';
import { trimmedText, wordOf } from '@/lib/values/words';
import { chequeDetailsOf, chequeLabel, displayedSalePaymentMethod, type SaleTender } from './payment-labels';
import type { ReceiptTransaction, TenderAmountLine } from './receipt-data';
import { metadataOf } from './receipt-rules';

// A sale may be paid from store credit, by cheque and in cash at once. Only the customer's ledger knows the parts.

export interface TenderRow {
  type?: unknown;
  amount_cents?: unknown;
  cheque_details?: unknown;
  notes?: unknown;
}

type Ledger = { rows: readonly TenderRow[] } | null | undefined;

const isDebit = (row: TenderRow): boolean => wordOf(row.type) === 'debit';
export const isChequeRow = (row: TenderRow): boolean => wordOf(row.type) === 'cheque';

const CASHLESS = tendersThat(({ leaves, money }) => leaves === null && money !== 'cash');

const TENDER_CLASSES: readonly (readonly [name: string, matches: (row: TenderRow) => boolean])[] = [
  ['Store credit', isStoreCreditAppliedDebit],
  ['Cheque', isChequeRow],
  ['Cash', (row) => wordOf(row.type) === 'payment'],
  ...CASHLESS.map((id) => [TENDERS[id].names.order, (row: TenderRow) => wordOf(row.type) === id] as const),
];

const OLDER_NAMES = new Map([
  ['momo', 'mobile_money'],
  ['on-account', 'on_account'],
]);

const centsOf = (row: TenderRow) => Math.abs(signedCents(row.amount_cents));

function tendersOf(ledger: Ledger) {
  const paying = (ledger?.rows ?? []).filter(centsOf);
  return TENDER_CLASSES.map(([name, matches]) => ({ name, rows: paying.filter(matches) })).filter(
    ({ rows }) => rows.length > 0,
  );
}

function nameOf(method: string | null | undefined): string {
  const id = wordOf(method);
  if (isCodPaymentMethodName(id)) return TENDERS.cod.names.order;
  return methodName(OLDER_NAMES.get(id) ?? id, 'order') || '—';
}

export function deriveOrderTenderSummary(order: {
  ledger?: Ledger;
  paymentMethod?: string | null;
  amountPaidCents?: number | null;
}): string {
  const names = tendersOf(order.ledger).map(({ name }) => name);
  // What the checkout took beside store credit is in no ledger row. On account it takes nothing.
  const isOnlyCredit = names.length === 1 && names[0] === 'Store credit';
  const tookMoney = signedCents(order.amountPaidCents) > 0 && !isOnAccountPaymentMethod(order.paymentMethod);
  if (isOnlyCredit && tookMoney) names.push(nameOf(order.paymentMethod));
  return names.join(' + ') || nameOf(order.paymentMethod);
}

const chequeOf = (ledger: Ledger, metadata: unknown) =>
  ledger?.rows.find(isChequeRow)?.cheque_details ?? chequeDetailsOf(metadata);

export function formatLedgerFirstReceiptTender(sale: {
  ledger?: Ledger;
  paymentMethod?: string | null;
  metadata?: unknown;
}): string {
  return deriveOrderTenderSummary(sale).replace(/\bCheque\b/g, () => chequeLabel(chequeOf(sale.ledger, sale.metadata)));
}

/** All cheques of a sale stand on one line, named after the first. */
export function receiptTenderAmountLinesFromLedger(ledger: Ledger): TenderAmountLine[] | null {
  const lines = tendersOf(ledger).map(({ name, rows }) => ({
    label: name === 'Cheque' ? chequeLabel(rows[0]?.cheque_details) : name,
    cents: sumCents(rows, centsOf),
  }));
  return lines.length > 0 ? lines : null;
}

export function formatAccountCreditReceiptTender(row: TenderRow): string {
  if (isChequeRow(row)) return chequeLabel(row.cheque_details);
  return wordOf(row.type) === 'mobile_money' ? 'Mobile Money' : 'Cash';
}

function withTender(transaction: ReceiptTransaction, tender: object, cheque: { details: unknown } | null) {
  const metadata = { ...metadataOf(transaction), ...tender };
  if (!cheque) return { ...transaction, metadata };
  const details = { cheque_details: cheque.details, chequeDetails: cheque.details };
  return { ...transaction, payment_method: 'cheque', metadata: { ...metadata, ...details } };
}

/** A payment onto an account names the one tender of its own row. */
export function withAccountTender(transaction: ReceiptTransaction): ReceiptTransaction {
  const metadata = metadataOf(transaction);
  const row = { type: wordOf(metadata.creditTransactionType), cheque_details: chequeDetailsOf(metadata) };
  const cheque = isChequeRow(row) ? { details: row.cheque_details } : null;
  return withTender(transaction, { receiptTenderLabel: formatAccountCreditReceiptTender(row) }, cheque);
}

/** It paid an older debt, or was change that the customer keeps as credit. */
const wentElsewhere = ({ notes }: TenderRow) =>
  [DEBT_CLEARED_NOTE_PREFIX, CHANGE_TO_CREDIT_NOTE_PREFIX].some((prefix) => trimmedText(notes)?.startsWith(prefix));

/** Money from the checkout has no row of its own. Beside other money it gets one: only what went to this sale. */
function ledgerOfThisSale(transaction: ReceiptTransaction, ledger: Ledger): Ledger {
  const all = ledger?.rows ?? [];
  const rows = all.filter((row) => !wentElsewhere(row));
  const isAlone = rows.length === all.length && tendersOf({ rows }).length === 0;
  const paid = isAlone ? null : paidAtCheckout(transaction, rows);
  return { rows: paid && paid.cents > 0 ? [...rows, { type: paid.type, amount_cents: -paid.cents }] : rows };
}

function paidAtCheckout({ payment_method, total_amount_cents, ...sale }: ReceiptTransaction, rows: TenderRow[]) {
  const method = wordOf(payment_method);
  const { creditApplied, salePaidCents } = metadataOf(sale);
  if (['cash', 'cheque'].includes(method)) {
    const dueCents = total_amount_cents - wholeCents(creditApplied);
    return { type: 'payment', cents: Math.min(dueCents, wholeCents(salePaidCents)) };
  }
  // A card or a wallet paid what didn't go on the account, whether as a debt or from store credit.
  const isCharge = CASHLESS.some((id) => id === method) && !rows.some((row) => wordOf(row.type) === method);
  return isCharge ? { type: method, cents: total_amount_cents - sumCents(rows.filter(isDebit), centsOf) } : null;
}

/** Another till was quicker to spend the customer's store credit: the server refused it, and the sale owes its amount. */
function withoutRefusedCredit(sale: ReceiptTransaction, ledger: Ledger): ReceiptTransaction {
  const metadata = metadataOf(sale);
  const debits = ledger?.rows.filter(isDebit) ?? [];
  const isRefused =
    wholeCents(metadata.creditApplied) > 0 && debits.length > 0 && !debits.some(isStoreCreditAppliedDebit);
  // Credit that was put on the sale since stands in no row of it.
  if (!isRefused || wholeCents(sale.record?.creditAppliedCents) > 0) return sale;
  return { ...sale, metadata: { ...metadata, creditApplied: 0, debtAmount: sumCents(debits, centsOf) } };
}

export function withLedgerTenders(sale: ReceiptTransaction, saleLedger: Ledger): ReceiptTransaction {
  const transaction = withoutRefusedCredit(sale, saleLedger);
  const ledger = ledgerOfThisSale(transaction, saleLedger);
  const { payment_method: paymentMethod, metadata } = transaction;
  const tender = {
    receiptTenderLabel: formatLedgerFirstReceiptTender({ ledger, paymentMethod, metadata }),
    receiptTenderAmountLines: receiptTenderAmountLinesFromLedger(ledger),
  };
  return withTender(
    transaction,
    tender,
    ledger?.rows.some(isChequeRow) ? { details: chequeOf(ledger, metadata) } : null,
  );
}

export function receiptPaymentMethodDisplay(sale: SaleTender): string {
  return (
    trimmedText(metadataOf(sale).receiptTenderLabel) ??
    displayedSalePaymentMethod(sale.payment_method, sale.metadata, sale.total_amount_cents)
  );
}
