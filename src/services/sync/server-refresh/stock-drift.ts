/*
 * Compares the stock figures on this device with the counts that the server reports, once for
 * outlets that count by place and once for those that know only their floor. Both take the local
 * sum, subtract the movements that are still unsent, round, and set the result against the
 * server's. They only read and report, and the caller decides whether a difference calls for a
 * reload.
 */
import type { ReadDb } from '@/db';
import {
  countLedgerInventoryMismatch,
  countLocalInventoryRows,
  findFloorLocationId,
  sumLocalInventoryQuantity,
  sumOpenFloorStockDelta,
} from '@/db/stock';
import type { ServerRow } from '@/lib/values/server-row';

// The sums here are those that the server should have: without what this device hasn't sent yet.

export async function detectServerBalancesDrift(db: ReadDb, storeId: string, counts?: ServerRow | null) {
  const onFloor = 'FROM inventory_balances WHERE store_id = ? AND location_id = ?';
  const place = [storeId, await findFloorLocationId(db, storeId)];
  // TOTAL gives 0 where SUM would give NULL, so a floor without rows has a sum as well.
  const floor = await db.getFirstAsync<{ count: number; total: number }>(
    `SELECT COUNT(*) AS count, TOTAL(quantity_base) AS total ${onFloor}`,
    place,
  );
  const unsent = await sumOpenFloorStockDelta(db, storeId, async () =>
    productsOf(await db.getAllAsync(`SELECT product_id ${onFloor}`, place)),
  );
  const localFloorRows = floor?.count ?? 0;
  // With 17 on the floor and an unsent sale of 3, the server should still have 17 - (-3) = 20.
  const localFloorQuantitySum = finite((floor?.total ?? 0) - unsent) ?? 0;
  const { inventory_balances_floor_count: rows, inventory_balances_floor_quantity_sum: sum } = counts ?? {};
  return {
    localFloorRows,
    localFloorQuantitySum,
    serverFloorRows: finite(rows),
    serverFloorQuantitySum: finite(sum),
    serverCountMismatch: rows != null && Number(rows) !== localFloorRows,
    serverQuantityMismatch: sum != null && finite(sum) !== localFloorQuantitySum,
  };
}

export async function detectServerInventoryDrift(
  db: ReadDb,
  storeId: string,
  counts?: ServerRow | null,
  { withLedger = true } = {},
) {
  const localInventoryRows = await countLocalInventoryRows(db, storeId);
  const unsent = await sumOpenFloorStockDelta(db, storeId, async () =>
    productsOf(
      await db.getAllAsync('SELECT product_id FROM inventory WHERE store_id = ? AND deleted_at IS NULL', [storeId]),
    ),
  );
  const localQuantitySum = finite((await sumLocalInventoryQuantity(db, storeId)) - unsent) ?? 0;
  const serverInventoryRows = counts?.inventory ?? null;
  const serverQuantitySum = finite(counts?.inventory_quantity_sum);
  // The ledger is compared only on request, and a 0 may also mean that nobody asked.
  return {
    ledgerMismatch: withLedger ? await countLedgerInventoryMismatch(db, storeId) : 0,
    localInventoryRows,
    localQuantitySum,
    serverInventoryRows,
    serverQuantitySum,
    serverCountMismatch: serverInventoryRows !== null && serverInventoryRows !== localInventoryRows,
    serverQuantityMismatch: serverQuantitySum !== null && serverQuantitySum !== localQuantitySum,
  };
}

const productsOf = (rows: readonly { product_id: string }[]) => new Set(rows.map((row) => row.product_id));

/** To six decimals: fractions that are added in another order differ in the last digit, which is no drift. */
function finite(value: unknown): number | null {
  // For example, 0.1 + 0.2 becomes 0.3 here. Null, undefined and what is no finite number give
  // null, which is kept apart from a real 0.
  return value != null && Number.isFinite(Number(value)) ? Number(Number(value).toFixed(6)) : null;
}
