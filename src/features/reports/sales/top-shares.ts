/*
 * Cuts a list down to at most seven pie cells, taking the first six as they come, so callers must
 * pass the largest first.
 */
import { buildPieCells, type PieCell } from '@/components/charts';
import { sumCents } from '@/lib/sales/cents';
import { formatCount } from '@/lib/text/count';
import type { Palette } from '@/theme/palettes';

const NAMED = 6;

/** The largest by name, and the rest as one: a ring of thirty slices tells nothing. */
export function topShares(
  items: readonly Pick<PieCell, 'id' | 'label' | 'value'>[],
  money: (cents: number) => string,
  colors: Palette,
): PieCell[] {
  // Seven items are all named, since grouping a single one would save no slice. Eight become six
  // and "2 others".
  if (items.length <= NAMED + 1) return buildPieCells(items, money, colors.mode);
  // Negative values count as 0, so 500 and -200 make 500, not 300.
  const rest = {
    id: '',
    label: `${formatCount(items.length - NAMED)} others`,
    value: sumCents(items.slice(NAMED), ({ value }) => Math.max(0, value)),
  };
  return buildPieCells([...items.slice(0, NAMED), rest], money, colors.mode).map((cell, at) =>
    at === NAMED ? { ...cell, muted: true, fill: colors.surfaceBorderStrong } : cell,
  );
}
