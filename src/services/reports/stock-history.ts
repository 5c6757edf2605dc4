/*
 * Fetches two stock reports from the server, stock received over a range of days and a stock
 * snapshot, and turns the rows of the answers into report lines. The snapshot also needs a unit
 * lookup for its products before its lines can be made.
 */
import type { DayRange } from '@/lib/reports/date-range-id';
import { type StockReceivedAnswer, stockReceivedPath, toStockReceivedLine } from '@/lib/reports/stock-received/lines';
import {
  type StockSnapshotAnswer,
  type StockSnapshotQuery,
  stockSnapshotPath,
  toStockSnapshotLine,
} from '@/lib/reports/stock-snapshot';
import { apiClient } from '@/services/api';
import { getUnitsOfParts } from '@/services/catalog/units/packaging';

// What came in and what was held on a day: only the server has the whole of both.

export async function fetchStockReceived(storeId: string, days: DayRange | null) {
  const { rows, truncated } = await apiClient.get<StockReceivedAnswer>(stockReceivedPath(storeId, days));
  return { lines: rows.map(toStockReceivedLine), truncated };
}

export async function fetchStockSnapshot(storeId: string, query: StockSnapshotQuery) {
  const answer = await apiClient.get<StockSnapshotAnswer>(stockSnapshotPath(storeId, query));
  // Missing lists become empty ones, while totals stays undefined if the answer lacks it.
  const rows = answer.rows ?? [];
  // One lookup serves all rows; a product that it doesn't find has its line made with undefined
  // units.
  const units = await getUnitsOfParts(rows.map((row) => [row.product.id, row.quantity_base]));
  return {
    query,
    lines: rows.map((row) => toStockSnapshotLine(row, units.get(row.product.id))),
    places: answer.locations ?? [],
    totals: answer.location_totals,
    selectedIds: answer.selected_location_ids ?? [],
    summary: answer.summary ?? {},
    limitations: answer.limitations ?? [],
    hasCaveat: Boolean(answer.truncated || answer.provisional),
  };
}
