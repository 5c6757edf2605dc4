import type { ReadDb, SqlParams } from './driver/types';

export function jsonObjectSql(fields: Readonly<Record<string, string>>): string {
  return `json_object(${Object.entries(fields).map(([name, sql]) => `'${name}', ${sql}`)})`;
}

export const columnsOf = (alias: string, names: readonly string[]): Record<string, string> =>
  Object.fromEntries(names.map((name) => [name, `${alias}.${name}`]));

/**
 * For thousands of wide rows: each leaves the engine as one JSON text. Every single value costs calls into the engine
 * and a copy between threads, and a row put together from many is slow to copy afterwards.
 */
export async function readJsonRows<Row>(
  db: ReadDb,
  fields: Readonly<Record<string, string>>,
  fromSql: string,
  params: SqlParams,
): Promise<Row[]> {
  const rows = await db.getAllAsync<{ json: string }>(`SELECT ${jsonObjectSql(fields)} AS json ${fromSql}`, params);
  return rows.map(({ json }): Row => JSON.parse(json));
}
