/*
 * Reads which tables and columns the device's SQLite file has, then hashes the required ones that
 * exist or lists those that are missing. The introspection is the common input:
 * computeLocalFingerprint makes one itself and caches it with its hash per database handle, while
 * the two checks work on one that the caller passes in and don't touch the database. One check
 * goes by the columns that the migrations can add, the other by the shape that the server sends.
 * Declared types are reduced to TEXT, NUMERIC or BLOB on both sides before they are compared.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import { baseHandle } from '@/db/bound-handle';
import type { ReadDb } from '@/db/driver/types';
import { readLocalSchemaGeneration, readSqliteSchemaVersion } from '@/db/migrations';
import {
  type ColumnEnsure,
  INSTITUTION_COLUMN_ENSURES,
  MIRRORED_COLUMN_ENSURES,
  ORDER_COMMERCE_COLUMN_ENSURES,
} from '@/db/migrations/column-ensures';
import { isServerOnlySyncTable } from '@/lib/sync/server-only-tables';
import { sha256 } from '@/platform/digest';

interface LocalSchemaTable {
  /**
   * The type is the normalized one, so VARCHAR(20) stands here as TEXT.
   */
  columns: Record<string, { type: string; nullable: boolean }>;
  /** In the order of the key. */
  primary_key: string[];
}

export interface LocalSchemaIntrospection {
  tables: Record<string, LocalSchemaTable>;
}

export interface LocalFingerprint {
  /**
   * The text sha256: followed by the digest in hex.
   */
  readonly fingerprint: string;
  readonly introspection: LocalSchemaIntrospection;
}

export type RequiredColumns = Readonly<Record<string, readonly string[]>>;

/** What the server's contract asks of a device's tables. */
export type RequiredShape = Readonly<
  Record<string, { required_columns: Readonly<Record<string, { types?: readonly string[] }>> }>
>;

/**
 * A missing table is reported once, without its columns. Only a type mismatch carries types, and
 * both sides of it are normalized.
 */
export type MissingCapability =
  | { table: string; reason: 'table_missing' }
  | { table: string; column: string; reason: 'column_missing' }
  | { table: string; column: string; reason: 'type_mismatch'; expected_types: string[]; actual_type: string };

export interface LocalCapability {
  ok: boolean;
  missing: MissingCapability[];
}

/** Part of the hashed text: another way of making it must not pass for the same shape. */
export const SHAPE_FINGERPRINT_SCHEME = 'required-columns-v1';

/** The columns in which this release keeps the server's rows: just those that the migrations can add. */
export const LOCAL_REQUIRED_COLUMNS: RequiredColumns = listColumns([
  ...INSTITUTION_COLUMN_ENSURES,
  ...ORDER_COMMERCE_COLUMN_ENSURES,
  ...MIRRORED_COLUMN_ENSURES,
]);

/**
 * Groups the flat list by table and keeps the order of the list within each table.
 */
function listColumns(ensures: readonly ColumnEnsure[]): RequiredColumns {
  const tables: Record<string, string[]> = {};
  for (const { table, column } of ensures) {
    tables[table] ??= [];
    tables[table].push(column);
  }
  return tables;
}

/** Names that the server's rows may use for a column which the device keeps under another one. */
const OTHER_COLUMN_NAMES = ['tenant_id', 'category_id', 'subcategory_id', 'platform_category_id'];

/** JSON with its keys in order and no blanks: the same value always gives the same text. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(',')}]`;
  if (typeof value !== 'object' || value === null) return JSON.stringify(value);
  // Sorting at every level makes {b, a} and {a, b} the same text. Arrays keep their order, so
  // callers must sort those themselves where order has no meaning.
  const members = Object.entries(value)
    .sort(([a], [b]) => compareCodeUnits(a, b))
    .map(([key, member]) => `${JSON.stringify(key)}:${canonicalJson(member)}`);
  return `{${members.join(',')}}`;
}

/**
 * Compares by code units and not by locale, so that the order, and with it the hash, is the same
 * on every device.
 */
const compareCodeUnits = (a: string, b: string) => (a < b ? -1 : Number(a > b));

interface TableSelection {
  /** All tables when missing or empty. */
  includeTables?: readonly string[];
}

interface ColumnInfo {
  table_name: string;
  name: string;
  type: string;
  notnull: number;
  pk: number;
}

export async function introspectLocalSchema(
  db: ReadDb,
  { includeTables = [] }: TableSelection = {},
): Promise<LocalSchemaIntrospection> {
  // One query joins each table with its columns. The backslash escapes the underscore, which LIKE
  // would otherwise take for any character, so that just names starting with sqlite_ are left out.
  const infos = await db.getAllAsync<ColumnInfo>(
    `SELECT master.name AS table_name, info.name, info.type, info."notnull", info.pk
     FROM sqlite_master master JOIN pragma_table_info(master.name) info
     WHERE master.type = 'table' AND master.name NOT LIKE 'sqlite\\_%' ESCAPE '\\'`,
  );
  const tables: Record<string, LocalSchemaTable> = {};
  for (const { table_name, name, type, notnull } of infos) {
    if (includeTables.length > 0 && !includeTables.includes(table_name)) continue;
    // The key is worked out from all rows at the first column of a table, and later columns find
    // the entry already there.
    tables[table_name] ??= { columns: {}, primary_key: primaryKey(infos, table_name) };
    tables[table_name].columns[name] = { type: normalizeType(type), nullable: notnull === 0 };
  }
  return { tables };
}

/**
 * SQLite gives pk as the place in the key, counted from 1, and 0 for columns outside it. For
 * store_products, store_id has 1 and product_id has 2, whatever their order in the table.
 */
function primaryKey(infos: readonly ColumnInfo[], table: string): string[] {
  const key = infos.filter(({ table_name, pk }) => table_name === table && pk > 0);
  return key.sort((a, b) => a.pk - b.pk).map(({ name }) => name);
}

/** Covers only which required columns exist: types, further columns and further tables don't change it. */
export function shapeFingerprintText(
  introspection: LocalSchemaIntrospection,
  required: RequiredColumns = LOCAL_REQUIRED_COLUMNS,
): string {
  // Goes through the required tables, not the present ones, so a table that is missing still
  // appears, with an empty list.
  const present = Object.entries(required).map(([table, columns]) => [
    table,
    columns.filter((column) => hasColumn(introspection, table, column)).sort(compareCodeUnits),
  ]);
  return canonicalJson({ scheme: SHAPE_FINGERPRINT_SCHEME, tables: Object.fromEntries(present) });
}

/**
 * Asks for own properties, so a name such as constructor isn't found on the prototype of the plain
 * objects.
 */
function hasColumn({ tables }: LocalSchemaIntrospection, table: string, column: string): boolean {
  return Object.hasOwn(tables, table) && Object.hasOwn(tables[table]?.columns ?? {}, column);
}

interface CachedFingerprint {
  schemaVersion: number;
  result: LocalFingerprint;
}

/**
 * Held weakly, so the cached results don't keep a database handle alive. The inner map has one
 * entry for each selection of tables.
 */
const fingerprints = new WeakMap<ReadDb, Map<string, CachedFingerprint>>();

export async function computeLocalFingerprint(
  db: ReadDb,
  { includeTables = [] }: TableSelection = {},
): Promise<LocalFingerprint> {
  // The required tables join any narrower selection. Without them the hash would count their
  // columns as missing and differ from that of a full reading.
  const selection =
    includeTables.length > 0 ? [...new Set([...includeTables, ...Object.keys(LOCAL_REQUIRED_COLUMNS)])] : [];
  // Sorted, so that the same tables in another order share the entry.
  const key = selection.length > 0 ? [...selection].sort().join(',') : '*';
  // Must be read before the introspection: it is the first half of the comparison that decides
  // about caching.
  const before = await readSchemaMoment(db);
  const cached = fingerprints.get(baseHandle(db))?.get(key);
  // A version of null doesn't match, since entries are kept with a number.
  if (cached && cached.schemaVersion === before.schemaVersion) return cached.result;

  const introspection = await introspectLocalSchema(db, { includeTables: selection });
  const digest = await sha256(new TextEncoder().encode(shapeFingerprintText(introspection)));
  // Frozen because the same object may go to several callers. The freeze is shallow and doesn't
  // cover the tables inside.
  const result = Object.freeze({ fingerprint: `sha256:${bytesToHex(digest)}`, introspection });

  // The second reading comes after the introspection and the digest, so a schema change during
  // either of them keeps the result out of the cache.
  if (isSameSettledMoment(before, await readSchemaMoment(db))) keepFingerprint(db, key, before.schemaVersion, result);
  return result;
}

interface SchemaMoment {
  schemaVersion: number | null;
  inTransaction: boolean;
  generation: number;
}

async function readSchemaMoment(db: ReadDb): Promise<SchemaMoment> {
  return {
    schemaVersion: await readSqliteSchemaVersion(db),
    inTransaction: await db.isInTransactionAsync(),
    generation: readLocalSchemaGeneration(),
  };
}

/** What was read while the schema moved, or could still be rolled back, is good for this one answer only. */
function isSameSettledMoment(
  before: SchemaMoment,
  after: SchemaMoment,
): before is SchemaMoment & { schemaVersion: number } {
  return (
    before.schemaVersion !== null &&
    before.schemaVersion === after.schemaVersion &&
    !before.inTransaction &&
    !after.inTransaction &&
    before.generation === after.generation
  );
}

/**
 * Writes under the base handle, the same key that the lookup uses. An entry of an older schema
 * version for the same selection is replaced.
 */
function keepFingerprint(db: ReadDb, key: string, schemaVersion: number, result: LocalFingerprint): void {
  const handle = baseHandle(db);
  const kept = fingerprints.get(handle) ?? new Map<string, CachedFingerprint>();
  fingerprints.set(handle, kept.set(key, { schemaVersion, result }));
}

/**
 * Sorts the tables, but leaves the columns in the order of the required list. The result is empty
 * when nothing is missing.
 */
export function findMissingLocalRequiredColumns(
  introspection: LocalSchemaIntrospection,
  required: RequiredColumns = LOCAL_REQUIRED_COLUMNS,
): { table: string; column: string }[] {
  return Object.keys(required)
    .sort(compareCodeUnits)
    .flatMap((table) => (required[table] ?? []).map((column) => ({ table, column })))
    .filter(({ table, column }) => !hasColumn(introspection, table, column));
}

export function checkLocalCapability(
  introspection: LocalSchemaIntrospection,
  requiredShape: RequiredShape,
): LocalCapability {
  const missing = Object.entries(filterRequiredShapeForLocalCapability(requiredShape)).flatMap(
    ([table, { required_columns }]): MissingCapability[] => {
      // The introspection must cover the tables asked for: one left out of its selection looks the
      // same as one that doesn't exist.
      const local = introspection.tables[table];
      if (!local) return [{ table, reason: 'table_missing' }];
      return Object.entries(required_columns).flatMap(([column, { types = [] }]): MissingCapability[] => {
        const actual = local.columns[column]?.type;
        if (actual === undefined) return [{ table, column, reason: 'column_missing' }];
        // Several declared types can fall together: INTEGER and REAL give the single entry
        // NUMERIC.
        const expected = [...new Set(types.map(normalizeType))];
        // Without expected types it is enough that the column exists.
        if (expected.length === 0 || expected.includes(actual)) return [];
        return [{ table, column, reason: 'type_mismatch', expected_types: expected, actual_type: actual }];
      });
    },
  );
  return { ok: missing.length === 0, missing };
}

/** Leaves out what no device keeps, or keeps under another name. */
export function filterRequiredShapeForLocalCapability(requiredShape: RequiredShape): RequiredShape {
  const tables = Object.entries(requiredShape)
    .filter(([table]) => !isServerOnlySyncTable(table))
    .map(([table, { required_columns }]) => {
      const columns = Object.entries(required_columns).filter(([column]) => !OTHER_COLUMN_NAMES.includes(column));
      return [table, { required_columns: Object.fromEntries(columns) }] as const;
    });
  // A table whose columns were all filtered out is dropped too. Otherwise it could still be
  // reported as missing, though nothing is asked of it.
  return Object.fromEntries(tables.filter(([, { required_columns }]) => Object.keys(required_columns).length > 0));
}

/** SQLite keeps any number in any number column, and text, times and JSON alike as text. */
function normalizeType(declared: string): string {
  const type = declared.trim().toUpperCase();
  // SQLite gives a column without a declared type BLOB affinity, so the empty type belongs here.
  if (type === '' || type.includes('BLOB')) return 'BLOB';
  // Looks for parts of the name: TIMESTAMP contains TIME and becomes TEXT, while INTEGER, REAL and
  // BOOLEAN match nothing and become NUMERIC.
  return /TEXT|CHAR|CLOB|JSON|UUID|DATE|TIME/.test(type) ? 'TEXT' : 'NUMERIC';
}
