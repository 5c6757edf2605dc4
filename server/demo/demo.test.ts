/*
 * Seeds whole demo stores at fixed times and checks that the books agree with each other. Most
 * checks filter for the rows that break a rule and expect an empty list, so that a failure shows
 * the offending rows. The first test compares stock, debts, sales, barcodes and pictures, each
 * total being added up again from its single entries. The second looks at the sales reps on two
 * different weekdays, and the third starts at night, when much of the day's work still lies ahead.
 */
import { existsSync } from 'node:fs';
import { expect, it } from 'vitest';
import { balanceEffect, chequeStatus } from '../books/money/credit';
import { daysAsked, reconcile } from '../books/money/reconciliation';
import { balanceAt } from '../books/stock/stock';
import type { Row } from '../data/rows';
import { Store } from '../data/store';
import { asInput } from '../http/input';
import { DEMO_PICTURES } from '../http/media';
import { seedDemo } from '.';
import { SALES_REP } from './people';

/**
 * Groups rows by a text key and adds up one number per group. A key without rows is missing from
 * the map, not 0, so callers supply their own default where they need one.
 */
const sumBy = (rows: readonly Row[], key: (row: Row) => string, amount: (row: Row) => number) => {
  const sums = new Map<string, number>();
  for (const row of rows) sums.set(key(row), (sums.get(key(row)) ?? 0) + amount(row));
  return sums;
};

it('gives the demo merchant books that add up', async () => {
  // The clock stands still, so the dates expected below are exact and don't depend on the day of
  // the run.
  const now = new Date('2026-03-04T13:00:00.000Z');
  const store = new Store({ now: () => now });
  seedDemo(store);

  // Stock is kept per store, product and location; leaving one out of the key would merge separate
  // balances.
  const place = (row: Row) => `${row.store_id}:${row.product_id}:${row.location_id}`;
  const moved = sumBy(store.all('inventory_adjustments'), place, (row) => Number(row.quantity_change));
  const balances = store.all('inventory_balances');
  // A balance has to equal the sum of its adjustments and may not be below zero.
  expect(
    balances.filter((row) => row.quantity_base !== moved.get(place(row)) || Number(row.quantity_base) < 0),
  ).toEqual([]);
  // The filter above can't see a place that has adjustments but no balance; equal counts rule that
  // out.
  expect(balances).toHaveLength(moved.size);

  const owed = sumBy(store.all('credit_transactions'), (row) => String(row.customer_id), balanceEffect);
  const customers = store.all('customers');
  // A customer without entries is missing from the sums and must have a balance of 0.
  expect(customers.filter((row) => row.credit_balance_cents !== (owed.get(String(row.id)) ?? 0))).toEqual([]);
  expect(customers.filter((row) => Number(row.credit_balance_cents) > 0).length).toBeGreaterThan(3);

  const lines = sumBy(
    store.all('sale_items'),
    (row) => String(row.sale_id),
    (row) => Number(row.subtotal_cents),
  );
  // Rows with a negative total are left out, so the sums below cover plain sales.
  const sales = store.all('sales').filter((row) => Number(row.total_cents) >= 0);
  // Lines are added up before the discount, so it goes back on: a total of 900 with 100 off must
  // match lines of 1,000.
  const goodsOf = (row: Row) => Number(row.total_cents) + Number(row.discount_cents);
  expect(sales.filter((row) => goodsOf(row) !== lines.get(String(row.id)))).toEqual([]);
  expect(sales.filter((row) => Number(row.discount_cents) > 0)).toHaveLength(1);
  expect(sales.filter((row) => row.buyer_payment_status === 'partially_paid')).toHaveLength(1);
  const unpaid = sales.filter((row) => row.store_funds_status !== 'received' && row.lifecycle_status !== 'cancelled');
  const offDebts = store.all('credit_transactions').filter((row) => String(row.notes).startsWith('Return:'));
  // Returns are posted as negative amounts, and subtracting them gives a positive sum to take off
  // the debt.
  const returned = offDebts.reduce((sum, row) => sum - Number(row.amount_cents), 0);
  const debt = unpaid.reduce((sum, row) => sum + Number(row.total_cents) - Number(row.amount_paid_cents), 0);
  // Of the earlier balances, a wallet has paid 50.00 since.
  const [earlierBalances, storeCredit] = [60_500 - 5000, 18_500];
  // What customers owe is worked out twice, from sales and from account entries. The opening debts
  // of 42,000 and 18,500 make 60,500, less the 5,000 paid; the credit of 15,000 and 3,500 makes
  // 18,500. Together these move the debt from sales by 37,000.
  expect(debt - returned + earlierBalances - storeCredit).toBe(
    [...owed.values()].reduce((sum, cents) => sum + cents, 0),
  );
  const onAccount = store.all('transactions').filter((row) => row.payment_method === 'on_account');
  expect(new Set(onAccount.map((row) => row.payment_status))).toEqual(
    new Set(['pending', 'partially_refunded', 'completed', 'cancelled']),
  );
  const cheques = store.all('credit_transactions').filter((row) => row.type === 'cheque');
  // The listed cheques end as cleared, bounced, cancelled, deposited and pending, which makes
  // five.
  expect(new Set(cheques.map(chequeStatus)).size).toBe(5);

  const times = sales.map((row) => String(row.placed_at)).sort();
  // Ninety days before the fourth of March.
  expect(times[0]?.slice(0, 10)).toBe('2025-12-04');
  expect(times.at(-1)?.slice(0, 10)).toBe('2026-03-04');
  // A result of -1 means that the newest sale is earlier than now, not at the same moment.
  expect(times.at(-1)?.localeCompare(now.toISOString())).toBe(-1);

  const barcodes = store.all('products').map((row) => String(row.barcode));
  // The check digit has weight 1, so a valid code adds up to a multiple of ten: 6031000000114
  // gives 16 + 4 = 20.
  const isValid = (code: string) =>
    /^\d{13}$/.test(code) &&
    [...code].reduce((sum, digit, index) => sum + Number(digit) * (index % 2 ? 3 : 1), 0) % 10 === 0;
  // Counting distinct valid codes catches both a wrong digit and a duplicate.
  expect(new Set(barcodes.filter(isValid)).size).toBe(barcodes.length);

  // Turns the address a client would ask for into a path on disk, to see that the picture is
  // there.
  const pictures = store.all('products').map((row) => String(row.image_url).replace('/media/demo', DEMO_PICTURES));
  expect(pictures.filter((file) => !existsSync(file))).toEqual([]);

  // In every part of the books there is something to look into, and not too much of it.
  const outlets = store.all('stores').filter(({ name }) => name.startsWith('Adom Wholesale'));
  const reports = outlets.map((outlet) => reconcile(store, outlet, daysAsked(store, outlet, null), async () => {}));
  const checked = (await Promise.all(reports)).flatMap(({ issues }) => issues);
  const areas = ['customers', 'devices', 'money', 'sales', 'stock'];
  expect([...new Set(checked.map(({ area }) => area))].sort()).toEqual(areas);
  expect(checked.length).toBeLessThan(30);
});

// The first time is a Friday afternoon, the second a Sunday just after midnight UTC, when hardly
// anything of the day has happened.
it.each(['2026-03-06T13:00:00.000Z', '2026-03-08T00:20:00.000Z'])('has sales reps on the road at %s', (time) => {
  const now = new Date(time);
  const store = new Store({ now: () => now });
  seedDemo(store, 'http://localhost:3001');
  const today = time.slice(0, 10);
  const [rep] = store.all('users').filter((user) => user.phone === SALES_REP.phone);
  const visits = store.all('agent_visits');
  const isOf = (row: Row) => row.agent_user_id === rep?.id;
  // The rep's own route for today must be untouched. A timestamp of today sorts after the bare
  // date, so comparing the strings is enough.
  expect(visits.filter((visit) => isOf(visit) && String(visit.started_at) >= today)).toEqual([]);
  expect(visits.filter((visit) => visit.status === 'active').length).toBeGreaterThan(0);
  // A visit still going on has no end, so its start is checked instead.
  expect(visits.filter((visit) => String(visit.ended_at ?? visit.started_at) > time)).toEqual([]);

  const weekday = now.getUTCDay();
  // A route counts if it has today's date or today's weekday. Sunday is 0 and is barred from the
  // weekday match, so on that day the route needs the date itself.
  const route = store
    .all('agent_routes')
    .find((row) => isOf(row) && (row.route_date === today || (row.weekday === weekday && weekday > 0)));
  const stops = store.all('agent_route_stops').filter((stop) => stop.route_id === route?.id);
  const isDue = (sale: Row) => stops.some((stop) => stop.customer_id === sale.customer_id);
  // Orders taken on a visit, not yet delivered, from customers on today's route.
  const due = store.all('sales').filter((sale) => sale.visit_id && sale.fulfillment_status === 'placed' && isDue(sale));
  expect(stops.length).toBeGreaterThan(3);
  expect(due.length).toBeGreaterThan(0);
  const van = store.all('inventory_locations').find((place) => place.assigned_user_id === rep?.id);
  const isShort = ({ store_id, product_id, base_quantity }: Row) =>
    balanceAt(store, String(store_id), String(product_id), String(van?.id)) < Number(base_quantity);
  const ordered = store.all('sale_items').filter((line) => due.some((sale) => sale.id === line.sale_id));
  // The van must already carry enough for the ordered lines, or the rep could not hand them over.
  expect(ordered.filter(isShort)).toEqual([]);

  const counts = store.all('van_settlements').map((count) => `${count.status} ${count.cash_variance_cents}`);
  expect(counts.sort()).toEqual(['confirmed 0', 'pending_review -500']);
  // A variance of 0 becomes an empty list and vanishes, which leaves the one line that was two
  // short.
  const miscounted = store.all('van_settlement_lines').flatMap((line) => line.variance || []);
  expect(miscounted).toEqual([-2]);
  const photos = store.all('agent_visit_activities').flatMap((row) => asInput(row.payload).photo_urls ?? []);
  const files = photos.map((photo) => String(photo).replace('http://localhost:3001/media/demo', DEMO_PICTURES));
  expect(files.length).toBeGreaterThan(10);
  expect(files.filter((file) => !existsSync(file))).toEqual([]);
});

// At three in the morning, stock movements planned for later in the day would carry a time after
// now.
it('has no goods that are yet to come, though it starts at night', () => {
  const now = new Date('2026-03-04T03:00:00.000Z');
  const store = new Store({ now: () => now });
  seedDemo(store);
  const times = store.all('inventory_adjustments').map((row) => String(row.created_at));
  expect(times.filter((time) => time > now.toISOString())).toEqual([]);
});
