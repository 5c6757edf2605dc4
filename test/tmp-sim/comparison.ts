/*
 * Checks after a run that nothing recorded was lost and that all sides agree. The server is held
 * against the records first: their ids must be there and the stock must add up. Then each device
 * is held against the server: nothing unsynced in its queue, and the same rows and values in the
 * listed tables. Differences become lines of text, and the details added at the end find their
 * customer or product by taking those lines apart, so a change of wording there breaks them.
 */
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

/**
 * Written as table and column; these may differ between device and server without counting as a
 * fault.
 */
const NOT_SHARED = new Set(['inventory.version', 'inventory_adjustments.created_at']);

export async function findDifferences(shop: Shop, devices: readonly Device[], records: readonly NewRecord[]): Promise<string[]> {
  const found: string[] = [];
  // An id listed in `customer_merges` counts as arrived, even if `customers` has no row for it.
  for (const { table, id } of records) if (!shop.store.get(table, id) && !shop.store.get('customer_merges', id)) found.push(`the server lacks ${table} ${id}`);
  for (const product of products) {
    const moved = records.flatMap(({ stock = [] }) => stock).filter(([id]) => id === product.id);
    // Starting from 20, a sale of 3 and an adjustment of 12 must leave 29. A product that nobody
    // touched must still have its first stock.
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
  // Details for whoever looks for the cause, read only when something differs. `filter` makes a
  // new list, so `found` can grow inside these loops, and the added lines don't begin with a
  // device's name, so the second filter passes them over.
  if (found.length) for (const device of devices) {
    for (const f of found.filter((x) => x.startsWith(device.name) && / has customers .*credit_balance/.test(x))) {
      const cid = f.split(' customers ')[1]!.split(' ')[0]!;
      found.push('DUMP ' + device.name + ' ' + f.slice(0,120));
      for (const r of await device.read(`SELECT id, type, amount_cents, created_at, updated_at, deleted_at, transaction_id FROM credit_transactions WHERE customer_id = '${cid}' ORDER BY created_at`)) found.push('  ' + JSON.stringify(r));
      found.push('  server: ' + JSON.stringify((shop.store.ofOutlet('credit_transactions', storeId) as any[]).filter((r) => r.customer_id === cid).map((r) => [r.id, r.amount_cents, r.created_at, r.updated_at])));
      found.push('  cust ' + JSON.stringify(await device.read(`SELECT id,version,updated_at,credit_balance_cents,notes FROM customers WHERE id = '${cid}'`)) + ' server ' + JSON.stringify(shop.store.get('customers', cid)));
      found.push('  q ' + JSON.stringify(await device.read(`SELECT * FROM sync_queue WHERE entity_id LIKE '%${cid}%'`)));
      found.push('  dl ' + JSON.stringify(await device.read(`SELECT * FROM sync_dead_letters`)));
    }
    for (const f of found.filter((x) => x.startsWith(device.name) && /inventory |inventory_balances /.test(x))) {
      // In a line such as `till 1 has inventory outlet:product quantity = 4`, word 4, counted from
      // 0, is the key, and the product stands behind the colon. This relies on device names of
      // exactly two words.
      const pid = f.split(' ')[4]!.split(':')[1]!;
      found.push('DUMP ' + device.name + ' ' + f.slice(0,80));
      for (const r of await device.read(`SELECT id, quantity_before, quantity_after, quantity_change, created_at, location_id, applies_balance, reference_id FROM inventory_adjustments WHERE product_id = '${pid}' ORDER BY created_at`)) {
        const s: any = shop.store.get('inventory_adjustments', String(r.id));
        found.push('  ' + JSON.stringify(r) + ' SERVER ' + (s ? [s.created_at, s.quantity_after, s.location_id] : 'none'));
      }
      found.push('  inv ' + JSON.stringify(await device.read(`SELECT * FROM inventory WHERE product_id = '${pid}'`)) + ' bal ' + JSON.stringify(await device.read(`SELECT * FROM inventory_balances WHERE product_id = '${pid}'`)));
      found.push('  server inv ' + JSON.stringify(shop.store.get('inventory', `${storeId}:${pid}`)));
    }
  }
  return found;
}

/**
 * Rows are matched by key. Each one found on the server is taken out of `here`, so what is left at
 * the end exists on the device alone.
 */
async function compareTable({ store }: Shop, device: Device, table: string): Promise<string[]> {
  const found: string[] = [];
  const here = new Map((await device.read(`SELECT * FROM ${table}`)).map((row) => [keyOf(table, row), row]));
  // Tables for the whole merchant are compared in full, the others only for the one outlet the
  // devices sign in to.
  const there = tableRule(table).audience === 'merchant' ? store.all(table) : store.ofOutlet(table, storeId);
  for (const row of there as Row[]) {
    const key = keyOf(table, row);
    const local = here.get(key);
    here.delete(key);
    if (!local) {
      // A row that is deleted on the server may be missing here; a living one may not.
      if (!row.deleted_at) found.push(`${device.name} lacks ${table} ${key}`);
      continue;
    }
    for (const [column, value] of Object.entries(local)) {
      if (column === 'updated_at' || NOT_SHARED.has(`${table}.${column}`)) continue;
      // Only columns that both sides have are compared.
      if (column in row && !isSame(value, row[column])) found.push(`${device.name} has ${table} ${key} ${column} = ${JSON.stringify(value)} instead of ${JSON.stringify(row[column])}`);
    }
  }
  for (const key of here.keys()) found.push(`${device.name} has ${table} ${key}, which the server doesn't know`);
  return found;
}

function isSame(local: SqlValue, server: Json | undefined): boolean {
  // The device's database has no booleans: `true` on the server must be 1 here, and `false` 0.
  if (typeof server === 'boolean') return local === Number(server);
  // Objects are kept as text on the device. Parsing and writing them again evens out the spaces,
  // but the order of the keys still counts.
  if (typeof server === 'object' && server !== null) return typeof local === 'string' && JSON.stringify(JSON.parse(local)) === JSON.stringify(server);
  // A missing value on the server equals null on the device.
  return local === (server ?? null);
}
