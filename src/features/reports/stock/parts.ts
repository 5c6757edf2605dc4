/*
 * Builds the right-aligned figure columns and the ring chart of the stock reports.
 */
import { buildPieCells } from '@/components/charts';
import type { ChartSpec, ReportFrameColumn } from '@/components/report/frame';
import type { Palette } from '@/theme/palettes';

const MOST_SLICES = 7;

export const figureColumn = <Row>(label: string, render: (row: Row) => string | number): ReportFrameColumn<Row> => ({
  key: label,
  label,
  align: 'right',
  render,
});

/** The largest shares as a ring, and all others as one slice. */
export function sharesChart(
  shares: readonly { label: string; value: number }[],
  format: (value: number) => string,
  colors: Palette,
): ChartSpec {
  // The map makes a new array, so sorting leaves the caller's shares in their order.
  const bySize = shares.map((share) => ({ ...share, id: share.label })).sort((a, b) => b.value - a.value);
  // With ten categories, seven keep a slice of their own and the other three are added up; a sum
  // of zero adds no slice.
  const rest = bySize.slice(MOST_SLICES).reduce((sum, { value }) => sum + value, 0);
  const others = rest > 0 ? [{ id: '', label: 'Others', value: rest }] : [];
  const cells = buildPieCells([...bySize.slice(0, MOST_SLICES), ...others], format, colors.mode);
  return {
    kind: 'pie',
    cells: cells.map((cell) => (cell.id ? cell : { ...cell, muted: true, fill: colors.neutralSubtle })),
    emptyLabel: 'No stock on hand.',
  };
}
