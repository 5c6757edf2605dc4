import { LOCAL_DB_SCHEMA } from './index';

export interface SchemaColumn {
  name: string;
  /** The declared type: TEXT, INTEGER or REAL. */
  type: string;
  notNull: boolean;
  /** The DEFAULT as the schema writes it. */
  defaultSql?: string;
}

export interface SchemaTable {
  name: string;
  columns: SchemaColumn[];
  primaryKey: string[];
}

/**
 * Columns that only this device fills, as marks of its own set-up and samples. No server row carries them, and writing
 * one over a stored row must leave them alone.
 */
const DEVICE_COLUMNS: Readonly<Record<string, readonly string[]>> = {
  store_settings: [
    'owner_wizard_completed_at',
    'first_inventory_visit_at',
    'category_setup_completed_at',
    'category_setup_skipped',
  ],
  products: ['image_updated_at'],
  product_categories: ['is_demo'],
  customers: ['is_demo'],
};

/** The schema's tables as data. The schema text writes one column a line; `schema.test.ts` holds it to that. */
export const SCHEMA_TABLES: ReadonlyMap<string, SchemaTable> = new Map(
  [...LOCAL_DB_SCHEMA.matchAll(/CREATE TABLE IF NOT EXISTS (\w+) \(\n(.*?)\n\);/gs)].map(([, name = '', body = '']) => [
    name,
    readTable(name, body),
  ]),
);

/** The table with the columns that a server row may fill. */
export function serverTable(name: string): SchemaTable | undefined {
  const table = SCHEMA_TABLES.get(name);
  const deviceColumns = DEVICE_COLUMNS[name];
  if (!table || !deviceColumns) return table;
  return { ...table, columns: table.columns.filter((column) => !deviceColumns.includes(column.name)) };
}

function readTable(name: string, body: string): SchemaTable {
  const table: SchemaTable = { name, columns: [], primaryKey: [] };
  for (const line of body.split('\n')) {
    const text = line.trim().replace(/,$/, '');
    const tableKey = /^PRIMARY KEY \((.+)\)$/.exec(text)?.[1];
    if (tableKey) {
      table.primaryKey = tableKey.split(', ');
      continue;
    }
    const [column = '', type = ''] = text.split(' ');
    if (text.endsWith(' PRIMARY KEY')) table.primaryKey = [column];
    const defaultSql = / DEFAULT (.+)$/.exec(text)?.[1];
    table.columns.push({ name: column, type, notNull: text.includes(' NOT NULL'), ...(defaultSql && { defaultSql }) });
  }
  return table;
}

/**
 * Adds a column to a table that already has rows. SQLite then refuses defaults that aren't constants, and NOT NULL
 * without a default; such a column comes plain, and its old rows hold NULL.
 */
export function addColumnSql(table: string, { name, type, notNull, defaultSql }: SchemaColumn): string {
  const constant = defaultSql !== undefined && !/^(\(|CURRENT_)/i.test(defaultSql);
  const rest = constant ? `${notNull ? ' NOT NULL' : ''} DEFAULT ${defaultSql}` : '';
  return `ALTER TABLE ${table} ADD COLUMN ${name} ${type}${rest}`;
}
