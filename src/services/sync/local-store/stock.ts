import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import {
  BALANCES_STOCK_AUTHORITY,
  findFloorLocationId,
  type PendingStockDelta,
  readPendingStockDeltas,
  readStockAuthority,
  sumPendingStockDeltaFor,
} from '@/db/stock';
import { writeRows } from '@/db/write-rows';
import { groupBy } from '@/lib/values/group-by';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { replaceRows } from './replace-rows';

// The server's quantities lack what this device has sold and counted and not sent yet. That is added to each of them.

/** What is unsent for a product at a place; null where nothing is. */
type UnsentStock = (productId: string, locationId: string | null) => number | null;

async function readUnsentStock(
  db: LocalDb,
  storeId: string,
): Promise<{ products: string[]; floorLocationId: string | null; unsent: UnsentStock }> {
  const byProduct = groupBy(await readPendingStockDeltas(db, storeId), ({ productId }: PendingStockDelta) => productId);
  const floorLocationId = await findFloorLocationId(db, storeId);
  return {
    products: [...byProduct.keys()],
    floorLocationId,
    unsent(productId, locationId) {
      const deltas = byProduct.get(productId);
      if (!deltas) return null;
      const { rows, delta } = sumPendingStockDeltaFor(deltas, { productId, locationId, floorLocationId });
      return rows > 0 ? delta : null;
    },
  };
}

const INVENTORY = mapRows('inventory', { defaults: { quantity: 0 } });

export async function replaceInventory(
  db: LocalDb,
  storeId: string,
  records: readonly ServerRow[],
  now: string,
): Promise<void> {
  const { products, unsent } = await readUnsentStock(db, storeId);
  const listed = new Set(records.flatMap((record) => filledText(record.product_id) ?? []));
  const rows = records
    .filter(({ product_id }) => product_id)
    .map((record) => {
      const quantity = numberOr(record.quantity, 0);
      const delta = unsent(String(record.product_id), null);
      if (delta !== null) {
        const change = { productId: record.product_id, server: quantity, delta, result: quantity + delta };
        console.info('[LocalStoreService] Re-applied pending adjustment for', change);
      }
      return { ...record, store_id: record.store_id ?? storeId, quantity: quantity + (delta ?? 0) };
    });
  await applyMappedRows(db, INVENTORY, rows, now);
  await db.runAsync('DELETE FROM inventory WHERE store_id = ? AND product_id NOT IN (SELECT value FROM json_each(?))', [
    storeId,
    JSON.stringify([...listed]),
  ]);
  await copyStockToProducts(db, storeId, now);

  const unlisted = products.filter((productId) => !listed.has(productId) && unsent(productId, null));
  if (unlisted.length === 0) return;
  console.info(
    '[LocalStoreService] has pending adjustments but not in server inventory - preserving local state',
    unlisted,
  );
  await writeRows(
    db,
    'INSERT OR IGNORE INTO inventory (product_id, store_id, quantity, created_at, updated_at) VALUES (?, ?, ?, ?, ?)',
    unlisted,
    (productId) => [productId, storeId, unsent(productId, null), now, now],
  );
}

async function copyStockToProducts(db: LocalDb, storeId: string, now: string): Promise<void> {
  await db.runAsync(
    `UPDATE products SET updated_at = ?, stock_quantity = (
       SELECT quantity FROM inventory WHERE product_id = products.id AND store_id = ?)
     WHERE id IN (SELECT product_id FROM inventory WHERE store_id = ?)`,
    [now, storeId, storeId],
  );
}

/** Where stock is counted by place, the older figures of the outlet follow its floor. */
export async function copyFloorToInventory(db: LocalDb, storeId: string, now: string): Promise<void> {
  if ((await readStockAuthority(db, storeId)) !== BALANCES_STOCK_AUTHORITY) return;
  await db.runAsync(
    `UPDATE inventory SET updated_at = ?, quantity = COALESCE((
       SELECT quantity_base FROM inventory_balances floor
       WHERE floor.product_id = inventory.product_id AND floor.store_id = inventory.store_id AND floor.location_id = ?), 0)
     WHERE store_id = ?`,
    [now, await findFloorLocationId(db, storeId), storeId],
  );
  await copyStockToProducts(db, storeId, now);
}

const LOCATIONS = mapRows('inventory_locations');

export async function replaceInventoryLocations(
  db: LocalDb,
  storeId: string,
  locations: readonly ServerRow[],
  now: string,
): Promise<void> {
  const scope = { table: 'inventory_locations', where: 'store_id = ?', params: [storeId] };
  await replaceRows(db, scope, locations, (rows) => applyMappedRows(db, LOCATIONS, rows, now));
}

const ASSIGNMENTS = mapRows('location_assignments');

export async function replaceLocationAssignments(
  db: LocalDb,
  storeId: string,
  assignments: readonly ServerRow[],
  now: string,
): Promise<void> {
  const where = 'location_id IN (SELECT id FROM inventory_locations WHERE store_id = ?)';
  const scope = { table: 'location_assignments', where, params: [storeId] };
  await replaceRows(db, scope, assignments, (rows) => applyMappedRows(db, ASSIGNMENTS, rows, now));
}

const ADJUSTMENTS = mapRows('inventory_adjustments');

/** Movements never change once made: the server's copy of one replaces the local one, and those it doesn't list stay. */
export async function replaceInventoryAdjustments(
  db: LocalDb,
  adjustments: readonly ServerRow[],
  now: string,
): Promise<void> {
  await applyMappedRows(
    db,
    ADJUSTMENTS,
    adjustments.filter((adjustment) => adjustment.id),
    now,
  );
}

/**
 * Writes the outlet's stock at each place and gives the number of balances changed. The floor lists everything there is,
 * so what the server doesn't name goes from it, but for what was put there here; other places are left alone.
 */
export async function replaceBalances(
  db: LocalDb,
  storeId: string,
  balances: readonly ServerRow[],
  now: string,
): Promise<number> {
  const ofOutlet = (balance: ServerRow) => (balance.store_id ?? storeId) === storeId;
  await writeSharedBalances(
    db,
    balances.filter((balance) => !ofOutlet(balance)),
    now,
  );
  const { products, floorLocationId, unsent } = await readUnsentStock(db, storeId);
  const byKey = new Map<string, PlacedStock>();
  for (const balance of balances.filter(ofOutlet)) {
    const stock = readPlacedStock(balance, unsent, now);
    if (stock) byKey.set(`${stock.productId}:${stock.locationId}`, stock);
  }
  for (const productId of products) {
    const quantity = unsent(productId, floorLocationId);
    const key = `${productId}:${floorLocationId}`;
    if (!floorLocationId || !quantity || byKey.has(key)) continue;
    byKey.set(key, { productId, locationId: floorLocationId, quantity, version: null, updatedAt: now });
  }

  const onFloor = await db.getAllAsync<{ product_id: string; location_id: string }>(
    'SELECT product_id, location_id FROM inventory_balances WHERE store_id = ? AND location_id = ?',
    [storeId, floorLocationId],
  );
  await writePlacedStock(db, storeId, [...byKey.values()]);
  const gone = onFloor.filter((balance) => !byKey.has(`${balance.product_id}:${balance.location_id}`));
  await writeRows(
    db,
    'DELETE FROM inventory_balances WHERE product_id = ? AND store_id = ? AND location_id = ?',
    gone,
    (balance) => [balance.product_id, storeId, balance.location_id],
  );
  return byKey.size + gone.length;
}

interface PlacedStock {
  productId: string;
  locationId: string;
  quantity: number;
  version: number | null;
  updatedAt: string;
}

function readPlacedStock(balance: ServerRow, unsent: UnsentStock, now: string): PlacedStock | null {
  const productId = filledText(balance.product_id);
  const locationId = filledText(balance.location_id);
  if (!productId || !locationId) return null;
  return {
    productId,
    locationId,
    quantity: numberOr(balance.quantity_base, 0) + (unsent(productId, locationId) ?? 0),
    version: balance.version == null ? null : numberOr(balance.version, 0),
    updatedAt: filledText(balance.updated_at) ?? now,
  };
}

async function writePlacedStock(db: LocalDb, storeId: string, stock: readonly PlacedStock[]): Promise<void> {
  await writeRows(
    db,
    `INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base, version, updated_at)
     VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT(product_id, store_id, location_id)
     DO UPDATE SET quantity_base = excluded.quantity_base, version = excluded.version, updated_at = excluded.updated_at`,
    stock,
    (row) => [row.productId, storeId, row.locationId, row.quantity, row.version, row.updatedAt],
  );
}

/** What other outlets have booked in the warehouses. This device may hold such an outlet too, with unsent work of its own. */
async function writeSharedBalances(db: LocalDb, balances: readonly ServerRow[], now: string): Promise<void> {
  const warehouses = await db.getAllAsync<{ id: string }>(
    "SELECT id FROM inventory_locations WHERE location_type = 'warehouse'",
  );
  const shared = balances.filter(({ location_id }) => warehouses.some(({ id }) => id === location_id));
  for (const [storeId, ofOther] of groupBy(shared, (balance) => String(balance.store_id))) {
    const { unsent } = await readUnsentStock(db, storeId);
    const stock = ofOther.flatMap((balance) => readPlacedStock(balance, unsent, now) ?? []);
    await writePlacedStock(db, storeId, stock);
  }
}
