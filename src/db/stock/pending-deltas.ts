import { kindsThat } from '@/lib/sync/outbox/kinds';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import type { ReadDb } from '../driver/types';
import { sqlStockOutboxStillSending } from '../outbox-sql';
import type { SyncQueueRow } from '../schema/rows';
import { findFloorLocationId } from './floor';

/** A stock change that the server hasn't got yet. A quantity it sends must be corrected by it. */
export interface PendingStockDelta {
  productId: string;
  /** Null is the outlet's floor. */
  locationId: string | null;
  /** Signed, in base units. */
  delta: number;
}

export interface StockTarget {
  productId: string;
  locationId?: string | null;
}

export interface PendingStock {
  /** How many unsent changes there are; their sum may still be 0. */
  rows: number;
  delta: number;
}

type QueuedDelta = PendingStockDelta & { id: string | null };
type StockRow = Pick<SyncQueueRow, 'entity_type' | 'entity_id' | 'payload'>;

export async function readPendingStockDeltas(
  db: ReadDb,
  storeId: string | null | undefined,
  productId?: string | null,
): Promise<PendingStockDelta[]> {
  if (!storeId) return [];
  const rows = await readUnsentStockRows(db, storeId, productId);
  const deltas = await withoutArrived(
    db,
    rows.flatMap((row) => stockDeltasOf(row, storeId)),
  );
  return productId ? deltas.filter((delta) => delta.productId === productId) : deltas;
}

/** The answer to a push may get lost. Once the server's copy of a movement is here, its figures hold that movement. */
async function withoutArrived(db: ReadDb, queued: readonly QueuedDelta[]): Promise<PendingStockDelta[]> {
  if (queued.length === 0) return [];
  const ids = JSON.stringify(queued.flatMap(({ id }) => id ?? []));
  const rows = await db.getAllAsync<{ id: string }>(
    'SELECT id FROM inventory_adjustments WHERE id IN (SELECT value FROM json_each(?)) AND applies_balance = 0',
    [ids],
  );
  const arrived = new Set<string | null>(rows.map(({ id }) => id));
  return queued.filter(({ id }) => !arrived.has(id)).map(({ id, ...delta }) => delta);
}

/** The products with unsent stock work of any form: their local totals are not to be corrected by older figures. */
export async function readProductsWithUnsentStock(db: ReadDb, storeId: string): Promise<Set<string>> {
  const products = new Set<string>();
  for (const row of await readUnsentStockRows(db, storeId)) {
    if (row.entity_type === 'inventory') products.add(row.entity_id.slice(storeId.length + 1));
    for (const { productId } of stockDeltasOf(row, storeId)) products.add(productId);
  }
  return products;
}

async function readUnsentStockRows(db: ReadDb, storeId: string, productId?: string | null): Promise<StockRow[]> {
  const [product, binds] = productId
    ? [
        `AND (entity_type = 'inventory' AND entity_id = ? OR entity_type <> 'inventory' AND instr(payload, ?) > 0)`,
        [`${storeId}:${productId}`, productId],
      ]
    : ['', []];
  return db.getAllAsync<StockRow>(
    `SELECT entity_type, entity_id, payload FROM sync_queue
     WHERE ${MOVES_STOCK_SQL} ${product} AND ${sqlStockOutboxStillSending()}`,
    [...outletBinds(storeId), ...binds],
  );
}

const movers = (isBehindOutlet: boolean) =>
  kindsThat(({ goods, id }) => goods !== null && (id === 'outlet') === isBehindOutlet)
    .map((type) => `'${type}'`)
    .join(', ');

/** Some are named without their outlet, which stands in what they say. */
const MOVES_STOCK_SQL = `(entity_type IN (${movers(true)}) AND entity_id >= ? AND entity_id < ?
  OR entity_type IN (${movers(false)}) AND instr(payload, ?) > 0)`;

/** First the bounds of the ids "<outlet>:<id>"; unlike LIKE, a range is looked up in the index. ";" follows ":". */
function outletBinds(storeId: string): string[] {
  return [`${storeId}:`, `${storeId};`, JSON.stringify(storeId)];
}

function stockDeltasOf(row: StockRow, storeId: string): QueuedDelta[] {
  const payload = parseQueuePayload(row.payload);
  if (!payload) return [];
  if (row.entity_type === 'inventory') {
    if (payload.type && payload.type !== 'inventory_adjustment') return [];
    const productId = filledText(payload.product_id) ?? row.entity_id.slice(storeId.length + 1);
    return toDelta(payload, productId, payload.quantity_change ?? payload.delta);
  }
  const adjustments = Array.isArray(payload.adjustments) ? payload.adjustments.filter(isRecord) : [];
  return adjustments
    .filter(({ store_id }) => store_id === undefined || store_id === null || store_id === storeId)
    .flatMap((adjustment) => toDelta(adjustment, adjustment.product_id, adjustment.quantity_change));
}

function toDelta(movement: Record<string, unknown>, productId: unknown, delta: unknown): QueuedDelta[] {
  const product = filledText(productId);
  if (!product || typeof delta !== 'number' || !Number.isFinite(delta)) return [];
  const { adjustment_id, location_id } = movement;
  return [{ id: filledText(adjustment_id), productId: product, locationId: filledText(location_id), delta }];
}

/** Changes on the floor count for a target on the floor, whether they name the floor place or none. */
export function sumPendingStockDeltaFor(
  deltas: readonly PendingStockDelta[],
  target: StockTarget & { floorLocationId?: string | null },
): PendingStock {
  const placeOf = (locationId: string | null | undefined) =>
    locationId && locationId !== target.floorLocationId ? locationId : null;
  const place = placeOf(target.locationId);
  const counted = deltas.filter((delta) => delta.productId === target.productId && placeOf(delta.locationId) === place);
  return { rows: counted.length, delta: sum(counted) };
}

interface OutletPendingStock {
  deltas: PendingStockDelta[];
  floorLocationId: string | null;
}

export async function sumPendingStockDelta(
  db: ReadDb,
  { storeId, productId, locationId }: Partial<StockTarget> & { storeId?: string | null },
): Promise<PendingStock> {
  if (!storeId || !productId) return { rows: 0, delta: 0 };
  const { deltas, floorLocationId } = await readOutletPendingStock(db, storeId, productId);
  return sumPendingStockDeltaFor(deltas, { productId, locationId, floorLocationId });
}

/** The same for many rows of an outlet. */
export async function readPendingStock(db: ReadDb, storeId: string): Promise<(target: StockTarget) => PendingStock> {
  const { deltas, floorLocationId } = await readOutletPendingStock(db, storeId);
  if (deltas.length === 0) return () => ({ rows: 0, delta: 0 });
  return (target) => sumPendingStockDeltaFor(deltas, { ...target, floorLocationId });
}

async function readOutletPendingStock(
  db: ReadDb,
  storeId: string,
  productId?: string | null,
): Promise<OutletPendingStock> {
  const deltas = await readPendingStockDeltas(db, storeId, productId);
  return { deltas, floorLocationId: deltas.length > 0 ? await findFloorLocationId(db, storeId) : null };
}

/** What drift checks take off the local floor totals before they compare them with the server's. */
export async function sumOpenFloorStockDelta(
  db: ReadDb,
  storeId: string | null | undefined,
  loadProducts?: () => Promise<ReadonlySet<string>>,
): Promise<number> {
  if (!storeId) return 0;
  const { deltas, floorLocationId } = await readOutletPendingStock(db, storeId);
  if (deltas.length === 0) return 0;
  const products = await loadProducts?.();
  return sum(
    deltas.filter(
      ({ productId, locationId }) =>
        (locationId === null || locationId === floorLocationId) && (!products || products.has(productId)),
    ),
  );
}

/** `underWayOnly` counts only what is being uploaded in this moment. */
export async function hasStockOutboxStillSending(
  db: ReadDb,
  storeId: string,
  { underWayOnly = false } = {},
): Promise<boolean> {
  const row = await db.getFirstAsync(
    `SELECT 1 FROM sync_queue
     WHERE ${MOVES_STOCK_SQL} AND ${sqlStockOutboxStillSending()} ${underWayOnly ? "AND sync_status = 'processing'" : ''} LIMIT 1`,
    outletBinds(storeId),
  );
  return row !== null;
}

function sum(deltas: readonly PendingStockDelta[]): number {
  return deltas.reduce((total, { delta }) => total + delta, 0);
}
