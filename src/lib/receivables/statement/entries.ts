/*
 * Turns a customer's sales, returns, ledger rows and store credit uses into one dated list of
 * statement entries. statementEntries first files each ledger row under one sale, one return or
 * 'own', so that no row counts twice. A sale or return then becomes one or two entries whose
 * effects add up to those of its rows, and each 'own' row becomes an entry by itself. amountCents
 * is the size shown, while effectCents is the signed change in what is owed. The result is sorted
 * by time, and on-account sales that no ledger row names are returned beside it.
 */
import { customerPurchaseItemSummary, customerPurchaseMethodLabel } from '@/lib/customers/purchases';
import { orderSettlementIdForSale, returnDebtReductionIdForReturn } from '@/lib/ids/stable-ids';
import { formatCurrency } from '@/lib/money';
import { chequeLabel } from '@/lib/receipts/payment-labels';
import { isPaymentRow } from '@/lib/receivables/credit-balance';
import { signedCents, sumCents, wholeCents } from '@/lib/sales/cents';
import { COD_SHORT_SUPPLY_NOTE } from '@/lib/sales/cod';
import { isOnAccountPaymentMethod, PAID_AT_ONCE } from '@/lib/sales/payment-methods';
import { DEBT_CLEARED_NOTE_PREFIX } from '@/lib/sales/recording/ledger-rows';
import { isOriginalSaleCharge, isStoreCreditAppliedDebit, storeCreditLinkedCents } from '@/lib/sales/sale-charge';
import { CANCEL_REFUND_NOTE_PREFIX, isVoidReversalNote, RETURN_DEBT_REDUCTION_NOTE } from '@/lib/sales/void-rules';
import { groupBy } from '@/lib/values/group-by';
import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { trimmedText, wordOf } from '@/lib/values/words';
import { chequeLifecycleLabel } from '../cheque-details';
import { chequeStatus, creditRowBalanceAmount } from '../credit-balance';
import { creditChequeNote, creditOrderCode } from '../ledger-texts';
import { ORDER_EDITED_NOTE, ownNoteOf } from '../payment-notes';
import { effectiveInstant, isChangeDepositedToStoreCredit, timeOf } from '../running-balance';
import type {
  CustomerStatementSources,
  StatementLedgerRow as LedgerRow,
  PaymentSplitPart,
  StatementEntry,
  StatementReturn,
  StatementSale,
} from './records';

// The ledger alone moves the balance, but it holds only what was left owing. A customer wants to see the whole sale
// and what they paid for it. So a sale stands in for its charges, as its total less what was paid at the till, and a
// return for its ledger rows, as the goods less what was paid out. Either way the ledger's sum is kept.

const UUID = /[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi;

/**
 * Hyphens become underscores, so 'mobile-money' and 'mobile_money' compare as the same method.
 */
const keyOf = (text: unknown) => wordOf(text).replaceAll('-', '_');
const effectOf = (row: LedgerRow) => signedCents(creditRowBalanceAmount(row));
const joined = (...parts: (string | null | false | undefined)[]) => parts.filter(Boolean).join(' · ');

const isPaymentType = (type: unknown): boolean => isPaymentRow({ type });

function splitOrderCode({ orderRef, saleId }: PaymentSplitPart): string {
  const reference = orderRef?.trim();
  // A reference that starts like a UUID is an id, not an order number, so a code is made from the
  // sale id, or from the reference if there is none.
  if (!reference || /^[0-9a-f]{8}-[0-9a-f]{4}-/i.test(reference)) return creditOrderCode(saleId || reference);
  return reference.startsWith('#') ? reference : `#${reference}`;
}

export function splitTarget(part: PaymentSplitPart): string {
  if (part.earlierBalance) return 'earlier balance';
  const code = splitOrderCode(part);
  return code ? `order ${code}` : 'an order';
}

/**
 * Reversed shares and empty amounts are left out, since they pay nothing. In cedis, a pending 2000
 * for order #12 reads "₵20.00 to order #12 (not yet confirmed)".
 */
export const statementSplitNote = (parts: readonly PaymentSplitPart[], currency: string): string =>
  parts
    .filter(({ status, amountCents }) => ['applied', 'pending'].includes(wordOf(status)) && amountCents > 0)
    .map((part) => {
      const suffix = wordOf(part.status) === 'pending' ? ' (not yet confirmed)' : '';
      return `${formatCurrency(part.amountCents, currency)} to ${splitTarget(part)}${suffix}`;
    })
    .join(' · ');

type Needed = 'id' | 'kind' | 'at' | 'title' | 'amountCents' | 'effectCents';

function entry(fields: Pick<StatementEntry, Needed> & Partial<StatementEntry>): StatementEntry {
  const { remark = '', orderId = null } = fields;
  const searchText = joined(creditOrderCode(orderId), fields.searchText);
  // Given fields are spread over the defaults, so notes repeat the remark unless passed. A field
  // passed as undefined would still replace its default. searchText comes last because it is
  // rebuilt to start with the order code.
  return { notes: remark, remark, orderId, method: null, cancelledOrder: false, ...fields, searchText };
}

/**
 * Decides whether the part of the total that the ledger doesn't hold was paid at the checkout. A
 * wrong yes would add a payment that nobody made; a wrong no would show the sale for less than its
 * total.
 */
function restWasPaidAtTill(sale: StatementSale, charges: readonly LedgerRow[]): boolean {
  const method = keyOf(sale.paymentMethod);
  if (isOnAccountPaymentMethod(method)) return false;
  // Debits for applied store credit are not debts left owing. A sale with no other charge counts
  // as paid only if it was in cash or is marked as paid by the buyer.
  const wasLeftOwing = charges.some((row) => !isStoreCreditAppliedDebit(row));
  // What a cheque doesn't cover of its sale was paid in cash.
  return wasLeftOwing ? method === 'cheque' || PAID_AT_ONCE.includes(method) : method === 'cash' || sale.buyerPaid;
}

function saleEntries(sale: StatementSale, charges: readonly LedgerRow[], isCancelled: boolean, currency: string) {
  const { id, createdAt: at, itemNames = [] } = sale;
  const total = wholeCents(sale.totalCents);
  const charged = sumCents(charges, effectOf);
  const items = itemNames.length > 0 ? customerPurchaseItemSummary(itemNames[0], itemNames.length) : '';
  const goods = { id: `sale:${id}`, at, orderId: id, amountCents: total, searchText: itemNames.join(' ') };
  // No purchase: its charge counts among the adjustments, beside the row that took it back.
  if (isCancelled) {
    return [entry({ ...goods, kind: 'adjustment', title: 'Cancelled sale', remark: items, effectCents: charged })];
  }

  // For a total of 10000 with 3000 charged, 7000 was paid at the till. The sale then adds 10000
  // and the payment takes off 7000, which leaves the ledger's 3000. With the full total charged,
  // paid is 0 and the sale stands alone.
  const paid = restWasPaidAtTill(sale, charges) ? wholeCents(total - charged) : 0;
  const fromCredit = storeCreditLinkedCents(charges);
  const remark = joined(
    items,
    customerPurchaseMethodLabel(sale.paymentMethod),
    fromCredit > 0 && `${formatCurrency(fromCredit, currency)} from store credit`,
    total > 0 && charged + paid === 0 && 'Not on the account',
  );
  // The effect is charged + paid, not the total. They differ when nothing shows that the rest was
  // paid, and the entry must not raise the balance by an amount that no payment entry takes off
  // again.
  const sold = entry({ ...goods, kind: 'sale', title: 'Sale', remark, effectCents: charged + paid });
  if (paid === 0) return [sold];
  const method = keyOf(sale.paymentMethod) === 'cheque' ? 'cash' : keyOf(sale.paymentMethod);
  const payment = { id: `paid:${id}`, at, orderId: id, method, amountCents: paid, effectCents: -paid };
  return [
    sold,
    entry({ ...payment, kind: 'payment', title: 'Paid with the sale', remark: customerPurchaseMethodLabel(method) }),
  ];
}

/** Null for a return that doesn't say. Goods taken off a debt, or turned into store credit, never left the drawer. */
function paidOutByLegs(metadata: Record<string, unknown> | null): number | null {
  // The legs may be on the metadata itself or under its source. An empty list counts as not
  // saying, so it gives null too.
  const legs = readRecord(metadata?.undoLegs ?? readRecord(metadata?.source)?.undoLegs)?.money;
  if (!Array.isArray(legs) || legs.length === 0) return null;
  // Legs without a refund among them give 0, a definite answer that nothing was paid out. The
  // caller's ?? keeps that 0 and replaces only null.
  const paidOut = legs.filter(isRecord).filter((leg) => leg.kind === 'refund');
  return sumCents(paidOut, (leg) => wholeCents(leg.amountCents));
}

function returnEntries(back: StatementReturn, rows: readonly LedgerRow[]): StatementEntry[] {
  const metadata = readRecord(back.metadata);
  const goods = Math.abs(signedCents(back.total_cents));
  // The rows of a return normally lower the debt, so their sum is negated to get what was
  // credited.
  const credited = -sumCents(rows, effectOf);
  // The payout can't exceed what the ledger left uncredited. For goods of 5000 with 3000 credited
  // and a refund leg of 1500, paidOut is 1500. The return's effect is then -4500 and the refund's
  // +1500, together the ledger's -3000. Without legs, the whole gap of 2000 counts as paid out.
  const paidOut = Math.min(wholeCents(goods - credited), paidOutByLegs(metadata) ?? goods);
  const ofSale = { at: back.created_at, orderId: back.sale_id };
  const returned = entry({
    ...ofSale,
    id: `return:${back.id}`,
    kind: 'return',
    title: 'Goods returned',
    remark: trimmedText(metadata?.reason) ?? '',
    amountCents: goods,
    effectCents: signedCents(-credited - paidOut),
  });
  if (paidOut === 0) return [returned];
  const method = keyOf(metadata?.refundMethod) || null;
  const refund = { id: `refund:${back.id}`, method, amountCents: paidOut, effectCents: paidOut };
  const remark = trimmedText(metadata?.refundLabel) ?? '';
  return [returned, entry({ ...ofSale, ...refund, kind: 'refund', title: 'Refund paid', remark })];
}

const isDebtReduction = (row: LedgerRow) => Boolean(row.notes?.startsWith(RETURN_DEBT_REDUCTION_NOTE));

/**
 * The first match wins, and notes are tested before types. Change kept as store credit is also a
 * money row and would otherwise be titled "Payment". An empty remark hides the row's own note,
 * while a missing one lets ledgerEntry show it.
 */
function nameOf(row: LedgerRow, restricted: boolean): Pick<StatementEntry, 'kind' | 'title'> & { remark?: string } {
  const type = keyOf(row.type);
  if (isDebtReduction(row)) {
    // Of somebody else's sale, it would be taken off purchases that don't hold that sale.
    return { kind: restricted ? 'adjustment' : 'return', title: 'Goods returned', remark: 'Taken off the amount owed' };
  }
  if (row.notes?.startsWith(CANCEL_REFUND_NOTE_PREFIX)) return { kind: 'refund', title: 'Refund paid' };
  if (isVoidReversalNote(row.notes)) return { kind: 'adjustment', title: 'Sale voided', remark: '' };
  if (row.notes === COD_SHORT_SUPPLY_NOTE) return { kind: 'adjustment', title: 'Short supplied', remark: '' };
  if (isChangeDepositedToStoreCredit(row)) return { kind: 'payment', title: 'Change kept as store credit', remark: '' };
  if (row.notes?.startsWith(DEBT_CLEARED_NOTE_PREFIX)) {
    return { kind: 'payment', title: 'Payment', remark: 'Paid at the till toward earlier debts' };
  }
  if (type === 'cheque') {
    const state = chequeLifecycleLabel(chequeStatus(row.cheque_details));
    // A line that opens the note with "Cheque tender" is cut, and what follows on later lines
    // stays.
    const own = ownNoteOf(row.notes).replace(/^Cheque tender.*/, '');
    // The state is added only if this note doesn't already begin with it, so that it isn't said
    // twice.
    const note = creditChequeNote(row);
    return {
      kind: 'payment',
      title: chequeLabel(row.cheque_details),
      remark: joined(!note?.startsWith(state) && state, note, own),
    };
  }
  if (isPaymentType(type)) {
    // Money received is stored below 0, so a payment row above 0 is money that went back to the
    // customer.
    if (signedCents(row.amount_cents) > 0) return { kind: 'refund', title: 'Refund paid' };
    return { kind: 'payment', title: type === 'mobile_money' ? 'Mobile money payment' : 'Payment' };
  }
  // Of a sale that this viewer may not see, or that isn't on this device.
  if (isOriginalSaleCharge(row)) return { kind: restricted ? 'adjustment' : 'sale', title: 'Charge for a sale' };
  return { kind: 'adjustment', title: type === 'debit' ? 'Charge' : 'Adjustment' };
}

/**
 * Handles the rows that no sale or return took. The date is the effective one, so a cleared cheque
 * stands at its clearing. A row of type 'payment' gets the method 'cash'; other payment types keep
 * their own key.
 */
function ledgerEntry(row: LedgerRow, sources: CustomerStatementSources, currency: string): StatementEntry {
  // The default applies only where nameOf gave no remark. UUIDs inside the note are turned into
  // the order codes that the reader knows.
  const { remark = ownNoteOf(row.notes).replace(UUID, creditOrderCode), ...name } = nameOf(row, sources.restricted);
  const type = keyOf(row.type);
  const splits = sources.paymentSplits.get(row.id) ?? [];
  return entry({
    ...name,
    id: row.id,
    at: effectiveInstant({ type, createdAt: row.created_at, chequeDetails: row.cheque_details }) ?? '',
    orderId: row.transaction_id,
    transaction: row,
    remark,
    notes: joined(remark, statementSplitNote(splits, currency)),
    splits,
    method: isPaymentType(type) ? type.replace('payment', 'cash') : null,
    amountCents: Math.abs(signedCents(row.amount_cents)),
    effectCents: effectOf(row),
  });
}

/** The debt row of a return names only the sale. Without an id of that return's it belongs to the one nearest in time. */
function returnOfDebt(row: LedgerRow, returns: readonly StatementReturn[] = []): StatementReturn | undefined {
  // The row's id may be derived from the return's id. That can't be undone, so each return's id is
  // derived again and compared.
  const own = returns.find((back) => returnDebtReductionIdForReturn(back.id) === row.id);
  if (own) return own;
  const distance = (back: StatementReturn) => Math.abs(timeOf(back.created_at) - timeOf(row.created_at));
  // Sorted on a copy, because the list is shared between rows. On equal distance the return listed
  // first wins, and with no returns the result is undefined.
  return [...returns].sort((a, b) => distance(a) - distance(b))[0];
}

/** The whole history, oldest first, and the sales on account whose charge is missing. */
export function statementEntries(sources: CustomerStatementSources, currency: string) {
  const { sales, returns, ledger, cancelledSaleIds } = sources;
  const saleIds = new Set(sales.map(({ id }) => id));
  const returnIds = new Set(returns.map(({ id }) => id));
  const returnsOfSale = groupBy(returns, (back) => back.sale_id);
  // Collected first so that an id is derived for each sale only when the ledger has such a row.
  const edits = ledger.filter((row) => row.notes === ORDER_EDITED_NOTE);
  // What a paid order costs less names no sale.
  const saleOfEdit = new Map(edits.length > 0 ? sales.map(({ id }) => [orderSettlementIdForSale(id), id]) : []);
  // The keys are sale ids, return ids and 'own'. Of the rows that name a listed sale, only its
  // original charge goes under it by that link. A later payment that names the sale must stay in
  // 'own', or it would be taken for part of the charge and vanish as a payment.
  const rowsOf = groupBy(ledger, (row) => {
    const linked = row.transaction_id ?? '';
    if (returnIds.has(linked) || (saleIds.has(linked) && isOriginalSaleCharge(row))) return linked;
    // The id of an edit row is derived from its sale's id, so the map leads back to the sale. The
    // row then counts in charged and corrects that sale's entry.
    const editedId = edits.includes(row) && saleOfEdit.get(row.id);
    if (editedId) return editedId;
    // A debt reduction whose sale has no listed return falls through to 'own', where nameOf words
    // it from its note.
    return (isDebtReduction(row) && returnOfDebt(row, returnsOfSale.get(linked))?.id) || 'own';
  });

  const entries = [
    ...sales.flatMap((sale) => saleEntries(sale, rowsOf.get(sale.id) ?? [], cancelledSaleIds.has(sale.id), currency)),
    ...returns.flatMap((back) => returnEntries(back, rowsOf.get(back.id) ?? [])),
    ...(rowsOf.get('own') ?? []).map((row) => ledgerEntry(row, sources, currency)),
    ...sources.creditUses.map(({ idempotencyKey, createdAt, amountCents, saleCount }) =>
      entry({
        id: `credit:${idempotencyKey}`,
        kind: 'adjustment',
        at: createdAt ?? '',
        title: 'Store credit used',
        remark: `Set against ${saleCount === 1 ? '1 order' : `${saleCount} orders`}`,
        amountCents,
        effectCents: 0,
      }),
    ),
  ];
  // One row of whatever kind that names a sale is enough to keep it out of unchargedSales.
  const inLedger = new Set(ledger.map((row) => row.transaction_id));
  // The sort is stable, so entries with equal times keep the order they were built in: a sale
  // stays before its payment, and a return before its refund. Undated entries have time 0 and come
  // first.
  return {
    entries: entries
      .map((made) => ({ made, time: timeOf(made.at) }))
      .sort((a, b) => a.time - b.time)
      .map(({ made }) => ({ ...made, cancelledOrder: cancelledSaleIds.has(made.orderId ?? '') })),
    unchargedSales: sales.filter(
      ({ id, paymentMethod, totalCents }) =>
        isOnAccountPaymentMethod(paymentMethod) && totalCents > 0 && !inLedger.has(id) && !cancelledSaleIds.has(id),
    ),
  };
}
