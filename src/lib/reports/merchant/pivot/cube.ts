/*
 * Builds the view of a pivot table from the rows and columns of a cube. `buildPivotCubeView` first
 * lets `prepare` do the work that sorting and folding leave unchanged, then `columnsOf` lays out
 * the columns, and `groupedRows` or `flatRows` wraps the rows in `CubeRow` objects. Their cells
 * are worked out when they are first read, through the shared `Drawing`. The prepared work is kept
 * in a `WeakMap` by the `rows` array itself, so changed data has to come in a new array.
 */
import { CHANNEL_LABELS, reportChannelLabel } from '../labels';
import { pivotDimLabel, pivotMeasureLabel, pivotRowHeaderWidth, pivotTableWidth, stockSplitBlocks } from './fields';

// The server's cube as a table. Cells are worked out for the rows that are looked at: a cube holds 20,000 of them.

export interface PivotCubeColumn {
  /** The field of each row that holds this column's values. */
  key: string;
  /**
   * Where the key or the measure is missing or empty, `parsePivotColumn` reads it from `key`.
   */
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
  /**
   * 'scorecard' is a measure's own column when nothing is split by columns. 'crosstab' is one
   * value of the split, 'grand_total' the primary measure over the whole row, and 'row_total' each
   * further measure over the whole row.
   */
  kind: 'scorecard' | 'crosstab' | 'grand_total' | 'row_total';
}

export interface PivotColumnGroup {
  key: string;
  labels: string[];
  /**
   * How many neighbouring leaves the heading covers. The spans add up to the number of `leaves`;
   * `totalLeaves` are not counted.
   */
  span: number;
  collapsible: boolean;
}

export interface PivotCell {
  key: string;
  colKey: string;
  measure: string;
  text: string;
  empty: boolean;
  /**
   * Keeps 0 apart from null, though both are shown as a dash.
   */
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
  /**
   * `repeated` marks a text that a row above already shows.
   */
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
  /** What each value of the first row dimension comes to. One that is missing is added up from its rows. */
  groupRows?: readonly PivotCubeRow[];
  /**
   * Any direction but 'asc' sorts downwards.
   */
  sort?: { measure: string; direction: string } | null;
  /**
   * Holds the `colKey` of each folded column, whereas `collapsedGroups` holds the labels of groups
   * as they are shown.
   */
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

/** The field of a whole row that holds a measure. */
export const WHOLE_ROW: Record<string, string> = {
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
  // `Number` makes 0 of null and of an empty string, which would turn a missing value into a real
  // zero.
  if (value === null || value === undefined || value === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}

export const isPivotCount = (measure: string): boolean => COUNTS.includes(measure);

const textOf = (value: unknown) => (value === null || value === undefined ? '' : String(value));

/**
 * A channel id gets its label, and a party type is split at blanks and underscores, so
 * 'local_school' reads 'Local School'. Other dimensions are shown as they come.
 */
export function dimValueLabel(dim: string, value: unknown): string {
  const text = textOf(value);
  if (dim === 'channel') return reportChannelLabel(text);
  if (dim !== 'party_type') return text;
  const words = text.split(/[\s_]+/).filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
}

/**
 * Gives one label for each row dimension, in their order. Without dimensions there is still one,
 * so a row is never without a heading.
 */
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
  // The measure stands after the last colon, so the column's own key may contain colons:
  // 'a:b:units' gives the measure 'units' and the key 'a:b'.
  const measure = given || key.slice(key.lastIndexOf(':') + 1) || PRIMARY;
  const colKey = col_key || (key.endsWith(`:${measure}`) ? key.slice(0, -measure.length - 1) : key);
  const parts = header
    .split(' / ')
    .map((part) => part.trim())
    .filter(Boolean);
  // When the header ends in the measure, just that last part goes, so a column value of the same
  // name stays. Otherwise the measure is dropped wherever it stands.
  const labels = parts.at(-1) === measure ? parts.slice(0, -1) : parts.filter((part) => part !== measure);
  return { colKey, measure, labels };
}

export function formatPivotCell(cell: { value: unknown; measure: string; formatMoney: Money }) {
  const numeric = numberOf(cell.value);
  // Catches 0 as well as null, so a cell without sales and one without data look alike.
  if (!numeric) return { text: EMPTY_CELL, empty: true, numeric };
  return { text: isPivotCount(cell.measure) ? String(numeric) : cell.formatMoney(numeric), empty: false, numeric };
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
  // Pairs dimensions and values by position and leaves out a dimension whose value is empty.
  const told = (dims: readonly string[], values: readonly string[]) =>
    dims.flatMap((dim, index) => (values[index] ? [`${pivotDimLabel(dim)} ${values[index]}`] : []));
  const facts = [...told(fact.rowDimIds, fact.rowValues), ...told(fact.colDimIds, fact.colValues)];
  // Without any named dimension the row's own heading, such as 'Total', says where the value
  // belongs.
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
  // A missing or zero range counts as 30 days, which also keeps the division below from failing.
  const days = rangeDays && rangeDays > 0 ? rangeDays : 30;
  // Asked before sales are looked at, so an empty shelf is 'low' even if nothing was sold; stock
  // that does not sell is 'heavy'.
  if (sohQty <= 0) return 'low';
  if (!units || units <= 0) return 'heavy';
  // Days that the stock lasts at the pace of the range. With 20 in stock and 60 sold in 30 days, 2
  // go a day and 10 days remain, which is 'ok'; exactly 7 and exactly 60 are 'ok' too.
  const cover = sohQty / (units / days);
  return cover < 7 ? 'low' : cover > 60 ? 'heavy' : 'ok';
}

interface Column extends ParsedColumn {
  key: string;
}

interface DataRow {
  row: PivotCubeRow;
  labels: string[];
  /** Empty without groups. */
  group: string;
  /** What it is headed by in its group. */
  inGroup: PivotRowView['headers'];
}

/** What neither sorting nor folding changes: worked out once for a cube and its arrangement. */
interface Prepared {
  under: string;
  crosstab: boolean;
  measures: string[];
  primary: string;
  parsed: Column[];
  data: DataRow[];
  total: PivotCubeRow | undefined;
  /** The sums of each group. */
  groups: Map<string, PivotCubeRow>;
  /** By the key of a column, worked out when its first cell is drawn. */
  strongest: Map<string, number>;
}

export function parsedColumns(columns: readonly PivotCubeColumn[], colDims: readonly string[]): Column[] {
  return columns.map((column) => {
    const { labels, ...rest } = parsePivotColumn(column);
    // Header parts match the column dimensions by position, and a part that is missing becomes an
    // empty label. Without column dimensions the parts stay as they were read.
    const shown = colDims.length ? colDims.map((dim, index) => dimValueLabel(dim, labels[index])) : labels;
    return { ...rest, key: column.key, labels: shown };
  });
}

/**
 * Null when the sum is missing or the count is missing or 0, so nothing is divided by zero. The
 * result is rounded to whole cents.
 */
const quotient = (cents: number | null, count: number | null) =>
  cents !== null && count ? Math.round(cents / count) : null;

/** The sum of a group's rows. An average is worked out anew from what it averages, or left out. */
function aggregateOf(
  label: string,
  members: readonly PivotCubeRow[],
  dim: string,
  columns: readonly Column[],
): PivotCubeRow {
  // Stays null until a number is found, so a column in which no row has a value is told apart from
  // one that adds up to 0.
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
  // Left null when unknown: a 0 here would make `stockCoverBand` call the group 'low'.
  row.soh_qty = sum('soh_qty');
  // Sales of 1000 cents in 1 ticket and 2000 in 4 give 3000 / 5 = 600. The mean of the two
  // baskets, 1000 and 500, would be 750.
  row.basket_cents = quotient(numberOf(row.net_merchandise_cents), numberOf(row.tx_count)) ?? 0;
  for (const { key, measure } of columns) if (measure !== 'basket') row[key] = sum(key);
  // A second pass, because a column's average needs the sums of net merchandise and tickets that
  // the first pass has just written. If the cube has no such columns, the average is null and
  // shows as a dash.
  for (const { key, colKey, measure } of columns) {
    if (measure !== 'basket' || key === WHOLE_ROW.basket) continue;
    const [net, count] = ['net_merchandise', 'tx_count'].map((part) => numberOf(row[`${colKey}:${part}`]));
    row[key] = quotient(net ?? null, count ?? null);
  }
  return row as PivotCubeRow;
}

/**
 * A map keeps the order in which groups first appear. After a sort a group therefore stands where
 * its first row does, not where its own sum would put it.
 */
function byGroup(data: readonly DataRow[]): Map<string, DataRow[]> {
  const groups = new Map<string, DataRow[]>();
  for (const entry of data) {
    const members = groups.get(entry.group);
    if (members) members.push(entry);
    else groups.set(entry.group, [entry]);
  }
  return groups;
}

/**
 * Keyed by the array, so the work can be freed together with the rows. Each array keeps one
 * arrangement, the latest.
 */
const prepared = new WeakMap<readonly PivotCubeRow[], Prepared>();

function prepare({ rowDims, colDims, measures: given, columns, rows, groupRows = [] }: PivotCubeInput): Prepared {
  // Only the dimensions and measures are compared. Changed `columns` or `groupRows` go unnoticed
  // while `rows` is the same array, so they must arrive with a new one.
  const under = JSON.stringify([rowDims, colDims, given]);
  const known = prepared.get(rows);
  if (known?.under === under) return known;

  const parsed = parsedColumns(columns, colDims);
  const measures = given.length ? [...given] : [...new Set(parsed.map(({ measure }) => measure))];
  // The total row is kept out of the data, or it would be sorted among the others, counted into
  // the sums of groups and outshine each cell in the heat.
  const isTotal = (row: PivotCubeRow) => row.is_total === true || row.row_key === TOTAL;
  const isGrouped = rowDims.length > 1;
  const data = rows
    .filter((row) => !isTotal(row))
    .map((row): DataRow => {
      const labels = rowHeaderLabels(row, rowDims);
      if (!isGrouped) return { row, labels, group: '', inGroup: [] };
      // Written the same way as the key of `groups` below. The two must agree, or a group would
      // not find the row that the server sent for it.
      const group = labels[0] || row.row_key || '';
      const [, own, ...further] = labels;
      const below = [own || row.row_label || '', ...further].map((text) => ({ text, repeated: false }));
      return { row, labels, group, inGroup: [{ text: group, repeated: true }, ...below] };
    });
  const groups = new Map(groupRows.map((row) => [rowHeaderLabels(row, rowDims)[0] || row.row_key || '', row]));
  if (isGrouped)
    for (const [label, members] of byGroup(data)) {
      // A group row that came with the cube is taken as it is; sums are made just for the groups
      // that have none.
      if (groups.has(label)) continue;
      const rowsOf = members.map(({ row }) => row);
      groups.set(label, aggregateOf(label, rowsOf, rowDims[0] ?? '', parsed));
    }
  const next = {
    under,
    crosstab: colDims.length > 0,
    measures,
    primary: measures.includes(PRIMARY) ? PRIMARY : (measures[0] ?? PRIMARY),
    parsed,
    data,
    total: rows.find(isTotal),
    groups,
    strongest: new Map<string, number>(),
  };
  // `strongest` starts empty with each new arrangement and is filled while cells are drawn.
  // Folding and sorting do not empty it, as they do not change the values of a column.
  prepared.set(rows, next);
  return next;
}

const hiddenLabel = (labels: readonly string[]) => labels.filter(Boolean).join(' / ') || 'Hidden';

function columnsOf({ crosstab, primary, parsed, measures }: Prepared, collapsedColumns?: ReadonlySet<string>) {
  // The cube's own total columns are left out, since a grand total is added below. In a crosstab
  // only the primary measure is spread over the columns; the others follow as `totalLeaves`.
  const visible = parsed.filter(({ colKey, measure }) => colKey !== TOTAL && (!crosstab || measure === primary));
  const isCollapsed = ({ colKey }: Column) => colKey !== '' && Boolean(collapsedColumns?.has(colKey));
  const shown = visible.filter((column) => !isCollapsed(column));
  // The map leaves one entry for each `colKey`, so a folded column takes up a single leaf.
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
  // Neighbours with the same `colKey` share one heading, so the order of `shown` must be kept
  // here.
  for (const { colKey, labels } of shown) {
    const last = groups.at(-1);
    if (last?.key === colKey) last.span += 1;
    else groups.push({ key: colKey, labels, span: 1, collapsible: true });
  }
  // Follows the order of `leaves`: open columns, folded ones, grand total. With three columns and
  // one folded there are 2 + 1 + 1 leaves and as many headings; another order would put headings
  // over the wrong cells.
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
  // A 0 is a value and is returned as it is. Otherwise the grand total of net merchandise is read
  // from `net_merchandise_cents`, and the folded column 'osu' from 'osu:net_merchandise'.
  if (own !== null && own !== undefined) return own;
  return kind === 'grand_total' ? row[WHOLE_ROW[measure] ?? ''] : row[`${colKey}:${measure}`];
}

/** What all rows of a table share. */
interface Drawing {
  leaves: readonly PivotLeafColumn[];
  totalLeaves: readonly PivotLeafColumn[];
  /**
   * The caller looks up `value`, because cells and totals read it from different fields. `heated`
   * is false where a cell must not be compared with the rows.
   */
  cellOf(row: PivotCubeRow, leaf: PivotLeafColumn, value: unknown, heated: boolean): PivotCell;
  hasBands: boolean;
  rangeDays: number | undefined;
}

type Place = Partial<Pick<PivotRowView, 'key' | 'groupKey' | 'depth' | 'expandable' | 'expanded'>>;

/** Each fold and sort makes all rows anew, and some twenty of them are looked at: what those show is worked out then. */
class CubeRow implements PivotRowView {
  readonly key: string;
  readonly groupKey: string | null;
  readonly depth: number;
  readonly expandable: boolean;
  readonly expanded: boolean;
  /**
   * Holds the cells after the first reading, so a row that is drawn again gives the same array.
   */
  private drawnCells: PivotCell[] | undefined;
  private drawnTotals: PivotCell[] | undefined;

  constructor(
    private readonly drawing: Drawing,
    private readonly row: PivotCubeRow,
    readonly kind: PivotRowView['kind'],
    readonly headers: PivotRowView['headers'],
    { key, groupKey = null, depth = 0, expandable = false, expanded = false }: Place = {},
  ) {
    // A key that is given wins, as for groups and the total. Otherwise the row's own key or label
    // is used.
    this.key = key ?? (row.row_key || row.row_label || 'row');
    this.groupKey = groupKey;
    this.depth = depth;
    this.expandable = expandable;
    this.expanded = expanded;
  }

  get cells(): PivotCell[] {
    const { leaves, cellOf } = this.drawing;
    // Heat is for leaves alone. A group's sum can exceed the strongest single row, which would
    // take its heat above 1. This is a getter of the class, so a spread copy of a row would lack
    // `cells`.
    this.drawnCells ??= leaves.map((leaf) => cellOf(this.row, leaf, leafValue(this.row, leaf), this.kind === 'leaf'));
    return this.drawnCells;
  }

  get totals(): PivotCell[] {
    const { totalLeaves, cellOf } = this.drawing;
    // `rowNumeric` gives 0 for a missing field, which the cell then shows as a dash.
    this.drawnTotals ??= totalLeaves.map((leaf) => cellOf(this.row, leaf, rowNumeric(this.row, leaf.measure), false));
    return this.drawnTotals;
  }

  get stockBand(): StockBand | null {
    const { hasBands, rangeDays } = this.drawing;
    // Without bands the stock is taken as unknown, and `stockCoverBand` answers null.
    const sohQty = hasBands ? numberOf(this.row.soh_qty) : null;
    return stockCoverBand({ sohQty, units: rowNumeric(this.row, 'units'), rangeDays });
  }
}

function sortedBy(data: readonly DataRow[], { measure, direction }: NonNullable<PivotCubeInput['sort']>): DataRow[] {
  const sign = direction === 'asc' ? 1 : -1;
  return data
    .map((entry) => ({ entry, value: rowNumeric(entry.row, measure) }))
    .sort((a, b) => sign * (a.value - b.value))
    .map(({ entry }) => entry);
}

export function buildPivotCubeView(input: PivotCubeInput): PivotCubeView {
  const { rowDims, colDims, sort, formatMoney, rangeDays } = input;
  const cube = prepare(input);
  const { primary, data, strongest } = cube;
  const { leaves, groups, totalLeaves } = columnsOf(cube, input.collapsedColumns);
  const colLabels = new Map(cube.parsed.map((column) => [column.key, column.labels]));
  const hasBands = !stockSplitBlocks([...rowDims, ...colDims]);

  // Compares a cell with the largest amount in its column, regardless of sign: 50 beside a
  // strongest 200 gives 0.25. The search through the rows happens once for each column and is then
  // remembered in `strongest`. Measures other than the primary one have no heat.
  const heatOf = (leaf: PivotLeafColumn, value: number | null) => {
    if (leaf.measure !== primary || !value) return 0;
    let most = strongest.get(leaf.key);
    if (most === undefined) {
      most = 0;
      for (const { row } of data) most = Math.max(most, Math.abs(numberOf(leafValue(row, leaf)) ?? 0));
      strongest.set(leaf.key, most);
    }
    return most ? Math.abs(value) / most : 0;
  };
  const cellOf: Drawing['cellOf'] = (row, leaf, value, heated) => {
    const { key, colKey, measure } = leaf;
    const shown = formatPivotCell({ value, measure, formatMoney });
    return {
      key,
      colKey,
      measure,
      ...shown,
      heat: heated ? heatOf(leaf, shown.numeric) : 0,
      // Worked out when it is read, since putting the sentence together for each drawn cell would
      // be wasted on those nobody asks about. Spreading a cell reads it at once.
      get echo() {
        // A folded column is not among the parsed ones, so its sentence names no column value.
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
  const drawing: Drawing = { leaves, totalLeaves, cellOf, hasBands, rangeDays };

  const sorted = sort ? sortedBy(data, sort) : data;
  const rows =
    rowDims.length > 1 ? groupedRows(drawing, cube, sorted, input.collapsedGroups) : flatRows(drawing, sorted);
  // Added after sorting and grouping, so the total stays last whatever the order.
  if (cube.total)
    rows.push(new CubeRow(drawing, cube.total, 'total', [{ text: 'Total', repeated: false }], { key: TOTAL }));

  // The hint appears when stock value is asked for in an arrangement that cannot split it; a hint
  // from the caller comes before it.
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

function groupedRows(
  drawing: Drawing,
  { groups }: Prepared,
  sorted: readonly DataRow[],
  collapsed?: ReadonlySet<string>,
): PivotRowView[] {
  const rows: PivotRowView[] = [];
  for (const [label, members] of byGroup(sorted)) {
    // With no set given, each group is open.
    const expanded = !collapsed?.has(label);
    const place = { key: `group:${label}`, groupKey: label, expandable: true, expanded };
    // The group's own row is added even when it is folded, so that it can be opened again and its
    // sums stay in sight.
    rows.push(new CubeRow(drawing, groups.get(label) ?? {}, 'group', [{ text: label, repeated: false }], place));
    if (!expanded) continue;
    const below = { groupKey: label, depth: 1 };
    for (const { row, inGroup } of members) rows.push(new CubeRow(drawing, row, 'leaf', inGroup, below));
  }
  return rows;
}

function flatRows(drawing: Drawing, sorted: readonly DataRow[]): PivotRowView[] {
  return sorted.map(({ row, labels }, at) => {
    // Looks at the row above in sorted order, so what counts as repeated changes with the sort.
    // The first row has none above it and repeats nothing.
    const before = sorted[at - 1]?.labels;
    // A heading counts as repeated only if it and those to its left equal the row above; the same
    // text under a different parent is shown anew.
    const repeats = (upTo: number) =>
      before !== undefined && labels.slice(0, upTo + 1).every((text, index) => text === before[index]);
    const headers = labels.map((text, index) => ({ text, repeated: repeats(index) }));
    return new CubeRow(drawing, row, 'leaf', headers);
  });
}
