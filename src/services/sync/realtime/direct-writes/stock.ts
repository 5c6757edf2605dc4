/*
 * Applies the server's stock figures from the socket. Each event is first resolved into a plan:
 * skip it, write the balance of one place, or write the floor quantity alone. Both writes ask
 * `holds` whether the figure may replace the local one, and both reach `inventory` and `products`
 * through `setFloor`. They return the tables that changed, or null if the figure was refused, and
 * the screens are told accordingly.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { isFloorLocation, sumPendingStockDelta } from '@/db/stock';
import { nowIso } from '@/lib/dates/time';
import {
  type InventoryEvent,
  resolveInventorySocketWrite,
  shouldApplyInventorySocketUpdate,
} from '@/lib/sync/inventory-updates';
import { isBalancesCanonical } from '@/services/stock/places';
import { extractOriginDeviceId, getCurrentDeviceId, readEventStoreId } from '../event-filter';
import { type Announcement, leavesItToTheCycle, noteReceived, readAnnouncement, tellScreens } from './announcement';

/** The server's figure of one product at one outlet. */
interface StockFigure {
  readonly productId: string;
  readonly storeId: string;
  readonly quantity: number;
  readonly event: Announcement;
}

export async function onInventoryUpdate(payload: unknown): Promise<void> {
  const event = readAnnouncement(payload);
  const { id: productId, changes } = event;
  noteReceived('inventory:update', `id=${productId} v=${event.version}`);
  if (!productId || leavesItToTheCycle('inventory update', productId)) return;
  const storeId = await readEventStoreId(payload);
  // Stock rows are kept per product and store, so without a store there is no row to aim at.
  if (!storeId) {
    console.warn('[RealtimeSync] inventory:update missing store_id, skipping local write', { productId });
    return;
  }
  const plan = resolveInventorySocketWrite({
    isBalancesCanonical: await isBalancesCanonical(storeId),
    locationId: event.payload.location_id,
    locationQuantity: changes?.location_quantity,
    stockQuantity: changes?.stock_quantity,
  });
  if (plan.kind === 'skip') return;

  const figure = { productId, storeId, quantity: plan.quantity, event };
  // Reading the stored age, deciding and writing happen in one transaction, so a sale made
  // meanwhile can't be overwritten unseen.
  const tables = await withDbTransaction(
    (db) => (plan.kind === 'balance' ? writeBalance(db, figure, plan.locationId) : writeFloorQuantity(db, figure)),
    `socket:inventory:${productId}`,
  );
  if (tables) tellScreens('socket:inventory:update', tables, [productId]);
}

async function writeBalance(db: LocalDb, figure: StockFigure, locationId: string): Promise<string[] | null> {
  const { productId, storeId, quantity, event } = figure;
  const stored = await db.getFirstAsync<{ updated_at: string | null }>(
    'SELECT updated_at FROM inventory_balances WHERE product_id = ? AND store_id = ? AND location_id = ?',
    [productId, storeId, locationId],
  );
  // Only the time is compared here, as no version is read from the balance row. A figure stamped
  // 2001 leaves a floor of 24 as it is; one stamped 2099 replaces it.
  if (!(await holds(db, figure, locationId, { localUpdatedAt: stored?.updated_at }))) return null;

  const at = event.timestamp ?? nowIso();
  // The place may have no row yet, so this inserts one or overwrites the quantity. The figure is
  // absolute, not a difference, which makes a repeat harmless.
  await db.runAsync(
    `INSERT INTO inventory_balances (product_id, store_id, location_id, quantity_base, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT(product_id, store_id, location_id)
     DO UPDATE SET quantity_base = excluded.quantity_base, updated_at = excluded.updated_at`,
    [productId, storeId, locationId, quantity, at],
  );
  // `inventory` and `products` hold the floor's quantity, so a figure for a warehouse must stay in
  // the balances.
  if (await isFloorLocation(db, storeId, locationId)) await setFloor(db, figure, at);
  // Not `products`: the register would read its whole catalogue for each sale of another till.
  return ['inventory', 'inventory_balances'];
}

async function writeFloorQuantity(db: LocalDb, figure: StockFigure): Promise<string[] | null> {
  const { productId, storeId, event } = figure;
  const stored = await db.getFirstAsync<{ version: number | null; updated_at: string | null }>(
    'SELECT version, updated_at FROM inventory WHERE product_id = ? AND store_id = ?',
    [productId, storeId],
  );
  const ages = { localVersion: stored?.version, localUpdatedAt: stored?.updated_at, incomingVersion: event.version };
  if (!(await holds(db, figure, null, ages))) return null;

  // An event without a version moves the stored one up by one: 4 becomes 5.
  const version = event.version ?? (stored?.version ?? 0) + 1;
  await setFloor(db, figure, event.timestamp ?? nowIso(), version);
  console.log('[RealtimeSync] Updated inventory', { productId, storeId, version });
  return ['inventory'];
}

/** Whether the server's figure is better than the one here. */
async function holds(
  db: LocalDb,
  { productId, storeId, event }: StockFigure,
  locationId: string | null,
  ages: InventoryEvent,
): Promise<boolean> {
  // The server's figure doesn't yet include movements still waiting here, and writing it would
  // make them vanish from the screen. Their number is what counts, as +1 and -1 add up to 0 but
  // are still unsent.
  const unsent = await sumPendingStockDelta(db, { storeId, productId, locationId });
  const decision = shouldApplyInventorySocketUpdate({
    ...ages,
    incomingTimestamp: event.timestamp,
    originDeviceId: extractOriginDeviceId(event.payload),
    localDeviceId: getCurrentDeviceId(),
    hasPendingLocal: unsent.rows > 0,
  });
  if (!decision.apply) {
    console.log('[RealtimeSync] Ignored inventory:update', productId, decision.reason, { locationId, ...ages });
  }
  return decision.apply;
}

async function setFloor(
  db: LocalDb,
  { productId, storeId, quantity }: StockFigure,
  at: string,
  version: number | null = null,
): Promise<void> {
  // A null version keeps the stored one. That is the case for a balance, whose writer passes none.
  await db.runAsync(
    `UPDATE inventory SET quantity = ?, version = COALESCE(?, version), updated_at = ?
     WHERE product_id = ? AND store_id = ?`,
    [quantity, version, at, productId, storeId],
  );
  // `products` has its own copy of the quantity, which has to change in step with `inventory`.
  await db.runAsync('UPDATE products SET stock_quantity = ?, updated_at = ? WHERE id = ?', [quantity, at, productId]);
}
