import { previousTillBusinessRange } from '@/lib/reports/previous-range';
import { buildCashierPerformance, sparklineDatesForRange } from '@/lib/reports/sales/cashiers';
import { sumCents } from '@/lib/sales/cents';
import { listDayTotals } from './day-totals';
import type { SalesReportDays } from './load';

/** The cashiers of a period, with the outlet's net of it and of the period before. */
export async function loadCashierReport(days: SalesReportDays) {
  const { dates, startBusinessDate: start, endBusinessDate: end } = days;
  const sparklineDates = sparklineDatesForRange(dates);
  const previous = previousTillBusinessRange(days.rangeId, days.timezone, new Date(), { start, end, dates });
  const [earliest = start] = [previous.start, ...sparklineDates].sort();
  const totals = await listDayTotals({ ...days, startBusinessDate: earliest });
  const netOf = (wanted: ReadonlySet<string>) =>
    sumCents(totals, (total) => (wanted.has(total.date) ? total.netCents : 0));
  return {
    rows: buildCashierPerformance({ totals, dates, sparklineDates }),
    netCents: netOf(new Set(dates)),
    previousNetCents: netOf(new Set(previous.dates)),
  };
}
