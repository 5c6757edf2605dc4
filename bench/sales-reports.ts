/**
 * A month's and a year's sales reports with the long history against the plain queries for the same figures, and how
 * long a sale waits that is rung up meanwhile.
 * Run: npx tsx bench/sales-reports.ts
 */
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { customRangeId } from '@/lib/reports/date-range-id';
import * as reports from '@/services/reports/sales';
import { paymentService } from '@/services/sales/tenders';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestInTurns, bestMs, judge } from './report';
import { OUTLET_ID, snapshotId } from './snapshot-data';

const MOST_RATIO = 3;
const MOST_WAIT_MS = 100;

/**
 * The numbered parameters are the outlet, the first day and the end. A query can repeat this
 * condition and still be given just three values. It expects the sales table under the alias s.
 */
const OF_PERIOD = 's.store_id = ?1 AND s.deleted_at IS NULL AND s.placed_at BETWEEN ?2 AND ?3';
/**
 * The same condition for the till's transactions, which go by created_at. `replace` changes the
 * first match, and there is just one.
 */
const OF_TILL = OF_PERIOD.replace('placed_at', 'created_at');
/** Whatever counts each sale once has to look for those that only the till's table has. */
const TILL_ONLY = `SELECT s.total_cents FROM transactions s WHERE ${OF_TILL} AND NOT EXISTS (SELECT 1 FROM sales WHERE id = s.id)`;
/**
 * Left joins keep the lines whose product or category no longer exists. They expect the lines
 * under the alias i.
 */
const GOODS = 'LEFT JOIN products p ON p.id = i.product_id LEFT JOIN product_categories c ON c.id = p.shelf_label_id';
/**
 * Joined to its lines, a sale of three lines appears three times; DISTINCT counts it once.
 */
const LINE_SUMS = 'SUM(i.quantity), SUM(i.subtotal_cents), COUNT(DISTINCT s.id)';
const TILL_LINES = `transactions s JOIN transaction_items i ON i.transaction_id = s.id ${GOODS} WHERE ${OF_TILL}`;
/**
 * The numbers in GROUP BY stand for the first three columns: day, cashier and payment method.
 */
const BY_DAY = `SELECT date(placed_at), cashier_id, payment_method, COUNT(*), SUM(total_cents) FROM sales s WHERE ${OF_PERIOD} GROUP BY 1, 2, 3`;

/**
 * Each loader takes the days of a report, so that `open` can pass any of them to loadSalesReport.
 */
type Load = (days: reports.SalesReportDays) => Promise<unknown>;

// biome-ignore format: a table
const REPORTS: [name: string, load: Load, ...plain: string[]][] = [
  ['payment mix', reports.listDayTotals, BY_DAY, TILL_ONLY],
  // It is compared with the period before.
  ['by cashier', reports.loadCashierReport, BY_DAY, TILL_ONLY, BY_DAY, TILL_ONLY],
  ['returns and discounts', reports.listReductions, `SELECT id FROM sales s WHERE ${OF_PERIOD} AND (total_cents < 0 OR discount_cents > 0)`, TILL_ONLY],
  ['by category', reports.listCategorySales, `SELECT c.name, ${LINE_SUMS} FROM sales s JOIN sale_items i ON i.sale_id = s.id ${GOODS} WHERE ${OF_PERIOD} GROUP BY 1`, TILL_ONLY],
  ['by hour', reports.listSalesByHour, `SELECT strftime('%H', placed_at), COUNT(*), SUM(total_cents) FROM sales s WHERE ${OF_PERIOD} GROUP BY 1`, TILL_ONLY],
  ['top customers', reports.listTopCustomers, `SELECT c.id, c.name, COUNT(*), SUM(total_cents), MAX(placed_at) FROM sales s LEFT JOIN customers c ON c.id = s.customer_id WHERE ${OF_PERIOD} GROUP BY s.customer_id`, TILL_ONLY],
  ['tax', reports.loadTaxRows, `SELECT value ->> 'code', SUM(value ->> 'cents') FROM sales s, json_each(tax_breakdown, '$.components') WHERE ${OF_PERIOD} GROUP BY 1`],
  ['top products', reports.getProductPerformance, `SELECT p.name, c.name, MAX(s.created_at), ${LINE_SUMS} FROM ${TILL_LINES} GROUP BY i.product_id`],
  ['category performance', reports.getCategoryPerformance, `SELECT c.name, ${LINE_SUMS} FROM ${TILL_LINES} GROUP BY 1`, 'SELECT shelf_label_id, COUNT(*), ?2, ?3 FROM products WHERE store_id = ?1 GROUP BY 1'],
  ['daily sales', reports.getDailySalesSummary, `SELECT date(created_at), COUNT(*), SUM(total_cents), SUM((SELECT SUM(quantity) FROM transaction_items WHERE transaction_id = s.id)) FROM transactions s WHERE ${OF_TILL} GROUP BY 1`],
];

console.log = console.info = () => {};
const { db } = await openLargeOutlet();
await addPastSales(db, 0, LONG_HISTORY);
/**
 * The parts add up to the tax set on each sale below: 312 + 52 + 52 = 416.
 */
const components = Object.entries({ VAT: 312, NHIL: 52, GETFUND: 52 }).map(([code, cents]) => ({
  code,
  name: code,
  cents,
}));
// Without a WHERE this reaches all sales, so the tax report and its plain query have components to
// unpack for each sale of the period.
await db.runAsync('UPDATE sales SET tax_cents = 416, tax_breakdown = ?', [JSON.stringify({ components })]);

const end = businessDateInTimezone(new Date());
/**
 * Both ends count: for 30 days the start lies 29 days before the end, hence 1 - days.
 */
const lastDays = (days: number) => ({ start: addCalendarDay(end, 1 - days), end });
const open = (load: Load, rangeId: string) => reports.loadSalesReport(OUTLET_ID, rangeId, load);

// A year's load takes longer than a month's, so it gets 2 rounds instead of 10.
for (const [name, load, ...plain] of REPORTS) {
  await compare(`${name}, a month`, load, plain, 30, 10);
  await compare(`${name}, a year`, load, plain, 365, 2);
  judge(
    '  a sale meanwhile waits longer by, ms',
    await longestWait(() => open(load, customRangeId(lastDays(365)))),
    MOST_WAIT_MS,
  );
}
// The widest range there is, without a plain query beside it: what matters here is that selling
// goes on.
judge(
  'a sale during "All time" waits longer by, ms',
  await longestWait(() => open(reports.listDayTotals, 'all')),
  MOST_WAIT_MS,
);

async function compare(what: string, load: Load, plain: string[], days: number, rounds: number): Promise<void> {
  const range = lastDays(days);
  // The days are compared as text. A bare start date sorts before the times of that day, and "T24"
  // sorts after "T23:59", so the last day is included whole. All plain queries get the same three
  // values, which is why the one on products selects ?2 and ?3 though it doesn't filter by them.
  const readPlainly = async () => {
    for (const sql of plain) await db.getAllAsync(sql, [OUTLET_ID, range.start, `${end}T24`]);
  };
  // Report and plain queries take turns, so that other work on the machine falls on both.
  const [plainMs, ms] = await bestInTurns(rounds, readPlainly, () => open(load, customRangeId(range)));
  judge(`${what}: ${ms.toFixed(0)} ms, plainly ${plainMs.toFixed(0)} ms, ratio`, ms / plainMs, MOST_RATIO);
}

async function sell(): Promise<void> {
  const cartItems = [
    { product_id: snapshotId('00000001', 7), product_name: 'Rice', quantity: 2, unit_price_cents: 1250 },
  ];
  const metadata = { store_id: OUTLET_ID, subtotal_cents: 2500, tax_cents: 0, total_cents: 2500, cartItems };
  const result = await paymentService.processPayment({ method: 'cash', amount: 2500, currency: 'GHS', metadata });
  if (!result.success) throw new Error(result.message);
}

/** Sales follow each other for as long as the report loads. Of two loads the better counts, of its sales the worst. */
async function longestWait(load: () => Promise<unknown>): Promise<number> {
  // What a sale takes with nothing else going on. It is subtracted at the end, so that only the
  // added wait is judged.
  const alone = await bestMs(5, sell);
  const worstOfOneLoad = async () => {
    // The flag is cleared in a callback, which can't run before the loop's first test. Even a very
    // short load is therefore measured with at least one sale.
    let [isLoading, worst] = [true, 0];
    const loading = load().finally(() => {
      isLoading = false;
    });
    while (isLoading) {
      // The timer is part of the timed work. While the report holds the thread the timer can't
      // fire, and that delay counts as waiting, just as it would for a cashier.
      worst = Math.max(worst, await bestMs(1, () => new Promise((due) => setTimeout(due)).then(sell)));
    }
    await loading;
    return worst;
  };
  // If the worst sales of the two loads took 70 and 55 ms and a sale alone takes 5, the result is
  // 50. A hiccup in one load is thus forgiven, a hold that comes back in both is not.
  return Math.min(await worstOfOneLoad(), await worstOfOneLoad()) - alone;
}
