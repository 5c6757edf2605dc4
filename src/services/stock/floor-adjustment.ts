/*
 * Turns a hand-made entry for one product into stock movements. Within a single local write it
 * reads the current Floor stock, checks the entry against it and works out the signed change. That
 * change is then recorded either as one Floor movement or as a pair that carries the goods to the
 * isolation depot. An entry that fails a check comes back as a problem to show, with nothing
 * recorded, while a missing depot throws.
 */
import { readLocalProductFloorStock } from '@/db/stock';
import { newId } from '@/lib/ids';
import type { PackagingUnit } from '@/lib/quantities/packaging';
import {
  type EntryProblem,
  type FloorAdjustmentEntry,
  floorAdjustmentType,
  floorChange,
  goesToIsolation,
  validateFloorAdjustment,
} from '@/lib/stock/floor-adjustment';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { heardUpTo } from '@/stores/sync-attention-store';
import { recordInventoryAdjustment } from './movements';
import { getIsolationLocationId } from './places';

export interface FloorAdjustment extends FloorAdjustmentEntry {
  storeId: string;
  productId: string;
  userId?: string | null;
  /** For the words of a refusal. */
  units: readonly PackagingUnit[];
  isOpening?: boolean;
}

const ALREADY_OPENED: EntryProblem = {
  title: 'Already opened',
  message: 'The Floor already has stock of this product. Use Physical Count.',
};

/**
 * Changes one product's Floor stock by hand, and gives what is wrong with the entry, or null when it was written. The
 * stock is read in the transaction that writes, so a "set" ends at what was typed whatever was sold meanwhile.
 */
export function adjustFloorStock(adjustment: FloorAdjustment): Promise<EntryProblem | null> {
  const { storeId, productId, reason } = adjustment;
  const label = `inventory:adjust:${productId}`;
  return writeLocally({ reason: 'inventory-adjusted', tables: [], label }, async (write) => {
    const stock = await readLocalProductFloorStock(write.db, productId, storeId);
    // An opening passes at 0 or below, so a Floor that was oversold can still be opened.
    if (adjustment.isOpening && stock > 0) return ALREADY_OPENED;
    const problem = validateFloorAdjustment(adjustment, stock, adjustment.units);
    if (problem) return problem;

    // The change is signed. With 12 in stock and a "set" to 9 it is -3, and the counted quantity
    // below comes back to 12 - 3 = 9.
    const delta = floorChange(adjustment, stock);
    if (goesToIsolation(adjustment)) {
      // Negated because moveToIsolation takes the amount that leaves: a change of -4 is passed as
      // 4, then written as -4 and +4.
      await moveToIsolation(write, adjustment, -delta);
      return null;
    }
    // When this is not an opening, the value is falsy and spreading it adds no fields. The same
    // holds for `counted` below.
    const opening = adjustment.isOpening && { referenceType: 'opening', referenceId: newId() };
    const movement = { delta, adjustmentType: floorAdjustmentType(delta, reason), reason: noted(reason, adjustment) };
    const figures = { countedQuantity: stock + delta, countBaseQuantity: stock, heardAt: heardUpTo() };
    // Only a "set" says how much lies there in total, so only then does the movement carry count
    // figures.
    const counted = adjustment.mode === 'set' && figures;
    await recordInventoryAdjustment({ ...whose(adjustment), ...movement, ...opening, ...counted }, write);
    return null;
  });
}

const whose = ({ storeId, productId, userId }: FloorAdjustment) => ({ storeId, productId, adjustedBy: userId });

const noted = (text: string, { notes }: FloorAdjustment) => (notes.trim() ? `${text}: ${notes.trim()}` : text);

async function moveToIsolation(write: LocalWrite, adjustment: FloorAdjustment, quantity: number): Promise<void> {
  const locationId = await getIsolationLocationId(adjustment.storeId, write.db);
  // Thrown before the first movement, so nothing leaves the Floor without a depot to receive it.
  if (!locationId) throw new Error('Isolation depot location not found locally. Please connect and sync first.');
  const because = (what: string) => ({
    ...whose(adjustment),
    reason: noted(`${what} (${adjustment.reason})`, adjustment),
  });
  // Both movements go through the same write and cancel out in sum. The first names no location,
  // the second names the depot.
  await recordInventoryAdjustment({ ...because('Floor removal'), delta: -quantity, adjustmentType: 'damage' }, write);
  await recordInventoryAdjustment(
    { ...because('Isolated from floor'), delta: quantity, adjustmentType: 'received', locationId },
    write,
  );
}
