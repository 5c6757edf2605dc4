/*
 * Builds an in-memory device database for the benches and can backfill it with a long sales
 * history. `openLargeOutlet` must run first: it installs a driver whose reads can be recorded,
 * imports the generated snapshot through the store service and then patches units and catalog with
 * plain SQL. The handle it returns goes to `addPastSales`, which writes straight into the tables
 * and points its rows at the customers and products just imported. Recording is switched through
 * one variable that the wrapped reads and `queriesOf` share.
 */
import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import type { LocalDb, SqlParams, SqlStatement } from '@/db/driver/types';
import { secureStorage } from '@/lib/access/secure-storage';
import { localStoreService } from '@/services/sync/local-store';
import { normalizeBootstrapPayload } from '@/services/sync/store/normalize-payload';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { OUTLET_ID, snapshotOf } from './snapshot-data';

/**
 * `addPastSales` also takes these as moduli, so its customer and product numbers stay below the
 * counts imported here.
 */
export const LARGE_OUTLET = { products: 20_000, customers: 10_000 };
export const LONG_HISTORY = 200_000;

export interface LocalOutlet {
  db: LocalDb;
  /** What the work asks of the database. */
  queriesOf(work: () => Promise<unknown>): Promise<SqlStatement[]>;
}

/** A device with the large outlet's products and customers, just synced, and no sale yet. */
export async function openLargeOutlet(): Promise<LocalOutlet> {
  const driver = createMemoryDriver();
  // Null means nobody is counting, and the reads pass through without being noted.
  let queries: SqlStatement[] | null = null;
  // Notes the text and parameters before the read runs, so a read that fails is counted too. Only
  // `getAllAsync` and `getFirstAsync` are wrapped; writes don't show up in the counts.
  const noting =
    <Result>(read: (sql: string, params?: SqlParams) => Result) =>
    (sql: string, params?: SqlParams) => {
      queries?.push({ sql, params });
      return read(sql, params);
    };
  await setSqliteDriverForTests({
    deleteFile: driver.deleteFile,
    async open(fileName) {
      const db = await driver.open(fileName);
      // The spread takes own properties only, and the two reads are handed over unbound, so the
      // driver's handle has to be a plain object whose functions don't rely on `this`.
      return { ...db, getAllAsync: noting(db.getAllAsync), getFirstAsync: noting(db.getFirstAsync) } as LocalDb;
    },
  });
  // The round trip through JSON leaves plain data, as a server's answer would be: keys that are
  // undefined vanish.
  const payload = normalizeBootstrapPayload(JSON.parse(JSON.stringify(snapshotOf({ ...LARGE_OUTLET, sales: 0 }))));
  await localStoreService.importBootstrapPayload({ ...payload.store, id: OUTLET_ID }, payload);
  await secureStorage.setCurrentStoreId(OUTLET_ID);
  useSyncAttentionStore.setState({ lastSyncAt: Date.now() });

  const db = await getLocalDb();
  // The updates have no WHERE, so every imported store, product and unit stack gets the same
  // values.
  await db.execAsync(`
    INSERT INTO global_units (id, name, abbreviation, type) VALUES ('piece', 'Piece', 'pc', 'count'), ('box', 'Box', 'box', 'count');
    UPDATE stores SET catalog_id = 'catalog';
    UPDATE products SET base_uom_id = 'piece', catalog_id = 'catalog';
    UPDATE product_uom_stacks SET allow_selling = 1, pos_enabled = 1`);
  return {
    db,
    async queriesOf(work) {
      // The list is held under a second name because `queries` is cleared before it is returned.
      // Calls must not overlap, since they would share that one variable.
      const noted: SqlStatement[] = [];
      queries = noted;
      await work();
      queries = null;
      return noted;
    },
  };
}

/**
 * Gives a piece of SQL, not an id: `number` is itself an SQL expression. For kind 00000005 and n =
 * 42 the database makes 00000005-0000-4000-8000-000000000042.
 */
const idSql = (kind: string, number: string) => `printf('${kind}-0000-4000-8000-%012d', ${number})`;

/** Sales number `from` up to `to`, one every five minutes back from now. Every tenth is on account. */
export async function addPastSales(db: LocalDb, from: number, to: number): Promise<void> {
  // `from` is included and `to` is not, and `from` must be the smaller, as the first number is
  // taken unchecked. Sale 30 goes to customer 30 with product 210, lies 150 minutes back and is
  // owed. The temporary table fixes ids and times once, so the rows of one sale agree in all
  // tables. Ids follow from the number, so ranges of several calls must not overlap.
  await db.execAsync(`
    CREATE TEMP TABLE past AS
      WITH RECURSIVE numbers(n) AS (SELECT ${from} UNION ALL SELECT n + 1 FROM numbers WHERE n + 1 < ${to})
      SELECT ${idSql('00000005', 'n')} AS id, '${OUTLET_ID}' AS store_id,
        ${idSql('00000004', `n % ${LARGE_OUTLET.customers}`)} AS customer_id,
        ${idSql('00000001', `n * 7 % ${LARGE_OUTLET.products}`)} AS product_id, n % 10 = 0 AS is_owed,
        strftime('%Y-%m-%dT%H:%M:%fZ', 'now', -(n * 5) || ' minutes') AS at
      FROM numbers;
    INSERT INTO transactions (id, store_id, customer_id, subtotal_cents, tax_cents, total_cents, payment_method,
        payment_status, metadata, synced, created_at, updated_at)
      SELECT id, store_id, customer_id, 2500, 0, 2500, IIF(is_owed, 'on_account', 'cash'),
        IIF(is_owed, 'pending', 'completed'), '{"fulfillment_status":"not_required"}', 1, at, at FROM past;
    INSERT INTO sales (id, store_id, customer_id, channel, origin_platform, subtotal_cents, total_cents, payment_method,
        buyer_payment_status, store_funds_status, amount_paid_cents, fulfillment_status, lifecycle_status, placed_at,
        created_at, updated_at)
      SELECT id, store_id, customer_id, 'in_store', 'pos', 2500, 2500, IIF(is_owed, 'on_account', 'cash'),
        IIF(is_owed, 'unpaid', 'paid'), IIF(is_owed, 'not_received', 'received'),
        IIF(is_owed, 0, 2500), 'not_required', 'completed', at, at, at FROM past;
    INSERT INTO transaction_items (id, transaction_id, product_id, product_name, quantity, unit_price_cents, subtotal_cents, created_at)
      SELECT id, id, product_id, 'Rice', 2, 1250, 2500, at FROM past;
    INSERT INTO sale_items (id, sale_id, product_id, product_name, quantity, unit_price_cents, subtotal_cents, created_at)
      SELECT id, id, product_id, 'Rice', 2, 1250, 2500, at FROM past;
    INSERT INTO inventory_adjustments (id, store_id, product_id, adjustment_type, quantity_before, quantity_change,
        quantity_after, reference_type, reference_id, created_at)
      SELECT id, store_id, product_id, 'sale', 2, -2, 0, 'sale', id, at FROM past;
    INSERT INTO credit_transactions (id, store_id, customer_id, transaction_id, amount_cents, type, created_at)
      SELECT id, store_id, customer_id, id, 2500, 'debit', at FROM past WHERE is_owed;
    DROP TABLE past`);
}
