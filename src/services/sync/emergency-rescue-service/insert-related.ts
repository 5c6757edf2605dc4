import type { LocalDb, SqlValue } from '@/db';
import { chunkList } from '@/db/sql-helpers';
import { resolveCreditTransactionScope } from '@/lib/receivables/credit-scope';
import { isRecord } from '@/lib/values/guards';
import { columnNames, OWN_TABLES, type RelatedRows, type WholeRow } from './related-rows';

/** Customers first: a ledger row is held against its customer's outlet. */
export const RESTORED_TABLES = [
  'customers',
  'transactions',
  'transaction_items',
  'sales',
  'sale_items',
  'credit_transactions',
  ...OWN_TABLES,
] as const;

type Table = (typeof RESTORED_TABLES)[number];

const SALE_OF_LINE: Partial<Record<Table, string>> = { transaction_items: 'transaction_id', sale_items: 'sale_id' };
/** An outlet's own settings, listings and prices have no id. */
const KEYS = ['id', 'store_id'];
const ROWS_A_CALL = 1000;

/** Rows that are here already stay as they are. Gives how many were new. */
export async function insertRelatedRows(db: LocalDb, related: RelatedRows, storeId: string): Promise<number> {
  let inserted = 0;
  for (const table of RESTORED_TABLES) {
    const listed = related[table];
    let rows: WholeRow[] = Array.isArray(listed) ? listed.filter(isRecord) : [];
    if (rows.length === 0) continue;
    const saleColumn = SALE_OF_LINE[table];
    if (saleColumn) rows = await ofSalesWithoutLines(db, table, saleColumn, rows);
    if (table === 'credit_transactions') rows = await ofOutlet(db, rows, storeId);
    inserted += await insertRowsIgnore(db, table, rows);
  }
  return inserted;
}

const distinctJson = (rows: readonly WholeRow[], column: string) =>
  JSON.stringify([...new Set(rows.map((row) => row[column] ?? null))]);

/** The server may have the sale after all, and its copy here names the same lines by other ids. */
async function ofSalesWithoutLines(db: LocalDb, table: Table, column: string, lines: WholeRow[]): Promise<WholeRow[]> {
  const sales = await db.getAllAsync<{ id: unknown }>(
    `SELECT DISTINCT ${column} AS id FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?))`,
    [distinctJson(lines, column)],
  );
  const hasLines = new Set(sales.map(({ id }) => id));
  return lines.filter((line) => !hasLines.has(line[column]));
}

/** The outlet's own row isn't asked for: after a wipe it is still to be downloaded. */
async function ofOutlet(db: LocalDb, rows: WholeRow[], contextStoreId: string): Promise<WholeRow[]> {
  const found = await db.getAllAsync<{ id: string; store_id: string }>(
    'SELECT id, store_id FROM customers WHERE id IN (SELECT value FROM json_each(?))',
    [distinctJson(rows, 'customer_id')],
  );
  const customers = new Map<unknown, WholeRow>(found.map((customer) => [customer.id, customer]));
  return rows.flatMap(({ tenant_id, ...row }) => {
    const customer = customers.get(row.customer_id);
    const scope = resolveCreditTransactionScope({ store_id: row.store_id, tenant_id, contextStoreId, customer });
    if (scope.ok) return [{ ...row, store_id: scope.storeId }];
    console.warn('[EmergencyRescue] Skipping credit row with invalid scope', row.id);
    return [];
  });
}

/** Column names come from the table, never from the file. */
async function insertRowsIgnore(db: LocalDb, table: Table, rows: readonly WholeRow[]): Promise<number> {
  const known = await columnNames(db, table);
  const byColumns = new Map<string, WholeRow[]>();
  for (const row of rows) {
    const columns = known.filter((name) => row[name] !== undefined).join();
    const group = byColumns.get(columns);
    if (group) group.push(row);
    else if (KEYS.some((key) => row[key])) byColumns.set(columns, [row]);
  }

  let inserted = 0;
  for (const [list, group] of byColumns) {
    const columns = list.split(',');
    const sql = `INSERT OR IGNORE INTO ${table} (${columns.map((name) => `"${name}"`)}) VALUES (${columns.map(() => '?')})`;
    for (const page of chunkList(group, ROWS_A_CALL)) {
      inserted += await db.runRowsAsync(
        sql,
        page.map((row) => columns.map((name) => sqlValue(row[name]))),
      );
    }
  }
  return inserted;
}

function sqlValue(value: unknown): SqlValue {
  if (value === null || typeof value === 'string' || typeof value === 'number') return value;
  return typeof value === 'boolean' ? Number(value) : JSON.stringify(value);
}
