import { randomUUID } from 'node:crypto';
import { isFigure, type Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { conflict } from '../../http/errors';
import type { Input } from '../../http/input';
import { floorOf, moveStock } from '../stock/stock';
import { closeCount, linesOfCount, writeFigures } from './van-counts';
import { heldIn, takeFromRep } from './vans';

export interface Settlement {
  id: string;
  repUserId: string;
  cashCountedCents: number;
  /** What came back of each product. */
  counted: ReadonlyMap<string, number>;
  /** What the van held when the counting began, as far as the caller says. */
  seen: Input;
  /** Why the van is taken from a rep who can't come in. */
  releaseReason?: string;
  by: string;
}

/** Empties a van: what was counted goes back to the floor, and the rest is written off. */
export function settleVan(write: Writer, store: Store, van: Row, settlement: Settlement): Row {
  const { id, repUserId, counted, seen, cashCountedCents, releaseReason, by } = settlement;
  const [storeId, vanId] = [String(van.store_id), String(van.id)];
  const uncounted = heldIn(store, van).find(({ product_id: id, quantity_base: held }) => {
    const before = seen[String(id)];
    return !counted.has(String(id)) || (isFigure(before) && Number(held) > before);
  });
  if (uncounted) {
    const name = store.get('products', String(uncounted.product_id))?.name ?? 'Another product';
    throw conflict(`${name} has come into the van since you opened this. Close it, and count again.`, {
      code: 'VAN_CHANGED',
    });
  }
  const now = store.now().toISOString();
  const count = write.put('van_settlements', {
    id,
    store_id: storeId,
    location_id: vanId,
    rep_user_id: repUserId,
    mode: 'return',
    status: 'draft',
    period_start: now,
    period_end: now,
    count_cutoff: now,
    cash_counted_cents: cashCountedCents,
    notes: releaseReason ? `Force-released: ${releaseReason}` : null,
  });
  const lines = [...counted].map(([productId, quantity]) => ({ productId, expected: 0, counted: quantity }));
  writeFigures(write, count, { cashExpectedCents: 0, lines });
  const closed = closeCount(write, store, count, by);
  const what = { storeId, type: 'transfer', reason: 'Van settled', reference: { type: 'transfer', id }, by };
  for (const [productId, quantity] of counted) {
    if (quantity === 0) continue;
    moveStock(write, store, { ...what, id: randomUUID(), productId, locationId: vanId, change: -quantity });
    moveStock(write, store, {
      ...what,
      id: randomUUID(),
      productId,
      locationId: floorOf(store, storeId),
      change: quantity,
    });
  }
  if (releaseReason) takeFromRep(write, van);
  return closed;
}

/** Sent again after a lost answer. Other figures under the same id would seem saved, and aren't. */
export function refuseOtherFigures(store: Store, known: Row, { counted, cashCountedCents }: Settlement): void {
  const lines = linesOfCount(store, known);
  const isSame =
    known.cash_counted_cents === cashCountedCents &&
    lines.every((line) => Number(line.counted) === (counted.get(String(line.product_id)) ?? 0));
  if (isSame) return;
  throw conflict('This van was settled already, with the figures that you sent first.', { code: 'VAN_SETTLED' });
}
