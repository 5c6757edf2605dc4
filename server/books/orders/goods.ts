import { randomUUID } from 'node:crypto';
import { packingIdForLine, stableUuidFromSeed } from '../../../src/lib/ids/stable-ids';
import { countInOne, inBaseUnits, roundBaseQuantity } from '../../../src/lib/quantities/base';
import { cancelStockIdSeed, voidStockIdSeed } from '../../../src/lib/sales/void-rules';
import type { Json, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput, type Input } from '../../http/input';
import { isNothingOf } from '../catalog/products';
import { isClosed } from '../money/undo';
import { moveStock, type StockMovement } from '../stock/stock';
import { beforeClose, notesOf, type OrderNotes } from './notes';

// What of an order has left, by the movements that tell of it.

const movesOf = (store: Store, sale: Row, type: 'sale' | 'void'): Row[] =>
  store
    .having('inventory_adjustments', 'reference_id', sale.id)
    .filter((row) => row.reference_type === type && row.store_id === sale.store_id);

const sumOf = (moves: readonly Row[]): number =>
  roundBaseQuantity(moves.reduce((sum, row) => sum + Number(row.quantity_change), 0));

export const linesOfOrder = (store: Store, sale: Row): Row[] =>
  everyLineOf(store, sale).filter((line) => !line.deleted_at);

/** Also those that were taken out of it: a till that hasn't heard of that packs them all the same. */
export const everyLineOf = (store: Store, sale: Row): Row[] => store.having('sale_items', 'sale_id', sale.id);

/** In base units. */
export const orderedOf = (line: Row): number =>
  line.deleted_at ? 0 : roundBaseQuantity(Number(line.base_quantity ?? line.quantity ?? 0));

/** In base units, what is to leave for a line. */
export const suppliedOf = ({ fulfilled_selected_quantity: fulfilled, ...line }: Row): number =>
  typeof fulfilled === 'number' && !line.deleted_at
    ? inBaseUnits(fulfilled, Number(line.conversion_factor) || 1)
    : orderedOf(line);

/** So many base units in the unit that the line was ordered in. */
export const inOrderedUnit = (line: Row | undefined, quantity: number): number =>
  countInOne(quantity, Number(line?.conversion_factor) || 1);

const repackIdOf = (moveId: string): string => stableUuidFromSeed(`vesk:order-repack:${moveId}`);

/** In base units, by the movement that the packing till makes for a line. Undefined while there is none. */
function takenFor(store: Store, sale: Row, line: Row): number | undefined {
  const id = packingIdForLine(sale.id, line.id);
  const move = store.get('inventory_adjustments', id);
  const again = store.get('inventory_adjustments', repackIdOf(id));
  return move && 0 - Number(move.quantity_change) - Number(again?.quantity_change ?? 0);
}

/** What each till packed of an order, and what its lines said when it handed that over. */
const PARCELS = 'packed_parcels';
const parcelIdOf = (saleId: unknown, deviceId: unknown): string => `${saleId}:${deviceId}`;

export function notePacked(write: Writer, store: Store, movement: StockMovement, deviceId: string | undefined): void {
  const id = parcelIdOf(movement.reference?.id, deviceId);
  const packed = asInput(store.get(PARCELS, id)?.packed);
  write.put(PARCELS, { id, store_id: movement.storeId, packed: { ...packed, [movement.id]: 0 - movement.change } });
}

/** By the lines that the till had. Its own movements may be on their way. */
export function noteHandedOver(
  write: Writer,
  store: Store,
  sale: Row,
  lines: readonly Row[],
  deviceId: string | undefined,
): void {
  const id = parcelIdOf(sale.id, deviceId);
  const supplied = Object.fromEntries(lines.map((line) => [packingIdForLine(sale.id, line.id), suppliedOf(line)]));
  const known = asInput(store.get(PARCELS, id)?.supplied);
  if (Object.keys(known).length === 0) write.put(PARCELS, { id, store_id: sale.store_id, supplied });
  const notes: OrderNotes = { handed_over_from: deviceId ?? null };
  if (!notesOf(sale).handed_over_from) write.derive('sales', { id: sale.id, ...notes });
}

/** The same as supplied where only rounding lies between the two. */
export function packedOf(store: Store, sale: Row, line: Row): number | undefined {
  const packed = parcelOf(store, sale, line);
  const supplied = suppliedOf(line);
  const isSupplied = packed !== undefined && isNothingOf(store, line.product_id, packed - supplied);
  return isSupplied ? supplied : packed;
}

/** Until the movements of a parcel have come, it held what its lines said. */
const heldIn = (parcel: Row | undefined): Input => ({ ...asInput(parcel?.supplied), ...asInput(parcel?.packed) });

/** Where two people packed one order, what has gone is the parcel of whoever handed over their own. */
function parcelOf(store: Store, sale: Row, line: Row): number | undefined {
  const parcel = store.get(PARCELS, parcelIdOf(sale.id, notesOf(sale).handed_over_from));
  const held = heldIn(parcel)[packingIdForLine(sale.id, line.id)];
  if (typeof held === 'number') return held;
  // Whoever tells only of the money names no lines.
  return Object.keys(asInput(parcel?.supplied)).length > 0 ? 0 : takenFor(store, sale, line);
}

/**
 * What comes back has been with the customer. Where two people handed over one order, and more comes back of a line than
 * the one parcel held, it was the other that has gone. Gives whether that is news.
 */
export function noteBroughtBack(
  write: Writer,
  store: Store,
  sale: Row,
  back: readonly Input[],
  deviceId: string | undefined,
): boolean {
  const parcelId = parcelIdOf(sale.id, deviceId);
  const packed = heldIn(store.get(PARCELS, parcelId));
  const ofLine = back.map(({ metadata, ...row }) => ({ ...row, ...asInput(metadata) }));
  const isFromHere = everyLineOf(store, sale).some((line) => {
    const cameBack = ofLine
      .filter(({ originalItemId, notSupplied }) => originalItemId === line.id && notSupplied !== true)
      .reduce((sum: number, row: Input) => sum + Math.abs(Number(row.base_quantity ?? row.quantity ?? 0)), 0);
    return cameBack > suppliedOf(line) && cameBack <= Number(packed[packingIdForLine(sale.id, line.id)]);
  });
  if (!isFromHere) return false;
  write.put(PARCELS, { id: parcelId, packed });
  const notes: OrderNotes = { handed_over_from: deviceId ?? null };
  write.derive('sales', { id: sale.id, ...notes });
  return true;
}

/** Two people packed one order, which is still here, in different quantities: the parcel of the later one goes. */
export function repack(write: Writer, store: Store, movement: StockMovement): void {
  const known = store.get('inventory_adjustments', movement.id);
  const change = roundBaseQuantity(movement.change - Number(known?.quantity_change));
  if (!known || isNothingOf(store, movement.productId, change)) return;
  moveStock(write, store, { ...movement, id: repackIdOf(movement.id), change, reason: 'Packed again' });
}

/**
 * What was put back for an order is what hasn't gone: all of one that was called off, whoever packed it, and of one that
 * stands only a second parcel. Goods that a cancel had put back leave as of that moment, or a count of the shelf since would
 * be put out.
 */
export function settleGoods(write: Writer, store: Store, sale: Row): void {
  const [taken, back] = [movesOf(store, sale, 'sale'), movesOf(store, sale, 'void')];
  const by = beforeClose(sale).by ?? sale.cashier_id;
  for (const productId of new Set([...taken, ...back].map((row) => row.product_id))) {
    const ofProduct = (row: Row) => row.product_id === productId;
    const [left, returned] = [taken.filter(ofProduct), back.filter(ofProduct)];
    const change = roundBaseQuantity(notGone(store, sale, productId, 0 - sumOf(left)) - sumOf(returned));
    if (isNothingOf(store, productId, change)) continue;
    const undone = change < 0 ? returned.at(-1) : undefined;
    const place = undone ?? left[0];
    moveStock(write, store, {
      id: (change > 0 && restockIdOf(store, sale, productId)) || randomUUID(),
      storeId: String(sale.store_id),
      productId: String(productId),
      locationId: place ? String(place.location_id) : null,
      change,
      type: 'void',
      reason: change > 0 ? 'Not handed over' : 'Handed over all the same',
      reference: { type: 'void', id: String(sale.id) },
      by: typeof by === 'string' ? by : null,
      ...(undone && { at: String(undone.created_at), queuedAt: String(undone.queued_at ?? undone.created_at) }),
    });
  }
}

/**
 * The till that packed an order may have called it off too, before it heard that another had. It has put the goods back
 * under this id, and would count them twice under another.
 */
function restockIdOf(store: Store, sale: Row, productId: unknown): string | undefined {
  if (!isClosed(sale)) return undefined;
  const lines = everyLineOf(store, sale).filter((line) => line.product_id === productId);
  // Taken out and ordered anew, a product has two lines, of which the till knew one.
  const packed = lines.filter((line) => takenFor(store, sale, line) !== undefined);
  const seeds =
    sale.lifecycle_status === 'voided'
      ? [voidStockIdSeed(String(sale.id), String(productId))]
      : [...packed, ...lines].map(({ id }) => cancelStockIdSeed(String(sale.id), String(id)));
  return seeds.map(stableUuidFromSeed).find((id) => !store.get('inventory_adjustments', id));
}

/** The marketplace takes an order's stock when it is placed. What isn't supplied has never left. */
function notGone(store: Store, sale: Row, productId: unknown, taken: number): number {
  if (isClosed(sale)) return taken;
  const lines = linesOfOrder(store, sale).filter((line) => line.product_id === productId);
  const isDecided = lines.some((line) => typeof line.fulfilled_selected_quantity === 'number');
  if (sale.origin_platform !== 'marketplace' || !isDecided) {
    const beside = (line: Row) => {
      const taken = takenFor(store, sale, line);
      return taken === undefined ? 0 : taken - (packedOf(store, sale, line) ?? 0);
    };
    const all = everyLineOf(store, sale).filter((line) => line.product_id === productId);
    return roundBaseQuantity(all.reduce((sum, line) => sum + beside(line), 0));
  }
  const supplied = lines.reduce((sum, line) => sum + suppliedOf(line), 0);
  return Math.max(0, roundBaseQuantity(taken - supplied));
}

const STOCK_MARKS = ['stock_captured_at', 'stockCapturedAt'];

/** What a till says of an order, without the stock that it couldn't take: it can be packed again once there is some. */
export function withoutMissingStock(sale: Row | undefined, said: Json | undefined): Input {
  const known = asInput(said);
  if (!notesOf(sale).stock_missing) return known;
  const kept = Object.fromEntries(Object.entries(known).filter(([key]) => !STOCK_MARKS.includes(key)));
  return kept.source ? { ...kept, source: withoutMissingStock(sale, kept.source) } : kept;
}

export function noteStockMissing(write: Writer, store: Store, saleId: string): void {
  const [sale, till] = [store.get('sales', saleId), store.get('transactions', saleId)];
  if (!sale) return;
  const notes: OrderNotes = { stock_missing: true };
  const short = { ...sale, ...notes };
  write.put('sales', { id: saleId, ...notes, source: withoutMissingStock(short, sale.source) });
  if (till) write.put('transactions', { id: saleId, metadata: withoutMissingStock(short, till.metadata) });
}

export function noteStockTaken(write: Writer, store: Store, saleId: string): void {
  const sale = store.get('sales', saleId);
  if (!sale || !notesOf(sale).stock_missing) return;
  // What isn't supplied is never packed.
  const toPack = linesOfOrder(store, sale).filter((line) => suppliedOf(line) > 0);
  if (toPack.some((line) => takenFor(store, sale, line) === undefined)) return;
  write.derive('sales', { id: saleId, ...({ stock_missing: false } satisfies OrderNotes) });
}
