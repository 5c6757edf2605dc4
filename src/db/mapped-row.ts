import type { LocalDb, SqlValue } from '@/db/driver/types';
import { type SchemaColumn, type SchemaTable, serverTable } from '@/db/schema/columns';
import { writeRows } from '@/db/write-rows';
import { jsonText, type ServerRow } from '@/lib/values/server-row';

/** How a server row becomes a row of a local table, where names, types and defaults of the schema don't say it all. */
export interface MappingOptions {
  /** Further keys of the server row to read a column from when its own is missing. */
  readonly aliases?: Readonly<Record<string, readonly string[]>>;
  /** Empty text, 0 and false say nothing in these columns: they count as missing. */
  readonly filledColumns?: readonly string[];
  /** Stored in place of a missing or null value; without an entry the schema's default stands for a missing one. */
  readonly defaults?: Readonly<Record<string, Default>>;
  /**
   * Stored whatever the server row says under that name: marks of this device whose names the server's rows may carry
   * too, and what is worked out from the whole row.
   */
  readonly fixed?: Readonly<Record<string, Default>>;
  /** Written with a new row and never changed again. */
  readonly skipOnUpdate?: readonly string[];
  /** The only columns to change on a row that is here already, where most are settled by its first copy. */
  readonly updateOnly?: readonly string[];
  /** The stored value stays when the incoming one is null. */
  readonly preserveIfNull?: readonly string[];
  /** SQL for the value of an existing row, by column. */
  readonly onUpdate?: Readonly<Record<string, string>>;
}

type ComputedDefault = (row: ServerRow, now: string) => unknown;
type Default = string | number | ComputedDefault;

type Kind = 'flag' | 'time' | 'integer' | 'real' | 'text';

export interface MappedColumn {
  readonly name: string;
  /** Where its value stands among those of the statement. */
  readonly place: number;
  readonly kind: Kind;
  /** Further keys of the server row that may hold the value, the first one first. */
  readonly aliases: readonly string[];
  readonly emptyIsMissing: boolean;
  /** An explicit null is stored as null, not as the default. */
  readonly nullStays: boolean;
  readonly fallback: Default | null;
}

export interface RowMapping {
  /** The columns that a key of the server row fills. */
  readonly byKey: ReadonlyMap<string, MappedColumn>;
  /** The values of a row that says nothing. */
  readonly unsaid: readonly SqlValue[];
  /** The columns where such a value has to be worked out for each row. */
  readonly derived: readonly MappedColumn[];
  /** Inserts a row, or updates the one with the same key. */
  readonly upsertSql: string;
}

export function getRowMappingTable(table: string): SchemaTable {
  const contract = serverTable(table);
  if (!contract) throw new Error(`[applyMappedRow] No row-mapping contract for ${table}`);
  return contract;
}

export function mapRows(table: string, options: MappingOptions = {}): RowMapping {
  const contract = getRowMappingTable(table);
  const columns = contract.columns.map((column, place) => mapColumn(column, place, options));
  const named = columns.filter(({ name }) => options.fixed?.[name] === undefined);
  return {
    byKey: new Map(named.map((column) => [column.name, column])),
    unsaid: columns.map(({ fallback }) => (typeof fallback === 'function' ? null : fallback)),
    derived: columns.filter(({ aliases, fallback }) => aliases.length > 0 || typeof fallback === 'function'),
    upsertSql: buildMappedUpsertSql(contract, options),
  };
}

function mapColumn(column: SchemaColumn, place: number, options: MappingOptions): MappedColumn {
  const { name, notNull } = column;
  const kind = kindOf(column);
  const fixed = options.fixed?.[name];
  const ownDefault = fixed ?? options.defaults?.[name];
  return {
    name,
    place,
    kind,
    aliases: fixed === undefined ? (options.aliases?.[name] ?? []) : [],
    emptyIsMissing: options.filledColumns?.includes(name) ?? false,
    nullStays: ownDefault === undefined && kind !== 'flag' && kind !== 'time' && !notNull,
    fallback: ownDefault ?? (kind === 'time' ? writeTime : schemaDefault(column.defaultSql)),
  };
}

/** The schema has no type for yes and no. */
const FLAG_NAMES = /^(is|allow|accepts|requires|fulfill)_|_(enabled|included|exempt|override)$/;

function kindOf({ name, type }: SchemaColumn): Kind {
  if (FLAG_NAMES.test(name)) return 'flag';
  if (name === 'created_at' || name === 'updated_at') return 'time';
  if (type === 'INTEGER') return 'integer';
  return type === 'REAL' || type === 'NUMERIC' || type === 'FLOAT' ? 'real' : 'text';
}

const writeTime: ComputedDefault = (_row, now) => now;

function schemaDefault(sql: string | undefined): Default | null {
  if (sql === undefined || /^null$/i.test(sql)) return null;
  if (/^current_timestamp$/i.test(sql)) return writeTime;
  const quoted = /^(['"])(.*)\1$/s.exec(sql)?.[2];
  if (quoted !== undefined) return quoted;
  const number = Number(sql);
  return Number.isFinite(number) ? number : sql;
}

function buildMappedUpsertSql({ name: table, columns, primaryKey }: SchemaTable, options: MappingOptions): string {
  const names = columns.map(({ name }) => name);
  const updates = names
    .filter((name) => !primaryKey.includes(name) && !options.skipOnUpdate?.includes(name))
    .filter((name) => options.updateOnly?.includes(name) ?? true)
    .map((name) => {
      const incoming = options.preserveIfNull?.includes(name)
        ? `COALESCE(excluded.${name}, ${table}.${name})`
        : `excluded.${name}`;
      return `${name} = ${options.onUpdate?.[name] ?? incoming}`;
    });
  return `INSERT INTO ${table} (${names.join(', ')})
VALUES (${names.map(() => '?').join(', ')})
ON CONFLICT(${primaryKey.join(', ')}) DO ${updates.length > 0 ? `UPDATE SET\n  ${updates.join(',\n  ')}` : 'NOTHING'}`;
}

/** The values of the statement's columns for one row. */
export function bindMappedRow({ byKey, unsaid, derived }: RowMapping, row: ServerRow, now: string): SqlValue[] {
  const values = unsaid.slice();
  for (const column of derived) values[column.place] = resolveMappedValue(column, undefined, row, now);
  // Gone through by the row's own keys: to ask it for all that it lacks takes several times as long.
  for (const key in row) {
    const column = byKey.get(key);
    if (column && row[key] !== undefined) values[column.place] = resolveMappedValue(column, row[key], row, now);
  }
  return values;
}

/** `own` is what the row has under the column's name. */
export function resolveMappedValue(column: MappedColumn, own: unknown, row: ServerRow, now: string): SqlValue {
  const sent = own === undefined ? aliasedValue(column, row) : own;
  const incoming = column.emptyIsMissing && !sent ? undefined : sent;
  if (incoming === null && column.nullStays) return null;
  return convert(column.kind, incoming) ?? fallbackValue(column, row, now);
}

function aliasedValue({ aliases }: MappedColumn, row: ServerRow): unknown {
  for (const alias of aliases) if (row[alias] !== undefined) return row[alias];
  return undefined;
}

function fallbackValue({ kind, fallback }: MappedColumn, row: ServerRow, now: string): SqlValue {
  return typeof fallback === 'function' ? convert(kind, fallback(row, now)) : fallback;
}

/** Null when the column can't hold such a value. */
function convert(kind: Kind, value: unknown): SqlValue {
  if (value === undefined || value === null) return null;
  switch (kind) {
    case 'text':
      return typeof value === 'object' ? jsonText(value) : String(value);
    case 'integer': {
      const number = value === '' ? Number.NaN : Number(value);
      return Number.isFinite(number) ? Math.round(number) : null;
    }
    case 'real': {
      const number = value === '' ? Number.NaN : Number(value);
      return Number.isFinite(number) ? number : null;
    }
    case 'flag':
      return value === false || value === 0 || value === '0' ? 0 : 1;
    case 'time':
      return typeof value === 'string' && value !== '' ? value : null;
  }
}

/** Writes rows of the server. With `toRow` each row is put together just before it is written, not all at once. */
export async function applyMappedRows(
  db: LocalDb,
  mapping: RowMapping,
  rows: readonly ServerRow[],
  now: string,
): Promise<void>;
export async function applyMappedRows<T>(
  db: LocalDb,
  mapping: RowMapping,
  records: readonly T[],
  now: string,
  toRow: (record: T) => ServerRow,
): Promise<void>;
export async function applyMappedRows(
  db: LocalDb,
  mapping: RowMapping,
  records: readonly ServerRow[],
  now: string,
  toRow: (record: ServerRow) => ServerRow = (row) => row,
): Promise<void> {
  await writeRows(db, mapping.upsertSql, records, (record) => bindMappedRow(mapping, toRow(record), now));
}
