import type { ReadDb } from '@/db';

/** These can hold a token: in a column of its own, or inside a payload, a conflict or an error. */
export const TABLES_WITH_TOKENS = ['app_state', 'sync_health', 'sync_queue'];

/** The query, with a stand-in under the name of each table that can hold a token. */
async function withStandIns(db: ReadDb, query: string, select: (table: string, columns: string[]) => string) {
  const standIns: string[] = [];
  for (const table of TABLES_WITH_TOKENS) {
    const columns = await db.getAllAsync<{ name: string }>('SELECT name FROM pragma_table_info(?)', [table]);
    const names = columns.map(({ name }) => name);
    if (names.length > 0) standIns.push(`${table} AS (${select(table, names)})`);
  }
  // The line break ends a comment.
  return `WITH ${standIns.join(', ')} SELECT * FROM (${query}\n)`;
}

function hidden(table: string, column: string): string {
  if (column.includes('token')) return `NULL AS "${column}"`;
  const telling = table === 'app_state' && column === 'value' ? `key || ' ' || value` : `"${column}"`;
  return `CASE WHEN ${telling} LIKE '%token%' THEN '[hidden]' ELSE "${column}" END AS "${column}"`;
}

/** Tokens are gone before the query sees a row, so no alias, function or condition can give one away. */
export const withoutTokens = (db: ReadDb, query: string): Promise<string> =>
  withStandIns(
    db,
    query,
    (table, columns) => `SELECT ${columns.map((name) => hidden(table, name))} FROM main.${table}`,
  );

/** With stand-ins that read nothing: a query that still opens one of these tables has gone around them. */
export const withEmptyStandIns = (db: ReadDb, query: string): Promise<string> =>
  withStandIns(db, query, (_, columns) => `SELECT ${columns.map((name) => `random() AS "${name}"`)}`);
