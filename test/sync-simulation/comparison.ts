import type { SqlRow, SqlValue } from '@/db/driver/types';
import type { Json, Row } from '../../server/data/rows';
import { keyOf, tableRule } from '../../server/data/tables';
import type { NewRecord } from './acts';
import type { Device } from './device';
import { products, type Shop, storeId } from './shop';

const TABLES = [
  'products', 'product_categories', 'inventory', 'inventory_balances', 'inventory_adjustments', 'customers',
  'credit_transactions', 'transactions', 'transaction_items', 'sales', 'sale_items',
];

const NOT_SHARED = new Set(['inventory.version', 'inventory_adjustments.created_at']);

export async function findDifferences(shop: Shop, devices: readonly Device[], records: readonly NewRecord[]): Promise<string[]> {
  const found: string[] = [];
  for (const { table, id } of records) if (!shop.store.get(table, id) && !shop.store.get('customer_merges', id)) found.push(`the server lacks ${table} ${id}`);
  for (const product of products) {
    const moved = records.flatMap(({ stock = [] }) => stock).filter(([id]) => id === product.id);
    const expected = product.stock + moved.reduce((sum, [, change]) => sum + change, 0);
    const actual = shop.store.get('inventory', `${storeId}:${product.id}`)?.quantity;
    if (actual !== expected) found.push(`the server has ${actual} of ${product.name} instead of ${expected}`);
  }
  for (const device of devices) {
    for (const row of await device.read("SELECT * FROM sync_queue WHERE sync_status <> 'synced'")) {
      found.push(`${device.name} still has ${JSON.stringify(row)}`);
    }
    for (const table of TABLES) found.push(...(await compareTable(shop, device, table)));
  }
  return found;
}

async function compareTable({ store }: Shop, device: Device, table: string): Promise<string[]> {
  const found: string[] = [];
  const here = new Map((await device.read(`SELECT * FROM ${table}`)).map((row) => [keyOf(table, row), row]));
  const there = tableRule(table).audience === 'merchant' ? store.all(table) : store.ofOutlet(table, storeId);
  for (const row of there as Row[]) {
    const key = keyOf(table, row);
    const local = here.get(key);
    here.delete(key);
    if (!local) {
      if (!row.deleted_at) found.push(`${device.name} lacks ${table} ${key}`);
      continue;
    }
    for (const [column, value] of Object.entries(local)) {
      if (column === 'updated_at' || NOT_SHARED.has(`${table}.${column}`)) continue;
      if (column in row && !isSame(value, row[column])) found.push(`${device.name} has ${table} ${key} ${column} = ${JSON.stringify(value)} instead of ${JSON.stringify(row[column])}`);
    }
  }
  for (const key of here.keys()) found.push(`${device.name} has ${table} ${key}, which the server doesn't know`);
  return found;
}

function isSame(local: SqlValue, server: Json | undefined): boolean {
  if (typeof server === 'boolean') return local === Number(server);
  if (typeof server === 'object' && server !== null) return typeof local === 'string' && JSON.stringify(JSON.parse(local)) === JSON.stringify(server);
  return local === (server ?? null);
}
