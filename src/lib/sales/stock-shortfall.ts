import { inBaseUnits, roundBaseQuantity } from '@/lib/quantities/base';
import { formatMovementQuantityLabel, type PackagingUnit } from '@/lib/quantities/packaging';
import type { StockSourceType } from './delivery-source';

// An order can be packed only when its goods are where it is to be packed from.

export interface CaptureLine {
  id: string;
  product_id: string | null;
  quantity: number | null;
  base_quantity: number | null;
  conversion_factor: number | null;
  /** What a short pick kept, in the unit that was sold. */
  fulfilled_selected_quantity: number | null;
}

/** What leaves stock for a line. `supplyQuantity` is what a short pick is about to keep. */
export function captureBaseQuantity(line: CaptureLine, supplyQuantity?: number | null): number {
  const fulfilled = line.fulfilled_selected_quantity ?? supplyQuantity ?? null;
  const base =
    fulfilled === null
      ? roundBaseQuantity(line.base_quantity ?? line.quantity ?? 0)
      : inBaseUnits(fulfilled, line.conversion_factor || 1);
  return Math.abs(base) || 0;
}

export interface StockShortfall {
  productId: string;
  name: string;
  needed: number;
  available: number;
  /** In which people count it. */
  units: readonly PackagingUnit[];
}

const PLACES: Readonly<Record<StockSourceType, string>> = {
  floor: 'on the floor',
  warehouse: 'in the warehouse',
  agent_bag: 'in Van Inventory',
};

export function deliverySaleStockShortMessage(
  shortfalls: readonly StockShortfall[],
  sourceType?: StockSourceType | null,
): string {
  const items = shortfalls.map(({ name, needed, available, units }) => {
    const shown = (quantity: number) => formatMovementQuantityLabel(Math.max(0, quantity), units);
    return `${name} (need ${shown(needed)}, have ${shown(available)})`;
  });
  return `Stock is not there yet ${PLACES[sourceType ?? 'floor']}: ${items.join(', ')}. Receive or move the stock in, then pack again.`;
}

export class DeliverySaleStockShortError extends Error {
  override readonly name = 'DeliverySaleStockShortError';
  readonly shortfalls: readonly StockShortfall[];

  constructor(shortfalls: readonly StockShortfall[], sourceType: StockSourceType) {
    super(deliverySaleStockShortMessage(shortfalls, sourceType));
    this.shortfalls = shortfalls;
  }
}
