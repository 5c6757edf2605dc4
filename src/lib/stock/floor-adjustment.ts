/*
 * Holds the rules for changing the floor's stock by hand: the reasons on offer, whether an entry
 * can be accepted and what it does to the stock. An entry pairs a mode with a quantity in base
 * units, and floorChange turns the two into one signed change. validateFloorAdjustment checks the
 * quantity, then the stock held, then the reason, and last whether anything changes; it returns
 * the first problem it meets, or null.
 */
import { exceedsAvailable, roundBaseQuantity } from '@/lib/quantities/base';
import { formatStockLong, type PackagingUnit, unitsTolerance } from '@/lib/quantities/packaging';

export type AdjustMode = 'add' | 'remove' | 'set';

export interface StockAdjustReason {
  value: string;
  label: string;
  /** Where it makes sense. */
  modes: readonly AdjustMode[];
}

export const STOCK_ADJUST_REASONS: readonly StockAdjustReason[] = [
  { value: 'physical_count', label: 'Physical count', modes: ['set'] },
  { value: 'damage', label: 'Damaged', modes: ['remove', 'set'] },
  { value: 'expiry', label: 'Expired', modes: ['remove'] },
  { value: 'theft', label: 'Theft or loss', modes: ['remove', 'set'] },
  { value: 'own_use', label: 'Used in the shop', modes: ['remove'] },
  { value: 'found', label: 'Found', modes: ['add'] },
  { value: 'transfer_in', label: 'Transfer in', modes: ['add'] },
  { value: 'transfer_out', label: 'Transfer out', modes: ['remove'] },
  { value: 'correction', label: 'Entry mistake', modes: ['add', 'remove', 'set'] },
  { value: 'other', label: 'Other', modes: ['add', 'remove', 'set'] },
];

/**
 * Drops reasons by permission alone and keeps the given order. The modes of a reason aren't looked
 * at here, so a caller must match those itself.
 */
export function filterStockAdjustReasons<Reason extends { value: string }>(
  reasons: readonly Reason[],
  { canTransfer, canCount }: { canTransfer: boolean; canCount: boolean },
): Reason[] {
  return reasons.filter(({ value }) => {
    if (value === 'transfer_in' || value === 'transfer_out') return canTransfer;
    return value !== 'physical_count' || canCount;
  });
}

export interface FloorAdjustmentEntry {
  mode: AdjustMode;
  /** In base units; null while nothing is typed, so that an empty form never empties a shelf. */
  quantity: number | null;
  reason: string;
  notes: string;
}

/** What is wrong with an entry, in the words of its alert. */
export interface EntryProblem {
  title: string;
  message: string;
}

export const NO_CHANGE: EntryProblem = { title: 'No change', message: 'Adjustment results in no stock change.' };

/**
 * Setting a lower figure because of damage doesn't count, since only a removal names the goods
 * taken out.
 */
export const goesToIsolation = ({ mode, reason }: Pick<FloorAdjustmentEntry, 'mode' | 'reason'>): boolean =>
  mode === 'remove' && (reason === 'damage' || reason === 'expiry');

/**
 * With 12 in stock, a quantity of 5 gives +5 for "add", -5 for "remove" and -7 for "set". Null
 * means no change, not a count of zero.
 */
export function floorChange({ mode, quantity }: Pick<FloorAdjustmentEntry, 'mode' | 'quantity'>, stock: number) {
  if (quantity === null) return 0;
  return roundBaseQuantity({ add: quantity, remove: -quantity, set: quantity - stock }[mode]);
}

export function validateFloorAdjustment(
  entry: FloorAdjustmentEntry,
  stock: number,
  units: readonly PackagingUnit[],
): EntryProblem | null {
  const { mode, quantity } = entry;
  // Zero is a fair count for "set", but adding or removing zero is refused, as are NaN and
  // infinite amounts.
  if (quantity === null || !Number.isFinite(quantity) || (mode === 'set' ? quantity < 0 : quantity <= 0)) {
    const wanted = mode === 'set' ? 'count of 0 or more' : 'quantity greater than 0';
    return { title: 'Invalid Quantity', message: `Please enter a valid ${wanted}` };
  }
  if (mode === 'remove' && exceedsAvailable(quantity, stock, unitsTolerance(units))) {
    const [asked, held] = [quantity, stock].map((base) => formatStockLong(base, units));
    return { title: 'Insufficient Stock', message: `Cannot remove ${asked}. Current stock is only ${held}.` };
  }
  if (!entry.reason) return { title: 'Reason Required', message: 'Please select a reason for this adjustment' };
  // Catches a "set" to the figure already held, and an amount so small that it rounds to nothing.
  return floorChange(entry, stock) === 0 ? NO_CHANGE : null;
}

/**
 * The sign comes before the reason: +3 is "received" whatever the reason, while -3 for "expiry"
 * becomes a "correction".
 */
export function floorAdjustmentType(change: number, reason: string): string {
  if (change > 0) return 'received';
  if (reason === 'theft') return 'loss';
  return reason === 'damage' ? 'damage' : 'correction';
}
