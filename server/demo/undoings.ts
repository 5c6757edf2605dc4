/*
 * Makes six sales with `sell` and, two minutes after each, hands the sale and its stored lines to
 * the function that undoes it; the last order is left as it is. A return becomes a second sale
 * with negative amounts, while voiding and cancelling close the sale that is there. undoneBy
 * supplies who did it and how the money goes back, for returns and cancelled orders alike. The
 * undoing takes its time from the store, so the clock has to be moved on first.
 */
import { moveSaleStock, recordSale } from '../books/money/sales';
import { bookReturn, closeSale } from '../books/money/undo';
import { settleOrder } from '../books/orders/settle-order';
import type { Row } from '../data/rows';
import { asInput } from '../http/input';
import { type Shop, sell, type Trade } from './trade';

const MINUTE = 60_000;

/** A day of second thoughts: goods come back, a sale is voided, an order is called off and another waits. */
export function undoSomeSales(trade: Trade, shop: Shop, evening: Date): void {
  // The stories on account need this customer, as their amounts are written to somebody's account.
  const customer = shop.customers.find(({ party_type }) => party_type === 'business');
  const stories: [method: string, after: (trade: Trade, sale: Row, lines: Row[]) => void, isOrder?: boolean][] = [
    ['cash', (at, sale, lines) => giveBack(at, sale, lines, 'Changed mind')],
    ['cash', (at, sale, lines) => giveBack(at, sale, lines.slice(0, 1), 'Damaged')],
    ['on_account', (at, sale, lines) => giveBack(at, sale, lines.slice(0, 1), 'Wrong item')],
    ['cash', voidSale],
    ['on_account', cancelOrder, true],
    ['on_account', () => {}, true],
  ];
  for (const [index, [method, after, isOrder]] of stories.entries()) {
    // The fourth story sells 12 minutes after `evening` and is voided at 14, before the fifth
    // begins at 16.
    const time = evening.getTime() + index * 4 * MINUTE;
    // Three draws at least, so that giving back the first line can leave others sold.
    const sale = sell(trade, shop, new Date(time), {
      method,
      customer: method === 'cash' ? undefined : customer,
      isOrder,
      leastLines: 3,
    });
    // Nothing was in stock, so there is nothing to undo.
    if (!sale) continue;
    // `sell` left the clock at the time of the sale, and the undoing would otherwise bear that
    // same time.
    trade.setClock(new Date(time + 2 * MINUTE));
    after(
      trade,
      sale,
      trade.store.ofOutlet('transaction_items', shop.outlet.id).filter((line) => line.transaction_id === sale.id),
    );
  }
}

function undoneBy({ store }: Trade, sale: Row, kind: string, amountCents: number) {
  // The owner stands as both operator and approver, so the shop needs a member with that role.
  const owner = store.ofOutlet('store_members', String(sale.store_id)).find(({ role }) => role === 'owner');
  const user = store.get('users', String(owner?.user_id));
  const name = `${user?.first_name} ${user?.last_name}`;
  const isRefund = kind === 'refund';
  return {
    undoLegs: { money: [{ kind, method: isRefund ? 'cash' : null, amountCents }] },
    operatorUserId: user?.id,
    operatorName: name,
    approverUserId: user?.id,
    approverRole: 'owner',
    approverName: name,
    refundLabel: isRefund ? 'Refund by cash' : 'Off amount owed',
    refundCents: amountCents,
  };
}

/**
 * The reverse of what a sale takes: base units with a plus sign, so a returned pack of 12 puts
 * back 12.
 */
const restocked = ({ random }: Trade, lines: readonly Row[]) =>
  lines.map((line) => ({
    adjustment_id: random.id(),
    product_id: line.product_id,
    quantity_change: line.base_quantity,
  }));

function giveBack(trade: Trade, sale: Row, lines: readonly Row[], reason: string): void {
  const { store, write, random } = trade;
  const sum = (column: string) => lines.reduce((cents, line) => cents + Number(line[column]), 0);
  const [value, tax] = [sum('subtotal_cents'), sum('tax_cents')];
  // The reason "Damaged" also steers the stock: such goods are marked as damaged and don't go back
  // on the shelf.
  const [isOwed, isDamaged] = [sale.payment_method === 'on_account', reason === 'Damaged'];
  const undo = undoneBy(trade, sale, isOwed ? 'this_sale_debt' : 'refund', value);
  const record = {
    ...undo,
    type: 'return',
    undo: true,
    originalTransactionId: sale.id,
    refundMethod: sale.payment_method,
    reason,
  };
  // A line of 1200 with 200 tax gives a subtotal of -1000, tax of -200 and a total of -1200. The
  // money stands in the header alone: the lines carry zero, with their value in the metadata. `0 -
  // tax` keeps an exempt return at 0, where a plain minus would give -0.
  const back = recordSale(write, store, {
    header: {
      id: random.id(),
      store_id: String(sale.store_id),
      cashier_id: undo.operatorUserId,
      customer_id: sale.customer_id,
      subtotal_cents: tax - value,
      tax_cents: 0 - tax,
      total_cents: -value,
      total_amount_cents: -value,
      payment_method: sale.payment_method,
      payment_status: 'completed',
      payment_ref: sale.id,
      metadata: {
        ...record,
        fulfillment_status: 'not_required',
        source: { ...record, platform: 'pos', channel: 'in_store' },
      },
      created_at: store.now().toISOString(),
    },
    lines: lines.map(({ version, transaction_id, created_at, updated_at, ...line }) => ({
      ...line,
      id: random.id(),
      quantity: -Number(line.quantity),
      selected_quantity: -Number(line.quantity),
      base_quantity: -Number(line.base_quantity),
      subtotal_cents: 0,
      tax_cents: 0,
      metadata: {
        ...asInput(line.metadata),
        undo: true,
        originalItemId: line.id,
        condition: isDamaged ? 'damaged' : 'sellable',
        valueCents: Number(line.subtotal_cents),
      },
    })),
    movements: isDamaged ? [] : restocked(trade, lines),
    idempotencyKey: random.id(),
  });
  bookReturn(write, store, back);
  // A sale on account has its debt changed by the return, so the order is settled again once that
  // is booked.
  if (isOwed) settleOrder(write, store, String(sale.id));
}

function voidSale(trade: Trade, sale: Row, lines: readonly Row[]): void {
  const { store, write } = trade;
  const at = store.now().toISOString();
  closeSale(write, store, sale, { state: 'voided', at, by: sale.cashier_id ?? null });
  // All lines go back, as a sale made at the till had taken them from stock.
  moveSaleStock(write, store, sale, restocked(trade, lines), 'void');
}

function cancelOrder(trade: Trade, { id }: Row): void {
  const { store, write } = trade;
  // Reads the order from `sales` by its id, as that row is the one to close.
  const sale = store.get('sales', String(id));
  if (!sale) return;
  const [cents, reason, at] = [Number(sale.total_cents), 'Changed mind', store.now().toISOString()];
  // The whole total comes off what is owed. No stock moves, because an order hasn't taken its
  // goods yet.
  const record = { undo: undoneBy(trade, sale, 'this_sale_debt', cents), cancel_store_credit_cents: 0 };
  closeSale(write, store, sale, { state: 'cancelled', at, by: record.undo.operatorUserId ?? null, reason, record });
  settleOrder(write, store, String(sale.id));
}
