import { type CsvCell, csvMoney, csvText } from '../../src/lib/documents/csv';
import { hasReportColumn, reportFileCell } from '../../src/lib/reports/merchant/table/cells';
import { reportColumnsOf } from '../../src/lib/reports/merchant/table/columns';
import type { Row } from '../data/rows';
import { inPortions, takeTurns } from './turns';

/** Their screens are no plain tables, so their files have the rows' own fields. */
const NO_TABLES = ['command_dashboard', 'pivot_builder', 'team_activity', 'field_agent_run'];

/** Say nothing to a reader. */
const INNER_FIELDS = ['row_key', 'is_total'];

/** Of a pivot: the field of its rows, and what it stands for. */
export interface SplitColumn {
  key: string;
  header: string;
}

type Column = [label: string, cellOf: (row: Row) => CsvCell];

const isMoney = (field: string) => /_cents$|:(net_merchandise|basket|stock_value)$/.test(field);

function columnsOf(reportId: string, rows: readonly Row[], split: readonly SplitColumn[]): Column[] {
  if (!NO_TABLES.includes(reportId))
    return reportColumnsOf(reportId)
      .filter(({ key }) => hasReportColumn(rows, key))
      .map(({ key, label }) => [label, (row) => reportFileCell(row, key)]);
  const headers = new Map(split.map(({ key, header }) => [key, header]));
  const fields = Object.keys(rows[0] ?? {}).filter((field) => !field.endsWith('_id') && !INNER_FIELDS.includes(field));
  return fields.map((field) => [
    (headers.get(field) ?? field).replace(/_cents$/, ''),
    (row) => (isMoney(field) && typeof row[field] === 'number' ? csvMoney(row[field]) : String(row[field] ?? '')),
  ]);
}

/** Every row of the report, in the columns of its screen. */
export async function reportFile(
  reportId: string,
  rows: readonly Row[],
  split: readonly SplitColumn[] = [],
): Promise<string> {
  const columns = columnsOf(reportId, rows, split);
  const lines = [csvText([columns.map(([label]) => label)])];
  await inPortions(rows, takeTurns(), (portion) => {
    lines.push(csvText(portion.map((row) => columns.map(([, cellOf]) => cellOf(row)))));
  });
  return lines.join('\n');
}
