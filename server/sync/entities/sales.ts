import { isAtOrPast } from '../../../src/lib/orders/fulfillment-stages';
import { readCurrentStage } from '../../../src/lib/orders/stage-change';
import { voidUndoId } from '../../../src/lib/sales/void-rules';
import { may } from '../../auth/roles';
import { isSampleSale, removeSampleSale } from '../../books/catalog/samples';
import { redeemCoupon } from '../../books/customers/partner-coupons';
import { keepsSalesOf, noteJobException } from '../../books/money/job-exceptions';
import { CLOSED, countPurchase, isReturn, moveSaleStock, recordSale, returnedSaleOf } from '../../books/money/sales';
import {
  bookReturn,
  closeRefund,
  closeSale,
  hasGoodsBack,
  isClosed,
  notePaidBackByVoid,
  reopenSale,
  standingReturnsOf,
  voidInPlaceOfCancel,
  wasCalledOffOnItsWay,
} from '../../books/money/undo';
import { markPaid, noteCollection } from '../../books/orders/collect';
import { isPackedBeforeEdit, keepToPacked } from '../../books/orders/edit';
import {
  everyLineOf,
  noteBroughtBack,
  noteHandedOver,
  suppliedOf,
  withoutMissingStock,
} from '../../books/orders/goods';
import { notesOf, type RowNotes, toldCollections } from '../../books/orders/notes';
import { advanceOrder, progressIn, standingOfOrder } from '../../books/orders/orders';
import { settleOrder } from '../../books/orders/settle-order';
import { mayDecideSupply, restoreDecision } from '../../books/orders/short-supply';
import { isFigure, type Row } from '../../data/rows';
import type { Writer } from '../../data/store';
import type { Input } from '../../http/input';
import { asInput, inputList, optionalTime, pickColumns, requiredNumber } from '../../http/input';
import { type Books, type Entity, momentOf, type Operation, Refused } from '../operation';
import { denied, mayUndo, requireUndo } from '../rights';
import { columnsOf, currentRow, refuseForeignRow, requireRealId, rowOf } from '../rules';
import { withKnownCustomer } from './customers';
import { assigneeOf, handover, withKnownAssignee, withKnownDrawer, withKnownMoney } from './sale-account';
import { linesOf, movementsOf } from './sale-goods';
import { lineProgressIn } from './sale-records';
import { checkReturn, isHandedOverSince, refuseAgain, rememberRefusal } from './undo';

/** A till sale with its lines and stock movements; also a return, which is a sale below zero. */
const transactions: Entity = {
  // Who may record a new sale or return is checked below: money that was taken isn't turned away at the door.
  permission: ({ kind }) => (kind === 'create' ? undefined : ['sales:create', 'orders:update']),
  apply(operation, books) {
    const header = withKnownDrawer(columnsOf(asInput(operation.payload.transaction)), operation, books);
    const id = String(header.id ?? operation.entityId.split(':').pop());
    requireRealId(id);
    if (operation.kind === 'delete') return removeSale(id, operation, books);
    const before = currentRow({ table: 'transactions', key: id }, operation, books);
    // A sale is recorded once, however often and under whatever outbox row it comes.
    if (before && operation.kind === 'create') {
      // Only the money of a refused return is kept.
      refuseAgain(id, operation, books);
      if (before.is_from_step) completeSale(before, operation, books);
      return { idempotent_hit: true };
    }
    if (!before && CLOSED.includes(String(header.payment_status)) && operation.kind === 'update') {
      throw new Refused('VOID_ORIGINAL_NOT_READY', 'The sale to void has not arrived yet.', { retriable: true });
    }
    if (before && [before, header].every((row) => CLOSED.includes(String(row.payment_status).toLowerCase()))) {
      // The till that voids it a second time has put the goods back as well, and must load its stock anew.
      changeSale(before, header, operation, books);
      return { idempotent_hit: true };
    }
    if (before) changeSale(before, header, operation, books);
    else if (isReturn(header)) {
      const undoing = {
        id,
        sale: rowOf('sales', returnedSaleOf(header), operation, books),
        record: asInput(header.metadata),
      };
      rememberRefusal(undoing, operation, books, () => addSale({ ...header, id }, operation, books));
    } else addSale({ ...header, id }, operation, books);
    return undefined;
  },
};

/** The server had lost the sale, and a colleague's step on it came back first: it names neither the seller nor the goods. */
function completeSale(sale: Row, operation: Operation, books: Books): void {
  const { store, write } = books;
  const seller = { id: sale.id, recorded_by: operation.author.id };
  write.derive('transactions', { ...seller, ...({ is_from_step: false } satisfies RowNotes) });
  write.derive('sales', seller);
  const movements = movementsOf(inputList(operation.payload, 'items'), { max: 0 }, operation, books);
  moveSaleStock(write, store, sale, movements, 'sale');
}

/** Only with the outlet's samples. One that never arrived has nothing to remove. */
function removeSale(id: string, { outlet, member }: Operation, { store, write }: Books): undefined {
  if (!may(member, 'products:delete')) throw denied();
  if (!store.get('transactions', id)) return;
  if (!isSampleSale(store, outlet.id, id)) throw denied();
  removeSampleSale(write, store, outlet.id, id);
}

function addSale(header: Row & { id: string }, operation: Operation, books: Books): void {
  const { payload, outlet } = operation;
  const { store, write } = books;
  const lines = inputList(payload, 'items').map((line, index) => ({
    ...columnsOf(line, ['deleted_at', 'created_at', 'updated_at']),
    id: line.id ?? `${header.id}:${index}`,
  }));
  if (lines.length === 0) throw new Refused('NO_ITEMS', 'A sale needs at least one line.');
  const comesBack = isReturn(header);
  requiredNumber(header, 'total_cents');
  for (const line of lines) {
    requiredNumber(line, 'quantity', comesBack ? {} : { min: 0 });
    if (store.get('transaction_items', String(line.id))) throw denied();
  }
  if (comesBack) {
    const sale = rowOf('sales', returnedSaleOf(header), operation, books);
    const earlier = sale ? standingReturnsOf(store, sale).flatMap(({ id }) => linesOf(id, operation, books)) : [];
    if (sale && noteBroughtBack(write, store, sale, [...earlier, ...lines], operation.deviceId))
      settleOrder(write, store, String(sale.id));
    checkReturn(header, lines, operation, books);
  }
  if (!comesBack && !may(operation.member, 'sales:create') && !keepsSalesOf(operation.member))
    throw denied('sales:create');
  const created_at = momentOf(header.created_at, operation);
  const row = recordSale(write, store, {
    paidAt: created_at,
    header: {
      ...withKnownCustomer(header, operation, books),
      id: header.id,
      store_id: outlet.id,
      cashier_id: assigneeOf(header, operation, books),
      recorded_by: operation.author.id,
      ...(operation.kind === 'update' && !comesBack && ({ is_from_step: true } satisfies RowNotes)),
      created_at,
      deleted_at: null,
      ...(comesBack && { payment_ref: returnedSaleOf(header) }),
    },
    lines,
    movements: movementsOf(lines, comesBack ? {} : { max: 0 }, operation, books),
    idempotencyKey: typeof payload.idempotency_key === 'string' ? payload.idempotency_key : null,
  });
  if (comesBack) {
    const handedOverOn = store.get('sales', returnedSaleOf(row))?.fulfillment_visit_id;
    if (handedOverOn) write.put('sales', { id: header.id, fulfillment_visit_id: handedOverOn });
    if (isClosed(store.get('sales', returnedSaleOf(row)))) closeRefund(write, store, row);
    else bookReturn(write, store, row);
    settleOrder(write, store, String(returnedSaleOf(row)));
    return;
  }
  countPurchase(write, store, row);
  const couponFault = redeemCoupon(write, store, row, asInput(header.metadata));
  noteJobException(write, store, row, lines, operation.member, couponFault);
}

/**
 * Who looks after a recorded sale, how far it is, and whether it is paid or void. Devices send the whole record; what
 * was sold, to whom and for how much stays as it was recorded.
 *
 * The order of the steps matters. What was called off and has gone all the same stands again first: everything below judges
 * a standing order. Its lines come before its record, which says what they are short of. Who handed it over and what money
 * they took is noted before it may be closed, as a void gives that back. The books are settled once all of it is known.
 */
function changeSale(known: Row, header: Row, operation: Operation, books: Books): void {
  const { store, write } = books;
  const id = String(known.id);
  const calledOff = isHandedOverAllTheSame(header, store.get('sales', id)) ? store.get('sales', id) : undefined;
  const unpaid = calledOff ? reopenSale(write, store, calledOff) : [];
  const before = store.get('transactions', id) ?? known;
  keepProgress(before, header, operation, books);
  const hands = handover(before, header, operation, books);
  const [from, to] = [String(before.payment_status), String(header.payment_status).toLowerCase()];
  const closes = CLOSED.includes(to) && !CLOSED.includes(from);
  const row = write.put('transactions', {
    ...pickColumns(header, closes ? ['notes'] : ['notes', 'updated_at']),
    ...hands,
    ...(header.metadata && {
      metadata: withoutMissingStock(
        store.get('sales', id),
        withKnownAssignee(
          before.metadata,
          withKnownMoney(before.metadata, withKnownProgress(before, header, books)),
          operation,
          books,
        ),
      ),
    }),
    // At once: a till whose page of changes ends here would show a void sale as standing.
    ...(closes && { payment_status: to }),
    id,
  });
  if (hands.cashier_id !== undefined) write.put('sales', { id, ...hands });
  carryStageToSale(row, books);
  const isGone = readCurrentStage(null, asInput(row.metadata)) === 'delivered';
  const sale = store.get('sales', id);
  if (isGone && sale) noteHandedOver(write, store, sale, inputList(operation.payload, 'items'), operation.deviceId);
  takeUnbooked(header, operation, books);
  if (closes) voidSale(before, header, operation, books);
  else if (from === 'cancelled' && to.startsWith('void')) {
    requireUndo(operation, before);
    if (sale) voidInPlaceOfCancel(write, store, withHeardEdit(sale, header), givenBackBy(header, books));
  } else if (to === 'completed' && from === 'pending') collectSale(header, operation, books);
  else if (to !== from && to.endsWith('refunded') && mayUndo(operation, before))
    write.put('transactions', { id, payment_status: to });
  for (const saleId of [id, ...unpaid]) settleOrder(write, store, saleId);
}

/** What was packed, and how much of it, by the lines that the till had. */
function keepProgress(before: Row, header: Row, operation: Operation, books: Books): void {
  const { store, write } = books;
  const id = String(before.id);
  const sent = inputList(operation.payload, 'items').map((line) => columnsOf(line));
  const stage = readCurrentStage(null, asInput(header.metadata));
  const standing = standingOfOrder(store, id);
  const sale = store.get('sales', id);
  const isPacked = isAtOrPast(stage, 'packed') && standing !== 'cancelled';
  const isFirstPacked = isPacked && !isAtOrPast(standing, 'packed');
  for (const line of sent) refuseForeignRow('transaction_items', line.id, operation, books);
  const isOpen = !CLOSED.includes(String(header.payment_status).toLowerCase());
  // Either changes what is owed.
  if (sale && isOpen && isPacked && mayDecideSupply(store, operation.member, sale)) {
    if (isFirstPacked && isPackedBeforeEdit(store, sale, sent)) keepToPacked(write, store, sale, sent, suppliedOf);
    else restoreDecision(write, store, sale, sent, operation.id);
  }
  const lines = linesOf(id, operation, books);
  for (const line of sent) {
    // A till that hasn't heard of a short pick doesn't take it back.
    const progress = Object.entries(lineProgressIn(line, sale, operation, books)).filter(([, value]) => value !== null);
    const isOwn = lines.some((known) => known.id === line.id);
    if (isOwn && progress.length > 0) write.put('transaction_items', { ...Object.fromEntries(progress), id: line.id });
  }
}

/** A till that knows of a cancel hands nothing over. */
function isHandedOverAllTheSame(header: Row, sale: Row | undefined): boolean {
  const isGone = readCurrentStage(null, asInput(header.metadata)) === 'delivered';
  return wasCalledOffOnItsWay(sale) && isGone && !CLOSED.includes(String(header.payment_status).toLowerCase());
}

/** A void gives back what the sale had taken at its checkout, as far as its till knew. */
function givenBackBy(header: Row, { store }: Books): number {
  const { paid_at_checkout_cents: paid } = notesOf(store.get('sales', String(header.id)));
  const { creditApplied } = asInput(header.metadata);
  return Math.max(0, Math.min(Number(paid ?? 0), Number(header.total_cents ?? 0) - Number(creditApplied ?? 0)));
}

/** A till that hadn't heard of an edit has given back all that was paid. */
function withHeardEdit(sale: Row, header: Row): Row {
  const { before_edit, ...source } = asInput(sale.source);
  return Number(header.total_cents) === Number(sale.total_cents) ? sale : { ...sale, source };
}

function voidSale(before: Row, header: Row, operation: Operation, books: Books): void {
  const { store, write } = books;
  const { author, queuedAt: at, outlet } = operation;
  // The cheque that its till has handed back comes by itself, and has to stand as well.
  const noteRefused = (forgiven: Writer) => {
    const undoId = voidUndoId(String(before.id), asInput(header.metadata).voided_at);
    forgiven.put('refused_returns', { id: `${outlet.id}:undo:${undoId}`, store_id: outlet.id });
  };
  if (!mayUndo(operation, before)) throw Object.assign(denied('orders:refund'), { remember: noteRefused });
  const sale = store.get('sales', String(before.id));
  if (!sale) return;
  const state = String(header.payment_status).toLowerCase().startsWith('void') ? 'voided' : 'cancelled';
  const cents = givenBackBy(header, books);
  const refuse = (reason: string) => {
    const refusal = new Refused('INELIGIBLE_SALE', reason);
    refusal.remember = (forgiven) => {
      noteRefused(forgiven);
      // What a cancel paid out it tells itself.
      if (state !== 'voided') return;
      notePaidBackByVoid(forgiven, store, sale, { at, by: author.id, cents });
      settleOrder(forgiven, store, String(sale.id));
    };
    return refusal;
  };
  // The till that voids hadn't heard of the return yet: goods and money would come back twice.
  if (hasGoodsBack(store, sale)) throw refuse('Goods of this sale have been returned, so it can no longer be voided.');
  if (isHandedOverSince(sale, asInput(header.metadata)))
    throw refuse('The goods have been handed over meanwhile. This is a return.');
  const movements = movementsOf(everyLineOf(store, sale), { min: 0 }, operation, books);
  closeSale(write, store, withHeardEdit(sale, header), { state, at, by: author.id, paidBackCents: cents, before });
  moveSaleStock(write, store, sale, movements, 'void', author.id);
}

function collectSale(header: Row, operation: Operation, { store, write }: Books): void {
  if (!may(operation.member, 'payments:process')) throw denied('payments:process');
  const id = String(header.id);
  markPaid(write, store, id, momentOf(optionalTime(header, 'updated_at'), operation));
  const { cod_collected_tender, cod_unsupplied_cents } = asInput(asInput(header.metadata).source);
  if (!cod_collected_tender) return;
  const collected = { cod_collected_tender, cod_collected_by: operation.author.id, cod_unsupplied_cents };
  write.put('sales', { id, source: { ...asInput(store.get('sales', id)?.source), ...collected } });
}

/** Also of an order that was called off elsewhere: its customer has that money to their credit. */
function takeUnbooked(header: Row, { author, member, deviceId, queuedAt: at }: Operation, books: Books): void {
  const { cod_unbooked_cents: cents, cod_collected_tender: tender } = asInput(asInput(header.metadata).source);
  const sale = books.store.get('sales', String(header.id));
  if (!sale || !isFigure(cents) || cents <= 0) return;
  const till = deviceId ?? null;
  // It goes on telling of it until it has heard how the order stands.
  if (toldCollections(sale).some((money) => money.till === till)) return;
  if (!may(member, 'payments:process')) throw denied('payments:process');
  const type = tender === 'mobile_money' ? tender : 'payment';
  noteCollection(books.write, sale, { till, cents: Math.round(cents), type, at, by: author.id });
}

/** A till that hasn't heard of a cancel, or of a later stage, takes neither back. */
function withKnownProgress(before: Row, header: Row, { store }: Books): Input {
  const [known, sent] = [asInput(before.metadata), asInput(header.metadata)];
  const [wasClosed, closes] = [before, header].map((row) => CLOSED.includes(String(row.payment_status).toLowerCase()));
  // A void has the last word on how far the order got, also where a colleague had sent it on meanwhile.
  if (closes && !wasClosed) return { ...known, ...sent };
  const standing = standingOfOrder(store, String(before.id));
  if (standing === 'cancelled') return { ...sent, ...known };
  const isBehind = !isAtOrPast(readCurrentStage(null, sent), standing);
  return isBehind ? { ...sent, ...progressIn(known) } : sent;
}

function carryStageToSale(till: Row, { store, write }: Books): void {
  const id = String(till.id);
  const [standing, stage] = [standingOfOrder(store, id), readCurrentStage(null, asInput(till.metadata))];
  if (standing !== 'cancelled' && !isAtOrPast(standing, stage)) advanceOrder(write, store, id, { stage });
}

export const SALES: Record<string, Entity> = { transactions };
