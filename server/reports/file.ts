/*
 * Turns a finished report into CSV text. The report's id decides its columns: a pivot's follow
 * from how it was split, a few reports have a fixed list here, and the others take the columns of
 * their table on screen. Each column pairs a header with a function that reads its cell out of a
 * row, so one list makes both the header line and the rows. The rows are then written in portions,
 * with turns taken in between.
 */
import { type CsvCell, csvMoney, csvText } from '../../src/lib/documents/csv';
import type { PivotCubeColumn } from '../../src/lib/reports/merchant/pivot/cube';
import { pivotFileColumns } from '../../src/lib/reports/merchant/pivot/file';
import { hasReportColumn, reportFileCell } from '../../src/lib/reports/merchant/table/cells';
import { reportColumnsOf } from '../../src/lib/reports/merchant/table/columns';
import { teamActivityFlagLabel } from '../../src/lib/reports/merchant/team-activity';
import type { Row } from '../data/rows';
import { inPortions, takeTurns } from '../data/turns';
import { asInput, inputList } from '../http/input';

/**
 * The header and its reader travel together, so filtering or reordering a list can't put a cell
 * under the wrong label.
 */
interface FileColumn {
  label: string;
  cellOf(row: Row): CsvCell;
}

/**
 * A null or absent field gives an empty cell, while a zero is kept and stands as "0".
 */
const plain = (label: string, field: string): FileColumn => ({ label, cellOf: (row) => String(row[field] ?? '') });
/**
 * The field holds cents and goes to csvMoney as a number: null arrives there as 0, an absent field
 * as NaN.
 */
const money = (label: string, field: string): FileColumn => ({ label, cellOf: (row) => csvMoney(Number(row[field])) });
/**
 * Several flags share one cell, so their labels are joined. Anything but a list gives an empty
 * cell.
 */
const flags = (list: unknown) => (Array.isArray(list) ? list.map(teamActivityFlagLabel).join(' · ') : '');

/** Of reports whose screens are no plain tables. */
const OWN_COLUMNS = new Map<string, FileColumn[]>([
  [
    'command_dashboard',
    [
      plain('Outlet', 'name'),
      money('Net merchandise', 'net_merchandise_cents'),
      plain('Visits', 'visit_count'),
      money('Returns', 'returns_cents'),
      money('Owed by customers', 'outstanding'),
    ],
  ],
  [
    'team_activity',
    [
      plain('Person', 'person_name'),
      plain('Outlet', 'store_name'),
      money('Net sales', 'net_merchandise_cents'),
      money('Coupons taken', 'discounts_cents'),
      plain('Sales', 'ticket_count'),
      plain('Returns', 'return_count'),
      plain('Voided', 'void_count'),
      plain('Visits', 'visit_count'),
      plain('Visits that brought something', 'productive_count'),
      money('Cash missing', 'short_cents'),
      { label: 'To look at', cellOf: (row) => flags(row.flags) },
    ],
  ],
  ['person_days', [plain('Day', 'date'), money('Net sales', 'net_merchandise_cents'), plain('Sales', 'ticket_count')]],
  [
    'field_agent_run',
    [
      plain('Date', 'business_date'),
      plain('Sales Rep', 'agent_name'),
      plain('Stop', 'sequence'),
      plain('Customer', 'customer_name'),
      plain('Outlet', 'store_name'),
      plain('Arrived', 'arrived_at'),
      plain('Left', 'departed_at'),
      money('Van', 'van_sale_cents'),
      money('Collected', 'collected_cents'),
      money('Booked', 'booked_cents'),
      plain('Why there was no sale', 'unproductive_reason_label'),
    ],
  ],
]);

/** What a report's file is made of. A pivot's answer says how it is split. */
export interface FiledReport {
  /**
   * Chooses the columns in columnsOf, so it has to match the rows that come with it.
   */
  report_id: string;
  /** Of "Team activity", where one person is looked at. */
  person?: unknown;
  rows: readonly Row[];
  row_dims?: unknown;
  col_dims?: unknown;
  measures?: unknown;
  columns?: unknown;
}

/**
 * Looks in a fixed order: the pivot, then OWN_COLUMNS, then the table's columns. What is neither
 * id nor rows is gathered as the pivot's description and goes unread for other reports.
 */
function columnsOf({ report_id: id, rows, ...pivot }: FiledReport): readonly FileColumn[] {
  if (id === 'pivot_builder')
    return pivotFileColumns({
      rowDims: pivot.row_dims as string[],
      colDims: pivot.col_dims as string[],
      measures: pivot.measures as string[],
      columns: pivot.columns as PivotCubeColumn[],
    });
  const own = OWN_COLUMNS.get(id);
  if (own) return own;
  // A table column that hasReportColumn doesn't find in these rows is left out, so two files of
  // one report may differ in their columns.
  return reportColumnsOf(id)
    .filter(({ key }) => hasReportColumn(rows, key))
    .map(({ key, label }) => ({ label, cellOf: (row) => reportFileCell(row, key) }));
}

/** Every row of the report, in the columns of its screen. */
export async function reportFile(whole: FiledReport): Promise<string> {
  // One person's days replace the team's rows. The id changes with them, because 'person_days' has
  // its own entry in OWN_COLUMNS and the team's columns wouldn't fit a day.
  const report = whole.person ? { report_id: 'person_days', rows: inputList(asInput(whole.person), 'days') } : whole;
  // Settled once from the whole list before it is cut up: were it done for each portion, the rows
  // could stop matching the header.
  const columns = columnsOf(report);
  const lines = [csvText([columns.map(({ label }) => label)])];
  await inPortions(report.rows, takeTurns(), (portion) => {
    // Adds one text for a whole portion, not one for each row; the join at the end puts the line
    // break between portions.
    lines.push(csvText(portion.map((row) => columns.map(({ cellOf }) => cellOf(row)))));
  });
  return lines.join('\n');
}
