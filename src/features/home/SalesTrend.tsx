import { BarChart } from '@/components/charts/BarChart';
import type { ChartPoint } from '@/components/charts/ChartCanvas';
import { TimeSeriesChart } from '@/components/charts/TimeSeriesChart';
import { MONTHS } from '@/lib/dates/date-only';
import { sumCents } from '@/lib/sales/cents';
import { groupBy } from '@/lib/values/group-by';
import type { DashboardStats } from '@/services/reports/dashboard';

type Trend = DashboardStats['salesTrend'];

const [OPENS_AT, CLOSES_AT] = [7, 19];
const MOST_BARS = 7;
const MOST_DAYS = 92;

/** The usual hours of a shop, and whichever others saw a sale. */
function tradingHours(hours: Trend): Trend {
  const busy = hours.flatMap(({ amount }, hour) => (amount === 0 ? [] : hour));
  return hours.slice(Math.min(OPENS_AT, ...busy), Math.max(CLOSES_AT, ...busy) + 1);
}

/** The days of a long period would run together. */
function byMonth(days: Trend): ChartPoint[] {
  return [...groupBy(days, ({ date }) => date.slice(0, 7))].map(([month, own]) => ({
    label: MONTHS[Number(month.slice(5)) - 1] ?? month,
    value: sumCents(own, ({ amount }) => amount),
  }));
}

const pointsOf = (trend: Trend): ChartPoint[] => trend.map(({ label, amount }) => ({ label, value: amount }));

/** Without a height it takes the room of its card. */
export function SalesTrend({ trend, height }: { trend: Trend; height?: number }) {
  const look = { bare: true, fill: !height, height, emptyLabel: 'No sales in this period' };
  if (trend[0]?.date.endsWith(':00')) return <BarChart {...look} points={pointsOf(tradingHours(trend))} />;
  if (trend.length > MOST_DAYS) return <BarChart {...look} points={byMonth(trend)} />;
  const Chart = trend.length <= MOST_BARS ? BarChart : TimeSeriesChart;
  return <Chart {...look} points={pointsOf(trend)} />;
}
