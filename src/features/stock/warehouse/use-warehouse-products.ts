import { useRef, useState } from 'react';
import { useLocalData } from '@/components/data';
import { formatBaseTotal, formatInPacks } from '@/lib/stock/count-units';
import { getPackagingByProductLocal } from '@/services/catalog/units/packaging';
import {
  readWarehouseStock,
  WAREHOUSE_STOCK_TABLES,
  type WarehouseStockFilter,
  type WarehouseStockRequest,
  type WarehouseStockRow,
} from '@/services/stock/warehouse-stock';

/** More than a tall window shows: every letter of a search reads them anew. */
const PAGE = 40;

export interface WarehouseProduct extends WarehouseStockRow {
  /** "2 crates · 6 pc" */
  heldLabel: string;
}

interface ShownRows {
  from: WarehouseProduct[];
  rows: WarehouseProduct[];
  /** What they were found by, which may be less than is typed by now. */
  searched: string;
}

async function readPage(request: WarehouseStockRequest): Promise<WarehouseProduct[]> {
  const rows = await readWarehouseStock(request);
  const packs = await getPackagingByProductLocal(rows.map(({ id }) => id));
  return rows.map((row) => {
    const units = packs.get(row.id) ?? [];
    const heldLabel =
      units.length > 0
        ? formatInPacks(row.stock_quantity, units, row.base_uom_id)
        : formatBaseTotal(row.stock_quantity, row.unit);
    return { ...row, heldLabel };
  });
}

/** The products of a warehouse, page after page. What is shown stays until the rows of the next letter are there. */
export function useWarehouseProducts(locationId: string, search: string, filter: WarehouseStockFilter = 'all') {
  const request = { locationId, search: search.trim(), filter };
  const key = `warehouse-products:${JSON.stringify(request)}`;
  const scrolled = useRef({ key, count: 0 });
  const first = useLocalData(key, WAREHOUSE_STOCK_TABLES, () => {
    // Read again, the list doesn't shrink under the finger.
    const limit = Math.max(PAGE, scrolled.current.key === key ? scrolled.current.count : 0);
    return readPage({ ...request, limit });
  });
  const [shown, setShown] = useState<ShownRows | null>(null);
  if (first.data && first.data !== shown?.from)
    setShown({ from: first.data, rows: first.data, searched: request.search });

  async function loadMore(): Promise<void> {
    const after = shown?.rows.at(-1);
    if (!shown || !after || shown.from !== first.data || shown.rows.length % PAGE !== 0) return;
    const rows = [...shown.rows, ...(await readPage({ ...request, after, limit: PAGE }))];
    scrolled.current = { key, count: Math.ceil(rows.length / PAGE) * PAGE };
    setShown((now) => (now === shown ? { ...shown, rows } : now));
  }

  return {
    reading: first,
    rows: shown?.rows,
    searched: shown?.searched ?? '',
    loadMore: () => void loadMore().catch((error) => console.warn('[Warehouse] Could not load more', error)),
  };
}
