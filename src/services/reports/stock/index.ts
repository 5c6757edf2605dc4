import type { SlowStockRow, StockRow } from '@/lib/reports/stock';
import { readFloorRows } from './floor-rows';
import { readLastSales } from './last-sales';

export { STOCK_REPORT_TABLES } from './floor-rows';

const DAY_MS = 86_400_000;
const NEVER_SOLD_DAYS = 9999;
const NAME_ORDER = new Intl.Collator();

/** What is in stock, the most first; with `lowOnly` what is at or below its threshold, the least first. */
export async function listStockOnHand(storeId: string, { lowOnly = false } = {}): Promise<StockRow[]> {
  const rows = (await readFloorRows(storeId)).filter((row) => (lowOnly ? row.isLow : row.onHand > 0));
  const direction = lowOnly ? 1 : -1;
  return rows.sort((a, b) => direction * (a.onHand - b.onHand) || NAME_ORDER.compare(a.name, b.name));
}

export async function listInventoryValuation(storeId: string): Promise<StockRow[]> {
  const rows = (await readFloorRows(storeId)).filter((row) => row.onHand > 0);
  return rows.sort((a, b) => b.costValueCents - a.costValueCents);
}

/** What is in stock and hasn't sold for that long: the longest first. */
export async function listSlowStock({
  storeId,
  minDaysSinceSale = 14,
}: {
  storeId: string;
  minDaysSinceSale?: number;
}): Promise<SlowStockRow[]> {
  const rows = (await readFloorRows(storeId)).filter((row) => row.onHand > 0);
  const lastSales = await readLastSales(
    storeId,
    rows.map((row) => row.productId),
  );
  const now = Date.now();
  const age = (row: SlowStockRow) => row.daysSinceSale ?? NEVER_SOLD_DAYS;
  return rows
    .map((row) => {
      const lastSoldAt = lastSales.get(row.productId) ?? null;
      const daysSinceSale = lastSoldAt ? Math.max(0, Math.floor((now - Date.parse(lastSoldAt)) / DAY_MS)) : null;
      return Object.assign(row, { lastSoldAt, daysSinceSale, deadValueCents: row.costValueCents });
    })
    .filter((row) => age(row) >= minDaysSinceSale)
    .sort((a, b) => age(b) - age(a) || b.deadValueCents - a.deadValueCents);
}
