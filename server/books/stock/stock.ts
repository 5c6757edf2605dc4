import { randomUUID } from 'node:crypto';
import { isWarehouse } from '../../data/audience';
import { notYours } from '../../data/row-checks';
import type { Json, Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import {
  COUNTED_BEFORE,
  countThatMissed,
  goodsCutoffOf,
  noteLateArrival,
  noteStockCount,
} from '../field/late-arrivals';

export const FLOOR_CODE = 'floor';

export interface StockMovement {
  id: string;
  storeId: string;
  productId: string;
  /** Without a place the outlet's floor moves. */
  locationId?: string | null;
  /** In base units; below 0 goods leave. */
  change: number;
  type: string;
  reason?: string | null;
  reference?: { type: string; id: string };
  by?: string | null;
  countedBy?: string | null;
  at?: string;
  /** When a till queued it, or counted, by the server's clock. Of goods that a count found before they were entered: when they came. */
  queuedAt?: string;
  /** The physical count of which it is the difference. */
  countId?: string;
}

export function floorOf(store: Store, storeId: string): string | undefined {
  const floor = store
    .ofOutlet('inventory_locations', storeId)
    .find((place) => place.code === FLOOR_CODE && !place.deleted_at);
  return typeof floor?.id === 'string' ? floor.id : undefined;
}

export function isolationOf(store: Store, storeId: string): string | undefined {
  const depot = store
    .ofOutlet('inventory_locations', storeId)
    .find((place) => place.location_type === 'isolation' && !place.deleted_at);
  return typeof depot?.id === 'string' ? depot.id : undefined;
}

/**
 * What lies at a place. A warehouse holds one quantity of a product, whoever looks. Every outlet that has moved goods
 * there has a row of its own, which may be below 0: what lies there is their sum.
 */
export function balanceAt(store: Store, storeId: string, productId: string, locationId: string): number {
  if (!isWarehouse(store, locationId)) return ownBalanceAt(store, storeId, productId, locationId);
  const rows = store.all('stores').map((outlet) => ownBalanceAt(store, outlet.id, productId, locationId));
  return roundQuantity(rows.reduce((sum, quantity) => sum + quantity, 0));
}

/** The outlet's part of that: the sum of its own movements. */
export function ownBalanceAt(store: Store, storeId: string, productId: string, locationId: string): number {
  return Number(store.get('inventory_balances', `${storeId}:${productId}:${locationId}`)?.quantity_base ?? 0);
}

/** The rows that add up to what lies at the outlet's places: its own, and all there are of its merchant's warehouses. */
export function balancesFor(store: Store, outlet: StoreRow): Row[] {
  const others = store
    .all('stores')
    .filter(({ id, merchant_id }) => id !== outlet.id && merchant_id === outlet.merchant_id);
  const shared = others
    .flatMap(({ id }) => store.ofOutlet('inventory_balances', id))
    .filter((row) => isWarehouse(store, row.location_id));
  return [...store.ofOutlet('inventory_balances', outlet.id), ...shared];
}

/**
 * The only way stock moves: a ledger row, which tells what lay at the place, and the outlet's balance, which its ledger
 * now adds up to. A movement that is in the ledger already changes nothing. Answers the balance as devices take it over.
 */
export function moveStock(write: Writer, store: Store, movement: StockMovement): { [key: string]: Json } {
  const { storeId, productId, change } = movement;
  const locationId = movement.locationId ?? floorOf(store, storeId);
  if (!locationId) throw new Error(`outlet ${storeId} has no floor`);
  const known = store.get('inventory_adjustments', movement.id);
  if (known && known.store_id !== storeId) throw notYours();
  const own = ownBalanceAt(store, storeId, productId, locationId);
  if (known) {
    const before = roundQuantity(own - Number(known.quantity_change));
    return answer(movement, locationId, before, own, String(known.created_at));
  }

  const at = movement.at ?? store.now().toISOString();
  writeMovement(write, store, { ...movement, locationId, at });
  const moved = { ...movement, locationId, at };
  const count = countThatMissed(store, moved);
  if (movement.countId) noteStockCount(write, store, { ...moved, at: movement.queuedAt ?? at }, movement.countId);
  if (count) {
    if (!movement.countId) noteLateArrival(write, store, count, moved);
    const reference = count.is_correction ? undefined : { type: 'count', id: String(count.count_id ?? count.id) };
    // The difference that a shelf's count found is a correction too.
    const type = count.mode ? 'count' : 'correction';
    const reason = count.is_correction ? 'Put right before it arrived' : COUNTED_BEFORE;
    const counted = { id: randomUUID(), type, reason, reference };
    // Later counts began with what this one had found, so they missed nothing of it.
    const queuedAt = count.mode ? goodsCutoffOf(count) : movement.queuedAt;
    // Another outlet may have counted the warehouse, and has what it found in its own books.
    const back = {
      change: -change,
      at: String(count.count_cutoff),
      queuedAt,
      storeId: String(count.found_by ?? storeId),
    };
    writeMovement(write, store, { ...movement, ...counted, ...back, locationId });
  }
  if (store.get('products', productId)?.deleted_at) {
    const why = { id: randomUUID(), type: 'correction', reason: 'Product deleted', at: store.now().toISOString() };
    const left = ownBalanceAt(store, storeId, productId, locationId);
    if (left !== 0) writeMovement(write, store, { ...movement, ...why, locationId, change: -left });
  }
  return answer(movement, locationId, own, ownBalanceAt(store, storeId, productId, locationId), at);
}

function writeMovement(
  write: Writer,
  store: Store,
  movement: StockMovement & { locationId: string; at: string },
): void {
  const { storeId, productId, locationId, change } = movement;
  const before = balanceAt(store, storeId, productId, locationId);
  const after = roundQuantity(ownBalanceAt(store, storeId, productId, locationId) + change);
  write.put('inventory_adjustments', {
    id: movement.id,
    store_id: storeId,
    product_id: productId,
    location_id: locationId,
    adjustment_type: movement.type,
    quantity_before: before,
    quantity_change: change,
    quantity_after: roundQuantity(before + change),
    // Devices take the balance from the server; only their own movements set one.
    applies_balance: false,
    reason: movement.reason ?? null,
    reference_type: movement.reference?.type ?? null,
    reference_id: movement.reference?.id ?? null,
    adjusted_by: movement.by ?? null,
    counted_by: movement.countedBy ?? null,
    created_at: movement.at,
    ...(movement.queuedAt && { queued_at: movement.queuedAt }),
  });
  const place = { store_id: storeId, product_id: productId };
  write.put('inventory_balances', { ...place, location_id: locationId, quantity_base: after });
  if (locationId === floorOf(store, storeId)) write.put('inventory', { ...place, quantity: after });
}

/** Every till puts a deleted product's stock to 0 at all places. The books follow, or each till would find drift. */
export function clearStockOf(write: Writer, store: Store, productId: string, by: string): void {
  const rowsOf = (table: string) => store.all(table).filter((row) => row.product_id === productId && !row.deleted_at);
  for (const { store_id, location_id, quantity_base } of rowsOf('inventory_balances')) {
    if (!quantity_base) continue;
    const place = { storeId: String(store_id), productId, locationId: String(location_id) };
    const why = { type: 'correction', reason: 'Product deleted', by };
    moveStock(write, store, { id: randomUUID(), ...place, change: -Number(quantity_base), ...why });
  }
  for (const row of rowsOf('inventory')) write.put('inventory', { ...row, deleted_at: store.now().toISOString() });
}

function answer(movement: StockMovement, locationId: string, before: number, after: number, at: string) {
  return {
    adjustment_id: movement.id,
    store_id: movement.storeId,
    product_id: movement.productId,
    location_id: locationId,
    quantity_before: before,
    quantity_after: after,
    updated_at: at,
  };
}

/** Keeps fractions of a unit from gathering binary dust. */
export const roundQuantity = (quantity: number) => Math.round(quantity * 1e6) / 1e6;
