import { withLocalDb } from '@/db';
import { CANONICAL_FLOOR_STOCK_EXPR, findFloorLocationId, floorStockJoinsSql, outletFloorStockBinds } from '@/db/stock';
import { movementsOfLedger, withRunningStock } from '@/lib/stock/history/ledger';
import { stockHistoryPath } from '@/lib/stock/history/query';
import type { StockHistoryFilters, StockHistoryPage } from '@/lib/stock/history/types';
import { localWindow } from '@/lib/stock/history/window';
import { apiClient } from '@/services/api';
import { readNewestLedger } from './workspace/read-ledger';

export const fetchStockHistory = (
  storeId: string,
  filters: StockHistoryFilters,
  cursor?: string,
): Promise<StockHistoryPage> => apiClient.get(stockHistoryPath(storeId, { ...filters, cursor }));

export async function fetchStockHistoryCsv(storeId: string, filters: StockHistoryFilters): Promise<string> {
  const answer = await apiClient.get<{ csv: string }>(stockHistoryPath(storeId, { ...filters, format: 'csv' }));
  return answer.csv;
}

/** More would hold up a sale. */
const MOST_ROWS = 5000;

/**
 * What this device knows of the movements that the filters ask for, the newest first to be read. The Floor's end at what it
 * holds now. `wholeSince` says from when on none is missing, where they were too many.
 */
export function readLocalMovements(storeId: string, filters: StockHistoryFilters, timezone: string) {
  const { productId, placeId, type = 'all' } = filters;
  const question = {
    productId,
    // The day alone, as some rows are written with a blank before the time.
    since: localWindow(filters, new Date(), timezone).startIso?.slice(0, 10),
    // The stock of a product or a place is added up over everything.
    withoutSales: !productId && !placeId && type !== 'all' && type !== 'sold',
    most: MOST_ROWS,
  };
  return withLocalDb(async (db) => {
    const floorId = await findFloorLocationId(db, storeId);
    const { rows, names, wholeSince } = await readNewestLedger(db, storeId, question);
    const products = await db.getAllAsync<{ id: string; name: string; onFloor: number }>(
      `SELECT p.id, COALESCE(p.name, '') AS name, ${CANONICAL_FLOOR_STOCK_EXPR} AS onFloor
       FROM products p ${floorStockJoinsSql('?')} WHERE p.id IN (SELECT value FROM json_each(?))`,
      [...outletFloorStockBinds(storeId), JSON.stringify(rows.map((row) => row.product_id))],
    );
    const onFloor = new Map(products.map(({ id, onFloor }) => [id, onFloor]));
    const placed = rows.map((row) => ({ ...row, location_id: row.location_id ?? floorId }));
    return {
      wholeSince,
      productNames: new Map(products.map(({ id, name }) => [id, name])),
      documents: withRunningStock(movementsOfLedger(placed, names), (line) =>
        (line.placeId ?? floorId) === floorId ? onFloor.get(line.productId) : undefined,
      ),
    };
  });
}
