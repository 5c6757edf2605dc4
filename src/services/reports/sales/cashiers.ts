/*
 * Builds the cashier report from a single read of day totals. The read starts early enough for the
 * previous period and the sparklines too, so each figure then has to pick out its own dates.
 */
import { storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { previousTillBusinessRange } from '@/lib/reports/previous-range';
import { buildCashierPerformance, sparklineDatesForRange } from '@/lib/reports/sales/cashiers';
import { sumCents } from '@/lib/sales/cents';
import { readOlderSalesNotice } from '../older-sales';
import { listDayTotals } from './day-totals';
import type { SalesReportDays } from './load';

/** The cashiers of a period, with the outlet's net of it and of the period before; null where this till lacks sales of that. */
export async function loadCashierReport(days: SalesReportDays) {
  const { dates, startBusinessDate: start, endBusinessDate: end } = days;
  const sparklineDates = sparklineDatesForRange(dates);
  const previous = previousTillBusinessRange(days.rangeId, days.timezone, new Date(), { start, end, dates });
  // sort() puts an undefined start last, so the first sparkline day wins when there is no previous
  // period. The period's own start is used when both are lacking.
  const [earliest = start] = [previous.start, ...sparklineDates].sort();
  const before = previous.start && storeLocalDayBounds(previous.start, days.timezone).startIso;
  // Without a start of the previous period no notice is looked up, and the periods count as
  // comparable.
  const isComparable = !before || !(await readOlderSalesNotice(days.storeId, before, days.timezone));
  const totals = await listDayTotals({ ...days, startBusinessDate: earliest });
  const netOf = (wanted: ReadonlySet<string>) =>
    sumCents(totals, (total) => (wanted.has(total.date) ? total.netCents : 0));
  return {
    rows: buildCashierPerformance({ totals, dates, sparklineDates }),
    netCents: netOf(new Set(dates)),
    previousNetCents: isComparable ? netOf(new Set(previous.dates)) : null,
  };
}
