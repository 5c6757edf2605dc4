import type { LocalDb, SqlValue } from '@/db';
import { jsonText, type ServerRow } from '@/lib/values/server-row';

/** The columns that an event may write, each with how its value is stored. No other name reaches the statement. */
export type WritableColumns = Readonly<Record<string, (sent: unknown) => SqlValue>>;

export function asSent(value: unknown): SqlValue {
  if (typeof value === 'number' || typeof value === 'string') return value;
  return typeof value === 'boolean' ? Number(value) : jsonText(value);
}

export const asFlag = (value: unknown): SqlValue => (value ? 1 : 0);

export const asSentOr =
  (fallback: SqlValue) =>
  (value: unknown): SqlValue =>
    asSent(value) ?? fallback;

export function pickColumns(columns: WritableColumns, changes: ServerRow | null): Map<string, SqlValue> {
  const carried = Object.entries(columns).filter(([name]) => changes?.[name] !== undefined);
  return new Map(carried.map(([name, store]) => [name, store(changes?.[name])]));
}

type VersionedTable = 'products' | 'customers';

/** Null for a row that isn't on this device. */
export async function readVersion(db: LocalDb, table: VersionedTable, id: string): Promise<number | null> {
  const row = await db.getFirstAsync<{ version: number | null }>(`SELECT version FROM ${table} WHERE id = ?`, [id]);
  return row ? (row.version ?? 0) : null;
}

export const isStale = (local: number | null, incoming: number | null): boolean =>
  local !== null && incoming !== null && local >= incoming;

export async function updateColumns(
  db: LocalDb,
  table: VersionedTable,
  id: string,
  values: ReadonlyMap<string, SqlValue>,
): Promise<void> {
  const assignments = [...values.keys()].map((name) => `${name} = ?`).join(', ');
  await db.runAsync(`UPDATE ${table} SET ${assignments} WHERE id = ?`, [...values.values(), id]);
}
