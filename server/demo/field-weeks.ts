/*
 * Fills the demo store with four weeks of van sales and leaves the present day in progress. One
 * `Round` per rep is built first and changes as the days pass: `told` counts through a fixed cycle
 * of stories, and `open` keeps an unpaid order or debt until a later visit settles it. A workday
 * stocks the van and then makes the visits, and a visit settles what it can before it tells its
 * own story. Stock and debts carry over from one day to the next, so the days have to run in
 * order.
 */
import {
  buildFeedbackPayload,
  buildMerchandisingPayload,
  buildStockCountPayload,
} from '../../src/lib/field/activities';
import { codBookingDebitIdForSale, codCollectCreditIdForSale } from '../../src/lib/ids/stable-ids';
import { COD_COLLECTED_NOTE } from '../../src/lib/sales/cod';
import { closeCount, figuresOf, recordVanCount } from '../books/field/van-counts';
import { vanOf } from '../books/field/vans';
import { recordCashUp } from '../books/money/cash-ups';
import { postCredit } from '../books/money/credit';
import { moneyOf } from '../books/money/money-in';
import { moveSaleStock } from '../books/money/sales';
import { markPaid } from '../books/orders/collect';
import { advanceOrder, stepOf } from '../books/orders/orders';
import { balanceAt, floorOf, moveStock } from '../books/stock/stock';
import type { Row } from '../data/rows';
import { asInput } from '../http/input';
import { recordCheque } from './accounts';
import type { Stocked } from './catalog';
import { addCustomer } from './people';
import { DAY, payDebt, type Shop, sell, type Trade } from './trade';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAYS = 28;
const STARTS_AT = 8 * HOUR;
const COUNTED_AT = 17 * HOUR;
const TIMES = ['08:30', '09:20', '10:30', '11:45', '13:30'];
const ZONES = ['Makola north', 'Tudu and Okaishie', 'Rawlings Park', 'Kantamanto', 'Adabraka road', 'Market round'];
const REASONS = ['owner_absent', 'sufficient_stock', 'store_closed', 'insufficient_funds', 'price_objection'];
const SHELF_PHOTOS = ['shelf-drinks.jpg', 'shelf-groceries.jpg', 'shelf-toiletries.jpg'];

/** What a visit brings, one after the other. An order or a debt of the visit before is settled first. */
const STORIES = [
  'sale',
  'order',
  'sale',
  'none',
  'account',
  'shelf',
  'sale',
  'count',
  'none',
  'sale',
  'feedback',
] as const;
type Story = (typeof STORIES)[number] | 'cheque';

interface Round {
  rep: string;
  vanId: string;
  /** The outlet as this rep sells there: in their name, and out of the van. */
  shop: Shop;
  stops: Row[];
  perDay: number;
  /** What each customer still has to be brought or to pay. */
  open: Map<unknown, Row>;
  /**
   * Visits so far, plus a head start from `roundsOf` so that the reps are not all at the same
   * story. The remainder by eleven picks it: 14 leaves 3, which is 'none'.
   */
  told: number;
  /** Orders on that day what is to be brought today. */
  due?: { stop: Row; day: number };
}

/** Four weeks of three sales reps on the road, their routes and goals, and what is planned for today. */
export function workTheRoad(trade: Trade, main: Shop, now: Date, address: string): void {
  const today = Math.floor(now.getTime() / DAY) * DAY;
  const rounds = roundsOf(trade, main);
  // Sundays are skipped, so on a Monday the last workday is the Saturday two days back.
  const lastWorkday = today - (weekdayOf(today) === 1 ? 2 : 1) * DAY;
  const [first] = rounds;
  const [stop] = first ? stopsOn(first, today) : [];
  // Today's first shop orders on the last workday, so that there can be something to hand over
  // today. It is set before the days run, because `workDay` and `visit` look for it.
  if (first && stop) first.due = { stop, day: lastWorkday };
  // The last Friday before today, never today itself. A Monday goes 3 days back and a Saturday 1;
  // on a Friday the remainder is 0, which becomes 7.
  const lastFriday = today - ((weekdayOf(today) + 2) % 7 || 7) * DAY;
  trade.setClock(new Date(today - (DAYS + 2) * DAY));
  for (const round of rounds) planRoutes(trade, round, today);
  for (let day = today - DAYS * DAY; day < today; day += DAY) {
    if (weekdayOf(day) === 7) continue;
    for (const round of rounds) {
      loadVan(trade, round, day);
      const forgetsToEnd = day === lastWorkday && round === rounds[1];
      workDay(trade, round, { day, end: day + 16 * HOUR, address, forgetsToEnd });
    }
    // Runs when all rounds of that Friday are done, so the counts at 17:00 include the day's
    // visits and nothing of the days after.
    if (day === lastFriday) countVans(trade, rounds, lastFriday);
  }
  // Dated three hours ago, but not before midnight: at 01:00 the load is put at 00:00. It comes
  // before `startToday`, whose first visit may hand over an order.
  for (const round of rounds) loadOrders(trade, round, Math.max(today, now.getTime() - 3 * HOUR), today);
  for (const round of rounds.slice(1)) startToday(trade, round, today, now.getTime());
  recruitShop(trade, main, rounds, now);
  trade.setClock(now);
  setGoals(trade, main, rounds, now);
}

/** Found by the first rep this month, and still in nobody's book. */
function recruitShop(trade: Trade, { outlet }: Shop, [first]: readonly Round[], now: Date): void {
  if (!first) return;
  const month = Date.UTC(now.getUTCFullYear(), now.getUTCMonth(), 1);
  // Five days ago, unless that falls into the month before. On 3 May it would be 28 April, so 1
  // May is taken.
  trade.setClock(new Date(Math.max(month, now.getTime() - 5 * DAY)));
  const { id } = addCustomer(trade.write, trade.random, outlet, 'Kantamanto Spares Canteen', true);
  trade.write.put('customers', { id, created_by: first.rep });
}

/** Monday is 1. */
const weekdayOf = (day: number) => new Date(day).getUTCDay() || 7;
const isoOf = (time: number) => new Date(time).toISOString();

function roundsOf({ store }: Trade, main: Shop): Round[] {
  const storeId = main.outlet.id;
  const products = main.products.filter((product) => product.pack && !product.isWeighed);
  // Takes products at even steps through the list, 18 at most: with 50 of them the step is 3 and
  // 17 are kept.
  const goods = products.filter((_, index) => index % Math.ceil(products.length / 18) === 0);
  const reps = store.ofOutlet('store_members', storeId).filter((member) => member.role === 'agent');
  return reps.flatMap(({ user_id: rep }, index) => {
    const van = vanOf(store, storeId, rep);
    const stops = store.ofOutlet('customers', storeId).filter((customer) => customer.primary_owner_id === rep);
    const shop = { ...main, products: goods, team: { ...main.team, cashiers: [rep] } };
    // A rep without a van or customers gets no round, so nothing later has to check for either,
    // and `stopsOn` never takes a remainder by zero.
    if (!van || stops.length === 0) return [];
    return { rep, vanId: String(van.id), shop, stops, perDay: index === 0 ? 5 : 3, open: new Map(), told: index * 2 };
  });
}

/** Another choice of the rep's shops on each weekday. */
function stopsOn({ stops, perDay }: Round, day: number): Row[] {
  // The start moves on by two shops each weekday and wraps round. With 7 shops and 5 a day,
  // Wednesday starts at index 6 and goes on with 0, 1, 2 and 3. The same weekday gives the same
  // shops again.
  const first = (weekdayOf(day) * 2) % stops.length;
  return [...stops.slice(first), ...stops.slice(0, first)].slice(0, perDay);
}

function planRoutes({ write, random }: Trade, round: Round, today: number): void {
  const route = (day: number, when: { weekday: number | null; route_date: string | null }) => {
    const zone_name = ZONES[(weekdayOf(day) - 1) % ZONES.length];
    const { id } = write.put('agent_routes', {
      ...{ id: random.id(), store_id: round.shop.outlet.id, agent_user_id: round.rep, zone_name },
      ...when,
    });
    stopsOn(round, day).forEach((stop, index) => {
      const planned = { sequence: index + 1, planned_time: TIMES[index % TIMES.length] };
      write.put('agent_route_stops', { id: random.id(), route_id: id, customer_id: stop.id, ...planned });
    });
  };
  for (let day = today; day < today + 7 * DAY; day += DAY) {
    if (weekdayOf(day) < 7) route(day, { weekday: weekdayOf(day), route_date: null });
  }
  // Nobody drives on Sundays, but whoever tries the demo on one finds a route.
  if (weekdayOf(today) === 7) route(today, { weekday: null, route_date: isoOf(today).slice(0, 10) });
}

/** Into the van before the day begins: from the warehouse, or from the shop's floor what is missing there. */
function load(
  trade: Trade,
  { shop, vanId }: Round,
  time: number,
  goods: readonly { id: string; units: number }[],
): void {
  const { store, write, random } = trade;
  const storeId = shop.outlet.id;
  const warehouse = store.all('inventory_locations').find((place) => place.code === 'tema')?.id;
  const at = isoOf(time);
  trade.setClock(new Date(time));
  const reference = { type: 'transfer', id: random.id() };
  const what = { storeId, type: 'transfer', reason: 'Van load', reference, by: shop.team.storekeeper, at };
  for (const { id: productId, units } of goods) {
    // The whole amount has to come from one place. With 10 in the warehouse and 30 on the floor,
    // 12 are taken from the floor; if neither holds 12, the product stays behind.
    const from = [String(warehouse), floorOf(store, storeId) ?? ''].find(
      (place) => balanceAt(store, storeId, productId, place) >= units,
    );
    if (!from) continue;
    // Two movements of equal size, out of one place and into the van, keep the outlet's total as
    // it was.
    moveStock(write, store, { ...what, id: random.id(), productId, locationId: from, change: -units });
    moveStock(write, store, { ...what, id: random.id(), productId, locationId: vanId, change: units });
  }
}

function loadVan(trade: Trade, round: Round, day: number): void {
  const packOf = (product: Stocked) => product.pack?.size ?? 12;
  // Low is less than a pack, or less than 8 if the pack is larger: a pack of 6 is refilled at 5, a
  // pack of 24 at 7.
  const isLow = (product: Stocked) =>
    balanceAt(trade.store, round.shop.outlet.id, product.id, round.vanId) < Math.min(8, packOf(product));
  // Goods are topped up on Mondays, and on every workday until the counter reaches eleven. Each
  // low product gets one pack, so it can still run out before the next Monday.
  const low = weekdayOf(day) === 1 || round.told < STORIES.length ? round.shop.products.filter(isLow) : [];
  load(
    trade,
    round,
    day + 7 * HOUR,
    low.map((product) => ({ id: product.id, units: packOf(product) })),
  );
  loadOrders(trade, round, day + 7.25 * HOUR, day);
}

const linesOf = ({ store }: Trade, sale: Row) =>
  store.ofOutlet('sale_items', String(sale.store_id)).filter((line) => line.sale_id === sale.id);

/** The booked orders of the day's stops come along. */
function loadOrders(trade: Trade, round: Round, time: number, day: number): void {
  for (const stop of stopsOn(round, day)) {
    const order = round.open.get(stop.id);
    // Only an order paid on delivery needs goods; a debt on account is settled with money alone.
    // An order that stays open is loaded again each time its shop is on the day's list.
    if (order?.payment_method !== 'cod') continue;
    const goods = linesOf(trade, order).map((line) => ({
      id: String(line.product_id),
      units: Number(line.base_quantity),
    }));
    load(trade, round, time, goods);
  }
}

interface Day {
  forgetsToEnd: boolean;
  day: number;
  end: number;
  address: string;
}

function workDay(trade: Trade, round: Round, { day, end, address, forgetsToEnd }: Day): void {
  const { random } = trade;
  const due = round.due?.day === day ? [round.due.stop] : [];
  // The due stop goes first, is never skipped and is taken out of the usual list, so it is not
  // visited twice. Each of the others is left out with a chance of 12 in 100.
  const stops = [...due, ...stopsOn(round, day).filter((stop) => !due.includes(stop) && !random.chance(0.12))];
  const began = day + STARTS_AT + random.between(0, 25) * MINUTE;
  const isForgotten = (weekdayOf(day) === 4 && random.chance(0.3)) || forgetsToEnd;
  const ended = isForgotten
    ? { checkout_at: isoOf(day + DAY - MINUTE), checkout_kind: 'inferred' }
    : { checkout_at: isoOf(end), checkout_kind: 'self' };
  trade.setClock(new Date(began));
  beDuty(trade, round, began, { status: 'checked_out', ...ended });
  // A visit begins after the one before has ended. With a start at 08:25, six stops and the
  // longest draws, the last one runs from 14:50 to 15:28, still before the checkout at 16:00. More
  // stops or longer drives could break that.
  let time = began + 20 * MINUTE;
  for (const stop of stops) {
    const minutes = random.between(12, 38);
    visit(trade, round, stop, { start: time, end: time + minutes * MINUTE, address });
    time += (minutes + random.between(12, 35)) * MINUTE;
  }
}

function beDuty({ write, random }: Trade, { rep, shop }: Round, began: number, state: Row): void {
  const { id: store_id, merchant_id, latitude, longitude } = shop.outlet;
  write.put('agent_duty_sessions', {
    ...{ id: random.id(), store_id, merchant_id, agent_user_id: rep, checkin_at: isoOf(began), undo_used: false },
    ...{ checkin_latitude: latitude, checkin_longitude: longitude, created_at: isoOf(began) },
    ...state,
  });
}

interface Stay {
  start: number;
  /** Still there without one. */
  end?: number;
  address: string;
}

function visit(trade: Trade, round: Round, stop: Row, { start, end, address }: Stay): void {
  const { write, random } = trade;
  const { outlet } = round.shop;
  const at = new Date(start + 5 * MINUTE);
  const id = random.id();
  const open = round.open.get(stop.id);
  const told: Story = STORIES[round.told++ % STORIES.length] ?? 'sale';
  const isOrdering = round.due?.stop === stop && start > round.due.day;
  // The due order overrides the cycle. The cheque takes the visit that brings the counter to 61,
  // where the cycle would give 'shelf' (60 leaves 5), if nothing is open there. So a round gets
  // one cheque at most.
  const story: Story = isOrdering ? 'order' : round.told === 61 && !open ? 'cheque' : told;
  const canSettle = open && (open.payment_method !== 'cod' || holds(trade, round, open));
  // Nothing came of the visit: either the story is 'none' and there was nothing to settle, or an
  // order could not be handed over.
  const isBlank = (story === 'none' && !open) || (open && !canSettle);
  trade.setClock(new Date(start));
  write.put('agent_visits', {
    ...{ id, store_id: outlet.id, merchant_id: outlet.merchant_id, agent_user_id: round.rep, customer_id: stop.id },
    ...{ status: end ? 'ended' : 'active', started_at: isoOf(start), ended_at: end ? isoOf(end) : null },
    ...{ start_latitude: stop.latitude, start_longitude: stop.longitude, created_at: isoOf(start) },
    ...(end && { end_latitude: stop.latitude, end_longitude: stop.longitude }),
    checkin_distance_meters: random.between(3, 45),
    unproductive_reason: isBlank && end ? random.pick(REASONS) : null,
  });
  if (!end) return;
  // The order stays in `open` for a later visit. Going on to the story could put a second order
  // over it, as the map holds one entry per customer.
  if (open && !canSettle) return;
  if (open) {
    // Removed before the story is told, because the story may put a new entry under the same
    // customer.
    round.open.delete(stop.id);
    if (open.payment_method === 'cod') handOver(trade, round, open, id, at);
    else {
      const debt = { ...open, transaction_id: open.id, amount_cents: open.total_cents };
      payDebt(trade, debt, { recorded_by: round.rep, visit_id: id }, at);
    }
  }
  // Nine minutes after the start. The shortest visit on a past day lasts 12, so the story still
  // falls inside it.
  tell(trade, round, stop, { story, visitId: id, at: new Date(at.getTime() + 4 * MINUTE), address });
}

function tell(
  trade: Trade,
  round: Round,
  customer: Row,
  { story, visitId, at, address }: { story: Story; visitId: string; at: Date; address: string },
): void {
  const { random } = trade;
  const visit = { id: visitId, vanId: round.vanId };
  const sold = (method: string, isOrder = false) =>
    sell(trade, round.shop, at, { customer, method, isOrder, leastLines: isOrder ? 4 : 2, visit });
  if (story === 'sale') sold(random.pick(['cash', 'cash', 'mobile_money']));
  if (story === 'account') keepOpen(round, sold('on_account'));
  if (story === 'cheque') {
    const sale = sold('cheque');
    if (sale) recordCheque(trade, round.shop, sale, { bank: 'gcb', dueInDays: 7 });
  }
  if (story === 'order') {
    const order = sold('cod', true);
    if (order) leaveUnpaid(trade, order);
    keepOpen(round, order);
  }
  const activity = activityOf(trade, round, customer, story, address);
  if (!activity) return;
  trade.write.put('agent_visit_activities', {
    ...{ id: random.id(), store_id: round.shop.outlet.id, visit_id: visitId, agent_user_id: round.rep },
    ...{ ...activity, created_at: at.toISOString() },
  });
}

function keepOpen(round: Round, sale: Row | undefined): void {
  if (sale) round.open.set(sale.customer_id, sale);
}

function activityOf({ random }: Trade, { shop }: Round, customer: Row, story: Story, address: string) {
  // These draws are made for every story told, even for a sale, which needs none of them. Moving
  // them into the branches would shift the draws that follow and change the rest of the weeks.
  const products = [random.pick(shop.products), random.pick(shop.products)];
  const photoUrls = [`${address}/media/demo/${random.pick(SHELF_PHOTOS)}`];
  if (story === 'shelf') {
    const built = buildMerchandisingPayload({ productIds: products.map(({ id }) => id), photoUrls });
    return built.ok && { activity_type: 'merchandising', payload: { ...built.payload } };
  }
  if (story === 'count') {
    const lines = products.map((product) => ({
      ...{ product_id: product.id, name: product.name, uom_id: product.pieceId, uom_name: 'Piece' },
      qty: random.between(2, 30),
    }));
    const built = buildStockCountPayload({ lines });
    return (
      built.ok && { activity_type: 'stock_count', payload: { lines: built.payload.lines.map((line) => ({ ...line })) } }
    );
  }
  if (story !== 'feedback') return undefined;
  const coords = { latitude: Number(customer.latitude), longitude: Number(customer.longitude) };
  const notes = 'Another supplier sells soap for less';
  const built = buildFeedbackPayload({ outcome: 'no_order', coords, photoUrls, notes, competitorPriceCents: 850 });
  return built.ok && { activity_type: 'feedback', payload: { ...built.payload } };
}

/** What is to be paid at the door stands on the customer's account until then. */
export function leaveUnpaid({ store, write }: Trade, sale: Row): void {
  const id = String(sale.id);
  write.put('transactions', {
    id,
    payment_status: 'pending',
    metadata: { ...asInput(sale.metadata), amountReceivedCents: 0 },
  });
  // The full total goes on the account as a debit. `handOver` later posts the same amount with a
  // minus, so an order of 80.00 takes the account up by 8000 and down again.
  postCredit(write, store, {
    id: codBookingDebitIdForSale(id),
    customer_id: sale.customer_id,
    store_id: sale.store_id,
    transaction_id: id,
    amount_cents: sale.total_cents,
    type: 'debit',
    notes: `Cash on delivery sale ${id}`,
    recorded_by: sale.cashier_id,
    created_at: sale.created_at,
  });
}

/** Others may have bought what was loaded for an order. */
const holds = (trade: Trade, { vanId, shop }: Round, order: Row): boolean =>
  linesOf(trade, order).every(
    (line) => balanceAt(trade.store, shop.outlet.id, String(line.product_id), vanId) >= Number(line.base_quantity),
  );

/** The booked goods leave the van against their money. */
function handOver(trade: Trade, { rep, vanId }: Round, order: Row, visitId: string, time: Date): void {
  const { store, write, random } = trade;
  const id = String(order.id);
  const at = time.toISOString();
  trade.setClock(time);
  // The id is derived from the sale and not drawn, so this entry can be found again from the order
  // alone.
  postCredit(write, store, {
    id: codCollectCreditIdForSale(id),
    customer_id: order.customer_id,
    store_id: order.store_id,
    transaction_id: id,
    visit_id: visitId,
    amount_cents: -Number(order.total_cents),
    type: 'payment',
    notes: COD_COLLECTED_NOTE,
    recorded_by: rep,
    created_at: at,
  });
  markPaid(write, store, id, at);
  const movements = linesOf(trade, order).map((line) => ({
    adjustment_id: random.id(),
    product_id: line.product_id,
    quantity_change: -Number(line.base_quantity),
    location_id: vanId,
  }));
  // The order was created at its booking, but the goods leave only now, so the date is replaced
  // for the stock movements.
  moveSaleStock(write, store, { ...order, created_at: at }, movements, 'sale');
  const sale = store.get('sales', id);
  const stock = { stock_captured_at: at };
  // Both rows are read from the store again, because the order in the round was kept from its
  // booking and its transaction has been changed since. The new key is added to what is there.
  write.put('sales', { id, fulfillment_visit_id: visitId, source: { ...asInput(sale?.source), ...stock } });
  write.put('transactions', { id, metadata: { ...asInput(store.get('transactions', id)?.metadata), ...stock } });
  advanceOrder(write, store, id, stepOf({ fulfillment_status: 'delivered', delivered_at: at }));
}

/** Every Friday the reps hand in their cash, and two of them have counted their vans. One count waits for its review. */
function countVans(trade: Trade, rounds: readonly Round[], lastFriday: number): void {
  const money = moneyOf(trade.store, String(rounds[0]?.shop.outlet.id));
  const cutoff = lastFriday + COUNTED_AT;
  for (const [index, round] of rounds.entries()) {
    const isCounting = index < 2;
    // Reps who count hand in the weeks ending three, two and one Fridays before; the cash of their
    // newest week is counted with the van. The others hand in that week too.
    for (const weeksAgo of isCounting ? [3, 2, 1] : [3, 2, 1, 0]) {
      handInCash(trade, round, { cutoff: cutoff - weeksAgo * 7 * DAY, money });
    }
    // The hand-ins have moved the clock back, so it is set to this Friday again before the count.
    trade.setClock(new Date(cutoff));
    if (!isCounting) continue;
    const count = countVan(trade, round, cutoff, { isHasty: index === 1 });
    if (index === 0) closeCount(trade.write, trade.store, count, round.shop.outlet.owner_id);
  }
}

/** Somebody who is in a hurry counts two too few, and is 5.00 short. */
function countVan(trade: Trade, { rep, vanId, shop }: Round, time: number, { isHasty }: { isHasty: boolean }): Row {
  const { store, write, random } = trade;
  const [storeId, cutoff] = [shop.outlet.id, isoOf(time)];
  const place = { store_id: storeId, location_id: vanId, rep_user_id: rep, count_cutoff: cutoff };
  // Asked with zeros, as only the expected figures are wanted here. The count recorded below is
  // made up from them.
  const { cashExpectedCents, lines } = figuresOf(store, place, new Map(shop.products.map(({ id }) => [id, 0])));
  const held = lines.filter(({ expected }) => expected > 0);
  // The first product with more than 2 expected, so that a count two short stays above zero: 3
  // becomes 1. If there is none, the goods are counted right even in a hurry.
  const miscounted = isHasty && held.find(({ expected }) => expected > 2);
  return recordVanCount(write, store, {
    ...{ id: random.id(), storeId, locationId: vanId, repUserId: rep, cutoff },
    counted: new Map(held.map((line) => [line.productId, line.expected - (line === miscounted ? 2 : 0)])),
    cashCountedCents: Math.max(0, cashExpectedCents - (isHasty ? 500 : 0)),
    notes: isHasty ? 'One carton was torn' : null,
  });
}

interface Handover {
  cutoff: number;
  money: ReturnType<typeof moneyOf>;
}

/**
 * Books a week that balances. The first call says zero, to learn what the books expect; the
 * second, under the same id, says that amount as both expected and counted. Each period ends where
 * the next one starts, so no day is left out between them.
 */
function handInCash(
  { store, write, random, setClock }: Trade,
  { rep, shop }: Round,
  { cutoff, money }: Handover,
): void {
  setClock(new Date(cutoff));
  const period = { period_start: isoOf(cutoff - 7 * DAY), period_end: isoOf(cutoff) };
  const count = { id: random.id(), storeId: shop.outlet.id, sellerId: rep };
  const said = { ...period, cash_expected_cents: 0, cash_counted_cents: 0 };
  const cents = Number(recordCashUp(write, store, { ...count, said }, money).server_expected_cents);
  const counted = { ...period, cash_expected_cents: cents, cash_counted_cents: cents };
  recordCashUp(write, store, { ...count, said: counted }, money);
}

/** The other reps are out already: one has sold something, and stands in the next shop. */
function startToday(trade: Trade, round: Round, today: number, now: number): void {
  // Eight o'clock, or two hours ago if that is earlier, but not before midnight. At 14:00 the day
  // began at 08:00, at 09:00 it began at 07:00, and at 01:00 it began at 00:00.
  const began = Math.max(today, Math.min(today + STARTS_AT, now - 2 * HOUR));
  const [first, second] = stopsOn(round, today);
  // A part of the time since the start, so both visits lie in the past at any hour. At 14:00 the
  // first runs from 09:12 to 11:00 and the second began at 12:48.
  const share = (part: number) => began + (now - began) * part;
  trade.setClock(new Date(began));
  beDuty(trade, round, began, { status: 'open' });
  // The cycle begins with a sale, so the first visit sells something unless an order there cannot
  // be handed over.
  round.told = 0;
  if (first) visit(trade, round, first, { start: share(0.2), end: share(0.5), address: '' });
  if (second) visit(trade, round, second, { start: share(0.8), address: '' });
}

function setGoals({ write, random }: Trade, { outlet }: Shop, rounds: readonly Round[], now: Date): void {
  const [first] = rounds;
  if (!first) return;
  // `Date.UTC` carries a negative month over, so in January the month before is December of the
  // last year.
  const firstOf = (monthsAgo: number) =>
    isoOf(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - monthsAgo, 1)).slice(0, 10);
  const goals = { attendance_pct: 95, visits_pct: 90, productive_pct: 70 };
  for (const month_start of [firstOf(1), firstOf(0)]) {
    const goalOf = (agent_user_id: string | null, columns: Row) =>
      write.put('agent_targets', { id: random.id(), store_id: outlet.id, month_start, agent_user_id, ...columns });
    goalOf(null, { sales_cents: 600_000, visits: 70, new_customers: 4, ...goals });
    goalOf(first.rep, { sales_cents: 1_500_000, visits: 120, new_customers: null });
  }
  const focus = first.shop.products.slice(1, 4);
  focus.forEach((product, index) => {
    // The first product has a revenue goal without a unit. The others aim at ten packs, written in
    // base units: a pack of 24 gives 240 with a factor of 24.
    const inPacks = index > 0 && product.pack;
    write.put('outlet_product_sales_targets', {
      ...{ id: random.id(), store_id: outlet.id, product_id: product.id, sort_order: index + 1 },
      metric_type: index === 0 ? 'revenue' : 'units',
      target_value: index === 0 ? 60_000 : (product.pack?.size ?? 12) * 10,
      target_uom_id: inPacks ? product.packId : null,
      target_uom_name: inPacks ? inPacks.unit : null,
      conversion_factor: inPacks ? inPacks.size : 1,
    });
  });
}
