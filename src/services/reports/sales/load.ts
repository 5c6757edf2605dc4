/*
 * Works out which calendar days a chosen range covers on the outlet's clock, hands them to the
 * caller's load function, and returns its figures together with those days and a notice about
 * older sales. The timezone is read first, because the range, its first instant and the notice
 * depend on it.
 */
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { listBusinessDates, tillBusinessRange } from '@/lib/reports/business-range';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { loadTillHistoryBounds } from '../commercial-sales';
import { readOlderSalesNotice } from '../older-sales';
import type { ReportPeriod } from './period';

export interface SalesReportDays extends ReportPeriod {
  rangeId: string;
  timezone: string;
  dates: string[];
}

/** A preset is turned into days at each read, so that "Today" follows the outlet's calendar on a till that stays open. */
export async function loadSalesReport<Figures>(
  storeId: string,
  rangeId: string,
  load: (days: SalesReportDays) => Promise<Figures>,
) {
  const timezone = await loadStoreTimezone(storeId);
  const { start, end } =
    rangeId === 'all' ? await loadTillHistoryBounds(storeId, timezone) : tillBusinessRange(rangeId, timezone);
  const days = {
    storeId,
    rangeId,
    timezone,
    startBusinessDate: start,
    endBusinessDate: end,
    dates: listBusinessDates(start, end),
  };
  const { startIso } = storeLocalDayBounds(start, timezone);
  // The figures are loaded before the notice is read, and a failure in either rejects the whole
  // report.
  return {
    days,
    figures: await load(days),
    olderSales: await readOlderSalesNotice(storeId, startIso, timezone),
  };
}
