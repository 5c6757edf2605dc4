/*
 * Turns a page of history from stock units into loose pieces, for the products that looseOf knows
 * a piece of. Lines, balances and the total go through one conversion, which also sets the unit
 * that labels are later built with. The page passed in is left as it was.
 */
import { inParts } from '@/lib/quantities/base';
import type { LooseUnit } from '@/lib/quantities/packaging';
import { roundMoved } from './texts';
import type { StockHistoryApiRow, StockHistoryPage } from './types';

interface Moved {
  product_id?: string | null;
  quantity?: number;
  unit?: string;
}

/** The history tells stock units. Of one that is broken down a person reads the pieces: 1, and not 0.0069. */
export function historyInLooseUnits(
  page: StockHistoryPage,
  looseOf: (productId: string) => LooseUnit | null,
  onlyProductId?: string,
): StockHistoryPage {
  const loose = <Of extends Moved>(of: Of): Of => {
    const { part, name: unit } = looseOf(of.product_id ?? '') ?? {};
    return { ...of, quantity: inParts(of.quantity ?? 0, part), unit };
  };
  const sumOf = (lines: readonly Moved[]) => lines.reduce((sum, line) => sum + (line.quantity ?? 0), 0);
  const inRow = (row: StockHistoryApiRow): StockHistoryApiRow => {
    const lines = row.lines?.map(loose);
    // The row's own figure is shifted by what its lines gained. Lines of 0.5 case of 24 and 3
    // single units turn 3.5 into 3.5 + (15 - 3.5) = 15. A row without lines keeps its quantity.
    const more = sumOf(lines ?? []) - sumOf(row.lines ?? []);
    return {
      ...row,
      ...(lines && { lines }),
      quantity: roundMoved((row.quantity ?? 0) + more),
      place_balances: row.place_balances?.map(loose),
    };
  };
  const { balances } = page;
  return {
    ...page,
    rows: page.rows.map(inRow),
    totals: {
      ...page.totals,
      quantity: loose({ product_id: onlyProductId, quantity: page.totals.quantity }).quantity,
    },
    balances: balances && { opening: balances.opening.map(loose), latest: balances.latest?.map(loose) ?? null },
  };
}
