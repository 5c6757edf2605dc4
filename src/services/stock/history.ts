import { stockHistoryPath } from '@/lib/stock/history/query';
import type { StockHistoryFilters, StockHistoryPage } from '@/lib/stock/history/types';
import { apiClient } from '@/services/api';

export const fetchStockHistory = (
  storeId: string,
  filters: StockHistoryFilters,
  cursor?: string,
): Promise<StockHistoryPage> => apiClient.get(stockHistoryPath(storeId, { ...filters, cursor }));

export async function fetchStockHistoryCsv(storeId: string, filters: StockHistoryFilters): Promise<string> {
  const answer = await apiClient.get<{ csv: string }>(stockHistoryPath(storeId, { ...filters, format: 'csv' }));
  return answer.csv;
}
