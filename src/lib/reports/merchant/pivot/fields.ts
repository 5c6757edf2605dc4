// What a pivot can split its figures by, and which figures it has.

export const PIVOT_DIMS = {
  store: 'Outlet',
  category: 'Category',
  product: 'Product',
  channel: 'Channel',
  party_type: 'Customer type',
  seller: 'Sold by',
  week: 'Week',
} as const;

export const PIVOT_MEASURES = {
  net_merchandise: 'Net merchandise',
  tx_count: 'Sales',
  basket: 'Average basket',
  units: 'Units sold',
  returns_cents: 'Returns',
  stock_value: 'Stock value',
} as const;

export type PivotDimId = keyof typeof PIVOT_DIMS;
export type PivotMeasureId = keyof typeof PIVOT_MEASURES;

/**
 * Looks only at the table's own keys, so an id such as "toString" comes back as itself and not as
 * an inherited function. An id without a title is shown as it stands.
 */
const titleIn = (titles: Record<string, string>, id: string) =>
  (Object.hasOwn(titles, id) ? titles[id] : undefined) ?? id;

export const pivotDimLabel = (id: string): string => titleIn(PIVOT_DIMS, id);
export const pivotMeasureLabel = (id: string): string => titleIn(PIVOT_MEASURES, id);

/** Stock lies at an outlet; it can't be told by who buys, how or when. */
const NOT_FOR_STOCK = ['channel', 'party_type', 'week'];
/**
 * One unsuitable field is enough: ['store', 'week'] gives true, ['store', 'category'] gives false,
 * and so does an empty list.
 */
export const stockSplitBlocks = (dims: readonly string[]): boolean => dims.some((id) => NOT_FOR_STOCK.includes(id));

export const DEFAULT_PIVOT_ROW_DIMS: readonly string[] = ['store'];
export const DEFAULT_PIVOT_COL_DIMS: readonly string[] = [];
export const DEFAULT_PIVOT_MEASURES: readonly string[] = [
  'net_merchandise',
  'tx_count',
  'basket',
  'returns_cents',
  'stock_value',
];
export const PIVOT_AXIS_LIMIT = 3;

export interface PivotFieldArrangement {
  rowDims: string[];
  colDims: string[];
  measures: string[];
}

export interface PivotNamedView extends PivotFieldArrangement {
  id: string;
  label: string;
}

/**
 * The scorecard spreads the default lists into new arrays: the defaults are readonly while a
 * view's lists are mutable, and a change to the view must not reach the defaults.
 */
export const PIVOT_NAMED_VIEWS: readonly PivotNamedView[] = [
  {
    id: 'outlet_scorecard',
    label: 'Outlet scorecard',
    rowDims: [...DEFAULT_PIVOT_ROW_DIMS],
    colDims: [...DEFAULT_PIVOT_COL_DIMS],
    measures: [...DEFAULT_PIVOT_MEASURES],
  },
  {
    id: 'outlets_by_channel',
    label: 'Outlets by channel',
    rowDims: ['store'],
    colDims: ['channel'],
    measures: ['net_merchandise', 'tx_count'],
  },
  {
    id: 'categories_by_outlet',
    label: 'Categories by outlet',
    rowDims: ['category'],
    colDims: ['store'],
    measures: ['net_merchandise', 'units'],
  },
  {
    id: 'outlets_by_week',
    label: 'Outlets by week',
    rowDims: ['store'],
    colDims: ['week'],
    measures: ['net_merchandise'],
  },
];

const HEADER_WIDTH = 152;
const LEAF_WIDTH = 116;

/**
 * No row field still takes the width of one header, so 0 and 1 both give 152, and 2 gives 304.
 */
export const pivotRowHeaderWidth = (rowDimCount: number): number => HEADER_WIDTH * Math.max(1, rowDimCount);

/**
 * Two row fields and three leaf columns give 304 + 348 = 652.
 */
export const pivotTableWidth = (table: { rowDimCount: number; leafColumnCount: number }): number =>
  pivotRowHeaderWidth(table.rowDimCount) + LEAF_WIDTH * table.leafColumnCount;

export const PIVOT_PANE_DEFAULT_WIDTH = 272;
export const PIVOT_PANE_MIN_WIDTH = 220;
export const PIVOT_PANE_MAX_WIDTH = 420;
/** What is left to the table beside the fields. */
const TABLE_MIN_WIDTH = 360;

/**
 * The pane's minimum is applied last and so wins over the room kept for the table. A wanted width
 * of 400 in a frame of 700 gives 340, which leaves the table its 360. In a frame of 500 only 140
 * would remain, so the pane takes 220 and the table gets 280.
 */
export const clampPivotPaneWidth = ({ width, frameWidth }: { width: number; frameWidth: number }): number =>
  Math.max(PIVOT_PANE_MIN_WIDTH, Math.min(width, PIVOT_PANE_MAX_WIDTH, frameWidth - TABLE_MIN_WIDTH));
