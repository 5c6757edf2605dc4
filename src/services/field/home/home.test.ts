/*
 * Checks the rep's home against rows written straight into the local tables, from which the
 * expected sums can be worked out by hand. Small helpers insert visits, sales and shops that
 * belong to the signed-in rep by default, and a case overrides just the fields it is about. The
 * cases cover money and stops on a day with a route, returns and pack sizes in goals, the nearest
 * shops, and a day without a route.
 */
import { expect, it } from 'vitest';
import { localDateKey } from '@/lib/field/workdays';
import { checkoutLedgerRowId } from '@/lib/sales/recording/ledger-rows';
import { loadFieldRepOutstanding } from '@/services/field/outstanding';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { buildFieldHome, loadNearestShops } from '.';

const { storeId, rep } = TINY;
withSignedInCashier();

/**
 * One moment serves for the rows and for the home that is built, so a run close to midnight can't
 * put them on different days.
 */
const now = new Date();
const at = now.toISOString();
const visit = (id: string, customer_id: string, more = {}) =>
  insertRow('agent_visits', {
    ...{ id, customer_id, store_id: storeId, agent_user_id: rep.id, status: 'ended', started_at: at, ended_at: at },
    ...more,
  });
/**
 * Without a visit_id this is a sale at the till, which is found by its cashier. The fields in
 * `more` come last and win over the defaults.
 */
const sale = (id: string, customer_id: string, more = {}) =>
  insertRow('sales', {
    ...{ id, customer_id, store_id: storeId, cashier_id: rep.id, total_cents: 10_000, placed_at: at },
    ...{ fulfillment_status: 'not_required', ...more },
  });
const shop = (id: string, more = {}) =>
  insertRow('customers', { id, store_id: storeId, name: id, is_active: 1, primary_owner_id: rep.id, ...more });

it('adds up a rep’s day: money for a sale counts once, and nobody else’s sales do', async () => {
  goOffline();
  for (const id of ['Ama', 'Kofi', 'Yaa']) await shop(id, { credit_balance_cents: id === 'Yaa' ? 4000 : 0 });
  await shop('Others', { primary_owner_id: 'colleague', credit_balance_cents: 9000 });
  await insertRow('agent_routes', { id: 'r', store_id: storeId, agent_user_id: rep.id, route_date: localDateKey(now) });
  // "Gone" has no customer row, so its stop has to survive without a shop behind it.
  for (const [sequence, customer_id] of ['Yaa', 'Ama', 'Gone'].entries()) {
    await insertRow('agent_route_stops', { id: `stop${sequence}`, route_id: 'r', customer_id, sequence });
  }
  // No agent_user_id is given, so this is a goal for the whole outlet, and the rep is measured by
  // it too.
  await insertRow('agent_targets', {
    ...{
      id: 't',
      store_id: storeId,
      month_start: `${localDateKey(now).slice(0, 7)}-01`,
      visits: 10,
      sales_cents: 50_000,
    },
  });

  await visit('v1', 'Ama');
  await visit('v2', 'Kofi');
  // A colleague at the same shop on the same day: neither this visit nor the sale on it below may
  // reach the rep's figures.
  await visit('theirs', 'Ama', { agent_user_id: 'colleague' });
  await sale('by cheque', 'Ama', { visit_id: 'v1' });
  const money = { store_id: storeId, amount_cents: -10_000, created_at: at };
  const cheque = { type: 'cheque', cheque_details: '{"status":"cleared"}', transaction_id: 'by cheque' };
  // The cheque pays the sale of visit v1 but was taken on v2, so the link has to be found across
  // the day's visits and not within one.
  await insertRow('credit_transactions', { id: 'cheque', customer_id: 'Ama', visit_id: 'v2', ...money, ...cheque });
  // Money for an older debt names the sale with which it came.
  await insertRow('credit_transactions', {
    id: checkoutLedgerRowId('by cheque', 'debt-cleared'),
    transaction_id: 'by cheque',
    customer_id: 'Ama',
    visit_id: 'v1',
    type: 'payment',
    ...money,
  });
  await sale('at the till', 'Kofi', { total_cents: 2500 });
  // Still open, so its 700 goes to what is booked and stays out of the money.
  await sale('booked', 'Kofi', { visit_id: 'v2', fulfillment_status: 'placed', total_cents: 700 });
  // Ordered long ago and delivered on today's visit: its 300 counts as money today, though it was
  // placed outside this week.
  const ordered = { visit_id: 'long ago', placed_at: '2024-01-05T10:00:00.000Z', total_cents: 300 };
  await sale('handed over', 'Ama', { ...ordered, fulfillment_visit_id: 'v1', fulfillment_status: 'delivered' });
  await sale('another rep’s', 'Ama', { visit_id: 'theirs', cashier_id: 'colleague' });
  await sale('cancelled', 'Ama', { visit_id: 'v1', lifecycle_status: 'cancelled' });

  const home = await buildFieldHome({ storeId, agentUserId: rep.id, now });
  // Money is 10,000 by cheque, 2,500 at the till and 300 handed over. Collected is the cheque and
  // the older debt, 10,000 each.
  expect(home.today).toMatchObject({ visitsToday: 2, moneyCents: 12_800, collectedCents: 20_000, bookedCents: 700 });
  // Ama's 10,300 is the cheque sale and the order handed over. Beside it stands just the 10,000
  // for the older debt, since the cheque is already in the sale. Yaa had no visit, so what was
  // sold there is null and not 0.
  expect(home.route.stops.map((stop) => [stop.name, stop.status, stop.soldCents, stop.collectedCents])).toEqual([
    ['Yaa', 'current', null, 0],
    ['Ama', 'done', 10_300, 10_000],
    ['Shop not on this device', 'upcoming', null, 0],
  ]);
  expect(home.nextStop).toMatchObject({
    source: 'today',
    shops: [{ name: 'Yaa', balanceCents: 4000 }, { name: 'Ama' }],
  });
  // Accounts go by the date of the order, so Ama's 300 from 2024 is missing here. Kofi's 3,200 is
  // 2,500 and the open 700, which also makes the status "delivering".
  expect(home.topAccounts.map(({ name, salesCents, status }) => [name, salesCents, status])).toEqual([
    ['Ama', 10_000, 'reorder'],
    ['Kofi', 3200, 'delivering'],
  ]);
  expect(home.targets.items.find(({ id }) => id === 'monthly_sales')).toMatchObject({ actual: 12_800, goal: 50_000 });

  // The colleague's shop owes 9,000, which is not for this rep to collect.
  const owed = await loadFieldRepOutstanding({ storeId, agentUserId: rep.id });
  expect(owed.tickets.map(({ customerName, dueCents }) => [customerName, dueCents])).toEqual([['Yaa', 4000]]);
});

it('takes what came back off the goals in money, and reads a goal in what its pack holds now', async () => {
  const [cocoa] = TINY.products;
  const line = { product_id: cocoa.id, product_name: 'Cocoa' };
  await sale('sold', 'Ama', { total_cents: 1500 });
  await insertRow('sale_items', {
    id: 'out',
    sale_id: 'sold',
    ...line,
    quantity: 3,
    base_quantity: 3,
    subtotal_cents: 1500,
  });
  await sale('back', 'Ama', { total_cents: -500 });
  // The returned line has a subtotal of 0 and carries its value in the metadata, so a sum of
  // subtotals alone would give 1,500 and not 1,000.
  const back = { quantity: -1, base_quantity: -1, subtotal_cents: 0, metadata: '{"valueCents":500}' };
  await insertRow('sale_items', { id: 'in', sale_id: 'back', ...line, ...back });
  const goal = { store_id: storeId, product_id: cocoa.id, target_value: 240 };
  await insertRow('outlet_product_sales_targets', { ...goal, id: 'money', metric_type: 'revenue', sort_order: 1 });
  const pack = { target_uom_id: 'ctn', target_uom_name: 'Carton', conversion_factor: 24 };
  await insertRow('outlet_product_sales_targets', {
    ...goal,
    ...pack,
    id: 'units',
    metric_type: 'units',
    sort_order: 2,
  });
  // The goal was saved with 24 to the carton and the product now has 48. The second goal below
  // must follow the product.
  await insertRow('product_uom_stacks', { id: 'ctn', product_id: cocoa.id, uom_id: 'ctn', conversion_factor: 48 });
  const { focusProducts, salesMix } = await buildFieldHome({ storeId, agentUserId: rep.id, now });
  expect(salesMix.totalCents).toBe(1000);
  expect(focusProducts.items).toMatchObject([{ actual: 1000 }, { conversionFactor: 48, uomName: 'Carton' }]);
});

it('offers the shops around the rep, whatever their names', async () => {
  const here = { latitude: 5.55, longitude: -0.2 };
  // These 70 names fill the 60 places of a book read by name, so "Zongo" would be cut off unless
  // distance is applied before the limit.
  for (let at = 0; at < 70; at += 1) await shop(`A${at}`, { latitude: 5.6 + at / 100, longitude: -0.2 });
  await shop('Zongo', { latitude: 5.551, longitude: -0.2 });
  await shop('No pin');
  const near = await loadNearestShops({ storeId, agentUserId: rep.id }, here);
  // Zongo is 0.001 degrees away and A0 0.05. The pool stops at 24 shops.
  expect([near.length, ...near.slice(0, 2).map(({ name }) => name)]).toEqual([24, 'Zongo', 'A0']);
});

it('offers the whole book on a day without a route', async () => {
  await shop('yam seller');
  await shop('Baker');
  await shop('Closed', { is_active: 0 });
  const { nextStop, sparkline } = await buildFieldHome({ storeId, agentUserId: rep.id, now });
  expect(nextStop.source).toBe('book');
  expect(nextStop.shops.map(({ name }) => name)).toEqual(['Baker', 'yam seller']);
  // With no visit or sale from before this week there is nothing to compare with, and that must
  // read as null rather than 0.
  expect(sparkline.priorDayCents).toBeNull();
});
