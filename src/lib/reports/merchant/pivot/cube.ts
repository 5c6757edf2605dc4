import { CHANNEL_LABELS, reportChannelLabel } from '../labels';
import { pivotDimLabel, pivotMeasureLabel, pivotRowHeaderWidth, pivotTableWidth, stockSplitBlocks } from './fields';

// The server's cube as a table. Cells are worked out for the rows that are looked at: a cube holds 20,000 of them.

export interface PivotCubeColumn {
  /** The field of each row that holds this column's values. */
  key: string;
  col_key?: string;
  measure?: string;
  header?: string;
}

export type PivotCubeRow = Readonly<Record<string, unknown>> & {
  row_key?: string;
  row_label?: string;
  is_total?: boolean;
};

export type StockBand = 'low' | 'ok' | 'heavy';
type Money = (cents: number) => string;

export interface PivotLeafColumn {
  key: string;
  colKey: string;
  measure: string;
  measureLabel: string;
  groupKey: string;
  kind: 'scorecard' | 'crosstab' | 'grand_total' | 'row_total';
}

export interface PivotColumnGroup {
  key: string;
  labels: string[];
  span: number;
  collapsible: boolean;
}

export interface PivotCell {
  key: string;
  colKey: string;
  measure: string;
  text: string;
  empty: boolean;
  numeric: number | null;
  /** From 0 to 1, beside the other rows of its column. */
  heat: number;
  /** The cell as a sentence. */
  readonly echo: string;
}

export interface PivotRowView {
  key: string;
  kind: 'leaf' | 'group' | 'total';
  groupKey: string | null;
  depth: number;
  expandable: boolean;
  expanded: boolean;
  headers: { text: string; repeated: boolean }[];
  readonly cells: PivotCell[];
  readonly totals: PivotCell[];
  stockBand: StockBand | null;
}

export interface PivotCubeView {
  rowDimIds: string[];
  colDimIds: string[];
  primaryMeasure: string;
  /** Split by columns; otherwise each measure has its column. */
  crosstab: boolean;
  rowHeaderTitles: string[];
  groups: PivotColumnGroup[];
  leaves: PivotLeafColumn[];
  totalLeaves: PivotLeafColumn[];
  rows: PivotRowView[];
  tableWidth: number;
  rowHeaderWidth: number;
  stockHint: string | null;
}

export interface PivotCubeInput {
  rowDims: readonly string[];
  colDims: readonly string[];
  measures: readonly string[];
  columns: readonly PivotCubeColumn[];
  rows: readonly PivotCubeRow[];
  sort?: { measure: string; direction: string } | null;
  collapsedColumns?: ReadonlySet<string>;
  collapsedGroups?: ReadonlySet<string>;
  formatMoney: Money;
  rangeDays?: number;
  stockHint?: string;
}

const TOTAL = '__total__';
const PRIMARY = 'net_merchandise';
const EMPTY_CELL = '—';
const COUNTS = ['tx_count', 'units'];

const WHOLE_ROW: Record<string, string> = {
  net_merchandise: 'net_merchandise_cents',
  tx_count: 'tx_count',
  basket: 'basket_cents',
  units: 'units',
  returns_cents: 'returns_cents',
  stock_value: 'stock_value_cents',
};
const SUMMED = ['net_merchandise_cents', 'tx_count', 'units', 'returns_cents', 'stock_value_cents'];

/** Null for what is no number. */
function numberOf(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

const textOf = (value: unknown) => (value === null || value === undefined ? '' : String(value));

function dimValueLabel(dim: string, value: unknown): string {
  const text = textOf(value);
  if (dim === 'channel') return reportChannelLabel(text);
  if (dim !== 'party_type') return text;
  const words = text.split(/[\s_]+/).filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
}

export function rowHeaderLabels(row: PivotCubeRow, rowDims: readonly string[]): string[] {
  if (rowDims.length) return rowDims.map((dim) => dimValueLabel(dim, row[dim]));
  const label = row.row_label || 'Total';
  return [Object.hasOwn(CHANNEL_LABELS, label) ? reportChannelLabel(label) : label];
}

export const rowNumeric = (row: PivotCubeRow, measure: string): number =>
  (measure in WHOLE_ROW && numberOf(row[WHOLE_ROW[measure] ?? ''])) || 0;

interface ParsedColumn {
  colKey: string;
  measure: string;
  labels: string[];
}

export function parsePivotColumn({ key, col_key, measure: given, header = '' }: PivotCubeColumn): ParsedColumn {
  const measure = given || key.slice(key.lastIndexOf(':') + 1) || PRIMARY;
  const colKey = col_key || (key.endsWith(`:${measure}`) ? key.slice(0, -measure.length - 1) : key);
  const parts = header
    .split(' / ')
    .map((part) => part.trim())
    .filter(Boolean);
  const labels = parts.at(-1) === measure ? parts.slice(0, -1) : parts.filter((part) => part !== measure);
  return { colKey, measure, labels };
}

export function formatPivotCell(cell: { value: unknown; measure: string; formatMoney: Money }) {
  const numeric = numberOf(cell.value);
  if (!numeric) return { text: EMPTY_CELL, empty: true, numeric };
  return { text: COUNTS.includes(cell.measure) ? String(numeric) : cell.formatMoney(numeric), empty: false, numeric };
}

/** "Outlet Osu × Channel In-store · Net merchandise · ₵12.00" */
export function echoPivotFact(fact: {
  rowDimIds: readonly string[];
  rowValues: readonly string[];
  colDimIds: readonly string[];
  colValues: readonly string[];
  measure: string;
  valueText: string;
}): string {
  const told = (dims: readonly string[], values: readonly string[]) =>
    dims.flatMap((dim, index) => (values[index] ? [`${pivotDimLabel(dim)} ${values[index]}`] : []));
  const facts = [...told(fact.rowDimIds, fact.rowValues), ...told(fact.colDimIds, fact.colValues)];
  const where = facts.length ? facts.join(' × ') : fact.rowValues.filter(Boolean).join(' / ');
  return [where, pivotMeasureLabel(fact.measure), fact.valueText].filter(Boolean).join(' · ');
}

export function stockCoverBand(stock: {
  sohQty?: number | null;
  units?: number | null;
  rangeDays?: number | null;
}): StockBand | null {
  const { sohQty, units, rangeDays } = stock;
  if (sohQty === null || sohQty === undefined) return null;
  const days = rangeDays && rangeDays > 0 ? rangeDays : 30;
  if (sohQty <= 0) return 'low';
  if (!units || units <= 0) return 'heavy';
  const cover = sohQty / (units / days);
  return cover < 7 ? 'low' : cover > 60 ? 'heavy' : 'ok';
}

interface Column extends ParsedColumn {
  key: string;
}

interface Group {
  label: string;
  aggregate: PivotCubeRow;
}

/** What neither sorting nor folding changes: worked out once for a cube and its arrangement. */
interface Prepared {
  under: string;
  crosstab: boolean;
  measures: string[];
  primary: string;
  parsed: Column[];
  data: PivotCubeRow[];
  total: PivotCubeRow | undefined;
  labels: Map<PivotCubeRow, string[]>;
  groups: Map<string, Group>;
  groupOf: Map<PivotCubeRow, string>;
}

function parsedColumns(columns: readonly PivotCubeColumn[], colDims: readonly string[]): Column[] {
  return columns.map((column) => {
    const { labels, ...rest } = parsePivotColumn(column);
    const shown = colDims.length ? colDims.map((dim, index) => dimValueLabel(dim, labels[index])) : labels;
    return { ...rest, key: column.key, labels: shown };
  });
}

const quotient = (cents: number | null, count: number | null) =>
  cents !== null && count ? Math.round(cents / count) : null;

/** The sum of a group's rows. An average is worked out anew from what it averages, or left out. */
function aggregateOf(
  label: string,
  members: readonly PivotCubeRow[],
  dim: string,
  columns: readonly Column[],
): PivotCubeRow {
  const sum = (field: string) => {
    let total: number | null = null;
    for (const row of members) {
      const value = numberOf(row[field]);
      if (value !== null) total = (total ?? 0) + value;
    }
    return total;
  };
  const row: Record<string, unknown> = { row_key: `group:${label}`, row_label: label, is_total: false, [dim]: label };
  for (const field of SUMMED) row[field] = sum(field) ?? 0;
  row.soh_qty = sum('soh_qty');
  row.basket_cents = quotient(numberOf(row.net_merchandise_cents), numberOf(row.tx_count)) ?? 0;
  for (const { key, measure } of columns) if (measure !== 'basket') row[key] = sum(key);
  for (const { key, colKey, measure } of columns) {
    if (measure !== 'basket' || key === WHOLE_ROW.basket) continue;
    const [net, count] = ['net_merchandise', 'tx_count'].map((part) => numberOf(row[`${colKey}:${part}`]));
    row[key] = quotient(net ?? null, count ?? null);
  }
  return row as PivotCubeRow;
}

const prepared = new WeakMap<readonly PivotCubeRow[], Prepared>();

function prepare({ rowDims, colDims, measures: given, columns, rows }: PivotCubeInput): Prepared {
  const under = JSON.stringify([rowDims, colDims, given]);
  const known = prepared.get(rows);
  if (known?.under === under) return known;

  const parsed = parsedColumns(columns, colDims);
  const measures = given.length ? [...given] : [...new Set(parsed.map(({ measure }) => measure))];
  const isTotal = (row: PivotCubeRow) => row.is_total === true || row.row_key === TOTAL;
  const data = rows.filter((row) => !isTotal(row));
  const labels = new Map(data.map((row) => [row, rowHeaderLabels(row, rowDims)]));
  const groups = new Map<string, Group>();
  const groupOf = new Map<PivotCubeRow, string>();
  if (rowDims.length > 1) {
    const members = new Map<string, PivotCubeRow[]>();
    for (const row of data) {
      const label = labels.get(row)?.[0] || row.row_key || '';
      groupOf.set(row, label);
      const group = members.get(label);
      if (group) group.push(row);
      else members.set(label, [row]);
    }
    for (const [label, list] of members)
      groups.set(label, { label, aggregate: aggregateOf(label, list, rowDims[0] ?? '', parsed) });
  }
  const next = {
    under,
    crosstab: colDims.length > 0,
    measures,
    primary: measures.includes(PRIMARY) ? PRIMARY : (measures[0] ?? PRIMARY),
    parsed,
    data,
    total: rows.find(isTotal),
    labels,
    groups,
    groupOf,
  };
  prepared.set(rows, next);
  return next;
}

const hiddenLabel = (labels: readonly string[]) => labels.filter(Boolean).join(' / ') || 'Hidden';

function columnsOf({ crosstab, primary, parsed, measures }: Prepared, collapsedColumns?: ReadonlySet<string>) {
  const visible = parsed.filter(({ colKey, measure }) => colKey !== TOTAL && (!crosstab || measure === primary));
  const isCollapsed = ({ colKey }: Column) => colKey !== '' && Boolean(collapsedColumns?.has(colKey));
  const shown = visible.filter((column) => !isCollapsed(column));
  const collapsed = new Map(visible.filter(isCollapsed).map(({ colKey, labels }) => [colKey, hiddenLabel(labels)]));

  const leaves: PivotLeafColumn[] = shown.map(({ key, colKey, measure, labels }) => ({
    key,
    colKey,
    measure,
    measureLabel: (crosstab && labels.filter(Boolean).join(' / ')) || pivotMeasureLabel(measure),
    groupKey: colKey,
    kind: crosstab ? 'crosstab' : 'scorecard',
  }));
  for (const [colKey, measureLabel] of collapsed)
    leaves.push({
      key: `${colKey}:collapsed`,
      colKey,
      measure: primary,
      measureLabel,
      groupKey: colKey,
      kind: 'crosstab',
    });
  if (!crosstab) {
    const groups = [{ key: '', labels: ['Values'], span: leaves.length, collapsible: false }];
    return { leaves, groups, totalLeaves: [] };
  }

  const grand = { colKey: TOTAL, groupKey: TOTAL, kind: 'grand_total' } as const;
  leaves.push({ ...grand, key: `${TOTAL}:${primary}`, measure: primary, measureLabel: 'Grand Total' });
  const groups: PivotColumnGroup[] = [];
  for (const { colKey, labels } of shown) {
    const last = groups.at(-1);
    if (last?.key === colKey) last.span += 1;
    else groups.push({ key: colKey, labels, span: 1, collapsible: true });
  }
  for (const [key, label] of collapsed) groups.push({ key, labels: [`+ ${label}`], span: 1, collapsible: true });
  groups.push({ key: TOTAL, labels: ['Grand Total'], span: 1, collapsible: false });
  const totalLeaves = measures
    .filter((measure) => measure !== primary)
    .map(
      (measure): PivotLeafColumn => ({
        key: `row-total:${measure}`,
        colKey: TOTAL,
        measure,
        measureLabel: pivotMeasureLabel(measure),
        groupKey: 'row-total',
        kind: 'row_total',
      }),
    );
  return { leaves, groups, totalLeaves };
}

/** A column's own value; the grand total and a folded column know where else to look. */
function leafValue(row: PivotCubeRow, { key, kind, colKey, measure }: PivotLeafColumn): unknown {
  const own = row[key];
  if (own !== null && own !== undefined) return own;
  return kind === 'grand_total' ? row[WHOLE_ROW[measure] ?? ''] : row[`${colKey}:${measure}`];
}

export function buildPivotCubeView(input: PivotCubeInput): PivotCubeView {
  const { rowDims, colDims, sort, formatMoney, rangeDays } = input;
  const cube = prepare(input);
  const { primary, data, labels, groups: rowGroups, groupOf } = cube;
  const { leaves, groups, totalLeaves } = columnsOf(cube, input.collapsedColumns);
  const colLabels = new Map(cube.parsed.map((column) => [column.key, column.labels]));
  const hasBands = !stockSplitBlocks([...rowDims, ...colDims]);

  // The strongest of a column, worked out when its first cell is drawn.
  const strongest = new Map<string, number>();
  const heatOf = (leaf: PivotLeafColumn, value: number | null) => {
    if (leaf.measure !== primary || !value) return 0;
    let most = strongest.get(leaf.key);
    if (most === undefined) {
      most = 0;
      for (const row of data) most = Math.max(most, Math.abs(numberOf(leafValue(row, leaf)) ?? 0));
      strongest.set(leaf.key, most);
    }
    return most ? Math.abs(value) / most : 0;
  };

  const cellOf = (row: PivotCubeRow, leaf: PivotLeafColumn, value: unknown, heated: boolean): PivotCell => {
    const { key, colKey, measure } = leaf;
    const shown = formatPivotCell({ value, measure, formatMoney });
    return {
      key,
      colKey,
      measure,
      ...shown,
      heat: heated ? heatOf(leaf, shown.numeric) : 0,
      get echo() {
        const colValues = leaf.kind === 'crosstab' ? (colLabels.get(key) ?? []) : [];
        const rowValues = rowHeaderLabels(row, rowDims);
        return echoPivotFact({
          rowDimIds: rowDims,
          rowValues,
          colDimIds: colDims,
          colValues,
          measure,
          valueText: shown.text,
        });
      },
    };
  };

  const viewOf = (
    row: PivotCubeRow,
    kind: PivotRowView['kind'],
    headers: PivotRowView['headers'],
    place: Partial<Pick<PivotRowView, 'key' | 'groupKey' | 'depth' | 'expandable' | 'expanded'>> = {},
  ): PivotRowView => {
    let cells: PivotCell[] | undefined;
    let totals: PivotCell[] | undefined;
    const sohQty = hasBands ? numberOf(row.soh_qty) : null;
    return {
      key: row.row_key || row.row_label || 'row',
      groupKey: null,
      depth: 0,
      expandable: false,
      expanded: false,
      ...place,
      kind,
      headers,
      stockBand: stockCoverBand({ sohQty, units: rowNumeric(row, 'units'), rangeDays }),
      get cells() {
        cells ??= leaves.map((leaf) => cellOf(row, leaf, leafValue(row, leaf), kind === 'leaf'));
        return cells;
      },
      get totals() {
        totals ??= totalLeaves.map((leaf) => cellOf(row, leaf, rowNumeric(row, leaf.measure), false));
        return totals;
      },
    };
  };

  const direction = sort?.direction === 'asc' ? 1 : -1;
  const sorted = sort
    ? data
        .map((row) => ({ row, value: rowNumeric(row, sort.measure) }))
        .sort((a, b) => direction * (a.value - b.value))
        .map(({ row }) => row)
    : data;

  const rows: PivotRowView[] = [];
  if (rowDims.length > 1) {
    const members = new Map<string, PivotCubeRow[]>();
    for (const row of sorted) {
      const label = groupOf.get(row) ?? '';
      const group = members.get(label);
      if (group) group.push(row);
      else members.set(label, [row]);
    }
    for (const [label, list] of members) {
      const expanded = !input.collapsedGroups?.has(label);
      const place = { key: `group:${label}`, groupKey: label, expandable: true, expanded };
      rows.push(viewOf(rowGroups.get(label)?.aggregate ?? {}, 'group', [{ text: label, repeated: false }], place));
      if (!expanded) continue;
      for (const row of list) {
        const [first, second] = labels.get(row) ?? [];
        const headers = [
          { text: first || label, repeated: true },
          { text: second || row.row_label || '', repeated: false },
        ];
        rows.push(viewOf(row, 'leaf', headers, { groupKey: label, depth: 1 }));
      }
    }
  } else {
    let previous: string[] | undefined;
    for (const row of sorted) {
      const own = labels.get(row) ?? [];
      const before = previous;
      const repeats = (upTo: number) =>
        before !== undefined && own.slice(0, upTo + 1).every((text, at) => text === before[at]);
      rows.push(
        viewOf(
          row,
          'leaf',
          own.map((text, index) => ({ text, repeated: repeats(index) })),
        ),
      );
      previous = own;
    }
  }
  if (cube.total) rows.push(viewOf(cube.total, 'total', [{ text: 'Total', repeated: false }], { key: TOTAL }));

  const unsplit = !hasBands && cube.measures.includes('stock_value');
  return {
    rowDimIds: [...rowDims],
    colDimIds: [...colDims],
    primaryMeasure: primary,
    crosstab: cube.crosstab,
    rowHeaderTitles: rowDims.length ? rowDims.map(pivotDimLabel) : ['Row'],
    groups,
    leaves,
    totalLeaves,
    rows,
    tableWidth: pivotTableWidth({ rowDimCount: rowDims.length, leafColumnCount: leaves.length + totalLeaves.length }),
    rowHeaderWidth: pivotRowHeaderWidth(rowDims.length),
    stockHint: input.stockHint ?? (unsplit ? 'Stock is not split by channel, week, or party type.' : null),
  };
}
