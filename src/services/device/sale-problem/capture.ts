/*
 * Reads what the local database holds about one sale: its rows, its customer's ledger, the
 * payments shared out over it, and the sync entries that concern them. The reads build on each
 * other: the sale gives the customer and the payments, these give the ledger, and the ledger's ids
 * lead to further shares, queue rows and dead letters. Business rows are redacted and cut to their
 * limits at the end, with flags for what was cut.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { filledText } from '@/lib/values/server-row';
import { type Row, sanitizeLocalRow } from './redaction';

export const PROBLEM_CAPTURE_LIMITS = {
  items: 100,
  customerLedger: 100,
  allocations: 200,
  queue: 100,
  deadLetters: 20,
  timeline: 60,
};

const SNAPSHOT_STORE_COLUMNS =
  'id, name, currency_code, tax_rate, tax_included, is_active, merchant_id, target, store_type';
const SNAPSHOT_CUSTOMER_COLUMNS = `id, store_id, name, credit_balance_cents, total_purchases_cents, party_type, is_default,
  is_active, deleted_at, created_at, updated_at`;
/** Never the payload, nor the author's token. */
const SNAPSHOT_QUEUE_COLUMNS = `id, entity_type, entity_id, operation, client_timestamp, server_timestamp, sync_status,
  conflict_resolution, retry_count, push_attempts, substr(last_error, 1, 240) AS last_error, last_server_version,
  last_conflict_at, retry_policy_reason, created_at, synced_at, processing_started_at, created_by_user_id`;

/**
 * `truncated.local` isn't set here; it is left to the step that later drops whole tables to save
 * space.
 */
export interface CapturedRows {
  local: Partial<Record<string, Row[]>>;
  queue: Row[];
  deadLetters: Row[];
  truncated: Partial<Record<'items' | 'customer_ledger' | 'allocations' | 'queue' | 'local', boolean>>;
}

/**
 * One bound JSON array stands for a list of any length, and an empty array matches no row.
 */
const IN_LIST = 'IN (SELECT value FROM json_each(?))';
const idsOf = (rows: readonly Row[], column = 'id') => rows.flatMap((row) => filledText(row[column]) ?? []);
/**
 * A repeated id keeps its first place but takes the later row.
 */
const eachOnce = (rows: readonly Row[]) => [...new Map(rows.map((row) => [String(row.id), row])).values()];
const none = (): Row[] => [];

export const captureLocalRows = (storeId: string, saleId: string): Promise<CapturedRows> =>
  withLocalDb((db) => capture(db, storeId, saleId));

async function capture(db: ReadDb, storeId: string, saleId: string): Promise<CapturedRows> {
  const limits = PROBLEM_CAPTURE_LIMITS;
  const read = (sql: string, ...params: string[]) => db.getAllAsync<Row>(sql, params);
  // The plus sign keeps SQLite from choosing an index on `store_id`, so the search goes by the
  // narrower condition in `rest`.
  const ofOutlet = (table: string, rest: string, ...params: string[]) =>
    read(`SELECT * FROM ${table} WHERE +store_id = ? AND ${rest}`, storeId, ...params);

  const transactions = await ofOutlet('transactions', 'id = ?', saleId);
  const sales = await ofOutlet('sales', 'id = ?', saleId);
  const customerId = filledText(sales[0]?.customer_id ?? transactions[0]?.customer_id);
  // One row beyond each limit tells an overflow from an exact fit.
  const tillItems = await read(
    `SELECT * FROM transaction_items WHERE transaction_id = ? LIMIT ${limits.items + 1}`,
    saleId,
  );
  // Reads that end in `none` may fail and leave an empty list; a failure in the others rejects the
  // whole capture.
  const saleItems = await read(`SELECT * FROM sale_items WHERE sale_id = ? LIMIT ${limits.items + 1}`, saleId).catch(
    none,
  );

  const ownShares = await ofOutlet('payment_allocations', `sale_id = ? LIMIT ${limits.allocations + 1}`, saleId);
  const paymentIds = JSON.stringify(idsOf(ownShares, 'credit_transaction_id'));
  const linked = await ofOutlet('credit_transactions', `(transaction_id = ? OR id ${IN_LIST})`, saleId, paymentIds);
  const newest = `customer_id = ? ORDER BY created_at DESC LIMIT ${limits.customerLedger + 1}`;
  const recent = customerId ? await ofOutlet('credit_transactions', newest, customerId) : [];
  // Only the recent rows are limited. Rows tied to the sale come first and always stay: 3 linked
  // rows, 2 of them among 100 recent ones, make 101.
  const ledger = eachOnce([...linked, ...recent.slice(0, limits.customerLedger)]);
  const sharesOfLedger = (table: string, limit: number) =>
    ofOutlet(table, `credit_transaction_id ${IN_LIST} LIMIT ${limit}`, JSON.stringify(idsOf(ledger)));
  // The sale's own shares lead, so they are the last to go when the list is cut at 200.
  const shares = eachOnce([...ownShares, ...(await sharesOfLedger('payment_allocations', limits.allocations + 1))]);
  const balanceShares = await sharesOfLedger('payment_balance_allocations', limits.allocations).catch(none);
  const creditUses = await ofOutlet('use_credit_allocations', `sale_id = ? LIMIT ${limits.allocations}`, saleId).catch(
    none,
  );

  const customers = customerId
    ? await read(
        `SELECT ${SNAPSHOT_CUSTOMER_COLUMNS} FROM customers WHERE id = ? AND store_id = ?`,
        customerId,
        storeId,
      )
    : [];
  const stores = await read(`SELECT ${SNAPSHOT_STORE_COLUMNS} FROM stores WHERE id = ?`, storeId).catch(none);

  // Queue rows may name an entity with or without its outlet, so sale S in outlet O is looked up
  // as both "S" and "O:S".
  const entityIds = [
    ...(customerId ? [saleId, customerId] : [saleId]).flatMap((id) => [id, `${storeId}:${id}`]),
    ...idsOf([...ledger, ...shares, ...balanceShares, ...creditUses]),
  ];
  const queue = await read(
    `SELECT ${SNAPSHOT_QUEUE_COLUMNS} FROM sync_queue WHERE entity_id ${IN_LIST} ORDER BY created_at LIMIT ${limits.queue + 1}`,
    JSON.stringify(entityIds),
  );
  // Dead letters are found by text within the payload, which is itself not selected. The sale and
  // at most 19 ledger ids make 20 search terms, which bounds the scan.
  const deadLetters = await read(
    `SELECT id, table_name, operation, substr(error_message, 1, 240) AS error_message, replay_count, support_reported_at, created_at
     FROM sync_dead_letters letter WHERE EXISTS (SELECT 1 FROM json_each(?) term WHERE letter.payload LIKE '%' || term.value || '%')
     LIMIT ${limits.deadLetters}`,
    JSON.stringify([saleId, ...idsOf(ledger).slice(0, 19)]),
  ).catch(none);

  // Everything in here passes through `sanitizeLocalRow`. The outlet's row stays outside, as its
  // query already names the columns it takes.
  const personal = {
    customers,
    transactions,
    sales,
    transaction_items: tillItems.slice(0, limits.items),
    sale_items: saleItems.slice(0, limits.items),
    credit_transactions: ledger,
    payment_allocations: shares.slice(0, limits.allocations),
    payment_balance_allocations: balanceShares,
    use_credit_allocations: creditUses,
  };
  // With a limit of 100 items, 100 rows read leave the flag false, and 101 set it while 100 are
  // kept.
  return {
    local: {
      stores,
      ...Object.fromEntries(Object.entries(personal).map(([table, rows]) => [table, rows.map(sanitizeLocalRow)])),
    },
    queue: queue.slice(0, limits.queue),
    deadLetters,
    truncated: {
      items: Math.max(tillItems.length, saleItems.length) > limits.items,
      customer_ledger: recent.length > limits.customerLedger,
      allocations: shares.length > limits.allocations,
      queue: queue.length > limits.queue,
    },
  };
}
