import { listInventoryAlerts } from '@/services/stock/inventory-list';
import type { LocalDataEvent } from '@/stores/local-data-events';

/** Of the outlet that was counted last: the products that run low or are out, and whether they are out. */
let known: { storeId: string; alerts: Map<string, boolean> } | null = null;

/** A sale names its products. A change of the catalogue, or one that names none, may concern any. */
function productsNamedBy(changes: readonly LocalDataEvent[] | null): string[] | undefined {
  if (!changes || changes.some(({ productIds, tables }) => !productIds || tables.includes('products')))
    return undefined;
  return changes.flatMap(({ productIds = [] }) => productIds);
}

/** Going through a large catalogue would hold up the next sale, so only what has changed is read again. */
export async function countStockAlerts(storeId: string, changes: readonly LocalDataEvent[] | null) {
  const before = known?.storeId === storeId ? known.alerts : null;
  const named = before ? productsNamedBy(changes) : undefined;
  const alerts = new Map(named ? before : null);
  for (const id of named ?? []) alerts.delete(id);
  for (const { id, isOut } of await listInventoryAlerts(storeId, named)) alerts.set(id, isOut === 1);
  known = { storeId, alerts };
  const outOfStockCount = [...alerts.values()].filter(Boolean).length;
  return { lowStockCount: alerts.size - outOfStockCount, outOfStockCount };
}
