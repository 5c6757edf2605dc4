/*
 * Turns table rows into the spec of one chart, or null when a picture would say nothing. Rows are
 * first summed into groups, then the kind of look decides how the groups are ordered and drawn:
 * bars keep the order of the rows, days run by date, and what is left becomes a pie, largest
 * first.
 */
import type { ChartSpec } from '@/components/report/frame';
import type { ReportRow } from '@/lib/reports/merchant/table/cells';
import type { Palette } from '@/theme/palettes';
import { topShares } from '../../sales/top-shares';
import type { ReportLook } from './looks';

interface Charted {
  rows: readonly ReportRow[];
  /** The field that is drawn. */
  field: string;
  look: Required<ReportLook>['chart'];
  labelOf: (value: string) => string;
  format: (value: number) => string;
  colors: Palette;
  color: string;
}

/** The report's main amount as a picture. None where there is nothing to compare. */
export function reportChart({ rows, field, look, labelOf, format, colors, color }: Charted): ChartSpec | null {
  const sums = new Map<string, { id: string; label: string; value: number }>();
  for (const row of rows) {
    const name = String(row[look.by] ?? '') || 'Without one';
    // Groups by id, so two outlets with the same name stay apart. The name stands in where the
    // look gives no id field or the row's is empty.
    const id = String((look.id && row[look.id]) || name);
    const sum = sums.get(id) ?? { id, label: labelOf(name), value: 0 };
    // An amount that is missing or no number counts as 0, as one NaN would spoil the group's sum.
    sums.set(id, { ...sum, value: sum.value + (Number(row[field]) || 0) });
  }
  const points = [...sums.values()];
  if (points.length < 2) return null;
  if (look.kind === 'bars') return { kind: 'bar', points: points.map((point) => ({ ...point, color })) };
  if (look.kind === 'days')
    return {
      kind: 'time_series',
      accentColor: color,
      points: points.sort((a, b) => a.id.localeCompare(b.id)).map((point) => ({ ...point, label: point.id.slice(5) })),
    };
  const largestFirst = points.sort((a, b) => b.value - a.value);
  return largestFirst.some(({ value }) => value > 0)
    ? { kind: 'pie', cells: topShares(largestFirst, format, colors) }
    : null;
}
