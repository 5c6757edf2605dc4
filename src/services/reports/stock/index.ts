import { withLocalDb } from '@/db';
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import type { SlowStockRow, StockRow } from '@/lib/reports/stock';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { readFirstWholeDay } from '../older-sales';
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
  const daysSince = (at: string) => Math.max(0, Math.floor((now - Date.parse(at)) / DAY_MS));
  const unsold = rows.filter(({ productId }) => !lastSales.has(productId));
  const known = await readKnownSales(storeId, unsold);
  const age = (row: SlowStockRow) => row.daysSinceSale ?? NEVER_SOLD_DAYS;
  return rows
    .map((row) => {
      const lastSoldAt = lastSales.get(row.productId) ?? null;
      const notSince = lastSoldAt || !known?.isOlder(row.productId) ? null : known.from;
      const since = lastSoldAt ?? (notSince && known?.fromIso);
      const daysSinceSale = since ? daysSince(since) : null;
      return Object.assign(row, { lastSoldAt, daysSinceSale, notSince, deadValueCents: row.costValueCents });
    })
    .filter((row) => age(row) >= minDaysSinceSale)
    .sort((a, b) => age(b) - age(a) || b.deadValueCents - a.deadValueCents);
}

/**
 * On a device that lacks the older sales, a product without one may have sold well before. One that was made since has
 * really never sold. Null where all sales are here.
 */
async function readKnownSales(storeId: string, unsold: readonly StockRow[]) {
  const timezone = await loadStoreTimezone(storeId);
  return withLocalDb(async (db) => {
    const from = await readFirstWholeDay(db, storeId, timezone);
    if (!from) return null;
    const fromIso = storeLocalDayBounds(from, timezone).startIso;
    const newer = await db.getAllAsync<{ id: string }>(
      'SELECT id FROM products WHERE created_at >= ? AND id IN (SELECT value FROM json_each(?))',
      [fromIso, JSON.stringify(unsold.map(({ productId }) => productId))],
    );
    const made = new Set(newer.map(({ id }) => id));
    return { from, fromIso, isOlder: (productId: string) => !made.has(productId) };
  });
}
