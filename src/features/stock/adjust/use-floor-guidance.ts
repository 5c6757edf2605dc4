import { useServerData } from '@/components/data';
import { useWarehouseAvailability } from '@/components/stock/use-warehouse-availability';
import { STOCK_TABLES } from '@/services/stock/movements';
import { getLocationAvailability } from '@/services/stock/warehouses';

interface Asked {
  storeId?: string;
  productId?: string;
  isOpening: boolean;
  mayRead: boolean;
}

/** The line of advice above the adjustment form. */
export function useFloorGuidance({ storeId, productId, isOpening, mayRead }: Asked): string | null {
  const { hasWarehouseNodes } = useWarehouseAvailability();
  const isAsked = mayRead && !isOpening && storeId && productId;
  const { data: floor } = useServerData(
    isAsked ? `availability:${storeId}:${productId}` : null,
    () => getLocationAvailability('floor', productId ?? ''),
    STOCK_TABLES,
  );
  if (isOpening) return 'Count what is on the shelf now. This is the first stock for this product.';
  if (floor)
    return `Floor stock (base units) • On hand ${floor.onHand} • Reserved ${floor.reserved} • Available ${floor.available}`;
  return hasWarehouseNodes ? 'Count goods or record damage. New stock goes to Receiving.' : null;
}
