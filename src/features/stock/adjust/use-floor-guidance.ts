import { useServerData } from '@/components/data';
import { useWarehouseAvailability } from '@/components/stock/use-warehouse-availability';
import { formatStockLong, stackRowsToPackagingUnits, type UnitStackRow, unitsPart } from '@/lib/quantities/packaging';
import { STOCK_TABLES } from '@/services/stock/movements';
import { getLocationAvailability } from '@/services/stock/warehouses';

interface Asked {
  storeId?: string;
  productId?: string;
  isOpening: boolean;
  mayRead: boolean;
  stack?: readonly UnitStackRow[];
}

/** The line of advice above the adjustment form. */
export function useFloorGuidance({ storeId, productId, isOpening, mayRead, stack = [] }: Asked): string | null {
  const { hasWarehouseNodes } = useWarehouseAvailability();
  const isAsked = mayRead && !isOpening && storeId && productId;
  const { data: floor } = useServerData(
    isAsked ? `availability:${storeId}:${productId}` : null,
    () => getLocationAvailability('floor', productId ?? '', storeId),
    STOCK_TABLES,
  );
  if (isOpening) return 'Count what is on the shelf now. This is the first stock for this product.';
  if (floor) {
    const units = stackRowsToPackagingUnits(stack);
    // 0.9931 cartons tell nobody that one piece is gone.
    const isInParts = unitsPart(units) !== null;
    const figure = (quantity: number) => (isInParts ? formatStockLong(quantity, units) : quantity);
    return `Floor stock${isInParts ? '' : ' (base units)'} • On hand ${figure(floor.onHand)} • Reserved ${figure(floor.reserved)} • Available ${figure(floor.available)}`;
  }
  return hasWarehouseNodes ? 'Count goods or record damage. New stock goes to Receiving.' : null;
}
