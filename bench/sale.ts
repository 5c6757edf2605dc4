/**
 * What a sale and the reads around it cost on the large outlet, against the engine alone and as the history grows.
 * Run: npx tsx bench/sale.ts
 */
import type { SqlRow, SqlStatement } from '@/db/driver/types';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { newId } from '@/lib/ids';
import { productService } from '@/services/catalog/product-service';
import { customerService } from '@/services/customers';
import { listCustomerDebtLines } from '@/services/receivables';
import { getLocalReturnedQuantities } from '@/services/sales/returns-history';
import { paymentService } from '@/services/sales/tenders';
import { addPastSales, LARGE_OUTLET, LONG_HISTORY, openLargeOutlet } from './local-outlet';
import { bestInTurns, bestMs, judge, print } from './report';
import { OUTLET_ID, snapshotId } from './snapshot-data';

const MOST_RATIO = 3;
const MOST_PHONE_MS = 50;
const SHORT_HISTORY = 1000;
const UNSENT_SALES = 5000;
const LINES = 10;
const ROUNDS = 300;

/**
 * The tables whose new rows make up one sale. The plain inserts follow this order, so a
 * transaction or sale is written before its lines.
 */
const SALE_TABLES = ['transactions', 'transaction_items', 'sales', 'sale_items', 'inventory_adjustments', 'sync_queue'];

console.log = console.info = () => {};
const { db, queriesOf } = await openLargeOutlet();

await measureCatalogue();
await measurePhone();
// A till that has been selling is measured: its first sales are slow, as their code is still being compiled.
for (let number = 0; number < 300; number++) await sell(number);
// The histories build on each other: 1000 past sales first, then the rest up to the long history,
// then the unsent ones. Changing the order would change what each figure stands for.
await addPastSales(db, 0, SHORT_HISTORY);
await measureSale(`${SHORT_HISTORY} past sales`);
await addPastSales(db, SHORT_HISTORY, LONG_HISTORY);
await measureSale(`${LONG_HISTORY} past sales`);
for (let number = 0; number < UNSENT_SALES; number++) await sell(number);
await measureSale(`${UNSENT_SALES} unsent sales besides`);
// Run last, so that the times printed beside the plans are taken with the full history in place.
await findScans("a customer's debt lines", () => listCustomerDebtLines(OUTLET_ID, snapshotId('00000004', 10)));
await findScans("a sale's returns", () => getLocalReturnedQuantities(snapshotId('00000005', 10)));

async function measureCatalogue(): Promise<void> {
  const load = async () => {
    const products = await productService.loadRegisterCatalog(OUTLET_ID);
    // Each product must come with exactly two sell options. A load that leaves some out would
    // otherwise look fast.
    if (products.filter((product) => product.sell_options?.length === 2).length < LARGE_OUTLET.products) {
      throw new Error('The catalogue is not whole.');
    }
  };
  const tables = ['products', 'product_uom_stacks', 'product_price_tiers', 'store_products', 'inventory'];
  // The floor for any load: the same tables read whole, without putting anything together. Where
  // they take 30 ms, the catalogue may take 90.
  const plain = await bestMs(3, async () => {
    for (const table of tables) await db.getAllAsync(`SELECT * FROM ${table}`);
  });
  const loaded = await bestMs(3, load);
  print(`the register's catalogue: ${loaded.toFixed(0)} ms, its tables read plainly: ${plain.toFixed(0)} ms`);
  judge('  ratio', loaded / plain, MOST_RATIO);
}

async function measurePhone(): Promise<void> {
  // In snapshot-data.ts customer 9999 has the phone 0240009999. The search gets the same number in
  // its international form, so it has to match across two spellings. Finding nobody throws.
  const ms = await bestMs(5, async () => {
    if (!(await customerService.checkDuplicatePhone(OUTLET_ID, '+233240009999'))) throw new Error('No duplicate.');
  });
  judge(`a duplicate phone among ${LARGE_OUTLET.customers} customers, ms`, ms, MOST_PHONE_MS);
}

async function sell(number: number): Promise<void> {
  // Sale 1 takes the products 31, 1028, 2025 and so on, modulo the catalogue's size, so that sales
  // don't keep hitting the same rows.
  const cartItems = Array.from({ length: LINES }, (_, line) => ({
    product_id: snapshotId('00000001', (number * 31 + line * 997) % LARGE_OUTLET.products),
    product_name: 'Rice',
    quantity: 2,
    unit_price_cents: 1250,
  }));
  // Ten lines of 2 × 1250 make 25,000. The customer hands over 30,000, hence the change of 5000.
  const total = { subtotal_cents: LINES * 2500, tax_cents: 0, total_cents: LINES * 2500 };
  const metadata = { store_id: OUTLET_ID, ...total, change: 5000, cartItems };
  const result = await paymentService.processPayment({ method: 'cash', amount: 30_000, currency: 'GHS', metadata });
  if (!result.success) throw new Error(result.message);
}

async function measureSale(history: string): Promise<void> {
  // Taken anew for each history, by ringing up one real sale and reading what it left behind.
  const rows = await rowsOfOneSale();
  // Prepared before the timing, so that making ids and SQL doesn't count as the engine's work.
  // Each round needs a copy of its own, as writing the same ids twice would clash.
  const copies = Array.from({ length: ROUNDS }, () => plainSale(rows));
  // The two kinds take turns, so that a busy spell of the machine or a growing database touches
  // both alike. The round serves as the index of a copy and as the number of a sale.
  const [plain, recorded] = await bestInTurns(ROUNDS, (round) => db.runManyAsync(copies[round] ?? []), sell);
  print(`a cash sale of ${LINES} lines, ${history}: ${recorded.toFixed(2)} ms, its rows alone: ${plain.toFixed(2)} ms`);
  judge('  ratio', recorded / plain, MOST_RATIO);
}

async function rowsOfOneSale(): Promise<[table: string, row: SqlRow][]> {
  // MAX gives null for an empty table; COALESCE makes that 0, so that the first row there still
  // counts as new.
  const lastRow = (table: string) => db.getFirstAsync(`SELECT COALESCE(MAX(rowid), 0) AS last FROM ${table}`);
  const before = await Promise.all(SALE_TABLES.map(lastRow));
  await sell(0);
  const rows: [string, SqlRow][] = [];
  for (const [index, table] of SALE_TABLES.entries()) {
    // Whatever has a rowid above the mark belongs to the sale just made. This holds as long as
    // nothing else writes to these tables in between.
    const added = await db.getAllAsync(`SELECT * FROM ${table} WHERE rowid > ?`, [before[index]?.last ?? 0]);
    for (const row of added) rows.push([table, row]);
  }
  return rows;
}

/** The same rows under new ids, and the stock figures that they move. */
function plainSale(rows: readonly [string, SqlRow][]): SqlStatement[] {
  // Maps each old id and idempotency key to a new one. A row without such a key lists its id
  // twice, and the later entry replaces the first, so one new id remains.
  const ids = new Map(rows.flatMap(([, row]) => [row.id, row.idempotency_key ?? row.id]).map((id) => [id, newId()]));
  return rows.flatMap(([table, row]) => {
    // Each value is looked up in the map, not only the id column. A line's reference to its sale
    // therefore moves along to the new id, while values that are no known id stay as they are.
    const columns = Object.keys(row);
    const insert = {
      sql: `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${sqliteInPlaceholders(columns.length)})`,
      params: Object.values(row).map((value) => ids.get(value) ?? value),
    };
    // Each adjustment stands for one line sold, so its product loses the line's quantity of 2, in
    // the product's own figure and in the outlet's inventory.
    if (table !== 'inventory_adjustments') return [insert];
    const product = row.product_id ?? null;
    return [
      insert,
      { sql: 'UPDATE products SET stock_quantity = stock_quantity - 2 WHERE id = ?', params: [product] },
      {
        sql: 'UPDATE inventory SET quantity = quantity - 2 WHERE product_id = ? AND store_id = ?',
        params: [product, OUTLET_ID],
      },
    ];
  });
}

async function findScans(what: string, read: () => Promise<unknown>): Promise<void> {
  const queries = await queriesOf(read);
  const scans: string[] = [];
  for (const { sql, params } of queries) {
    // Asks for the plan without running the query. "SCAN products" counts as a scan, and so does a
    // search whose index condition is just (store_id=?). A search by (store_id=? AND id=?)
    // doesn't, nor does a scan of a virtual table, a constant row or a bracketed subquery.
    const plan = await db.getAllAsync<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, params);
    // A search by the outlet alone goes through all that the device has.
    const isScan = (step: string) => /^SCAN (?!.*VIRTUAL TABLE|CONSTANT|\()|\(store_id=\?\)/.test(step);
    scans.push(...plan.map(({ detail }) => detail).filter(isScan));
  }
  print(`${what}: ${(await bestMs(5, read)).toFixed(2)} ms in ${queries.length} queries`);
  for (const scan of scans) print(`  ${scan}`);
  // If no query was seen, the count would be 0 and look like success, so NaN is judged instead.
  judge('  tables scanned', queries.length > 0 ? scans.length : Number.NaN, 0);
}
