import { recordSale } from '../../books/sales';
import type { Row } from '../../data/rows';
import { asInput, type Input } from '../../http/input';
import { type Books, type Entity, type Operation, Refused } from '../operation';
import { columnsOf, currentRow, putPayload, requireRealId, rowOf } from '../rules';
import { withKnownCustomer } from './customers';

/** A till sale with its lines and stock movements; also a return, which is a sale below zero. */
const transactions: Entity = {
  permission: ({ payload }) =>
    isReturn(asInput(payload.transaction)) ? ['orders:refund', 'sales:void'] : 'sales:create',
  apply(operation, books) {
    const { payload, outlet, kind } = operation;
    const header = asInput(payload.transaction);
    const id = String(header.id ?? operation.entityId.split(':').pop());
    requireRealId(id);
    const before = currentRow({ table: 'transactions', key: id }, operation, books);
    // A sale is recorded once, however often and under whatever outbox row it comes.
    if (before && kind === 'create') return { idempotent_hit: true };

    const lines = rows(payload.items);
    if (!before && lines.length === 0) throw new Refused('NO_ITEMS', 'A sale needs at least one line.');
    if (before) {
      changeSale(before, header, lines, books);
      return undefined;
    }
    if (isReturn(header)) checkReturn(header, lines, operation, books);
    const row = recordSale(books.write, books.store, {
      header: { ...withKnownCustomer(columnsOf(header), books.store), id, store_id: outlet.id },
      lines: lines.map((line, index) => ({ ...columnsOf(line), id: line.id ?? `${id}:${index}` })),
      movements: rows(payload.adjustments),
      idempotencyKey: typeof payload.idempotency_key === 'string' ? payload.idempotency_key : null,
    });
    if (!isReturn(header)) countPurchase(row, books);
    return undefined;
  },
};

/** Who looks after a recorded sale, and how far it is; its money and its stock don't move again. */
function changeSale(before: Row, header: Input, lines: readonly Input[], { write, store }: Books): void {
  const id = String(before.id);
  for (const line of lines) if (typeof line.id === 'string') write.put('transaction_items', columnsOf(line));
  const row = write.put('transactions', { ...withKnownCustomer(columnsOf(header), store), id });
  write.put('sales', { id, cashier_id: row.cashier_id, customer_id: row.customer_id });
}

const rows = (value: unknown): Input[] => (Array.isArray(value) ? value.map(asInput) : []);

function isReturn(header: Input): boolean {
  return Number(header.total_cents) < 0 || asInput(header.metadata).type === 'return';
}

const returnedSaleOf = (header: Input): string =>
  String(asInput(header.metadata).originalTransactionId ?? header.payment_ref ?? '');

/** Nobody gets back more than they bought. */
function checkReturn(header: Input, lines: readonly Input[], operation: Operation, books: Books): void {
  const { store } = books;
  const saleId = returnedSaleOf(header);
  const sale = rowOf('sales', saleId, operation, books);
  if (!sale) throw new Refused('SALE_NOT_FOUND', 'The sale of this return is not known here.');
  if (sale.lifecycle_status === 'voided') throw new Refused('SALE_VOIDED', 'This sale was voided.');
  const ofSale = (table: string, id: unknown) =>
    store.ofOutlet(table, String(sale.store_id)).filter((row) => row.transaction_id === id && !row.deleted_at);
  const sold = quantities(ofSale('transaction_items', saleId));
  const returned = quantities(
    store
      .ofOutlet('transactions', String(sale.store_id))
      .filter((row) => isReturn(row) && returnedSaleOf(row) === saleId && row.id !== header.id)
      .flatMap((row) => ofSale('transaction_items', row.id)),
  );
  for (const [productId, quantity] of quantities(lines)) {
    const bought = sold.get(productId);
    if (bought === undefined) throw new Refused('MISSING_ORIGINAL_LINE', 'A returned item is not on the sale.');
    if ((returned.get(productId) ?? 0) + quantity > bought) {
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

function countPurchase(sale: Row, { store, write }: Books): void {
  const customer = typeof sale.customer_id === 'string' ? store.get('customers', sale.customer_id) : undefined;
  if (!customer) return;
  write.derive('customers', {
    id: customer.id,
    total_purchases_cents: Number(customer.total_purchases_cents ?? 0) + Number(sale.total_cents ?? 0),
    total_visits: Number(customer.total_visits ?? 0) + 1,
    last_purchase_at: sale.created_at,
  });
}

/** Changes of a sale that exists already: its delivery, its payment, who looks after it. */
const saleRecord = (table: string): Entity => ({
  permission: () => ['orders:update', 'sales:create'],
  apply(operation, books) {
    const { payload, outlet, entityId } = operation;
    const parent = table === 'sale_items' ? payload.sale_id : table === 'order_items' ? payload.order_id : entityId;
    requireRealId(entityId);
    if (table !== 'orders' && table !== 'order_items' && !rowOf('sales', parent, operation, books)) {
      throw new Refused('SALE_NOT_READY', 'The sale of this change has not arrived yet.', { retriable: true });
    }
    const columns = { ...withKnownCustomer(columnsOf(payload), books.store), id: entityId, store_id: outlet.id };
    return { row: putPayload(table, operation, books, columns) };
  },
});

export const SALES: Record<string, Entity> = {
  transactions,
  sales: saleRecord('sales'),
  sale_items: saleRecord('sale_items'),
  orders: saleRecord('orders'),
  order_items: saleRecord('order_items'),
};
