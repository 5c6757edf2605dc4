import { BarChart } from '@/components/charts/BarChart';
import { TimeSeriesChart } from '@/components/charts/TimeSeriesChart';
import type { DashboardStats } from '@/services/reports/dashboard';

type Trend = DashboardStats['salesTrend'];

const [OPENS_AT, CLOSES_AT] = [7, 19];
const MOST_BARS = 7;

/** The usual hours of a shop, and whichever others saw a sale. */
function tradingHours(hours: Trend): Trend {
  const busy = hours.flatMap(({ amount }, hour) => (amount === 0 ? [] : hour));
  return hours.slice(Math.min(OPENS_AT, ...busy), Math.max(CLOSES_AT, ...busy) + 1);
}

/** Without a height it takes the room of its card. */
export function SalesTrend({ trend, height }: { trend: Trend; height?: number }) {
  const isByHour = trend[0]?.date.endsWith(':00') ?? false;
  const points = (isByHour ? tradingHours(trend) : trend).map(({ label, amount }) => ({ label, value: amount }));
  const Chart = isByHour || points.length <= MOST_BARS ? BarChart : TimeSeriesChart;
  return <Chart bare fill={!height} height={height} points={points} emptyLabel="No sales in this period" />;
}
