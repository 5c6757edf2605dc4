import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { formatInPacks } from '@/lib/stock/count-units';
import type { InventoryGridRow } from '@/lib/stock/grid/row';
import { getPackagingByProductLocal } from '@/services/catalog/units/packaging';
import type { InventoryQtyPlan } from '@/services/stock/grid/qty-plan';
import { INVENTORY_GRID_TABLES, type InventoryGridQuery, queryInventoryGridPage } from '@/services/stock/grid/queries';

export interface LabelledRow extends InventoryGridRow {
  onHandLabel: string;
  thresholdLabel: string;
}

/** A few screens full: a search stops as soon as it has found them. */
const FIRST_ROWS = 40;

/** A row says whether its product waits to be sent. */
const ROW_TABLES = [...INVENTORY_GRID_TABLES, 'sync_queue'];

type Page = Awaited<ReturnType<typeof readPage>>;

/** The packs come with the rows, so that no figure changes its wording once it is shown. */
async function readPage(plan: InventoryQtyPlan, query: InventoryGridQuery) {
  const { items, nextCursor } = await queryInventoryGridPage(plan, query);
  const packs = await getPackagingByProductLocal(items.map(({ id }) => id));
  const rows = items.map((row): LabelledRow => {
    const inPacks = (quantity: number) => formatInPacks(quantity, packs.get(row.id) ?? [], row.baseUomId);
    return { ...row, onHandLabel: inPacks(row.displayedQtyBase), thresholdLabel: inPacks(row.lowStockThreshold) };
  });
  return { rows, nextCursor };
}

export const planKey = (plan: InventoryQtyPlan): string => `${plan.kind}:${plan.bindParams}`;

/** The rows so far. When the data changes as many are read anew, so the list keeps its place. */
export function useGridRows(plan: InventoryQtyPlan | null, query: InventoryGridQuery) {
  const key = plan && `${planKey(plan)}:${JSON.stringify(query)}`;
  const [shown, setShown] = useState<{ key: string | null; first: Page; all: Page } | null>(null);
  const limit = Math.max(FIRST_ROWS, shown?.key === key ? shown.all.rows.length : 0);
  const first = useLocalData(key, ROW_TABLES, async () => plan && readPage(plan, { ...query, limit }));
  if (first.data && first.data !== shown?.first) setShown({ key, first: first.data, all: first.data });

  const loadMore = async () => {
    if (!plan || shown?.key !== key || !shown.all.nextCursor) return;
    const next = await readPage(plan, { ...query, cursor: shown.all.nextCursor });
    const all = { rows: [...shown.all.rows, ...next.rows], nextCursor: next.nextCursor };
    setShown((now) => (now === shown ? { ...shown, all } : now));
  };
  return {
    first,
    /** Of the last search, until the new one has answered. */
    rows: first.status === 'failed' ? undefined : shown?.all.rows,
    rowsKey: shown?.key ?? undefined,
    hasMore: Boolean(shown?.all.nextCursor),
    loadMore: () => void loadMore().catch(first.retry),
  };
}
