import type { LocalDb, ReadDb, SqlValue } from '../driver/types';
import { sqliteExactTimestampSql } from '../timestamps';
import { BALANCES_CANONICAL_SQL } from './authority';
import { readProductsWithUnsentStock } from './pending-deltas';

/**
 * The ledger (`inventory_adjustments`) holds each movement with the quantity after it, so its newest row says what the
 * total beside it should be: `inventory` for the floor, `inventory_balances` for a named place.
 */

export interface ReconcileResult {
  scanned: number;
  healed: number;
}

interface LedgerTotal {
  product_id: string;
  store_id: string;
  location_id: string | null;
  /** Not a number in damaged rows. */
  quantity_after: SqlValue;
  ledger_at: string | null;
  /** Null when the total has no row yet. */
  total: number | null;
  /** 1 when the total was written after the ledger row, as by a pull that brought other tills' sales. */
  total_is_newer: number;
  balances_canonical: number;
}

type HealingTotal = LedgerTotal & { quantity_after: number };

interface LedgerScope {
  storeId?: string | null;
  productId?: string | null;
}

/** The newest movement on the outlet's floor. */
export interface FloorMovement {
  quantity_after: number | null;
  created_at: string | null;
}

export async function getLatestFloorLedgerSnapshot(
  db: LocalDb,
  productId: string,
  storeId: string,
): Promise<FloorMovement | null> {
  return (await readLatestFloorMovements(db, storeId, [productId])).get(productId) ?? null;
}

/** The same for many products, by their ids. */
export async function readLatestFloorMovements(
  db: LocalDb,
  storeId: string,
  productIds: readonly string[],
): Promise<Map<string, FloorMovement>> {
  const rows = await db.getAllAsync<FloorMovement & { product_id: string }>(
    `SELECT ledger.product_id, ledger.quantity_after, ledger.created_at FROM json_each(?) AS wanted
     CROSS JOIN inventory_adjustments ledger ON ledger.rowid = (
       SELECT newest.rowid FROM inventory_adjustments newest
       WHERE COALESCE(newest.applies_balance, 1) = 1 AND newest.store_id = ? AND newest.location_id IS NULL
         AND newest.product_id = wanted.value
       ORDER BY ${sqliteExactTimestampSql('newest.created_at')} DESC, newest.rowid DESC LIMIT 1
     )`,
    [JSON.stringify([...new Set(productIds)]), storeId],
  );
  return new Map(rows.map((row) => [row.product_id, row]));
}

export async function reconcileFloorInventoryFromLedger(
  db: LocalDb,
  productId: string,
  storeId: string,
): Promise<boolean> {
  if (!productId || !storeId) return false;
  return (await healFloorTotals(db, { productId, storeId })).healed > 0;
}

export async function reconcileAllFloorInventoryFromLedger(
  db: LocalDb,
  storeId?: string | null,
): Promise<ReconcileResult> {
  const result = await healFloorTotals(db, { storeId });
  if (result.healed > 0) {
    console.info('[inventoryReconcile] Healed floor inventory from ledger', { storeId: storeId ?? 'all', ...result });
  }
  return result;
}

async function healFloorTotals(db: LocalDb, scope: LedgerScope): Promise<ReconcileResult> {
  const { scanned, wrong } = await checkFloorTotals(db, scope);
  const now = new Date().toISOString();
  await db.runRowsAsync(
    `INSERT INTO inventory (product_id, store_id, quantity, created_at, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT(product_id, store_id) DO UPDATE SET quantity = excluded.quantity, updated_at = excluded.updated_at`,
    wrong.map((row) => {
      const at = row.ledger_at ?? now;
      return [row.product_id, row.store_id, row.quantity_after, at, at];
    }),
  );
  await db.runRowsAsync(
    'UPDATE products SET stock_quantity = ?, updated_at = ? WHERE id = ?',
    wrong.map((row) => [row.quantity_after, row.ledger_at ?? now, row.product_id]),
  );
  return { scanned, healed: wrong.length };
}

export async function reconcileLocationBalancesFromLedger(
  db: LocalDb,
  storeId?: string | null,
): Promise<ReconcileResult> {
  const { scanned, wrong } = await checkLocationBalances(db, { storeId });
  await db.runRowsAsync(
    `INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT(product_id, store_id, location_id)
     DO UPDATE SET quantity_base = excluded.quantity_base, updated_at = excluded.updated_at`,
    wrong.map((row) => [row.product_id, row.store_id, row.location_id, row.quantity_after, row.ledger_at]),
  );
  return { scanned, healed: wrong.length };
}

export interface LedgerCheck {
  scanned: number;
  /** What a reconcile would write. */
  wrong: HealingTotal[];
}

export async function checkFloorTotals(db: ReadDb, scope: LedgerScope): Promise<LedgerCheck> {
  const totals = await readFloorTotals(db, scope);
  const wrong = totals.filter((row) => row.balances_canonical === 0).filter((row) => differs(row, row.total));
  return { scanned: totals.length, wrong: await leaveOutUnsent(db, wrong) };
}

export async function checkLocationBalances(db: ReadDb, scope: LedgerScope): Promise<LedgerCheck> {
  const totals = await readPlaceTotals(db, scope);
  const wrong = totals.filter((row) => differs(row, row.total ?? 0));
  return { scanned: totals.length, wrong: await leaveOutUnsent(db, wrong) };
}

/** How many of the outlet's floor totals contradict a ledger row that is not older than they are. */
export async function countLedgerInventoryMismatch(db: ReadDb, storeId: string): Promise<number> {
  const totals = await readFloorTotals(db, { storeId });
  return totals.filter((row) => differs(row, row.total ?? 0)).length;
}

function differs(row: LedgerTotal, total: number | null): row is HealingTotal {
  return Number.isFinite(row.quantity_after) && row.quantity_after !== total && row.total_is_newer !== 1;
}

/** A total with unsent changes is ahead of what ledger and server know together; it is settled once they are sent. */
async function leaveOutUnsent(db: ReadDb, rows: readonly HealingTotal[]): Promise<HealingTotal[]> {
  const unsent = new Map<string, ReadonlySet<string>>();
  for (const storeId of new Set(rows.map((row) => row.store_id))) {
    unsent.set(storeId, await readProductsWithUnsentStock(db, storeId));
  }
  return rows.filter((row) => !unsent.get(row.store_id)?.has(row.product_id));
}

function readFloorTotals(db: ReadDb, scope: LedgerScope): Promise<LedgerTotal[]> {
  return readTotals(db, scope, 'location_id IS NULL', {
    quantity: 'total.quantity',
    join: 'LEFT JOIN inventory total ON total.product_id = place.product_id AND total.store_id = place.store_id',
  });
}

function readPlaceTotals(db: ReadDb, scope: LedgerScope): Promise<LedgerTotal[]> {
  return readTotals(db, scope, 'location_id IS NOT NULL', {
    quantity: 'total.quantity_base',
    join: `LEFT JOIN inventory_balances total ON total.product_id = place.product_id
      AND total.store_id = place.store_id AND total.location_id = place.location_id`,
  });
}

/** The newest ledger row of each product and place, with the total it should agree with. */
function readTotals(
  db: ReadDb,
  { storeId, productId }: LedgerScope,
  places: string,
  total: { quantity: string; join: string },
): Promise<LedgerTotal[]> {
  // The conditions are those of idx_inventory_adjustments_ledger: each newest row is then one step in it.
  return db.getAllAsync<LedgerTotal>(
    `SELECT place.product_id, place.store_id, place.location_id, ledger.quantity_after, ledger.created_at AS ledger_at,
       ${total.quantity} AS total,
       COALESCE(${sqliteExactTimestampSql('total.updated_at')} > ${sqliteExactTimestampSql('ledger.created_at')}, 0)
         AS total_is_newer,
       ${BALANCES_CANONICAL_SQL} AS balances_canonical
     FROM (
       SELECT DISTINCT store_id, location_id, product_id FROM inventory_adjustments
       WHERE COALESCE(applies_balance, 1) = 1 AND ${places} AND store_id ${storeId ? '= ?' : "<> ''"}
         ${productId ? 'AND product_id = ?' : ''}
     ) place
     JOIN inventory_adjustments ledger ON ledger.rowid = (
       SELECT newest.rowid FROM inventory_adjustments newest
       WHERE COALESCE(newest.applies_balance, 1) = 1 AND newest.store_id = place.store_id
         AND newest.location_id IS place.location_id AND newest.product_id = place.product_id
       ORDER BY ${sqliteExactTimestampSql('newest.created_at')} DESC, newest.rowid DESC LIMIT 1
     )
     ${total.join}
     LEFT JOIN store_settings ss ON ss.store_id = place.store_id`,
    [storeId, productId].filter((value): value is string => Boolean(value)),
  );
}
