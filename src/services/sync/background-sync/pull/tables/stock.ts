/*
 * Keeps two views of stock in step with the server: one figure per product and outlet in
 * `inventory`, copied to `products`, and one per place in `inventory_balances`. Unsent changes of
 * this device are added to the server's figures. If an outlet is counted by place, pulled
 * `inventory` rows are passed over and its floor figure comes from the floor's balance. Otherwise
 * such rows are checked for staleness against the stored row and the newest floor movement, which
 * is why movements have to be applied before totals.
 */
import type { LocalDb } from '@/db';
import {
  BALANCES_STOCK_AUTHORITY,
  type FloorMovement,
  findFloorLocationId,
  type PendingStock,
  readLatestFloorMovements,
  readPendingStock,
  readStockAuthority,
} from '@/db/stock';
import { writeRows } from '@/db/write-rows';
import { shouldApplyInventoryPullUpdate } from '@/lib/sync/inventory-updates';
import { groupBy } from '@/lib/values/group-by';
import { filledText, numberOr } from '@/lib/values/server-row';
import type { RowChange, TableRule } from '../row-change';
import { deleteTime, neverHeld, storedAsSent } from './rule';

/** What lies on an outlet's floor: the row of `inventory` and, for the lists of products, a copy in `products`. */
interface FloorStock {
  readonly productId: string;
  readonly storeId: string;
  readonly quantity: number;
  /**
   * Null when the figure was taken from a balance, or when the server's row has no version.
   */
  readonly version: number | null;
  readonly deletedAt: string | null;
  readonly updatedAt: string | null;
}

/**
 * Overwrites without comparing, so callers must have settled which figure wins. A null `deletedAt`
 * clears an earlier mark: stock that comes back after a removal is live again.
 */
async function writeFloorStock(db: LocalDb, stock: readonly FloorStock[]): Promise<void> {
  await writeRows(
    db,
    `INSERT INTO inventory (product_id, store_id, quantity, version, deleted_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT(product_id, store_id) DO UPDATE SET quantity = excluded.quantity, version = excluded.version,
       deleted_at = excluded.deleted_at, updated_at = excluded.updated_at`,
    stock,
    (row) => [row.productId, row.storeId, row.quantity, row.version, row.deletedAt, row.updatedAt],
  );
  await writeRows(db, 'UPDATE products SET stock_quantity = ?, updated_at = ? WHERE id = ?', stock, (row) => [
    row.quantity,
    row.updatedAt,
    row.productId,
  ]);
}

type KnownStock = Pick<FloorStock, 'productId' | 'quantity' | 'version' | 'updatedAt'>;

async function readFloorStock(
  db: LocalDb,
  storeId: string,
  productIds: readonly string[],
): Promise<Map<string, KnownStock>> {
  const rows = await db.getAllAsync<KnownStock>(
    `SELECT product_id AS productId, quantity, version, updated_at AS updatedAt
     FROM inventory WHERE store_id = ? AND product_id IN (SELECT value FROM json_each(?))`,
    [storeId, JSON.stringify(productIds)],
  );
  return new Map(rows.map((row) => [row.productId, row]));
}

/** Where the outlet's stock is counted by place, its floor is one of the places. */
const isCountedByPlace = async (db: LocalDb, storeId: string) =>
  (await readStockAuthority(db, storeId)) === BALANCES_STOCK_AUTHORITY;

/**
 * Null means that the stored figure stays. Otherwise the result is the server's quantity plus what
 * is unsent: 40 from the server with 3 sold here and not sent yet gives 40 + -3 = 37. The
 * staleness check is given the bare 40.
 */
function planFloorStock(
  storeId: string,
  { row }: RowChange,
  known: KnownStock | undefined,
  movement: FloorMovement | undefined,
  unsent: PendingStock,
): FloorStock | null {
  const productId = String(row.product_id);
  const incoming = numberOr(row.quantity, 0);
  // Whether work is pending is told by `rows` and not by `delta`: a sale of 2 and a return of 2
  // add up to 0 and are still unsent.
  const decision = shouldApplyInventoryPullUpdate({
    localVersion: known?.version,
    localUpdatedAt: known?.updatedAt,
    incomingVersion: row.version,
    incomingTimestamp: row.updated_at,
    incomingQuantity: incoming,
    latestLedgerQuantityAfter: movement?.quantity_after,
    latestLedgerAt: movement?.created_at,
    hasPendingLocal: unsent.rows > 0,
  });
  if (!decision.apply) {
    console.log('[backgroundSync] Skipping stale inventory row', `${storeId}:${productId}`, {
      reason: decision.reason,
      localVersion: known?.version,
      incomingVersion: row.version,
      localQty: known?.quantity,
      incomingQty: incoming,
      ledgerQty: movement?.quantity_after,
    });
    return null;
  }
  if (unsent.delta !== 0) {
    const quantities = { serverQty: incoming, pendingDelta: unsent.delta };
    console.log(
      '[backgroundSync] Applying inventory pull with pending local deltas:',
      `${storeId}:${productId}`,
      quantities,
    );
  }
  return {
    productId,
    storeId,
    quantity: incoming + unsent.delta,
    version: row.version == null ? null : numberOr(row.version, 0),
    deletedAt: filledText(row.deleted_at),
    updatedAt: filledText(row.updated_at),
  };
}

/** What this device has sold and counted meanwhile is laid on top of the server's figure, so nothing has to wait. */
const inventory: TableRule = {
  key: ['store_id', 'product_id'],
  isHeld: neverHeld,

  async write(run, changes) {
    for (const [storeId, ofOutlet] of groupBy(changes, (change) => change.storeId)) {
      // For such an outlet the floor's figure is written along with the balances; a total written
      // here would overwrite it.
      if (await isCountedByPlace(run.db, storeId)) continue;
      const productIds = ofOutlet.map(({ row }) => String(row.product_id));
      const known = await readFloorStock(run.db, storeId, productIds);
      const movements = await readLatestFloorMovements(run.db, storeId, productIds);
      const unsentOf = await readPendingStock(run.db, storeId);
      const next = new Map<string, FloorStock>();
      for (const change of ofOutlet) {
        const productId = String(change.row.product_id);
        // A second row for the same product is weighed against what the first one led to, not
        // against the table, because nothing is written until the loop has ended.
        const before = next.get(productId) ?? known.get(productId);
        const stock = planFloorStock(storeId, change, before, movements.get(productId), unsentOf({ productId }));
        if (stock) next.set(productId, stock);
      }
      await writeFloorStock(run.db, [...next.values()]);
    }
  },

  // Rows of `inventory` are marked and keep their quantity; only the copy in `products` falls to
  // 0.
  async remove({ db, now }, changes) {
    const gone = changes.map((change) => ({
      productId: String(change.row.product_id ?? change.id),
      storeId: change.storeId,
      at: deleteTime(change, now),
    }));
    // The time is bound once as `?1` though two columns take it, so the order of the values must
    // stay time, product, outlet.
    await writeRows(
      db,
      'UPDATE inventory SET deleted_at = ?1, updated_at = ?1 WHERE product_id = ?2 AND store_id = ?3',
      gone,
      ({ productId, storeId, at }) => [at, productId, storeId],
    );
    await writeRows(db, 'UPDATE products SET stock_quantity = 0, updated_at = ? WHERE id = ?', gone, (row) => [
      row.at,
      row.productId,
    ]);
  },
};

const balances: TableRule = {
  key: ['store_id', 'product_id', 'location_id'],
  isHeld: neverHeld,

  async write({ db, now }, changes) {
    // Keyed by the change's id, so of several rows for one place the last that passes the version
    // check is written.
    const next = new Map<string | null, PlaceStock>();
    const known = await readBalanceVersions(db, changes);
    for (const [storeId, ofOutlet] of groupBy(changes, (change) => change.storeId)) {
      const unsentOf = await readPendingStock(db, storeId);
      for (const { id, row, serverTime } of ofOutlet) {
        // Only an older version is passed over: with 7 stored, 6 is dropped, while 7 is written
        // again with the unsent delta worked out anew. A row without a version counts as
        // infinitely new and is written, and a place without a stored version counts as 0.
        if (numberOr(row.version, Number.POSITIVE_INFINITY) < (known.get(id) ?? 0)) continue;
        const place = { productId: String(row.product_id), locationId: String(row.location_id) };
        // The unsent amount is asked for by product and place: 12 from the server with 2 taken
        // from this place and not sent yet is stored as 10.
        next.set(id, {
          ...place,
          storeId,
          id: filledText(row.id),
          version: row.version == null ? null : numberOr(row.version, 0),
          quantity: numberOr(row.quantity_base, 0) + unsentOf(place).delta,
          updatedAt: filledText(row.updated_at) ?? serverTime ?? now,
        });
      }
    }
    const stock = [...next.values()];
    // The conflict goes by product, outlet and location, so a place keeps one row whatever its
    // `id`. An id from the server replaces the stored one; a missing id leaves it as it is.
    await writeRows(
      db,
      `INSERT INTO inventory_balances (id, product_id, store_id, location_id, quantity_base, version, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT(product_id, store_id, location_id) DO UPDATE SET id = COALESCE(excluded.id, id),
         quantity_base = excluded.quantity_base, version = excluded.version, updated_at = excluded.updated_at`,
      stock,
      (row) => [row.id, row.productId, row.storeId, row.locationId, row.quantity, row.version, row.updatedAt],
    );
    // Takes the rows just written. Their quantities include the unsent changes already, which
    // mustn't be added a second time for the floor.
    await followFloorBalances(db, stock);
  },

  // A row is found by its three keys, in one batch, or by its `id` if one of them is missing. A
  // change with neither can't be matched to a balance and is marked as skipped.
  async remove({ db, outcomes }, changes) {
    const isPlaced = ({ row }: RowChange) => Boolean(row.product_id && row.store_id && row.location_id);
    await writeRows(
      db,
      'DELETE FROM inventory_balances WHERE product_id = ? AND store_id = ? AND location_id = ?',
      changes.filter(isPlaced),
      ({ row }) => [String(row.product_id), String(row.store_id), String(row.location_id)],
    );
    for (const change of changes) {
      if (isPlaced(change)) continue;
      if (change.row.id) {
        await db.runAsync('DELETE FROM inventory_balances WHERE id = ?', [String(change.row.id)]);
      } else {
        console.warn('[backgroundSync] inventory_balances delete missing keys:', change.pulled);
        outcomes.set(change, 'skipped');
      }
    }
  },
};

interface PlaceStock {
  readonly id: string | null;
  readonly storeId: string;
  readonly productId: string;
  readonly locationId: string;
  /**
   * Unsent changes of this device are included.
   */
  readonly quantity: number;
  readonly version: number | null;
  readonly updatedAt: string;
}

/**
 * What lies in a warehouse comes on the feed of every outlet. A device that holds several outlets may read an old part of
 * one feed after a new part of the other.
 */
async function readBalanceVersions(db: LocalDb, changes: readonly RowChange[]): Promise<Map<string | null, number>> {
  // The parts stand in the order of the rule's `key`, joined by ':', because `write` looks the
  // versions up by the change's id; another order would find nothing and let old rows through. The
  // query goes by product alone, so it also returns places of other outlets, which the key keeps
  // apart.
  const rows = await db.getAllAsync<{ key: string; version: number }>(
    `SELECT store_id || ':' || product_id || ':' || location_id AS key, version FROM inventory_balances
     WHERE product_id IN (SELECT value FROM json_each(?)) AND version IS NOT NULL`,
    [JSON.stringify(changes.map(({ row }) => row.product_id))],
  );
  return new Map(rows.map(({ key, version }) => [key, version]));
}

/** Where stock is counted by place, the older figure of the outlet's floor follows the floor's balance. */
async function followFloorBalances(db: LocalDb, stock: readonly PlaceStock[]): Promise<void> {
  for (const [storeId, ofOutlet] of groupBy(stock, (row) => row.storeId)) {
    if (!(await isCountedByPlace(db, storeId))) continue;
    const floorId = await findFloorLocationId(db, storeId);
    // Where no floor is found no row matches, and the outlet's `inventory` stays as it is.
    const onFloor = ofOutlet.filter((row) => row.locationId === floorId);
    // The version is cleared because the balance's number belongs to a different row than the one
    // in `inventory`.
    await writeFloorStock(
      db,
      onFloor.map((row) => ({ ...row, version: null, deletedAt: null })),
    );
  }
}

export const STOCK_TABLES: Readonly<Record<string, TableRule>> = {
  inventory_locations: storedAsSent('inventory_locations'),
  location_assignments: storedAsSent('location_assignments'),
  // Movements before the totals, which are held against the newest movement of this device.
  // The server's copy replaces the one here with its time, as it does in a download.
  inventory_adjustments: storedAsSent('inventory_adjustments', { skipOnUpdate: [] }),
  inventory,
  inventory_balances: balances,
};
