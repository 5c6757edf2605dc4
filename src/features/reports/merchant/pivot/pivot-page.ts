import type { PageOrientation } from '@/lib/documents/kinds';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import type { PivotCubeView, PivotRowView } from '@/lib/reports/merchant/pivot/cube';

interface PivotPage {
  view: PivotCubeView;
  title: string;
  outlets: string;
  rowDims: readonly string[];
  colDims: readonly string[];
  asOf: string;
  note?: string;
  orientation: PageOrientation;
}

/** The pivot as it stands, on paper. */
export function pivotPageHtml({ view, title, outlets, rowDims, colDims, asOf, note, orientation }: PivotPage): string {
  const { rowHeaderTitles, leaves, totalLeaves, crosstab } = view;
  const total = view.rows.find(({ kind }) => kind === 'total');
  const texts = (row: PivotRowView) => [...row.cells, ...row.totals].map(({ text }) => text);
  return buildStandardReportHtml<PivotRowView>({
    title,
    subtitle: 'Outlet scorecard',
    orientation,
    meta: [
      ['Outlets', outlets],
      ['Rows', rowDims.join(', ')],
      ['Columns', colDims.join(', ') || 'None'],
      ['As of', asOf],
    ],
    columns: [
      ...rowHeaderTitles.map((header, at) => ({
        header,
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
