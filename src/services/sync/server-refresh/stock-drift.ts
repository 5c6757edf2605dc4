import type { LocalDb } from '@/db';
import {
  countLedgerInventoryMismatch,
  countLocalInventoryRows,
  findFloorLocationId,
  sumLocalInventoryQuantity,
  sumOpenFloorStockDelta,
} from '@/db/stock';
import type { ServerRow } from '@/lib/values/server-row';

// The sums here are those that the server should have: without what this device hasn't sent yet.

export async function detectServerBalancesDrift(db: LocalDb, storeId: string, counts?: ServerRow | null) {
  const floor = await db.getAllAsync<{ product_id: string; quantity_base: number | null }>(
    'SELECT product_id, quantity_base FROM inventory_balances WHERE store_id = ? AND location_id = ?',
    [storeId, await findFloorLocationId(db, storeId)],
  );
  const unsent = await sumOpenFloorStockDelta(db, storeId, async () => productsOf(floor));
  const localFloorQuantitySum = finite(floor.reduce((sum, row) => sum + (row.quantity_base ?? 0), 0) - unsent) ?? 0;
  const { inventory_balances_floor_count: rows, inventory_balances_floor_quantity_sum: sum } = counts ?? {};
  return {
    localFloorRows: floor.length,
    localFloorQuantitySum,
    serverFloorRows: finite(rows),
    serverFloorQuantitySum: finite(sum),
    serverCountMismatch: rows != null && Number(rows) !== floor.length,
    serverQuantityMismatch: sum != null && Number(sum) !== localFloorQuantitySum,
  };
}

export async function detectServerInventoryDrift(db: LocalDb, storeId: string, counts?: ServerRow | null) {
  const localInventoryRows = await countLocalInventoryRows(db, storeId);
  const unsent = await sumOpenFloorStockDelta(db, storeId, async () =>
    productsOf(
      await db.getAllAsync('SELECT product_id FROM inventory WHERE store_id = ? AND deleted_at IS NULL', [storeId]),
    ),
  );
  const localQuantitySum = (await sumLocalInventoryQuantity(db, storeId)) - unsent;
  const serverInventoryRows = counts?.inventory ?? null;
  const serverQuantitySum = finite(counts?.inventory_quantity_sum);
  return {
    ledgerMismatch: await countLedgerInventoryMismatch(db, storeId),
    localInventoryRows,
    localQuantitySum,
    serverInventoryRows,
    serverQuantitySum,
    serverCountMismatch: serverInventoryRows !== null && serverInventoryRows !== localInventoryRows,
    serverQuantityMismatch: serverQuantitySum !== null && serverQuantitySum !== localQuantitySum,
  };
}

const productsOf = (rows: readonly { product_id: string }[]) => new Set(rows.map((row) => row.product_id));

function finite(value: unknown): number | null {
  return value != null && Number.isFinite(Number(value)) ? Number(value) : null;
}
