/*
 * Gathers the local rows that a list of outbox entries speaks of, grouped by table. Two passes
 * share one database session: the first follows the sale, customer and credit ids found in an
 * entry or its payload, the second picks tables by the entry's type and matches its own ids. The
 * columns are asked of the database table by table, so the queries fit a schema older than the
 * code.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { columnsOf, readJsonRows } from '@/db/json-rows';
import { queryInChunks } from '@/db/sql-helpers';
import { SALE_RECORD_TYPES } from '@/lib/sync/outbox/kinds';
import { type OutboxEntry, queueRecordId } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';
import { bareId } from '@/services/local-write/unsent-work';

/** A sale and its till transaction share one id. */
const RELATED_TABLES = [
  { table: 'transactions', column: 'id', ids: 'sales' },
  { table: 'transaction_items', column: 'transaction_id', ids: 'sales' },
  { table: 'sales', column: 'id', ids: 'sales' },
  { table: 'sale_items', column: 'sale_id', ids: 'sales' },
  { table: 'customers', column: 'id', ids: 'customers' },
  { table: 'credit_transactions', column: 'id', ids: 'credits' },
] as const;

/** Keeps the names of the tables in the type. */
const listed = <Table extends string>(rows: readonly [Table, column: string, entityTypes?: readonly string[]][]) =>
  rows;

/**
 * What a till shows of the other kinds, by the column that their ids name, with the kinds where the table's own isn't the
 * only one. A repaired device would ask for a payment again that waits here for its author, and lack a new product.
 */
const OWN_ROWS = listed([
  ['orders', 'id', SALE_RECORD_TYPES],
  ['order_items', 'order_id', SALE_RECORD_TYPES],
  ['customer_profiles', 'id', ['customers']],
  ['payment_allocations', 'id'],
  ['payment_balance_allocations', 'id'],
  ['use_credit_allocations', 'id'],
  ['cash_ups', 'id'],
  ['van_settlements', 'id'],
  ['van_settlement_lines', 'settlement_id', ['van_settlements']],
  ['agent_duty_sessions', 'id'],
  ['agent_visits', 'id'],
  ['agent_visit_activities', 'id'],
  ['inventory_adjustments', 'id', ['inventory']],
  ['inventory_adjustments', 'reference_id', SALE_RECORD_TYPES],
  ['product_categories', 'id'],
  ['global_units', 'id'],
  ['products', 'id'],
  ['product_images', 'id'],
  ['product_uom_stacks', 'id'],
  ['product_price_tiers', 'id'],
  ['store_products', 'product_id', ['products', 'store_products']],
  ['store_product_sell_options', "store_id || ':' || product_id || ':' || uom_id"],
  ['store_settings', 'store_id'],
]);

/**
 * The Set is needed because inventory_adjustments stands in the list twice, under two columns.
 */
export const OWN_TABLES = [...new Set(OWN_ROWS.map(([table]) => table))];

export type WholeRow = Record<string, unknown>;

/** A table is there when at least one change refers to it. */
export type RelatedRows = Partial<
  Record<(typeof RELATED_TABLES)[number]['table'] | (typeof OWN_TABLES)[number], WholeRow[]>
>;

/**
 * A table that no entry refers to stays absent from the result. One that was searched in the first
 * pass without a match is present all the same, so readers must handle both a missing key and an
 * empty list.
 */
export async function readRelatedRows(items: readonly OutboxEntry[]): Promise<RelatedRows> {
  if (items.length === 0) return {};
  const referred = items.map(referredIds);
  return withLocalDb(async (db) => {
    const related: RelatedRows = {};
    for (const { table, column, ids } of RELATED_TABLES) {
      // Several entries may name the same sale. The ids become text first, so that 12 and '12'
      // count as one in the Set.
      const wanted = [...new Set(referred.flatMap((row) => row[ids]).flatMap(idText))];
      if (wanted.length === 0) continue;
      const fields = columnsOf(table, await columnNames(db, table));
      related[table] = await queryInChunks(wanted, (chunk, placeholders) =>
        readJsonRows<WholeRow>(db, fields, `FROM ${table} WHERE ${column} IN (${placeholders})`, chunk),
      );
    }
    // The two table lists have no name in common, so neither part overwrites the other.
    return { ...related, ...(await readOwnRows(db, items)) };
  });
}

async function readOwnRows(db: ReadDb, items: readonly OutboxEntry[]): Promise<RelatedRows> {
  const changes = items.map(({ entity_type: type, entity_id, payload }) => {
    const { adjustment_id, profile_id } = parseQueuePayload(payload) ?? {};
    // An id that the payload lacks is undefined here. JSON.stringify writes it as null in the
    // array, and SQL's IN matches no row by null, so it needs no filter.
    return { type, ids: [entity_id, bareId(entity_id), adjustment_id, profile_id] };
  });
  const own: RelatedRows = {};
  for (const [table, column, entityTypes = [table]] of OWN_ROWS) {
    // Without a third element in the list a table takes the changes of its own name: cash_ups rows
    // come from 'cash_ups' changes, while order_items rows come from the sale types.
    const ids = changes.flatMap((change) => (entityTypes.includes(change.type) ? change.ids : []));
    if (ids.length === 0) continue;
    const fields = columnsOf(table, await columnNames(db, table));
    // All ids travel as one bound JSON text, so their number can't reach SQLite's limit on bound
    // parameters and no chunks are needed.
    const from = `FROM ${table} WHERE ${column} IN (SELECT value FROM json_each(?))`;
    const rows = await readJsonRows<WholeRow>(db, fields, from, [JSON.stringify(ids)]);
    // Rows are added to those already found: inventory_adjustments is read by id and again by
    // reference_id, and plain assignment would lose the first result.
    if (rows.length > 0) own[table] = [...(own[table] ?? []), ...rows];
  }
  return own;
}

/** As this file has them, which may be older than the application. */
export const columnNames = async (db: ReadDb, table: keyof RelatedRows): Promise<string[]> =>
  (await db.getAllAsync<{ name: string }>(`PRAGMA table_info(${table})`)).map(({ name }) => name);

/**
 * Gives a list of one or none for flatMap: 12 becomes ['12'], while null, false, an empty text, 0
 * and objects vanish.
 */
const idText = (id: unknown) => (id && (typeof id === 'string' || typeof id === 'number') ? [String(id)] : []);

/**
 * Works from the entry and from its payload, so an entry whose payload gives nothing still counts
 * by its own id. A sale entry with a transaction of id 't1' and customer_id 'c1' adds 't1' to the
 * sales; its customers are [false, 'c1'], and idText later drops the false.
 */
function referredIds({ entity_type: type, entity_id, payload: text }: OutboxEntry) {
  const recordId = queueRecordId(type, entity_id);
  const payload = parseQueuePayload(text) ?? {};
  const sale = isRecord(payload.transaction) ? payload.transaction : {};
  return {
    sales: SALE_RECORD_TYPES.includes(type) ? [recordId, sale.id ?? payload.id] : [],
    customers: [type === 'customers' && recordId, payload.customer_id ?? sale.customer_id],
    credits: [type === 'credit_transactions' && recordId, payload.credit_transaction_id],
  };
}
