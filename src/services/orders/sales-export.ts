import { API_BASE_URL } from '@/constants/api';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { ApiError } from '@/services/api';
import { authorization } from '@/services/api/authorization';

export interface SalesExportRequest {
  storeId: string;
  /** Calendar days, both included. */
  startDate?: Date | null;
  endDate?: Date | null;
}

/** The server's file of the outlet's sales, as it came. It is no JSON, so this goes past the REST client. */
export async function downloadSalesCsv({
  storeId,
  startDate,
  endDate,
}: SalesExportRequest): Promise<{ fileName: string; content: string }> {
  const headers = await authorization().catch(() => {
    throw new ApiError('You must be signed in to export sales.', 401);
  });
  const query = new URLSearchParams({
    store_id: storeId,
    ...(startDate && { start_date: calendarYmd(startDate) }),
    ...(endDate && { end_date: calendarYmd(endDate) }),
  });
  const response = await fetch(`${API_BASE_URL}/analytics/export/sales?${query}`, {
    headers: { ...headers, Accept: 'text/csv' },
  });
  const isPage = response.headers.get('content-type')?.includes('html');
  if (!response.ok || isPage) throw new ApiError('The server could not generate the sales export.', response.status);
  const now = new Date();
  return {
    fileName: `sales_export_${now.toISOString().slice(0, 10)}_${now.getTime()}.csv`,
    content: await response.text(),
  };
}
