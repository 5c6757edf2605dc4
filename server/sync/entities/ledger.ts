import {
  cancelRestIdForSale,
  codCollectCreditIdForSale,
  codShortSupplyCreditIdForSale,
} from '../../../src/lib/ids/stable-ids';
import { isPaymentRow } from '../../../src/lib/receivables/credit-balance';
import { isCodPaymentMethodName } from '../../../src/lib/sales/payment-methods';
import { isCancelRestNote, ORDER_CANCELLED_NOTE } from '../../../src/lib/sales/undo/cancelled-account';
import {
  isVoidReversalNote,
  REJECTED_RETURN_NOTE,
  RETURN_DEBT_REDUCTION_NOTE,
  REVERSAL_NOTE_PREFIX,
} from '../../../src/lib/sales/void-rules';
import { may } from '../../auth/roles';
import { customerIdOf } from '../../books/customers/customers';
import { payInPlaceOf, releasePlaced } from '../../books/money/allocations';
import {
  balanceEffect,
  CANCEL_RESTS,
  chequeStatus,
  limitHeldTo,
  postCredit,
  spendsStoreCredit,
} from '../../books/money/credit';
import { isOfKeptSale } from '../../books/money/job-exceptions';
import { isReturn, returnedSaleOf } from '../../books/money/sales';
import { isClosed } from '../../books/money/undo';
import { noteCollection, setSharesAside } from '../../books/orders/collect';
import { settleOrder } from '../../books/orders/settle-order';
import { isShortSupplyCredit } from '../../books/orders/short-supply';
import { checkColumns } from '../../data/row-checks';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { asInput, pickColumns, requiredCents, requiredText } from '../../http/input';
import { type Books, type Entity, momentOf, type Operation, Refused } from '../operation';
import { denied, mayUndo, requireUndo } from '../rights';
import { columnsOf, currentRow, refuseForeignRow, requireRealId, rowOf, waitFor } from '../rules';
import { checkNewCheque, chequeChanges } from './cheques';

const COLUMNS = [
  'transaction_id',
  'amount_cents',
  'type',
  'notes',
  'visit_id',
  'cheque_details',
  'created_at',
  'updated_at',
];

/** The customer ledger. Its rows stand: a mistake is put right by another row. Only cheques move on. */
const creditTransactions: Entity = {
  permission: (operation) => (isOwnShortSupply(operation) ? 'orders:read' : ['payments:process', 'sales:create']),
  apply(operation, books) {
    const { entityId: id } = operation;
    const { store, write } = books;
    requireRealId(id);
    const before = currentRow({ table: 'credit_transactions', key: id }, operation, books);
    if (!before && operation.kind === 'delete') return undefined;
    const sent = columnsOf(operation.payload);
    if (before && isCollectedTwice(before, sent, operation, store))
      return { row: collectAgain(before, sent, operation, books) };
    const changes = before ? changesOf(before, sent, operation, books) : newRow(sent, operation, books);
    if (Object.keys(changes).length === 0) return { row: before };

    const row = postCredit(write, store, { ...changes, id });
    if (!before && row.type !== 'cheque') postHeldOpposite(row, books);
    // Its till may not have heard yet what the server has paid with this money.
    if (!before && isVoidReversalNote(row.notes) && balanceEffect(row) > 0) {
      const handedBackId = String(row.notes).slice(REVERSAL_NOTE_PREFIX.length);
      for (const saleId of releasePlaced(write, store, handedBackId)) settleOrder(write, store, saleId);
    }
    if (row.type === 'cheque' && ['bounced', 'cancelled'].includes(chequeStatus(row))) {
      setSharesAside(write, store, row);
      const isNews = !before || chequeStatus(before) !== chequeStatus(row);
      for (const saleId of isNews ? payInPlaceOf(write, store, row) : []) settleOrder(write, store, saleId);
    }
    const saleId = saleOf(row, books);
    // What a refused return took off its sale is about to be owed there again, so what has paid that stays.
    const isOfRefused = !before && store.having('refused_returns', 'reduction_id', id).length > 0;
    if (saleId && !isOfRefused) settleOrder(write, store, saleId);
    return { row: store.get('credit_transactions', id) };
  },
};

/** It follows from the decision on the order, which a packer takes who has nothing to do with money. */
function isOwnShortSupply({ entityId, payload }: Operation): boolean {
  const sent = columnsOf(payload);
  return isShortSupplyCredit(sent) && entityId === codShortSupplyCreditIdForSale(String(sent.transaction_id));
}

/** The sale on whose account a row has its effect. */
function saleOf({ id, transaction_id: named }: Row, { store }: Books): string | undefined {
  const { sale_id: undone } = store.get(CANCEL_RESTS, String(id)) ?? {};
  if (typeof undone === 'string') return undone;
  const record = typeof named === 'string' ? store.get('transactions', named) : undefined;
  if (record && isReturn(record)) return returnedSaleOf(record);
  return typeof named === 'string' ? named : undefined;
}

const isReversal = (row: Row) => isVoidReversalNote(row.notes) || String(row.notes).startsWith(ORDER_CANCELLED_NOTE);

const notUndone = () =>
  new Refused('VOID_ORIGINAL_NOT_READY', 'The void of this sale has not arrived yet.', { retriable: true });

function newRow(sent: Row, operation: Operation, books: Books): Row {
  const { outlet, author, member } = operation;
  const customerId = customerIdOf(sent.customer_id, books.store);
  refuseForeignRow('customers', customerId, operation, books);
  refuseForeignRow('sales', sent.transaction_id, operation, books);
  const amount = requiredCents(sent, 'amount_cents', {});
  const type = requiredText(sent, 'type');
  if (!rowOf('customers', customerId, operation, books)) throw waitFor('customers', customerId);
  const row: Row = {
    ...pickColumns(sent, COLUMNS),
    recorded_by: author.id,
    id: operation.entityId,
    store_id: outlet.id,
    customer_id: customerId,
    created_at: momentOf(sent.created_at, operation),
  };
  checkColumns(row);
  if (type === 'cheque') checkNewCheque(row, operation, books);
  if (isConclusion(row, operation, books)) return { ...row, amount_cents: 0 };
  // A payment that is taken back comes out of the drawer again.
  if (amount > 0 && isPaymentRow(row)) requireUndo(operation, rowOf('sales', row.transaction_id, operation, books));
  if (amount >= 0) checkDebt(row, books);
  else if (!isPaymentRow(row)) checkRelief(row, operation, books);
  else if (!may(member, 'payments:process') && !isOfKeptSale(books.store, operation)) throw denied('payments:process');
  return row;
}

/**
 * What a till worked out from a sale as it knew it: it undid the sale, or supplied less. The row is booked with nothing on
 * it, and the sale then sets it to what holds.
 */
function isConclusion(row: Row, operation: Operation, books: Books): boolean {
  if (isShortSupplyCredit(row)) return requireShortOrder(row, operation, books);
  const rest = books.store.get(CANCEL_RESTS, operation.entityId);
  if (!rest && isCancelRestNote(row.notes)) throw notUndone();
  if (!isReversal(row)) return rest !== undefined;
  // A void that was refused must not wipe the sale's debt all the same.
  const sale = rowOf('sales', row.transaction_id, operation, books);
  if (!sale || !books.store.get(CANCEL_RESTS, cancelRestIdForSale(String(sale.id)))) throw notUndone();
  // The money that the void handed back was the till's own to give.
  const notes = String(row.notes);
  const original = rowOf('credit_transactions', notes.slice(REVERSAL_NOTE_PREFIX.length), operation, books);
  return !isVoidReversalNote(notes) || !(original && isPaymentRow(original));
}

/** What a delivery came short of comes off its debt once. The till takes over the amount from the answer. */
function requireShortOrder(row: Row, operation: Operation, books: Books): true {
  const sale = rowOf('sales', row.transaction_id, operation, books);
  if (!sale) throw waitFor('transactions', row.transaction_id);
  const isOrder = isCodPaymentMethodName(String(sale.payment_method)) && sale.customer_id === row.customer_id;
  if (!isOrder && !isClosed(sale)) requireUndo(operation, sale);
  return true;
}

function changesOf(before: Row, sent: Row, operation: Operation, books: Books): Row {
  if (before.type === 'cheque') return chequeChanges(before, sent, operation, books);
  // The server's own, which hold also what the till hadn't heard of.
  const isOwn =
    books.store.get(CANCEL_RESTS, operation.entityId) ||
    isReversal(before) ||
    isShortSupplyCredit(before) ||
    before.notes === RETURN_DEBT_REDUCTION_NOTE;
  if (isOwn && operation.kind !== 'delete' && !sent.deleted_at) return {};
  if (operation.kind === 'delete' || sent.deleted_at) throw denied();
  if (sent.amount_cents === undefined || sent.amount_cents === before.amount_cents) return {};
  throw denied();
}

/** Two tills took money at the door. One may not have heard of a payment since, of what came short, or in what. */
function isCollectedTwice({ transaction_id: saleId }: Row, sent: Row, { kind, entityId }: Operation, store: Store) {
  if (kind !== 'create' || !isPaymentRow(sent)) return false;
  // What is owed again is collected under the next of these ids.
  const rows = store.having('credit_transactions', 'transaction_id', saleId);
  return rows.some((_, attempt) => entityId === codCollectCreditIdForSale(String(saleId), attempt));
}

/**
 * It is the same money, unless some of it has been paid back: the order's account goes by that. A later collection was for
 * what had been paid back before it.
 */
function collectAgain(before: Row, sent: Row, operation: Operation, { store, write }: Books): Row {
  const sale = store.get('sales', String(before.transaction_id));
  const isFirst = operation.entityId === codCollectCreditIdForSale(String(before.transaction_id), 0);
  if (sale && isFirst && !operation.wasCarriedOut) {
    const { author, queuedAt: at, deviceId: till = null } = operation;
    const cents = 0 - Math.min(0, requiredCents(sent, 'amount_cents', {}));
    noteCollection(write, sale, { till, cents, type: String(sent.type), at, by: author.id });
    settleOrder(write, store, String(sale.id));
  }
  return store.get('credit_transactions', String(before.id)) ?? before;
}

/** Otherwise a debt falls without money only when a sale is undone. */
function checkRelief(row: Row, operation: Operation, books: Books): void {
  if (!mayUndo(operation, rowOf('sales', row.transaction_id, operation, books))) throw heldBack(row, operation);
}

/**
 * A till whose return was refused takes that return's ledger rows back by opposite ones. Those must not stand alone, so
 * a refused row waits here, and enters the ledger together with its opposite.
 */
function heldBack(row: Row, { entityId, outlet }: Operation): Refused {
  const refusal = denied('orders:refund');
  refusal.remember = (write) =>
    write.put('held_ledger_rows', { id: `${outlet.id}:${entityId}`, store_id: outlet.id, row });
  return refusal;
}

function postHeldOpposite(row: Row, { store, write }: Books): void {
  if (!String(row.notes).startsWith(REJECTED_RETURN_NOTE)) return;
  const opposite = store
    .ofOutlet('held_ledger_rows', String(row.store_id))
    .map((held) => asInput(held.row))
    .filter((held) => !store.get('credit_transactions', String(held.id)))
    .find((held) => held.customer_id === row.customer_id && held.amount_cents === -Number(row.amount_cents));
  if (opposite) postCredit(write, store, opposite);
}

function checkDebt(row: Row, { store }: Books): void {
  const amount = Number(row.amount_cents ?? 0);
  const customer = store.get('customers', String(row.customer_id));
  if (row.type !== 'debit' || amount <= 0 || !customer) return;
  const balance = Number(customer.credit_balance_cents ?? 0);
  const charged = (row.transaction_id ? store.having('credit_transactions', 'transaction_id', row.transaction_id) : [])
    .filter((other) => other.customer_id === customer.id && other.type === 'debit' && !spendsStoreCredit(other))
    .reduce((total, other) => total + balanceEffect(other), 0);
  if (spendsStoreCredit(row)) {
    if (customer.is_default)
      throw new Refused('WALK_IN_STORE_CREDIT', 'A walk-in cannot receive or spend store credit.');
    // The rows of one checkout are queued in the same moment, and the debt for the sale's rest may have come first.
    if (charged - balance < amount)
      throw new Refused('STORE_CREDIT_OVERSPEND', 'The customer has less store credit than this.');
    return;
  }
  if (charged + amount <= chargedWithoutLimit(row, store)) return;
  const limit = limitHeldTo(store, row.store_id, String(customer.id));
  if (balance + amount - cashStillToCome(row, store) > limit) {
    throw new Refused('CREDIT_LIMIT', 'This sale would put this customer over the credit limit.', {
      limit_cents: limit,
    });
  }
}

/** A checkout's cash pays older debts first, but its row follows the debt for the sale's rest. */
function cashStillToCome({ transaction_id: saleId, store_id: storeId }: Row, store: Books['store']): number {
  const cents = clearedBeside(saleId, store);
  const hasCome = store
    .ofOutlet('credit_transactions', String(storeId))
    .some((other) => other.transaction_id === saleId && other.type === 'payment');
  return hasCome ? 0 : cents;
}

const clearedBeside = (saleId: unknown, store: Books['store']): number =>
  Math.max(0, Number(asInput(store.get('transactions', String(saleId))?.metadata).debtCleared) || 0);

/** Tills ask for the limit only where the due rises, and not for a sale that a cheque stands for. */
function chargedWithoutLimit({ transaction_id: saleId }: Row, store: Books['store']): number {
  const sale = store.get('transactions', String(saleId));
  return sale?.payment_method === 'cheque' ? Number(sale.total_cents) : clearedBeside(saleId, store);
}

export const LEDGER: Record<string, Entity> = { credit_transactions: creditTransactions };
