/*
 * Defines the inventory grid's columns in one table that serves both the display and the CSV
 * export. The type of the column keys is derived from that table, so default sets, cost rules and
 * stored choices are held to the same keys. visibleColumnDefs takes away the cost columns first
 * and only then looks at the wanted keys, so asking for a cost column can't bring it back. Stored
 * choices come in through parseStoredColumnKeys, which keeps known keys only.
 */
import { type CsvCell, csvMoney, csvText } from '@/lib/documents/csv';
import { formatStockStatusLabel, type InventoryGridRow } from './row';

const yesNo = (flag: boolean) => (flag ? 'Yes' : 'No');

/**
 * Key is generic so that every call keeps its key as a literal type. With plain string,
 * InventoryColumnKey would accept any text.
 */
const column = <Key extends string>(
  key: Key,
  label: string,
  width: number,
  display: 'text' | 'status' | 'packaging-short' | 'money' | 'boolean',
  csvHeader: string,
  csvValue: (row: InventoryGridRow) => CsvCell,
) => ({ key, label, width, display, csvHeader, csvValue });

/** In the order in which they stand everywhere. */
// biome-ignore format: a table
export const INVENTORY_GRID_COLUMNS = [
  column('name', 'Name', 280, 'text', 'Product', (row) => row.name),
  column('sku', 'SKU', 120, 'text', 'SKU', (row) => row.sku),
  column('status', 'Status', 110, 'status', 'Status', (row) => formatStockStatusLabel(row.stockStatus)),
  column('onHand', 'On hand', 148, 'packaging-short', 'Quantity', (row) => row.displayedQtyBase),
  column('price', 'Price', 110, 'money', 'Unit Price', (row) => csvMoney(row.priceCents)),
  column('stockValue', 'Stock value', 130, 'money', 'Stock Value', (row) => csvMoney(row.stockValueCents)),
  column('shelf', 'Shelf', 140, 'text', 'Shelf', (row) => row.shelfLabelName),
  column('barcode', 'Barcode', 140, 'text', 'Barcode', (row) => row.barcode),
  column('cost', 'Cost', 110, 'money', 'Cost', (row) => (row.costCents === null ? null : csvMoney(row.costCents))),
  column('threshold', 'Threshold', 120, 'packaging-short', 'Threshold', (row) => row.lowStockThreshold),
  column('active', 'Active', 88, 'boolean', 'Active', (row) => yesNo(row.isActive)),
  column('pendingSync', 'Sync', 88, 'boolean', 'Pending Sync', (row) => yesNo(row.hasPendingSync)),
];

export type InventoryGridColumn = (typeof INVENTORY_GRID_COLUMNS)[number];
export type InventoryColumnKey = InventoryGridColumn['key'];

/**
 * The order here has no effect on display: visibleColumnDefs filters the table above and so keeps
 * the table's order.
 */
export const DEFAULT_VISIBLE_COLUMN_KEYS: readonly InventoryColumnKey[] = [
  'name',
  'sku',
  'status',
  'onHand',
  'price',
  'stockValue',
  'shelf',
];
/**
 * The export has this fixed set, whatever columns a person has chosen to see.
 */
export const INVENTORY_GRID_CSV_COLUMN_KEYS = DEFAULT_VISIBLE_COLUMN_KEYS;

/** The stock's value gives the cost away too. */
const COST_COLUMN_KEYS: readonly InventoryColumnKey[] = ['cost', 'stockValue'];

export const permittedColumns = (canViewCosts: boolean): InventoryGridColumn[] =>
  INVENTORY_GRID_COLUMNS.filter(({ key }) => canViewCosts || !COST_COLUMN_KEYS.includes(key));

export const visibleColumnDefs = (keys: readonly InventoryColumnKey[], canViewCosts: boolean): InventoryGridColumn[] =>
  permittedColumns(canViewCosts).filter(({ key }) => keys.includes(key));

/**
 * The header and the cells are drawn from the same filtered columns, so they stay in step. Without
 * the right to see costs, "Stock Value" goes and six of the seven columns remain.
 */
export function buildInventoryCsv(rows: readonly InventoryGridRow[], canViewCosts: boolean): string {
  const columns = visibleColumnDefs(INVENTORY_GRID_CSV_COLUMN_KEYS, canViewCosts);
  return csvText([
    columns.map(({ csvHeader }) => csvHeader),
    ...rows.map((row) => columns.map(({ csvValue }) => csvValue(row))),
  ]);
}

/**
 * Store and user are both in the key, so people who share a device don't overwrite each other's
 * choice.
 */
export const inventoryGridColumnsStorageKey = (storeId: string, userId: string): string =>
  `inventory-grid-columns-v1:${storeId}:${userId}`;

export const isInventoryColumnKey = (text: unknown): text is InventoryColumnKey =>
  INVENTORY_GRID_COLUMNS.some(({ key }) => key === text);

/**
 * A repeated key keeps its first place: sku, name, sku becomes sku, name.
 */
export const sanitizeColumnKeys = (list: readonly unknown[]): InventoryColumnKey[] => [
  ...new Set(list.filter(isInventoryColumnKey)),
];

/** Null when nothing usable was stored. */
export function parseStoredColumnKeys(text: string | null | undefined): InventoryColumnKey[] | null {
  try {
    const stored: unknown = JSON.parse(text ?? '');
    // JSON that isn't an array, or a list with no known key in it, ends as null just like text
    // that can't be parsed.
    const keys = Array.isArray(stored) ? sanitizeColumnKeys(stored) : [];
    return keys.length > 0 ? keys : null;
  } catch {
    return null;
  }
}
