/*
 * Puts the money found in the ledger onto orders, as a label or in full. The ledgers of all orders
 * that need one are loaded in a single call, and the orders come back in the same order and
 * number. If that call fails, they come back as they were given.
 */
import {
  applyLinkedPaymentMoney,
  applyLinkedPaymentMoneyLabel,
  type LinkedOrder,
  needsLinkedLedger,
  tenderMayBeInLedger,
  type WithLinkedMoney,
} from '@/lib/orders/linked-money';
import { loadSaleLinkedLedgerBySale, type SaleLedgers } from './sale-ledger';

/** Null when the ledger can't be read: a list with the sales' own labels is better than none. */
async function ledgersOf(orders: readonly LinkedOrder[]): Promise<SaleLedgers | null> {
  // An empty map isn't null: the callers still run their apply step, without a query.
  if (orders.length === 0) return new Map();
  return loadSaleLinkedLedgerBySale(orders.flatMap(({ id }) => id || [])).catch(() => null);
}

export async function withLinkedPaymentMoneyLabels<Order extends LinkedOrder>(
  orders: readonly Order[],
): Promise<Order[]> {
  const ledgers = await ledgersOf(orders.filter((order) => needsLinkedLedger(order)));
  return orders.map((order) => (ledgers ? applyLinkedPaymentMoneyLabel(order, ledgers) : order));
}

export const withLinkedPaymentMoneyLabel = async <Order extends LinkedOrder>(order: Order): Promise<Order> =>
  (await withLinkedPaymentMoneyLabels([order]))[0] ?? order;

export async function withLinkedPaymentMoney<Order extends LinkedOrder>(
  orders: readonly Order[],
  { includePaid = false }: { includePaid?: boolean } = {},
): Promise<WithLinkedMoney<Order>[]> {
  // An order without an id can't be looked up, so it stays as it is, unless no order needed a
  // ledger at all.
  const linked = orders.filter((order) => needsLinkedLedger(order, includePaid) || tenderMayBeInLedger(order));
  const ledgers = await ledgersOf(linked);
  return orders.map((order) =>
    ledgers && (order.id || linked.length === 0) ? applyLinkedPaymentMoney(order, ledgers, includePaid) : order,
  );
}
