import { useLocalData } from '@/components/data';
import { outletHasWarehouse } from '@/services/stock/adjustable-product';

interface Asked {
  storeId?: string;
  productId?: string;
  isOpening: boolean;
  mayRead: boolean;
}

/** The line of advice above the adjustment form. */
export function useFloorGuidance({ storeId, isOpening }: Asked): string | null {
  const { data: hasWarehouse } = useLocalData(
    storeId ? `has-warehouse:${storeId}` : null,
    ['inventory_locations'],
    () => outletHasWarehouse(storeId ?? ''),
  );
  if (isOpening) return 'Count what is on the shelf now. This is the first stock for this product.';
  return hasWarehouse ? 'Count goods or record damage. New stock goes to Receiving.' : null;
}
