/*
 * Fetches the sales of one store as CSV text and names the file for the caller to save.
 * downloadSalesCsv holds the clock, and download does the work under its signal: sign-in headers,
 * request, then the body. Failures it recognises leave as an ApiError with a message for the user.
 */
import { API_BASE_URL } from '@/constants/api';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { ApiError } from '@/services/api';
import { authorization } from '@/services/api/authorization';
import { readFile } from '@/services/api/read-file';

export interface SalesExportRequest {
  storeId: string;
  /** Calendar days, both included. */
  startDate?: Date | null;
  endDate?: Date | null;
}

/** A year of sales takes the server a while. */
const LONGEST_EXPORT_MS = 60_000;

/** The server's file of the outlet's sales, as it came. It is no JSON, so this goes past the REST client. */
export async function downloadSalesCsv(request: SalesExportRequest): Promise<{ fileName: string; content: string }> {
  const call = new AbortController();
  const timer = setTimeout(() => call.abort(), LONGEST_EXPORT_MS);
  try {
    // The await matters: without it, finally would stop the clock at once and the catch would
    // never see a failed download.
    return await download(request, call.signal);
  } catch (error) {
    if (!call.signal.aborted) throw error;
    throw new ApiError('The server took too long to make the file. Try again, or choose a shorter period.');
  } finally {
    clearTimeout(timer);
  }
}

async function download({ storeId, startDate, endDate }: SalesExportRequest, signal: AbortSignal) {
  const headers = await authorization().catch(() => {
    throw new ApiError('You must be signed in to export sales.', 401);
  });
  // A missing day adds no parameter, so that end of the period stays open.
  const query = new URLSearchParams({
    store_id: storeId,
    ...(startDate && { start_date: calendarYmd(startDate) }),
    ...(endDate && { end_date: calendarYmd(endDate) }),
  });
  const response = await fetch(`${API_BASE_URL}/analytics/export/sales?${query}`, {
    headers: { ...headers, Accept: 'text/csv' },
    signal,
  });
  // A web page can come with status 200, and would otherwise be saved as the export.
  const isPage = response.headers.get('content-type')?.includes('html');
  if (!response.ok || isPage) throw new ApiError('The server could not generate the sales export.', response.status);
  const now = new Date();
  return {
    fileName: `sales_export_${now.toISOString().slice(0, 10)}_${now.getTime()}.csv`,
    content: new TextDecoder().decode(await readFile(response, signal)),
  };
}
