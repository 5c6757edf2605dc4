/**
 * What the directory, a customer's page and an import cost on the large outlet.
 * Run: npx tsx bench/customers.ts
 */
import { buildCustomerStatement } from '@/lib/receivables/statement';
import { customerService } from '@/services/customers';
import { importCustomersBatch, toImportItems, validateCustomersCsv } from '@/services/customers/import';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import { listManagerRepBook } from '@/services/session/rep-books';
import { addPastSales, openLargeOutlet } from './local-outlet';
import { bestMs, judge, print } from './report';
import { OUTLET_ID, snapshotId } from './snapshot-data';

const MOST_LETTER_MS = 100;
const MOST_BOOK_MS = 50;
const MOST_HOLD_MS = 200;

// Warnings are silenced too, so that none of them is written while the import is timed.
console.log = console.info = console.warn = () => {};
const { db, queriesOf } = await openLargeOutlet();

const letterMs = await bestMs(5, () => customerService.getCustomersByStore({ store_id: OUTLET_ID, query: 'e' }));
judge('a letter in the directory, ms', letterMs, MOST_LETTER_MS);
const bookMs = await bestMs(5, () => listManagerRepBook({ storeId: OUTLET_ID, offset: 5000 }));
judge('a page of the rep book, ms', bookMs, MOST_BOOK_MS);

const customerId = snapshotId('00000004', 10);
/**
 * Reads the history and builds the statement from it, so the figure holds both the queries and the
 * arithmetic, but no drawing.
 */
const open = async () => {
  const { sources } = await loadCustomerHistory({ storeId: OUTLET_ID, customerId });
  buildCustomerStatement(sources, { currency: 'GHS' });
};
async function statementsAfter(from: number, to: number): Promise<number> {
  await addPastSales(db, from, to);
  // Without a condition on purpose of the measurement: all sales in the database go to this one
  // customer, also those of the round before.
  await db.runAsync('UPDATE sales SET customer_id = ?', [customerId]);
  print(`a customer with ${to} sales opens in ${(await bestMs(2, open)).toFixed(0)} ms`);
  return (await queriesOf(open)).length;
}
const few = await statementsAfter(0, 50);
const many = await statementsAfter(50, 5000);
// The count for 50 sales is the limit for 5,000. A single statement more fails it, so the number
// of queries may not grow with the history.
judge('statements for 5000 sales, against 50', many, few);

/**
 * Each line gets a phone of its own, from 0273100001 to 0273110000, so no two lines of the list
 * share a number.
 */
const lines = Array.from({ length: 10_000 }, (_, number) => `Imported ${number},027${3_100_001 + number}`);
const { outcomes } = await validateCustomersCsv(OUTLET_ID, ['Name,Phone', ...lines].join('\n'));
let last = performance.now();
let longestMs = 0;
/**
 * Measures the gap since the call before it, or since the start for the first one. The longest gap
 * is the longest time that the import goes on without reporting progress.
 */
function onProgress(): void {
  longestMs = Math.max(longestMs, performance.now() - last);
  last = performance.now();
}
/**
 * Keeps the starting time before `onProgress` moves `last` on. The total therefore runs up to the
 * last report of progress.
 */
const started = last;
const { success } = await importCustomersBatch(toImportItems(OUTLET_ID, outcomes), {}, { onProgress });
print(`${success} customers imported in ${((last - started) / 1000).toFixed(1)} s`);
judge('the longest chunk of the import, ms', longestMs, MOST_HOLD_MS);
process.exit();
