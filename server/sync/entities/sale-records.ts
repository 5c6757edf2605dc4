import { isAtOrPast, parseStage, stageRank } from '../../../src/lib/orders/fulfillment-stages';
import { may } from '../../auth/roles';
import { isOnAccount } from '../../books/money/allocations';
import { CLOSED } from '../../books/money/sales';
import { reopenSale, wasCalledOffOnItsWay } from '../../books/money/undo';
import { withoutMissingStock } from '../../books/orders/goods';
import { advanceOrder, standingOfOrder, stepOf } from '../../books/orders/orders';
import { settleOrder } from '../../books/orders/settle-order';
import { mayDecideSupply } from '../../books/orders/short-supply';
import type { Row } from '../../data/rows';
import { asInput, pickColumns } from '../../http/input';
import { type Books, type Entity, type Operation, Refused } from '../operation';
import { denied, mayUndo } from '../rights';
import { columnsOf, currentRow, requireRealId, rowOf } from '../rules';
import { withKnownCustomer } from './customers';
import { handover, withKnownMoney } from './sale-account';

const LINE_SUPPLY = ['fulfilled_selected_quantity', 'unavailable_selected_quantity', 'short_reason'];

/** What of a sent line is written. How much an order gets lowers what is owed on it, so not everybody who sells decides that. */
export const lineProgressIn = (sent: Row, sale: Row | undefined, { member }: Operation, { store }: Books): Row =>
  pickColumns(sent, [...(sale && mayDecideSupply(store, member, sale) ? LINE_SUPPLY : []), 'metadata']);

/** What whoever works at the till may say of a sale or an order. */
const PROGRESS = [
  'status',
  'lifecycle_status',
  'fulfillment_status',
  'fulfillment_batch_id',
  'fulfillment_visit_id',
  'expected_delivery_at',
  'delivered_at',
  'delivery_settlement',
  'delivery_payment_status',
  'source',
  'metadata',
  'notes',
  'updated_at',
];
const DELIVERY_MONEY = ['shipping_cents'];
const STATES = ['status', 'lifecycle_status', 'fulfillment_status'];

const notReady = () =>
  new Refused('SALE_NOT_READY', 'The sale of this change has not arrived yet.', { retriable: true });
const isClosed = (state: unknown) => CLOSED.includes(String(state).trim().toLowerCase());

/** The commerce record of a sale, or an order. Devices send all of it; its totals and its paid state are the server's. */
const record = (table: 'sales' | 'orders'): Entity => ({
  permission: () => ['orders:update', 'sales:create'],
  apply(operation, books) {
    const { entityId: id, outlet, member } = operation;
    requireRealId(id);
    if (operation.kind === 'delete') throw denied();
    const sent = columnsOf(operation.payload);
    if (isHandedOverAllTheSame(table, sent, operation, books)) return handOver(id, sent, books);
    const edits = outdatedStep(table, sent, operation, books);
    if (edits) {
      advanceOrder(books.write, books.store, id, stepOf(sent));
      // Its sender gets the record anew, also where the step changed nothing.
      return { row: books.write.put(table, { ...edits, id }) };
    }
    const before = currentRow({ table, key: id }, operation, books);
    if (before) return { row: changeRecord(table, before, sent, operation, books) };
    if (table === 'sales') throw notReady();
    if (!may(member, 'orders:create')) throw denied('orders:create');
    const order = { ...withKnownCustomer(sent, operation, books), recorded_by: operation.author.id };
    return { row: books.write.put(table, { ...order, id, store_id: outlet.id }) };
  },
});

/** An order of the marketplace sends only this record. Of a till's order, its own record says so. */
function isHandedOverAllTheSame(table: string, sent: Row, operation: Operation, books: Books): boolean {
  const isGone = parseStage(String(sent.fulfillment_status)) === 'delivered' && !isClosed(sent.status);
  return table === 'orders' && isGone && wasCalledOffOnItsWay(rowOf('sales', operation.entityId, operation, books));
}

function handOver(id: string, sent: Row, { store, write }: Books) {
  const unpaid = reopenSale(write, store, store.get('sales', id) ?? { id });
  advanceOrder(write, store, id, stepOf(sent));
  for (const saleId of [id, ...unpaid]) settleOrder(write, store, saleId);
  return { row: store.get('orders', id) };
}

/** What a device may have edited beside the stage. Only where two devices edited the same, a person has to decide. */
const EDITS = ['delivery_settlement', 'delivery_payment_status', 'shipping_cents', 'notes'];

const said = (value: unknown) => (!value || value === 'unset' || value === 'not_applicable' ? null : value);
const differs = (a: Row | undefined, b: Row) => (column: string) => said(a?.[column]) !== said(b[column]);

/**
 * A step on an order that a colleague has changed meanwhile. That is everyday work in a team, and no conflict. Gives what
 * the device has edited besides; undefined for anything else.
 */
function outdatedStep(table: string, sent: Row, operation: Operation, books: Books): Row | undefined {
  const { entityId: id, payload, deviceId } = operation;
  const before = rowOf(table, id, operation, books);
  if (!before || before.deleted_at) return undefined;
  const version = Number(payload.version);
  if (!(version > 0 && books.store.changedByOthers(table, id, version, deviceId))) return undefined;
  if (standingOfOrder(books.store, id) === 'cancelled') return {};
  const isSale = table === 'sales';
  const closes = STATES.some((column) => isClosed(sent[column]));
  // The cancel or void has come by itself, and was refused.
  if (isSale && closes) return {};
  if (closes || losesStoreCredit(before, sent, books)) return undefined;
  const rank = stageRank(String(sent.fulfillment_status));
  if (!isSale && rank >= 0 && rowOf('sales', id, operation, books))
    return isDayInQuestion(before, sent, rank > 0) ? undefined : {};
  if (rank < (isSale ? 0 : 1)) return undefined;
  // A device raises the version of an order itself, so what it knew of one can't be told.
  const known = isSale ? books.store.rowAt(table, id, version) : undefined;
  const edited = EDITS.filter(differs(before, sent)).filter((column) => !known || differs(known, sent)(column));
  if (!known ? edited.length > 0 : edited.some(differs(known, before))) return undefined;
  const mayEdit = may(operation.member, 'orders:update');
  const taken = edited.filter((column) => mayEdit || !DELIVERY_MONEY.includes(column));
  return { ...pickColumns(sent, taken), ...visitIn(sent, before) };
}

/**
 * What was edited comes with an order's sale as well, and is taken or asked about there. Only the day comes with the order
 * alone. A step may set it; beside an edit, or without a step, it may be the old one.
 */
function isDayInQuestion(before: Row, sent: Row, isStep: boolean): boolean {
  const isStepAlone = isStep && !EDITS.some(differs(before, sent));
  return Boolean(sent.expected_delivery_at) && differs(before, sent)('expected_delivery_at') && !isStepAlone;
}

/** The field visit on which an order was handed over: the first one holds. */
function visitIn(sent: Row, before: Row): Row {
  const isGone = before.fulfillment_visit_id && parseStage(String(before.fulfillment_status)) === 'delivered';
  return sent.fulfillment_visit_id && !isGone ? pickColumns(sent, ['fulfillment_visit_id']) : {};
}

/** A stage goes to all of the order's records, and never back. */
function changeRecord(table: string, before: Row, sent: Row, operation: Operation, books: Books): Row {
  const { store, write } = books;
  const id = operation.entityId;
  const changes = changesOf(before, sent, operation, books);
  const standing = standingOfOrder(store, id);
  const isStep =
    stageRank(String(changes.fulfillment_status)) >= 0 && !STATES.some((column) => isClosed(changes[column]));
  const step = stepOf(changes);
  if (isStep && !isAtOrPast(step.stage, standing) && changes.lifecycle_status !== 'returned') {
    for (const column of STATES) delete changes[column];
  }
  const isNewDay =
    table === 'orders' && Boolean(step.expectedDeliveryAt) && step.expectedDeliveryAt !== before.expected_delivery_at;
  if (isStep && (step.stage !== standing || isNewDay)) advanceOrder(write, store, id, step);
  const row = write.put(table, { ...changes, id });
  if (!changes.buyer_payment_status || !isOnAccount(store, row)) return row;
  // It may have been paid since.
  settleOrder(write, store, id);
  return store.get(table, id) ?? row;
}

function changesOf(before: Row, sent: Row, operation: Operation, books: Books): Row {
  const mayEdit = may(operation.member, 'orders:update');
  const changes = pickColumns(sent, [...PROGRESS, ...(mayEdit ? DELIVERY_MONEY : [])]);
  if (STATES.some((column) => isClosed(before[column]))) {
    // A till that hasn't heard of the cancel doesn't open the sale again.
    for (const column of STATES) if (!isClosed(changes[column])) delete changes[column];
  }
  if (STATES.some((column) => isClosed(changes[column]) && !isClosed(before[column]))) {
    const isOpenOrder = before.lifecycle_status !== 'completed' && may(operation.member, 'orders:cancel');
    if (!isOpenOrder && !mayUndo(operation, before)) throw denied('orders:cancel');
    Object.assign(changes, pickColumns(sent, ['cancelled_at', 'cancel_reason']));
  }
  if (changes.lifecycle_status === 'returned' && !mayUndo(operation, before)) delete changes.lifecycle_status;
  const isLessPaid = losesStoreCredit(before, sent, books);
  for (const column of ['source', 'metadata']) {
    if (changes[column]) changes[column] = withoutMissingStock(before, withKnownMoney(before[column], changes[column]));
  }
  if (isLessPaid) {
    const { creditApplied = 0 } = asInput(sent.source);
    Object.assign(changes, pickColumns(sent, ['buyer_payment_status']));
    changes.source = { ...asInput(changes.source), creditApplied };
  }
  return { ...changes, ...handover(before, sent, operation, books) };
}

/** A till takes store credit that the server has refused off the sale again, which is then less paid than it was. */
function losesStoreCredit(sale: Row, sent: Row, { store }: Books): boolean {
  const creditIn = (source: unknown) => Number(asInput(source).creditApplied ?? 0);
  const recorded = Math.max(creditIn(sale.source), creditIn(store.get('transactions', String(sale.id))?.metadata));
  const isLessPaid = sent.buyer_payment_status === 'unpaid' || sent.buyer_payment_status === 'partially_paid';
  return isLessPaid && sent.source !== undefined && creditIn(sent.source) < recorded;
}

const line = (table: string, parent: { table: string; column: string }): Entity => ({
  permission: () => ['orders:update', 'sales:create'],
  apply(operation, books) {
    const { entityId: id, outlet, member } = operation;
    requireRealId(id);
    if (operation.kind === 'delete') throw denied();
    const sent = columnsOf(operation.payload);
    const known = currentRow({ table, key: id }, operation, books);
    if (known) {
      const saleId = known[parent.column];
      const sale = rowOf('sales', saleId, operation, books) ?? rowOf('orders', saleId, operation, books);
      return { row: books.write.put(table, { ...lineProgressIn(sent, sale, operation, books), id }) };
    }
    // The lines of a till sale come inside of it.
    if (table === 'sale_items' || !rowOf(parent.table, sent[parent.column], operation, books)) throw notReady();
    if (!may(member, 'orders:create')) throw denied('orders:create');
    return { row: books.write.put(table, { ...sent, id, store_id: outlet.id }) };
  },
});

export const SALE_RECORDS: Record<string, Entity> = {
  sales: record('sales'),
  sale_items: line('sale_items', { table: 'sales', column: 'sale_id' }),
  orders: record('orders'),
  order_items: line('order_items', { table: 'orders', column: 'order_id' }),
};
