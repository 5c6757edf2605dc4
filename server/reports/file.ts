import { type CsvCell, csvText } from '../../src/lib/documents/csv';
import { hasReportColumn, reportFileCell } from '../../src/lib/reports/merchant/table/cells';
import { reportColumnsOf } from '../../src/lib/reports/merchant/table/columns';
import type { Row } from '../data/rows';
import { inPortions, takeTurns } from './turns';

/** Their screens are no plain tables, so their files have the rows' own fields. */
const NO_TABLES = ['command_dashboard', 'pivot_builder', 'team_activity', 'field_agent_run'];

type Column = [label: string, cellOf: (row: Row) => CsvCell];

function columnsOf(reportId: string, rows: readonly Row[]): Column[] {
  if (!NO_TABLES.includes(reportId))
    return reportColumnsOf(reportId)
      .filter(({ key }) => hasReportColumn(rows, key))
      .map(({ key, label }) => [label, (row) => reportFileCell(row, key)]);
  const fields = Object.keys(rows[0] ?? {}).filter((field) => !field.endsWith('_id'));
  return fields.map((field) => [field, (row) => String(row[field] ?? '')]);
}

/** Every row of the report, in the columns of its screen. */
export async function reportFile(reportId: string, rows: readonly Row[]): Promise<string> {
  const columns = columnsOf(reportId, rows);
  const lines = [csvText([columns.map(([label]) => label)])];
  await inPortions(rows, takeTurns(), (portion) => {
    lines.push(csvText(portion.map((row) => columns.map(([, cellOf]) => cellOf(row)))));
  });
  return lines.join('\n');
}
