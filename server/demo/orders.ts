/*
 * Sells goods in the past and brings each sale to the stage its story asks for. The three exported
 * functions all start from sell; for marketplace orders moveToMarketplace then rewrites the sale
 * and adds an order under the same id, and sendOnItsWay hands over what has left the shelf. Later
 * steps read the time from store.now(), so the clock has to be set before them. Only products with
 * enough stock at the start are sold.
 */
import { buildLocalBatchCode } from '../../src/lib/orders/batches';
import { type FulfillmentStage, isAtOrPast } from '../../src/lib/orders/fulfillment-stages';
import { moveSaleStock } from '../books/money/sales';
import { advanceBatch, advanceOrder, openBatch, stepOf } from '../books/orders/orders';
import { settleOrder } from '../books/orders/settle-order';
import { quoteSupply, recordSupply } from '../books/orders/short-supply';
import { balanceAt, floorOf } from '../books/stock/stock';
import type { Row } from '../data/rows';
import type { Store } from '../data/store';
import { asInput } from '../http/input';
import type { Stocked } from './catalog';
import { leaveUnpaid } from './field-weeks';
import { Random } from './random';
import { DAY, type Shop, sell, type Trade } from './trade';

const MINUTE = 60_000;
/** Enough for every order here, also by the pack. */
const WELL_STOCKED = 60;

interface Story {
  method: 'cash' | 'mobile_money' | 'cod';
  /**
   * Where the order ends up. Everything before that stage is passed through or skipped by
   * takeOrders.
   */
  stage: FulfillmentStage;
  /** Ordered on the marketplace, to this address. */
  address?: Row;
  /**
   * Makes the order b2b instead of b2c. It has to match an institution's name exactly, or the
   * order gets no institution_id.
   */
  institution?: string;
}

// biome-ignore format: a table
const STORIES: Story[] = [
  { method: 'cash', stage: 'delivered' },
  { method: 'cod', stage: 'shipped' },
  { method: 'mobile_money', stage: 'shipped' },
  { method: 'cash', stage: 'packed' },
  { method: 'mobile_money', stage: 'packed', address: { address: '14 Ring Road East, Osu', landmark: 'the fire station' } },
  { method: 'cash', stage: 'packing' },
  { method: 'cash', stage: 'processing' },
  { method: 'cod', stage: 'processing' },
  { method: 'mobile_money', stage: 'placed', address: { address: 'Kitchen entrance, Castle Road, Ridge' }, institution: 'Ridge Hill Hospital' },
  { method: 'cod', stage: 'placed', address: { address: '7 Palace Street, Kaneshie', digital_address: 'GA-263-4471', latitude: 5.5717, longitude: -0.2361 } },
  { method: 'cod', stage: 'placed' },
  { method: 'cash', stage: 'placed' },
];

/** Yesterday's orders, from the till and the marketplace, at every stage of their way. */
export function takeOrders(outer: Trade, shop: Shop, now: Date): void {
  const trade = { ...outer, random: new Random(1414) };
  const { store } = trade;
  const products = wellStocked(store, shop);
  // Customers who owe nothing, the last one first. The filter makes a new array, so reversing it
  // leaves shop.customers in order.
  const buyers = shop.customers.filter(({ id }) => !store.get('customers', String(id))?.credit_balance_cents).reverse();
  // Yesterday at 14:00 UTC: now is rounded down to midnight, one day goes off and fourteen hours
  // come on. For 10:30 on the 5th that gives 14:00 on the 4th.
  const begin = Math.floor(now.getTime() / DAY) * DAY - DAY + 14 * 60 * MINUTE;

  const placed = STORIES.flatMap((story, index) => {
    const deal = {
      customer: buyers[index % buyers.length],
      method: story.method,
      isOrder: !story.address,
      leastLines: 2,
    };
    // The stories are 17 minutes apart, so the twelfth is sold 187 minutes after the first, at
    // 17:07. A story whose sale doesn't come about drops out of the list and of all later steps.
    const sale = sell(trade, { ...shop, products }, new Date(begin + index * 17 * MINUTE), deal);
    if (!sale) return [];
    if (story.method === 'cod') leaveUnpaid(trade, sale);
    if (story.address) moveToMarketplace(trade, String(sale.id), story);
    return [{ id: String(sale.id), ...story }];
  });

  // Batches are opened at 18:00, after the last order has come in.
  trade.setClock(new Date(begin + 4 * 60 * MINUTE));
  const at = (stage: FulfillmentStage) => placed.filter((order) => order.stage === stage).map(({ id }) => id);
  // The orders being packed get a batch that is moved on at once, while the batch for those in
  // processing is only opened. The short pick follows when its batch is already in packing.
  advanceBatch(trade.write, store, batchUp(trade, shop, at('packing')), 'packing');
  for (const id of at('packing')) pickShort(trade, id);
  batchUp(trade, shop, at('processing'));
  // Packed, shipped and delivered orders go on one by one, without a batch. Those not delivered
  // yet are expected at 14:00 UTC today.
  for (const order of placed) if (isAtOrPast(order.stage, 'packed')) sendOnItsWay(trade, order, new Date(begin + DAY));
  trade.setClock(now);
}

function wellStocked(store: Store, { outlet, products }: Shop): Stocked[] {
  const floor = floorOf(store, outlet.id) ?? '';
  return products.filter(({ id }) => balanceAt(store, outlet.id, id, floor) >= WELL_STOCKED);
}

const ADDRESSES = ['3 Boundary Road, East Legon', '21 Sakumono Estates', '8 Labone Crescent', '17 Awudome Road'];

/** Every few days an order came from the marketplace, for a household or an institution, and has long arrived. */
export function sellOnline(trade: Trade, shop: Shop, today: Date): void {
  // Stock is checked once, before the loop, and not again as the sales use it up. That is why the
  // threshold is far above what one order takes.
  const products = wellStocked(trade.store, shop);
  const [institution] = trade.store.ofOutlet('institutions', shop.outlet.id);
  for (const [index, daysAgo] of [52, 45, 38, 31, 26, 22, 17, 13, 9, 6, 4, 3].entries()) {
    const time = today.getTime() - daysAgo * DAY + (9 * 60 + index * 23) * MINUTE;
    // Counts back from the second to last customer: index 0 takes that one, index 11 the
    // thirteenth from the end.
    const customer = shop.customers.at(-2 - index);
    const sale = sell(trade, { ...shop, products }, new Date(time), {
      customer,
      method: 'mobile_money',
      leastLines: 2,
    });
    if (!sale) continue;
    // Orders 1, 4, 7 and 10 go to the outlet's first institution. Without an institution they are
    // household orders like the rest.
    const order: Story = {
      method: 'mobile_money',
      stage: 'delivered',
      address: { address: ADDRESSES[index % ADDRESSES.length] ?? '' },
      ...(institution && index % 3 === 1 && { institution: String(institution.name) }),
    };
    moveToMarketplace(trade, String(sale.id), order);
    // sendOnItsWay takes delivered_at from the clock, so it must stand a day after the order by
    // then.
    trade.setClock(new Date(time + DAY));
    sendOnItsWay(trade, { id: String(sale.id), ...order }, today);
  }
}

/** Neighbours who pay at the end of the month, or forget to. */
export function lendToNeighbours(trade: Trade, shop: Shop, today: Date): void {
  const products = wellStocked(trade.store, shop);
  for (const [index, daysAgo] of [71, 46, 24, 12, 5, 2].entries()) {
    const time = new Date(today.getTime() - daysAgo * DAY + (16 * 60 + index * 7) * MINUTE);
    // Six sales for five customers: the first neighbour buys 71 days ago and, as 5 % 5 is 0, again
    // 2 days ago.
    const customer = shop.customers.filter(({ is_default }) => !is_default)[index % 5];
    sell(trade, { ...shop, products }, time, { customer, method: 'on_account' });
  }
}

const linesOf = ({ store }: Trade, sale: Row) =>
  store.ofOutlet('sale_items', String(sale.store_id)).filter((line) => line.sale_id === sale.id);

/** The marketplace takes an order's stock when it is placed, and nobody at the outlet has it yet. */
function moveToMarketplace(trade: Trade, id: string, { address, institution, method }: Story): void {
  const { store, write } = trade;
  const sale = store.get('sales', id);
  if (!sale) return;
  const variant = institution ? 'b2b' : 'b2c';
  const source = {
    platform: 'marketplace',
    variant,
    channel: `online_${variant}`,
    ...(institution && { org_name: institution, department_name: 'Kitchen' }),
  };
  // The old metadata is spread in first, so its other keys stay and these three win over it.
  const metadata = {
    ...asInput(store.get('transactions', id)?.metadata),
    source,
    order_id: id,
    fulfillment_status: 'placed',
  };
  const states = { fulfillment_status: 'placed', source };
  // Nobody at the till took the order, so the cashier is cleared here and on the sale.
  write.put('transactions', { id, cashier_id: null, metadata });
  write.put('sales', {
    id,
    ...states,
    cashier_id: null,
    origin_platform: 'marketplace',
    channel: source.channel,
    lifecycle_status: 'open',
  });
  const { store_id, customer_id, subtotal_cents, tax_cents, total_cents, created_at } = sale;
  const buyer = store.get('customers', String(customer_id));
  // Transaction, sale and order share one id. An order paid up front also gets its payment fields
  // from the time of the sale; one paid on delivery has none of them yet.
  write.put('orders', {
    ...{ id, store_id, customer_id, subtotal_cents, tax_cents, total_cents, ...states },
    status: 'pending',
    payment_method: method,
    ...(method !== 'cod' && {
      payment_confirmed_at: created_at,
      revenue_recognized: true,
      escrow_status: 'released',
      payout_status: 'paid',
    }),
    shipping_address: address,
    customer_name: buyer?.name,
    customer_phone: buyer?.phone,
    institution_id:
      store.ofOutlet('institutions', String(store_id)).find(({ name }) => name === institution)?.id ?? null,
    institution_name: institution ?? null,
  });
  // Order items keep the ids of the sale's lines, but point to the order instead of the sale.
  for (const { sale_id, version, ...line } of linesOf(trade, sale)) write.put('order_items', { ...line, order_id: id });
}

function batchUp({ store, write, random }: Trade, { outlet, team }: Shop, saleIds: readonly string[]): Row {
  const code = buildLocalBatchCode(outlet.name, store.now(), random.next());
  const people = { assigned_to: team.cashiers[0] ?? outlet.owner_id, created_by: outlet.owner_id };
  return openBatch(write, store, { id: random.id(), code, store_id: outlet.id, ...people }, saleIds);
}

/** One of the last line wasn't on the shelf. */
function pickShort(trade: Trade, id: string): void {
  const { store, write, random } = trade;
  const sale = store.get('sales', id);
  const line = sale && linesOf(trade, sale).at(-1);
  if (!sale || !line) return;
  // Counted in the unit the customer chose, or in plain quantity if none is recorded. Of 3 ordered
  // 2 are fulfilled, and of 1 none.
  const fulfilledSelectedQuantity = Number(line.selected_quantity ?? line.quantity) - 1;
  const supply = [{ itemId: String(line.id), fulfilledSelectedQuantity, shortReason: 'Damaged on the shelf' }];
  // The quote is worked out from the sale as it stands, then recorded, and only then is the order
  // settled on what was really supplied.
  recordSupply(write, store, sale, quoteSupply(store, sale, supply), random.id());
  settleOrder(write, store, id);
}

function sendOnItsWay(trade: Trade, { id, stage, address }: Story & { id: string }, day: Date): void {
  const { store, write, random } = trade;
  const sale = store.get('sales', id);
  if (!sale) return;
  const at = store.now().toISOString();
  // Sales without an address still have their stock to give up. For the others this would take it
  // a second time.
  if (!address) {
    // Stock goes down by the base quantity, so a line of 24 base units becomes a movement of -24.
    const movements = linesOf(trade, sale).map((line) => ({
      adjustment_id: random.id(),
      product_id: line.product_id,
      quantity_change: -Number(line.base_quantity),
    }));
    moveSaleStock(write, store, sale, movements, 'sale');
    // The time of capture is noted on the sale and on its transaction, each time next to the keys
    // already there.
    write.put('sales', { id, source: { ...asInput(sale.source), stock_captured_at: at } });
    write.put('transactions', {
      id,
      metadata: { ...asInput(store.get('transactions', id)?.metadata), stock_captured_at: at },
    });
  }
  // A delivered order carries the time it arrived, read from the clock; any other carries the day
  // it is expected.
  const when = stage === 'delivered' ? { delivered_at: at } : { expected_delivery_at: day.toISOString() };
  advanceOrder(write, store, id, stepOf({ fulfillment_status: stage, ...when }));
}
