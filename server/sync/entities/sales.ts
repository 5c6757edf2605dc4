import { may } from '../../auth/roles';
import { markPaid } from '../../books/allocations';
import { CLOSED, countPurchase, isReturn, moveSaleStock, recordSale, returnedSaleOf } from '../../books/sales';
import type { Row } from '../../data/rows';
import { asInput, type Input, inputList, pickColumns, requiredNumber, requiredText } from '../../http/input';
import { type Books, type Entity, type Operation, Refused } from '../operation';
import { denied, mayUndo, requireUndo } from '../rights';
import { columnsOf, currentRow, refuseForeignRow, requireRealId, rowOf, stockPlaceOf } from '../rules';
import { withKnownCustomer } from './customers';
import { LINE_PROGRESS } from './sale-records';

/** A till sale with its lines and stock movements; also a return, which is a sale below zero. */
const transactions: Entity = {
  permission: ({ kind }) => (kind === 'create' ? ['sales:create', 'orders:refund'] : ['sales:create', 'orders:update']),
  apply(operation, books) {
    const header = columnsOf(asInput(operation.payload.transaction));
    const id = String(header.id ?? operation.entityId.split(':').pop());
    requireRealId(id);
    if (operation.kind === 'delete') throw denied();
    const before = currentRow({ table: 'transactions', key: id }, operation, books);
    // A sale is recorded once, however often and under whatever outbox row it comes.
    if (before && operation.kind === 'create') return { idempotent_hit: true };
    if (!before && CLOSED.includes(String(header.payment_status)) && operation.kind === 'update') {
      throw new Refused('VOID_ORIGINAL_NOT_READY', 'The sale to void has not arrived yet.', { retriable: true });
    }
    if (before) changeSale(before, header, operation, books);
    else addSale({ ...header, id }, operation, books);
    return undefined;
  },
};

function addSale(header: Row & { id: string }, operation: Operation, books: Books): void {
  const { payload, outlet } = operation;
  const { store, write } = books;
  const lines = inputList(payload, 'items').map((line, index) => ({
    ...columnsOf(line, ['deleted_at']),
    id: line.id ?? `${header.id}:${index}`,
  }));
  if (lines.length === 0) throw new Refused('NO_ITEMS', 'A sale needs at least one line.');
  const comesBack = isReturn(header);
  requiredNumber(header, 'total_cents');
  for (const line of lines) {
    requiredNumber(line, 'quantity', comesBack ? {} : { min: 0 });
    if (store.get('transaction_items', String(line.id))) throw denied();
  }
  if (comesBack) checkReturn(header, lines, operation, books);
  else if (!may(operation.member, 'sales:create')) throw denied('sales:create');
  const row = recordSale(write, store, {
    header: { ...withKnownCustomer(header, operation, books), id: header.id, store_id: outlet.id, deleted_at: null },
    lines,
    movements: movementsOf(lines, comesBack ? {} : { max: 0 }, operation, books),
    idempotencyKey: typeof payload.idempotency_key === 'string' ? payload.idempotency_key : null,
  });
  if (!comesBack) countPurchase(write, store, row);
}

/** Selling is no way around the right to adjust stock: only goods of the sale move, and only in its direction. */
function movementsOf(lines: readonly Row[], range: { min?: 0; max?: 0 }, operation: Operation, books: Books): Input[] {
  return inputList(operation.payload, 'adjustments').map((movement) => {
    requiredText(movement, 'adjustment_id');
    requiredNumber(movement, 'quantity_change', range);
    const productId = requiredText(movement, 'product_id');
    refuseForeignRow('products', productId, operation, books);
    if (!lines.some((line) => line.product_id === productId)) throw denied('inventory:adjust');
    return { ...movement, location_id: stockPlaceOf(movement.location_id, operation, books) };
  });
}

/**
 * Who looks after a recorded sale, how far it is, and whether it is paid or void. Devices send the whole record; what
 * was sold, to whom and for how much stays as it was recorded.
 */
function changeSale(before: Row, header: Row, operation: Operation, books: Books): void {
  const { store, write } = books;
  const id = String(before.id);
  const lines = linesOf(id, operation, books);
  for (const line of inputList(operation.payload, 'items')) {
    refuseForeignRow('transaction_items', line.id, operation, books);
    const progress = pickColumns(columnsOf(line), LINE_PROGRESS);
    const isOwn = lines.some((known) => known.id === line.id);
    if (isOwn && Object.keys(progress).length > 0) write.put('transaction_items', { ...progress, id: line.id });
  }
  const { type, originalTransactionId } = asInput(before.metadata);
  const row = write.put('transactions', {
    ...pickColumns(header, ['cashier_id', 'notes', 'updated_at']),
    // A sale doesn't become a return afterwards, nor a return a sale.
    ...(header.metadata && { metadata: { ...asInput(header.metadata), type, originalTransactionId } }),
    id,
  });
  if (row.cashier_id !== before.cashier_id) write.put('sales', { id, cashier_id: row.cashier_id });

  const [from, to] = [String(before.payment_status), String(header.payment_status).toLowerCase()];
  if (to === from || CLOSED.includes(from)) return;
  if (CLOSED.includes(to)) {
    requireUndo(operation, before);
    const lifecycle = to.startsWith('void') ? 'voided' : 'cancelled';
    // The till that voids hadn't heard of the return yet: goods and money would come back twice.
    const hasReturns = returnsOf(id, operation, books).some((back) => !CLOSED.includes(String(back.payment_status)));
    if (lifecycle === 'voided' && hasReturns) {
      throw new Refused('INELIGIBLE_SALE', 'Goods of this sale have been returned, so it can no longer be voided.');
    }
    write.put('transactions', { id, payment_status: to });
    const wasOpen = store.get('sales', id)?.lifecycle_status === 'open';
    const states = { lifecycle_status: lifecycle, buyer_payment_status: lifecycle };
    write.put('sales', { id, ...states, ...(wasOpen && { fulfillment_status: 'cancelled' }) });
    if (!isReturn(before)) countPurchase(write, store, before, -1);
    moveSaleStock(write, store, row, movementsOf(lines, { min: 0 }, operation, books), 'void');
  } else if (to === 'completed' && from === 'pending') {
    if (!may(operation.member, 'payments:process')) throw denied('payments:process');
    markPaid(write, store, id);
    const { cod_collected_tender } = asInput(asInput(header.metadata).source);
    const source = asInput(store.get('sales', id)?.source);
    if (cod_collected_tender) write.put('sales', { id, source: { ...source, cod_collected_tender } });
  } else if (to.endsWith('refunded') && mayUndo(operation, before)) {
    write.put('transactions', { id, payment_status: to });
  }
}

const linesOf = (id: unknown, { outlet }: Operation, { store }: Books): Row[] =>
  store.ofOutlet('transaction_items', outlet.id).filter((row) => row.transaction_id === id && !row.deleted_at);

const returnsOf = (saleId: string, { outlet }: Operation, { store }: Books): Row[] =>
  store.ofOutlet('transactions', outlet.id).filter((row) => isReturn(row) && returnedSaleOf(row) === saleId);

/** Nobody gets back more than they bought. */
function checkReturn(header: Input, lines: readonly Input[], operation: Operation, books: Books): void {
  const saleId = returnedSaleOf(header);
  const sale = rowOf('sales', saleId, operation, books);
  if (sale || operation.member.role !== 'agent') requireUndo(operation, sale);
  if (!sale) throw new Refused('SALE_NOT_FOUND', 'The sale of this return is not known here.');
  if (sale.lifecycle_status === 'voided') throw new Refused('SALE_VOIDED', 'This sale was voided.');
  const sold = quantities(linesOf(saleId, operation, books));
  const earlier = returnsOf(saleId, operation, books).filter((row) => row.id !== header.id);
  const returned = quantities(earlier.flatMap((row) => linesOf(row.id, operation, books)));
  for (const [productId, quantity] of quantities(lines)) {
    const bought = sold.get(productId);
    if (bought === undefined) throw new Refused('MISSING_ORIGINAL_LINE', 'A returned item is not on the sale.');
    if ((returned.get(productId) ?? 0) + quantity > bought + 1e-6) {
      throw new Refused('OVER_RETURN', 'More was returned than was bought.');
    }
  }
}

function quantities(lines: readonly Row[]): Map<string, number> {
  const sums = new Map<string, number>();
  for (const line of lines) {
    const productId = String(line.product_id);
    const quantity = Math.abs(Number(line.base_quantity ?? line.quantity ?? 0));
    sums.set(productId, (sums.get(productId) ?? 0) + quantity);
  }
  return sums;
}

export const SALES: Record<string, Entity> = { transactions };
