import { MONTHS } from '@/lib/dates/date-only';
import { groupBy } from '@/lib/values/group-by';

const MOST_DAYS = 62;

const monthOf = (date: string) => MONTHS[Number(date.slice(5, 7)) - 1];

export const shortDateLabel = (date: string) => `${Number(date.slice(8))} ${monthOf(date)}`;

/** Rows under each day of a period, for a chart's bars; under each month where the days are too many. */
export function bucketByDate<Row extends { date: string }>(dates: readonly string[], rows: readonly Row[]) {
  const isMonthly = dates.length > MOST_DAYS;
  const keyOf = (date: string) => (isMonthly ? date.slice(0, 7) : date);
  const isOneYear = dates[0]?.slice(0, 4) === dates.at(-1)?.slice(0, 4);
  const labelOf = (key: string) =>
    isMonthly ? `${monthOf(key)}${isOneYear ? '' : ` ’${key.slice(2, 4)}`}` : shortDateLabel(key);
  const grouped = groupBy(rows, ({ date }) => keyOf(date));
  return [...new Set(dates.map(keyOf))].map((key) => ({ label: labelOf(key), rows: grouped.get(key) ?? [] }));
}
