import { useState } from 'react';
import { type LayoutChangeEvent, useWindowDimensions } from 'react-native';
import { useTextEnlargement } from '@/theme/use-type-scale';

/** How far a column may fall below the width at which it reads well. */
const NARROWEST = 0.72;

export interface FittingColumn {
  width: number;
  /** Stays a column, and as wide as it is, however narrow the table: the amount, say. */
  isKept?: boolean;
}

/**
 * The columns that a table has room for, in their order, and those that it hasn't. Columns first grow narrower; then the
 * last ones leave, and their row says in a line what they held.
 */
export function fitColumns<Column extends FittingColumn>(
  columns: readonly Column[],
  room: number,
  gap: number,
): { shown: readonly Column[]; left: readonly Column[] } {
  const left = new Set<Column>();
  const leastOf = ({ width, isKept }: Column) => (isKept ? width : width * NARROWEST) + gap;
  const needed = () => columns.reduce((sum, column) => sum + (left.has(column) ? 0 : leastOf(column)), 0);
  for (const column of [...columns].reverse()) {
    if (needed() <= room) break;
    if (!column.isKept) left.add(column);
  }
  return { shown: columns.filter((column) => !left.has(column)), left: columns.filter((column) => left.has(column)) };
}

/** Measures a table, whose columns are given for the standard text size. `around` is what its rows keep free at the sides. */
export function useFittingColumns<Column extends FittingColumn>(
  columns: readonly Column[],
  { gap, around }: { gap: number; around: number },
) {
  const window = useWindowDimensions();
  const enlarged = useTextEnlargement();
  const [width, setWidth] = useState(0);
  const room = (width || window.width) - around + gap;
  return {
    ...fitColumns(columns, room / enlarged, gap / enlarged),
    onLayout: ({ nativeEvent: { layout } }: LayoutChangeEvent) => setWidth(Math.round(layout.width)),
  };
}
