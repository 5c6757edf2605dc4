/**
 * What opening the sales history costs as the history grows, a letter typed into its search, and opening
 * the undo wizard on a sale, also when the drawer has just been counted.
 * Run: npx tsx bench/history.ts
 */
import { groupItemsByDate } from '@/lib/dates/date-groups';
import { filterReportRows, searchTextOf } from '@/lib/orders/report/filters';
import { salesReconcileTickets } from '@/lib/sales/cover';
import { type OrderReportQuery, orderReportsService } from '@/services/orders/report';
import { withLinkedPaymentMoney } from '@/services/receivables/linked-money';
import { loadSalesMoney } from '@/services/receivables/sales-money';
import { loadUndoSaleScreenInput } from '@/services/sales/undo';
import { addPastSales, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID } from './snapshot-data';

/**
 * Goes through the stages one after the other: the snapshot, the money of linked payments, a
 * search text for each row, and then the ledgers and covers of these rows. The search text is made
 * here once, so that a typed letter only has to compare.
 */
async function open(query: Partial<OrderReportQuery>) {
  const { orders } = await orderReportsService.getSnapshot({ storeId: OUTLET_ID, ...query });
  const rows = (await withLinkedPaymentMoney(orders)).map((row) => ({
    ...row,
    searchText: searchTextOf(row, 'Africa/Accra'),
  }));
  return { rows, money: await loadSalesMoney(OUTLET_ID, rows) };
}

/** The newest sale, which is on account, so that its customer's debts are read too. */
async function openUndo() {
  const actor = { role: 'manager', userId: null, name: null };
  const saleId = '00000005-0000-4000-8000-000000000000';
  // An answer without a sale would be quick and prove nothing, so it ends the run.
  if (!(await loadUndoSaleScreenInput({ storeId: OUTLET_ID, saleId, actor }))) throw new Error('No sale to undo');
}

async function main() {
  const { db } = await openLargeOutlet();
  // The last 24 hours, worked out anew in each run. As the window stays the same length, a longer
  // history should hardly change the cost.
  const oneDay = () => open({ startDate: new Date(Date.now() - 86_400_000), endDate: new Date() });
  await addPastSales(db, 0, 1000);
  const short = await bestMs(8, oneDay);
  // Both short figures have to be taken before the next lines add the rest of the history.
  const shortUndo = await bestMs(8, openUndo);
  await addPastSales(db, 1000, LONG_HISTORY);
  const long = await bestMs(8, oneDay);
  print(`a day's history: ${short.toFixed(0)} ms with 1,000 sales, ${long.toFixed(0)} ms with the long history`);
  // From 40 ms to 70 ms gives 1.75 and passes; from 40 ms to 90 ms gives 2.25 and does not.
  judge('long history against short', long / short, 2);
  const longUndo = await bestMs(8, openUndo);
  print(
    `the undo wizard: ${shortUndo.toFixed(1)} ms with 1,000 sales, ${longUndo.toFixed(1)} ms with the long history`,
  );
  judge('the undo wizard with the long history, ms', longUndo, 50);
  // Gives all sales to one seller and adds a count of that seller's drawer which ends now, so that
  // the sales made before it fall within its reach. It comes after the other timings of the
  // wizard, because it changes what the wizard finds.
  await db.execAsync(`UPDATE sales SET cashier_id = 'cashier';
    INSERT INTO cash_ups (id, store_id, seller_user_id, period_end)
      SELECT 'count', '${OUTLET_ID}', 'cashier', strftime('%Y-%m-%dT%H:%M:%fZ', 'now')`);
  judge('the undo wizard after a count, ms', await bestMs(8, openUndo), 50);
  print(`all time: ${(await bestMs(2, () => open({ unbounded: true }))).toFixed(0)} ms`);
  judge('the delivery schedule, ms', await bestMs(3, () => open({ unbounded: true, statuses: ['packed'] })), 50);

  // Loaded once outside the timing: the letter below works on rows and money that are already in
  // memory.
  const { rows, money } = await open({ unbounded: true });
  const letter = await bestMs(5, async () => {
    // A letter costs three steps: filtering all rows, grouping the hits by date, and working out
    // the tickets for the hits alone. None of them asks the database.
    const found = filterReportRows(rows, { origin: 'all', statuses: [] }, [], 'r');
    groupItemsByDate(
      found,
      (row) => row.orderDate,
      (row) => row.id,
    );
    salesReconcileTickets(found, money.ledgers, money.covers);
  });
  judge(`a letter in ${rows.length} rows, without drawing, ms`, letter, 100);
}

void main();
