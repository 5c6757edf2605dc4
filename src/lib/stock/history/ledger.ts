import { roundBaseQuantity } from '@/lib/quantities/base';
import { documentsOfLedger, type LedgerRow, mapAdjustmentToDocType } from '../workspace/documents';
import { oldestFirst } from './documents';
import type { MovementDocument, MovementDocumentLine } from './types';

/** `rows` come newest first, the movements oldest first. What belongs to no document is an adjustment, or a count. */
export function movementsOfLedger(
  rows: readonly LedgerRow[],
  names: ReadonlyMap<string, string>,
  options?: { hasMirrors: boolean },
): MovementDocument[] {
  const loose = rows.filter((row) => !mapAdjustmentToDocType(row)).map((row) => adjustmentOf(row, names));
  return [...documentsOfLedger(rows, names, options), ...loose].sort(oldestFirst);
}

function adjustmentOf(row: LedgerRow, names: ReadonlyMap<string, string>): MovementDocument {
  const { adjusted_by: poster, counted_by: counter, location_id: placeId } = row;
  const held = { quantityBefore: row.quantity_before, quantityAfter: row.quantity_after };
  return {
    id: row.id,
    type: counter ? 'count' : 'adjustment',
    at: row.created_at ?? '',
    actor: names.get(poster ?? ''),
    actorUserId: poster,
    postedBy: names.get(poster ?? ''),
    postedByUserId: poster,
    countedBy: names.get(counter ?? ''),
    countedByUserId: counter,
    placeId,
    reason: row.reason,
    lines: [{ productId: row.product_id, qty: row.quantity_change ?? 0, placeId, ...held }],
  };
}

export const shelfOf = ({ productId, placeId }: Pick<MovementDocumentLine, 'productId' | 'placeId'>): string =>
  `${productId} ${placeId}`;

/**
 * The ledger's own before and after follow the order in which movements arrived. A sale made offline arrives late, so
 * they are added up anew in the order in which things happened: the newest movement then ends at the balance.
 *
 * `heldNow` is given the sum of the shelf's movements, which is its balance where the ledger is whole. Where it has no
 * answer the ledger's own figures stay.
 */
export function withRunningStock(
  movements: readonly MovementDocument[],
  heldNow: (line: MovementDocumentLine, moved: number) => number | undefined,
): MovementDocument[] {
  const moved = new Map<string, number>();
  for (const line of movements.flatMap(({ lines }) => lines))
    moved.set(shelfOf(line), roundBaseQuantity((moved.get(shelfOf(line)) ?? 0) + line.qty));
  const heldBefore = (line: MovementDocumentLine) => {
    const sum = moved.get(shelfOf(line)) ?? 0;
    const now = heldNow(line, sum);
    return now === undefined ? undefined : now - sum;
  };
  return movements.map(runningStock(heldBefore));
}

/** Takes the movements one by one, the oldest first. `heldBefore` tells what a shelf held before the first of them. */
export function runningStock(heldBefore: (line: MovementDocumentLine) => number | undefined) {
  const held = new Map<string, number>();
  const counted = (line: MovementDocumentLine): MovementDocumentLine => {
    const before = held.get(shelfOf(line)) ?? heldBefore(line);
    if (before === undefined) return line;
    const quantityBefore = roundBaseQuantity(before);
    const quantityAfter = roundBaseQuantity(quantityBefore + line.qty);
    held.set(shelfOf(line), quantityAfter);
    return { ...line, quantityBefore, quantityAfter };
  };
  return (movement: MovementDocument): MovementDocument => ({ ...movement, lines: movement.lines.map(counted) });
}
