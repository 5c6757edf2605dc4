import { type ReportTotals, tallyReport } from '../../src/lib/reports/merchant/table/totals';
import type { Row } from '../data/rows';
import { sortInTurns } from '../data/turns';
import type { ReportScope } from './scope';

export type ListedRows = {
  rows: Row[];
  /** Of all rows, also of those that were left out. */
  row_count: number;
  found_count: number;
  totals: ReportTotals;
};

/**
 * The rows of a report that may have a million: counts and adds up all of them, and keeps as many as are shown. A file
 * keeps every one.
 */
export function listRows(
  { mostRows, pause, isFound }: Pick<ReportScope, 'mostRows' | 'pause' | 'isFound'>,
  order: (a: Row, b: Row) => number,
) {
  const tally = tallyReport();
  let kept: Row[] = [];
  let count = 0;
  let found = 0;
  let last: Row | undefined;
  return {
    add(row: Row): void {
      tally.add([row]);
      count += 1;
      if (isFound && !isFound(row)) return;
      found += 1;
      if (last && order(row, last) >= 0) return;
      kept.push(row);
      if (kept.length < 2 * mostRows) return;
      kept = kept.sort(order).slice(0, mostRows);
      last = kept.at(-1);
    },
    async answer(): Promise<ListedRows> {
      const sorted = await sortInTurns(kept, order, pause);
      return { rows: sorted.slice(0, mostRows), row_count: count, found_count: found, totals: tally.totals() };
    },
  };
}
