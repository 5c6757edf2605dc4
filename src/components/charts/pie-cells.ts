/*
 * Turns labelled values into pie cells with a formatted value, a rounded share and a fill colour
 * chosen by position, and puts a cell into words.
 */
import type { ThemeMode } from '@/theme/palettes';
import { chartColorAt } from '@/theme/report-colors';
import { positiveTotal } from './geometry';

export interface PieCell {
  id: string;
  label: string;
  value: number;
  formattedValue: string;
  shareLabel: string;
  fill: string;
  /** Drawn in quiet colours: "Others", "Unassigned". */
  muted?: boolean;
}

export function buildPieCells(
  items: readonly Pick<PieCell, 'id' | 'label' | 'value'>[],
  formatValue: (value: number) => string,
  mode: ThemeMode,
): PieCell[] {
  const total = positiveTotal(items);
  // Shares are rounded one by one and need not add up to 100: with a total of 3, a value of 1
  // gives 33%. A negative value shows 0%.
  return items.map(({ id, label, value }, at) => ({
    id,
    label,
    value,
    formattedValue: formatValue(value),
    shareLabel: `${total > 0 ? Math.round((Math.max(0, value) * 100) / total) : 0}%`,
    fill: chartColorAt(at, mode),
  }));
}

export const spokenCell = (cell: PieCell) => `${cell.label}, ${cell.formattedValue}, ${cell.shareLabel}`;
