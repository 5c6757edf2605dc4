import { type ReadDb, withLocalDb } from '@/db';
import { columnsOf, readJsonRows } from '@/db/json-rows';
import { queryInChunks } from '@/db/sql-helpers';
import { SALE_RECORD_TYPES } from '@/lib/sync/outbox/kinds';
import { type OutboxEntry, queueRecordId } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';

/** A sale and its till transaction share one id. */
const RELATED_TABLES = [
  { table: 'transactions', column: 'id', ids: 'sales' },
  { table: 'transaction_items', column: 'transaction_id', ids: 'sales' },
  { table: 'sales', column: 'id', ids: 'sales' },
  { table: 'sale_items', column: 'sale_id', ids: 'sales' },
  { table: 'customers', column: 'id', ids: 'customers' },
  { table: 'credit_transactions', column: 'id', ids: 'credits' },
] as const;

export type WholeRow = Record<string, unknown>;

/** A table is there when at least one change refers to it. */
export type RelatedRows = Partial<Record<(typeof RELATED_TABLES)[number]['table'], WholeRow[]>>;

export async function readRelatedRows(items: readonly OutboxEntry[]): Promise<RelatedRows> {
  if (items.length === 0) return {};
  const referred = items.map(referredIds);
  return withLocalDb(async (db) => {
    const related: RelatedRows = {};
    for (const { table, column, ids } of RELATED_TABLES) {
      const wanted = [...new Set(referred.flatMap((row) => row[ids]).flatMap(idText))];
      if (wanted.length === 0) continue;
      const fields = columnsOf(table, await columnNames(db, table));
      related[table] = await queryInChunks(wanted, (chunk, placeholders) =>
        readJsonRows<WholeRow>(db, fields, `FROM ${table} WHERE ${column} IN (${placeholders})`, chunk),
      );
    }
    return related;
  });
}

/** As this file has them, which may be older than the application. */
export const columnNames = async (db: ReadDb, table: keyof RelatedRows): Promise<string[]> =>
  (await db.getAllAsync<{ name: string }>(`PRAGMA table_info(${table})`)).map(({ name }) => name);

const idText = (id: unknown) => (id && (typeof id === 'string' || typeof id === 'number') ? [String(id)] : []);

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
