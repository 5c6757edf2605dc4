import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLocalData } from '@/components/data';
import { useRouteText } from '@/components/stock/use-route-text';
import type { InventoryGridRow } from '@/lib/stock/grid/row';
import type { InventoryQtyPlan } from '@/services/stock/grid/qty-plan';
import { queryInventoryGridRowById } from '@/services/stock/grid/queries';

export interface InventoryHandoff {
  action: string;
  name: string;
}

/** The product that the address names. Each product and action is handed over once, as soon as the product is found. */
export function useHandoff(
  storeId: string,
  plan: InventoryQtyPlan | null,
  onFound: (row: InventoryGridRow, action: string) => void,
) {
  const productId = useRouteText('productId');
  const action = useRouteText('action') ?? 'view';
  const pair = productId && plan ? `${productId}:${action}` : null;
  const { data: row } = useLocalData(pair, ['products', 'store_products'], async () =>
    plan && productId ? queryInventoryGridRowById(plan, { storeId, productId }) : null,
  );
  const [handoff, setHandoff] = useState<InventoryHandoff | null>(null);
  const done = useRef<string | null>(null);
  const handOver = useEffectEvent((found: InventoryGridRow) => {
    setHandoff({ action, name: found.name });
    onFound(found, action);
  });
  useEffect(() => {
    if (!row || done.current === pair) return;
    done.current = pair;
    handOver(row);
  }, [row, pair]);
  return { handoff, endHandoff: () => setHandoff(null) };
}
