/*
 * Turns a pivot view that is already worked out into the HTML of a standard report. Nothing is
 * summed here: the texts of the view's cells are taken over as they are. Columns come in three
 * runs, row headers, then cells, then totals, and the total row is taken out of the body and laid
 * out by hand in the same order.
 */
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import type { PageOrientation } from '@/lib/documents/kinds';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import type { PivotCubeView, PivotRowView } from '@/lib/reports/merchant/pivot/cube';
import { pivotDimLabel } from '@/lib/reports/merchant/pivot/fields';

interface PivotPage {
  view: PivotCubeView;
  title: string;
  subtitle: string;
  outlets: string;
  asOf: string;
  timezone: string | undefined;
  note?: string;
  orientation: PageOrientation;
}

/** The pivot as it stands, on paper. */
export function pivotPageHtml({ view, outlets, asOf, timezone, note, ...page }: PivotPage): string {
  const { rowDimIds, colDimIds, rowHeaderTitles, leaves, totalLeaves, crosstab } = view;
  // Joining no dimensions gives an empty text, so a zone without fields reads “None”.
  const told = (dims: readonly string[]) => dims.map(pivotDimLabel).join(', ') || 'None';
  // Without a total row this is undefined: the filter below then keeps all rows, and totalRow is
  // left undefined too.
  const total = view.rows.find(({ kind }) => kind === 'total');
  // Cells before totals, as the columns are. With two header titles, three leaves and one total
  // leaf the total row is “Total”, a blank, three cells and one total: six texts for six columns.
  const texts = (row: PivotRowView) => [...row.cells, ...row.totals].map(({ text }) => text);
  return buildStandardReportHtml<PivotRowView>({
    ...page,
    meta: [
      ['Outlets', outlets],
      ['Rows', told(rowDimIds)],
      ['Columns', told(colDimIds)],
      ['As of', formatStoreDateTime(asOf, timezone)],
      ['Timezone', timezone ?? ''],
    ],
    columns: [
      ...rowHeaderTitles.map((header, at) => ({
        header,
        // Cells are found by position, so a row with fewer headers than titles prints a blank
        // there.
        value: ({ headers }: PivotRowView) => headers[at]?.text ?? '',
      })),
      ...leaves.map(({ measureLabel }, at) => ({
        header: measureLabel,
        value: ({ cells }: PivotRowView) => cells[at]?.text ?? '',
        align: 'right' as const,
      })),
      ...totalLeaves.map(({ measureLabel }, at) => ({
        header: crosstab ? `Total · ${measureLabel}` : measureLabel,
        value: ({ totals }: PivotRowView) => totals[at]?.text ?? '',
        align: 'right' as const,
      })),
    ],
    rows: view.rows.filter((row) => row !== total),
    totalRow: total && ['Total', ...rowHeaderTitles.slice(1).map(() => ''), ...texts(total)],
    emptyText: 'No pivot rows',
    footerNote: note,
  });
}
