/*
 * Takes the demo's wallet payments into escrow and pays out the older ones, leaving recent ones in
 * different states. holdWalletMoney goes through the days in order, because a payout takes
 * whatever is held at that moment. It then adds disputed, held, sent and doubled payments on top
 * of what is still open. The sales have to exist beforehand, as holdDay reads them from the store.
 * The clock follows each step and returns to now at the end, whereas noteOnlineOrders leaves it at
 * the last order it noted.
 */
import { ESCROW, holdPayment, movePayments, noteEscrow, openPaymentsOf } from '../books/money/escrow';
import type { Row } from '../data/rows';
import { heldItemsOf, sendPayout } from '../payments/payouts';
import { endPayment, PAYMENTS, takeMoney } from '../payments/settle';
import { DAY, type Shop, type Trade } from './trade';

const HELD_DAYS = 3;
const PAID_OUT_DAYS = 30;
const EVENING = 20 * 60 * 60_000;

/** What wallets paid lately is still held; until then the wholesale shop had it paid out every evening. */
export function holdWalletMoney(trade: Trade, [main, corner]: readonly [Shop, Shop], now: Date): void {
  const { store, write, setClock } = trade;
  const storeId = main.outlet.id;
  write.put('payout_profiles', {
    store_id: storeId,
    provider: 'mobile_money',
    country_code: 'GH',
    mobile_network: 'mtn-gh',
    account_name: 'Adom Trading',
    account_number: '0244000314',
    verification_status: 'verified',
  });
  // Rounds down to midnight UTC, so that 13:00 becomes 00:00 of the same day and the loops below
  // step over whole days.
  const today = Math.floor(now.getTime() / DAY) * DAY;
  for (let day = today - PAID_OUT_DAYS * DAY; day <= today; day += DAY) {
    holdDay(trade, main, day);
    // Today and the three days before it stay held. With today as day 30, the payouts run from day
    // 0 to day 26.
    if (day >= today - HELD_DAYS * DAY) continue;
    setClock(new Date(day + EVENING));
    // Read after holdDay, so it includes the day's own payments; an evening with nothing held gets
    // no payout.
    const items = heldItemsOf(store, storeId);
    if (items.length > 0)
      sendPayout(write, store, { id: trade.random.id(), storeId, actorId: String(main.outlet.owner_id), items });
  }
  // The corner shop has no payouts here, so what it took in these four days remains held.
  for (let day = today - HELD_DAYS * DAY; day <= today; day += DAY) holdDay(trade, corner, day);
  setClock(new Date(now.getTime() - 3 * 60 * 60_000));
  leaveToReview(trade, main);
  payTwice(trade, main);
  setClock(now);
}

/**
 * Holds one day's paid wallet sales, each at the time it was placed. The window includes its first
 * midnight and excludes the next, so no sale is held on two days. Totals of zero or less are left
 * out.
 */
function holdDay({ store, write, random, setClock }: Trade, { outlet }: Shop, day: number): void {
  const [from, to] = [new Date(day).toISOString(), new Date(day + DAY).toISOString()];
  const paid = store
    .ofOutlet('sales', outlet.id)
    .filter(({ placed_at }) => String(placed_at) >= from && String(placed_at) < to)
    .filter((sale) => sale.payment_method === 'mobile_money' && sale.buyer_payment_status === 'paid')
    .filter(({ total_cents }) => Number(total_cents) > 0);
  for (const { id, store_id, customer_id, cashier_id, amount_paid_cents, placed_at } of paid) {
    setClock(new Date(String(placed_at)));
    const payment = { id: random.id(), store_id, customer_id, cashier_id, amount_cents: amount_paid_cents };
    holdPayment(write, store, { ...payment, sale_id: id });
  }
}

/** The marketplace has passed on what its customers paid. */
export function noteOnlineOrders({ store, write, setClock }: Trade, storeId: string): void {
  for (const { id, created_at, total_cents, escrow_status } of store.ofOutlet('orders', storeId)) {
    if (escrow_status !== 'released') continue;
    const event = { store_id: storeId, kind: 'goods', sale_id: id, amount_cents: total_cents };
    setClock(new Date(String(created_at)));
    // Opened comes before released, though both carry the time of the order.
    noteEscrow(write, store, { ...event, event_type: 'escrow_opened' });
    noteEscrow(write, store, { ...event, event_type: 'payout_released' });
  }
}

/** One payment of each kind that needs somebody, one on its way, and one into a customer's account. */
function leaveToReview(trade: Trade, shop: Shop): void {
  const { store, write, random } = trade;
  const storeId = shop.outlet.id;
  const owing = shop.customers.find(({ name }) => name === 'Madina Provisions');
  if (owing) {
    const payment = { id: random.id(), store_id: storeId, customer_id: owing.id, cashier_id: shop.team.cashiers[0] };
    const asked = { ...payment, method: 'mobile_money', amount_cents: 5000, pays_account: true, status: 'pending' };
    // The payment is written as pending and then taken. It has no sale_id, as it pays off the
    // account, so the filter below passes over it.
    takeMoney(write, store, write.put(PAYMENTS, asked));
  }
  // Takes the first four open payments that belong to a sale. With fewer, the last names are
  // undefined, and the steps for them do nothing.
  const [disputed, heldBack, failed, onItsWay] = openPaymentsOf(store, storeId).filter(({ sale_id }) => sale_id);
  const move = (payment: Row | undefined, escrow_status: string, payout_status: string, hold_reason?: string) =>
    payment && movePayments(write, store, [payment], { escrow_status, payout_status, hold_reason });
  move(disputed, 'disputed', 'on_hold', 'The customer says the goods never came');
  move(heldBack, 'held_manual', 'on_hold', 'An unusually large payment');
  send(trade, shop, failed, '0244009991');
  send(trade, shop, onItsWay, '0244009992');
}

/** To a number that the outlet had before. */
function send(
  { store, write, random }: Trade,
  { outlet }: Shop,
  payment: Row | undefined,
  account_number: string,
): void {
  // Held items are matched by the sale's id, not the payment's.
  const item = heldItemsOf(store, outlet.id).find(({ id }) => id === payment?.sale_id);
  if (!item || !store.get(ESCROW, String(payment?.id))) return;
  const number = store.get('payout_profiles', outlet.id)?.account_number;
  // The payout is to go to the older number, so the profile is changed just before sending and
  // changed back right after. Without the second change, later payouts would use the old number
  // too.
  write.put('payout_profiles', { store_id: outlet.id, account_number });
  sendPayout(write, store, { id: random.id(), storeId: outlet.id, actorId: String(outlet.owner_id), items: [item] });
  write.put('payout_profiles', { store_id: outlet.id, account_number: number });
}

/** Two customers pressed twice. */
function payTwice({ store, write, random }: Trade, shop: Shop): void {
  for (const [index, customer] of shop.customers.slice(0, 2).entries()) {
    // The amounts are 4,500 and 11,800 cents. Each payment starts as pending, and endPayment then
    // closes it with the double payment flag.
    const payment = write.put(PAYMENTS, {
      id: random.id(),
      store_id: shop.outlet.id,
      customer_id: customer.id,
      method: 'mobile_money',
      phone: String(store.get('customers', String(customer.id))?.phone ?? ''),
      amount_cents: 4500 + index * 7300,
      status: 'pending',
    });
    endPayment(write, payment, 'double_payment_flagged', 'This payment was received but not applied.');
  }
}
