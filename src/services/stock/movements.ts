import type { ReadDb, SqlStatement } from '@/db';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { BALANCES_STOCK_AUTHORITY, findFloorLocationId, readStockAuthority } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { floorOpeningId } from '@/lib/ids/stable-ids';
import { roundBaseQuantity, stockAfter, wholePart } from '@/lib/quantities/base';
import { groupBy } from '@/lib/values/group-by';
import { jsonText } from '@/lib/values/server-row';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { noteChanges } from '@/services/local-write/metadata';
import { existingIds } from '@/services/local-write/unsent-work';
import { floorFigures, placeBalance } from './figures';

/** Not "products", though its copy of the floor stock moves too: the register would load its catalogue anew. */
export const STOCK_TABLES = ['inventory', 'inventory_balances', 'inventory_adjustments'] as const;

export interface InventoryAdjustment {
  /** Of the ledger row; by default a new one. */
  id?: string;
  storeId: string;
  productId: string;
  /** In base units; below 0 goods leave. */
  delta: number;
  /** Without a place the outlet's floor moves. */
  locationId?: string | null;
  adjustmentType: string;
  reason?: string | null;
  adjustedBy?: string | null;
  countedBy?: string | null;
  /** The stock document that the movement belongs to. */
  referenceType?: string | null;
  referenceId?: string | null;
  /** Leaves the floor's older figures alone. A named place other than the floor never moves them. */
  skipFloorInventory?: boolean;
  /** Of a count: what was counted, and the figure that it was counted against. */
  countedQuantity?: number | null;
  countBaseQuantity?: number | null;
  /** When, if that was before it is recorded, and up to when the device knew by then what others had moved. */
  countedAt?: string | null;
  heardAt?: string | null;
  metadata?: object | null;
  timestamp?: string | null;
}

/** A movement that was written, as the server takes it: by itself or in the `adjustments` of a sale. */
export interface StockMovementPayload {
  adjustment_id: string;
  store_id: string;
  product_id: string;
  /** Null is the floor of an outlet that keeps no balance for it. */
  location_id: string | null;
  quantity_before: number;
  quantity_change: number;
  quantity_after: number;
  adjustment_type: string;
  reason: string | null;
  adjusted_by: string | null;
  counted_by: string | null;
  reference_type: string | null;
  reference_id: string | null;
  metadata: object | null;
  created_at: string;
}

/** Moves stock and queues that for the server: as a write of its own, or as a step of the caller's. */
export function recordInventoryAdjustment(
  adjustment: InventoryAdjustment,
  write?: LocalWrite,
): Promise<StockMovementPayload> {
  if (write) return moveAndQueue(write, adjustment);
  const label = `inventory:adjust:${adjustment.productId}`;
  return writeLocally({ reason: 'inventory-adjusted', tables: STOCK_TABLES, label }, (own) =>
    moveAndQueue(own, adjustment),
  );
}

async function moveAndQueue(write: LocalWrite, adjustment: InventoryAdjustment): Promise<StockMovementPayload> {
  const [movement] = await recordInventoryAdjustments(write, [adjustment]);
  if (!movement) throw new Error('The stock movement was not written.');
  return movement;
}

/** The same for all lines of a document, as a step of the caller's write. */
export async function recordInventoryAdjustments(
  write: LocalWrite,
  adjustments: readonly InventoryAdjustment[],
): Promise<StockMovementPayload[]> {
  const named = adjustments.map((adjustment) => ({ ...adjustment, id: adjustment.id ?? idOf(adjustment) }));
  const byId = new Map(named.map((adjustment) => [adjustment.id, adjustment]));
  const movements = await writeStockMovements(write, named);
  const recordOf = (movement: StockMovementPayload) => ({
    entityType: 'inventory' as const,
    entityId: `${movement.store_id}:${movement.product_id}`,
  });
  for (const movement of movements) {
    const { countedQuantity, countBaseQuantity, countedAt, heardAt } = byId.get(movement.adjustment_id) ?? {};
    const count = countedQuantity != null && {
      counted_quantity: countedQuantity,
      count_base_quantity: countBaseQuantity,
      ...(countedAt && { counted_at: countedAt }),
      ...(heardAt && { heard_at: heardAt }),
    };
    const payload = { type: 'inventory_adjustment', ...movement, ...count };
    await write.enqueue({ ...recordOf(movement), operation: 'update', payload });
  }
  await noteChanges(
    write.db,
    movements.map((movement) => ({ ...recordOf(movement), at: movement.created_at, by: movement.adjusted_by })),
  );
  return movements;
}

/** Two tills may both open a product's stock before they hear of each other. The server then takes the first one's. */
const idOf = ({ referenceType, storeId, productId }: InventoryAdjustment): string =>
  referenceType === 'opening' ? floorOpeningId(storeId, productId) : newId();

/**
 * The one writer of this device's own movements: ledger rows and the figures that they move, in a few statements however
 * many they are. It queues nothing: a sale sends its movements in its own payload. What moved under its id already is left
 * out: somebody voids a sale again while the server's older copy of it comes by.
 */
export async function writeStockMovements(
  write: LocalWrite,
  adjustments: readonly InventoryAdjustment[],
): Promise<StockMovementPayload[]> {
  const movements: StockMovementPayload[] = [];
  const figures: SqlStatement[] = [];
  const now = nowIso();
  const named = adjustments.flatMap(({ id }) => id ?? []);
  const moved = named.length > 0 ? await existingIds(write.db, 'inventory_adjustments', named) : new Set();
  const planned = adjustments.filter(({ id }) => !moved.has(id));
  for (const [storeId, ofOutlet] of groupBy(planned, (adjustment) => adjustment.storeId)) {
    const { floorId, floorPlace, stock } = await readOutletStock(write.db, storeId, ofOutlet);
    const parts = isAllWhole(ofOutlet, stock) ? null : await readWholeParts(write.db, ofOutlet);
    for (const adjustment of ofOutlet) {
      if (!Number.isFinite(adjustment.delta)) throw new Error('A stock movement needs a quantity.');
      const isFloor = !adjustment.locationId || adjustment.locationId === floorId;
      const place = isFloor ? floorPlace : (adjustment.locationId ?? null);
      const key = stockKey(adjustment.productId, place);
      const before = stock.get(key) ?? 0;
      const wanted = stockAfter(before, adjustment.delta, parts?.get(adjustment.productId) ?? null);
      const movement = planMovement({ ...adjustment, delta: wanted - before }, place, before, now);
      const after = roundBaseQuantity(before + movement.quantity_change);
      stock.set(key, after);
      movements.push(movement);
      if (place) figures.push(placeBalance({ ...adjustment, locationId: place }, after, now));
      if (isFloor && !adjustment.skipFloorInventory) figures.push(...floorFigures(adjustment, after, now));
    }
  }
  if (movements.length === 0) return [];
  await write.db.runManyAsync([...ledgerRows(movements), ...figures]);
  write.touch(
    STOCK_TABLES,
    movements.map((movement) => movement.product_id),
  );
  return movements;
}

const stockKey = (productId: string, place: string | null) => `${productId}:${place ?? ''}`;

async function readOutletStock(db: ReadDb, storeId: string, adjustments: readonly InventoryAdjustment[]) {
  const floorId = await findFloorLocationId(db, storeId);
  const keepsBalance = (await readStockAuthority(db, storeId)) === BALANCES_STOCK_AUTHORITY;
  const rows = await db.getAllAsync<{ product_id: string; place: string | null; quantity: number | null }>(
    `SELECT product_id, location_id AS place, quantity_base AS quantity FROM inventory_balances
     WHERE product_id IN (SELECT value FROM json_each(?1)) AND store_id = ?2
     UNION ALL SELECT product_id, NULL, quantity FROM inventory
     WHERE product_id IN (SELECT value FROM json_each(?1)) AND +store_id = ?2`,
    [JSON.stringify(adjustments.map(({ productId }) => productId)), storeId],
  );
  const stock = new Map(rows.map((row) => [stockKey(row.product_id, row.place), row.quantity ?? 0]));
  return { floorId, floorPlace: keepsBalance ? floorId : null, stock };
}

/** Whole stock that moves by whole units stays whole, whatever its unit can be broken down into. */
const isAllWhole = (adjustments: readonly InventoryAdjustment[], stock: ReadonlyMap<string, number>): boolean =>
  adjustments.every(({ delta }) => Number.isInteger(delta)) && [...stock.values()].every(Number.isInteger);

/** Of the products whose stock unit is broken down. */
async function readWholeParts(db: ReadDb, adjustments: readonly InventoryAdjustment[]): Promise<Map<string, number>> {
  const units = await db.getAllAsync<{ product_id: string; factor: number | null; isFractional: number | null }>(
    `SELECT product_id, conversion_factor AS factor, is_fractional AS isFractional FROM product_uom_stacks
     WHERE deleted_at IS NULL AND product_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(adjustments.map(({ productId }) => productId))],
  );
  const sizes = units.map((unit) => ({ ...unit, isFractional: unit.isFractional === 1 }));
  return new Map(
    [...groupBy(sizes, (unit) => unit.product_id)].flatMap(([id, of]) => {
      const part = wholePart(of);
      return part ? [[id, part] as const] : [];
    }),
  );
}

function planMovement(
  adjustment: InventoryAdjustment,
  place: string | null,
  before: number,
  now: string,
): StockMovementPayload {
  const change = roundBaseQuantity(adjustment.delta);
  return {
    adjustment_id: adjustment.id ?? newId(),
    store_id: adjustment.storeId,
    product_id: adjustment.productId,
    location_id: place,
    // Stock documents read a count's system figure, counted figure and variance from these three.
    quantity_before: adjustment.countBaseQuantity ?? before,
    quantity_change: change,
    quantity_after: adjustment.countedQuantity ?? roundBaseQuantity(before + change),
    adjustment_type: adjustment.adjustmentType,
    reason: adjustment.reason ?? null,
    adjusted_by: adjustment.adjustedBy ?? null,
    counted_by: adjustment.countedBy ?? null,
    reference_type: adjustment.referenceType ?? null,
    reference_id: adjustment.referenceId ?? null,
    metadata: adjustment.metadata ?? null,
    created_at: adjustment.timestamp || now,
  };
}

function ledgerRows(movements: readonly StockMovementPayload[]): SqlStatement[] {
  const rows = movements.map(({ adjustment_id, metadata, ...columns }) => ({
    id: adjustment_id,
    ...columns,
    metadata: jsonText(metadata),
    applies_balance: 1,
  }));
  const names = Object.keys(rows[0] ?? {});
  const sql = `INSERT INTO inventory_adjustments (${names.join(', ')}) VALUES (${sqliteInPlaceholders(names.length)})`;
  return rows.map((row) => ({ sql, params: Object.values(row) }));
}
