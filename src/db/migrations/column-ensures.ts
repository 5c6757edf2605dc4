import { addColumnSql, SCHEMA_TABLES } from '../schema/columns';

export interface ColumnEnsure {
  id: string;
  table: string;
  column: string;
  /** Adds that one column. */
  sql: string;
  /** An older name of the column: a table that still has it is left alone. */
  skipIf?: string;
}

/**
 * CREATE TABLE IF NOT EXISTS leaves an older table as it is, so every column of the schema is also ensured by itself.
 * The lists are made from the schema text: a column added there reaches the files already on the devices.
 */
function ensuresFor(tables: Iterable<string>): ColumnEnsure[] {
  return Array.from(tables).flatMap((name) => {
    const table = SCHEMA_TABLES.get(name);
    if (!table) throw new Error(`The schema has no table ${name}`);
    return table.columns
      .filter((column) => !table.primaryKey.includes(column.name))
      .map((column) => ({
        id: `ensure.${name}.${column.name}`,
        table: name,
        column: column.name,
        sql: addColumnSql(name, column),
      }));
  });
}

const INSTITUTION_TABLES = ['institutions', 'institution_outlet_terms', 'departments'];
/** Not from the server: what the device keeps for itself. */
const DEVICE_TABLES = [
  'app_state',
  'applied_repairs',
  'sync_queue',
  'sync_metadata',
  'sync_dead_letters',
  'notification_history',
];
const NAMED_TABLES = new Set([...INSTITUTION_TABLES, 'orders', ...DEVICE_TABLES]);

export const INSTITUTION_COLUMN_ENSURES = ensuresFor(INSTITUTION_TABLES);
export const ORDER_COMMERCE_COLUMN_ENSURES = ensuresFor(['orders']);
export const LOCAL_SCHEMA_GAP_COLUMN_ENSURES = ensuresFor(DEVICE_TABLES);

/** The tables that mirror the server's. */
export const MIRRORED_COLUMN_ENSURES = ensuresFor([...SCHEMA_TABLES.keys()].filter((name) => !NAMED_TABLES.has(name)));
/** What this client tells the server about the shape of its mirrored tables. */
export const MIRRORED_ENSURES_SHAPE_VERSION = '2026-11-10-price-books-catalog-outlet';
