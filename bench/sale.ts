/**
 * How long a cash sale of ten lines takes to be recorded: against the bare statements that write its rows, and as the
 * outlet's history and its outbox grow.
 * Run: npx tsx bench/sale.ts
 */
import { getLocalDb, type LocalDb, type SqlStatement, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import { newId } from '@/lib/ids';
import { readStandingReturns } from '@/services/sales/returns-history';
import { processCashPayment } from '@/services/sales/tenders/local-tenders';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { judge, print } from './report';

const ROUNDS = 60;
const PRODUCTS = 200;
const MOST_AGAINST_PLAIN = 3;
/** Deeper indexes cost a little. */
const MOST_GROWTH = 1.5;

const OUTLETS = {
  '1,000 past sales': { past: 1000, unsent: 0 },
  '200,000 past sales': { past: 200_000, unsent: 0 },
  '5,000 unsent sales': { past: 5000, unsent: 5000 },
};

/** Gets every statement that writes, while it is set. */
let written: SqlStatement[] | null = null;

console.log = () => {}; // the outbox tells what it does
useSyncAttentionStore.setState({ lastSyncAt: Date.now() });
await measure(100, 0); // the first run would pay for warming up

const results = [];
for (const [name, { past, unsent }] of Object.entries(OUTLETS)) {
  const { sale, plain, returns } = await measure(past, unsent);
  print(
    `${name}: ${sale.toFixed(2)} ms a sale, ${plain.toFixed(2)} ms plain, ${returns.toFixed(2)} ms to look for its returns`,
  );
  results.push({ name, sale, plain });
}
const [smallest, ...larger] = results;
for (const { name, sale, plain } of results)
  judge(`against the plain transaction, ${name}`, sale / plain, MOST_AGAINST_PLAIN);
for (const { name, sale } of larger)
  judge(`${name} against the first`, sale / (smallest?.sale ?? Number.NaN), MOST_GROWTH);
process.exit();

/** The best round counts: whatever else the machine does only ever adds time. */
async function measure(past: number, unsent: number) {
  const db = await openOutlet(past, unsent);
  const best = { sale: Infinity, plain: Infinity, returns: Infinity };
  const timed = async (step: keyof typeof best, work: () => Promise<unknown>) => {
    const start = performance.now();
    await work();
    best[step] = Math.min(best[step], performance.now() - start);
  };
  for (let round = 0; round < ROUNDS; round++) {
    const statements: SqlStatement[] = [];
    written = statements;
    await timed('sale', () => sellTenLines(round));
    written = null;
    const again = withNewIds(statements);
    await timed('plain', () => db.runManyAsync(again));
    await timed('returns', () => readStandingReturns(db, `past-${round}`));
  }
  return best;
}

async function sellTenLines(round: number): Promise<void> {
  const cartItems = Array.from({ length: 10 }, (_, line) => ({
    product_id: `product-${1 + ((round * 10 + line) % PRODUCTS)}`,
    product_name: 'Rice 5 kg',
    quantity: 2,
    unit_price_cents: 8500,
    metadata: { tax_components: [{ code: 'vat', rate: 15, cents: 2217 }] },
  }));
  const metadata = { store_id: 'outlet', cashier_id: 'kofi', customer_id: 'walk-in', cartItems };
  const { success, message } = await processCashPayment({ amount: 170_000, currency: 'GHS', method: 'cash', metadata });
  if (!success) throw new Error(message);
}

function withNewIds(statements: readonly SqlStatement[]): SqlStatement[] {
  const ids = new Map<string, string>();
  const renew = (id: string) => ids.get(id) ?? ids.set(id, newId()).get(id) ?? id;
  return JSON.parse(JSON.stringify(statements).replace(/[\da-f]{8}-[\da-f-]{27}/g, renew));
}

async function openOutlet(past: number, unsent: number): Promise<LocalDb> {
  const disk = createMemoryDriver();
  await setSqliteDriverForTests({ ...disk, open: async (name) => noteWrites(await disk.open(name)) });
  const db = await getLocalDb();
  const upTo = (count: number) =>
    `FROM (WITH RECURSIVE c(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM c LIMIT ${count}) SELECT n FROM c)`;
  const [id, product] = ["'past-' || n", `'product-' || (1 + n % ${PRODUCTS})`];
  const at = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now', -n || ' minutes')";
  const isSent = `n > ${unsent}`;
  await db.execAsync(`
    INSERT INTO stores (id, name) VALUES ('outlet', 'Outlet');
    INSERT INTO store_settings (store_id, stock_authority) VALUES ('outlet', 'balances_v1');
    INSERT INTO inventory_locations (id, store_id, code) VALUES ('floor', 'outlet', 'floor');
    INSERT INTO customers (id, store_id, is_default) VALUES ('walk-in', 'outlet', 1);
    INSERT INTO products (id, store_id, name) SELECT 'product-' || n, 'outlet', 'Rice' ${upTo(PRODUCTS)};
    INSERT INTO transactions (id, store_id, customer_id, total_cents, metadata, synced, created_at)
      SELECT ${id}, 'outlet', 'walk-in', 8500, '{}', ${isSent}, ${at} ${upTo(past)};
    INSERT INTO sales (id, store_id, customer_id, total_cents, synced, placed_at, created_at)
      SELECT ${id}, 'outlet', 'walk-in', 8500, ${isSent}, ${at}, ${at} ${upTo(past)};
    INSERT INTO transaction_items (id, transaction_id, product_id) SELECT ${id}, ${id}, ${product} ${upTo(past)};
    INSERT INTO sale_items (id, sale_id, product_id) SELECT ${id}, ${id}, ${product} ${upTo(past)};
    INSERT INTO inventory_adjustments (id, store_id, location_id, product_id, reference_id, created_at)
      SELECT ${id}, 'outlet', 'floor', ${product}, ${id}, ${at} ${upTo(past)};
    INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, sync_status, created_at)
      SELECT ${id}, 'transactions', 'outlet:' || ${id}, 'create', json_object('items', hex(zeroblob(2000))), 'pending', ${at}
      ${upTo(unsent)};`);
  return db;
}

function noteWrites(db: LocalDb): LocalDb {
  const [runAsync, runManyAsync] = [db.runAsync.bind(db), db.runManyAsync.bind(db)];
  db.runAsync = (sql, params) => {
    written?.push({ sql, params });
    return runAsync(sql, params);
  };
  db.runManyAsync = (statements) => {
    written?.push(...statements);
    return runManyAsync(statements);
  };
  return db;
}
