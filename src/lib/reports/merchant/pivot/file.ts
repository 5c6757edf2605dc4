/*
 * Turns the layout of a pivot into spreadsheet columns, each a label with a function that reads
 * its cell from a row. Row fields come first, then the columns split by the column fields, then
 * one whole-row figure per measure. No rows are needed to build the columns; the caller passes
 * each row to cellOf later.
 */
import { type CsvCell, csvMoney } from '@/lib/documents/csv';
import { dimValueLabel, isPivotCount, type PivotCubeInput, type PivotCubeRow, parsedColumns, WHOLE_ROW } from './cube';
import { pivotDimLabel, pivotMeasureLabel } from './fields';

export interface PivotFileColumn {
  label: string;
  cellOf(row: PivotCubeRow): CsvCell;
}

/**
 * A figure that is absent stays an empty cell and is not written as 0. Counts keep their plain
 * number; other measures go through csvMoney.
 */
const cellText = (value: unknown, measure: string): CsvCell => {
  if (typeof value !== 'number') return '';
  return isPivotCount(measure) ? value : csvMoney(value);
};

/** A pivot for a spreadsheet: a column for each field it is split by, then every figure. */
export function pivotFileColumns(cube: Pick<PivotCubeInput, 'rowDims' | 'colDims' | 'measures' | 'columns'>) {
  const { rowDims, colDims, measures, columns } = cube;
  const heads = rowDims.map(
    (dim, at): PivotFileColumn => ({
      label: pivotDimLabel(dim),
      // A total row has no field values of its own, so "Total" stands in the first column and the
      // other field columns stay empty.
      cellOf: (row) => (row.is_total ? (at === 0 ? 'Total' : '') : dimValueLabel(dim, row[dim])),
    }),
  );
  const split = colDims.length > 0 ? parsedColumns(columns, colDims) : [];
  return [
    ...(heads.length > 0 ? heads : [{ label: 'Row', cellOf: (row: PivotCubeRow) => row.row_label }]),
    ...split.map(
      ({ key, labels, measure }): PivotFileColumn => ({
        label: [...labels, pivotMeasureLabel(measure)].join(' · '),
        cellOf: (row) => cellText(row[key], measure),
      }),
    ),
    ...measures.map(
      (measure): PivotFileColumn => ({
        label: colDims.length > 0 ? `Total · ${pivotMeasureLabel(measure)}` : pivotMeasureLabel(measure),
        cellOf: (row) => cellText(row[WHOLE_ROW[measure] ?? ''], measure),
      }),
    ),
  ];
}
