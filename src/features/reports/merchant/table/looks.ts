/*
 * Says by a report's id what MerchantReportTable puts around its rows: their name, the chart,
 * extra figures, what a phone shows beside the name, and the note underneath. Three builders,
 * paid, placed and listed, give the usual looks, and an entry that needs more spreads one of them
 * and adds to it. lookOf is the way in, and it has an answer for ids without an entry too.
 */
import {
  AT_LINE_PRICES,
  COUNTS_ALL_SALES,
  COUNTS_FLOOR_STOCK,
  COUNTS_PAID_SALES,
  COUNTS_WHOLE_TENDERS,
} from '@/lib/reports/counts';
import type { CcReportId } from '@/lib/reports/merchant/query';
import type { Narrowing } from '../MerchantReportFrame';

/** What the table of a report has around it. */
export interface ReportLook {
  /** What its rows are. */
  rows: string;
  /**
   * The three builders and the fallback of lookOf all set it, if only to an empty list.
   */
  narrowBy?: readonly Narrowing[];
  /** The main amount by this field: as shares of the whole, through the day, or day after day. */
  chart?: {
    kind: 'shares' | 'bars' | 'days';
    by: string;
    title: string;
    /** Where names may repeat: what tells their bearers apart. */
    id?: string;
  };
  /** A figure for each value of this field. */
  figuresBy?: string;
  /** What a phone's row shows beside its name, where that isn't the main amount. */
  beside?: string;
  /** Said under the table: reports of the same days differ by what they count. */
  counts?: string;
}

const SALES: readonly Narrowing[] = ['audience', 'channel', 'compare'];
const NOTHING: readonly Narrowing[] = [];
/**
 * “as const” keeps the kind as the literal 'shares'; as a plain string it wouldn't fit the type of
 * a chart.
 */
const shares = (by: string, title: string, id?: string) => ({ kind: 'shares', by, title, id }) as const;

/**
 * Differs from placed in the note alone, so choosing between them means saying which sales the
 * report counts. The look changes no numbers.
 */
const paid = (rows: string, chart?: ReportLook['chart']): ReportLook => ({
  rows,
  chart,
  narrowBy: SALES,
  counts: COUNTS_PAID_SALES,
});
const placed = (rows: string, chart?: ReportLook['chart']): ReportLook => ({
  rows,
  chart,
  narrowBy: SALES,
  counts: COUNTS_ALL_SALES,
});
/** To look something up in: nothing is drawn above it. */
const listed = (rows: string, counts?: string): ReportLook => ({ rows, narrowBy: NOTHING, counts });

/**
 * Shared by the two reports of escrow, so that both explain themselves in the same words.
 */
const HELD_UNTIL_PAID_OUT = 'Payments of the chosen days. All but what was paid out is still held.';

/**
 * Where an entry spreads a builder, the spread stands first and the fields after it win:
 * product_sales keeps the rows, chart and choices of placed and replaces only its note. Put last,
 * the spread would bring the builder's note back. figuresBy needs care with the name of the field,
 * as the table sorts “bucket” by its text and other groups by amount. beside names a column by its
 * key and takes the place of the main amount, so a key that the report has no column for leaves no
 * column marked as main.
 */
const LOOKS: Partial<Record<CcReportId, ReportLook>> = {
  product_sales: {
    ...placed('Products', shares('category', 'By category')),
    counts: `${COUNTS_ALL_SALES} ${AT_LINE_PRICES}`,
  },
  category_sales: {
    ...paid('Categories', shares('category', 'Share of sales')),
    counts: `${COUNTS_PAID_SALES} ${AT_LINE_PRICES}`,
  },
  sales_by_hour: paid('Hours', { kind: 'bars', by: 'hour', title: 'Through the day' }),
  top_customers: paid('Customers', shares('customer_name', 'Share of sales', 'customer_id')),
  returns_discounts: {
    ...placed('Returns and discounts'),
    figuresBy: 'status',
    counts: `${COUNTS_ALL_SALES} Offers and agreed prices are no discounts. What was agreed is in the outlet’s own report “Agreed prices”.`,
  },
  outlet_compare: placed('Outlets', shares('store_name', 'Share of sales', 'store_id')),
  channel_mix: {
    ...placed('Channels', shares('channel', 'Share of sales')),
    counts: `${COUNTS_ALL_SALES} Each sale is a visit.`,
  },
  payment_mix: { ...placed('Tenders', shares('name', 'Share of sales')), counts: COUNTS_WHOLE_TENDERS },
  daily_summary: placed('Days', { kind: 'days', by: 'date', title: 'Day after day' }),
  sales_by_cashier: {
    ...placed('Cashiers', shares('cashier_name', 'Share of sales', 'person_id')),
    counts: `${COUNTS_ALL_SALES} What came back comes off the sales of whoever sold it.`,
  },
  tax_report: {
    ...placed('Outlets'),
    counts:
      'A return takes its share off the tax of its sale, on the day of that sale, even if that month has been filed.',
  },
  institution_book: {
    ...placed('Institutions'),
    counts: 'Sales of the chosen days; what is outstanding is what they owe now.',
  },
  fulfilment_cycle_time: { ...placed('Orders'), beside: 'meta' },
  batch_sla: { ...placed('Batches'), beside: 'meta' },
  debtors: listed('Customers', 'What customers owe now.'),
  credit_aging: {
    ...listed('Customers', 'By the oldest debt that still stands. What no debt explains is unaged.'),
    figuresBy: 'bucket',
  },
  stock_on_hand: { ...listed('Products', COUNTS_FLOOR_STOCK), beside: 'on_hand' },
  stock_valuation: listed('Products', COUNTS_FLOOR_STOCK),
  low_stock: { ...listed('Products', `What is left, at selling prices. ${COUNTS_FLOOR_STOCK}`), beside: 'meta' },
  cover_reorder: {
    ...listed('Products', `How long the stock lasts at the pace of the chosen days. ${COUNTS_FLOOR_STOCK}`),
    beside: 'days_of_cover',
  },
  dead_stock: listed('Products', 'In stock, and not sold in the chosen days, on account neither.'),
  cogs_estimated: listed('Products', `At what the products cost now. ${COUNTS_ALL_SALES} ${AT_LINE_PRICES}`),
  shrinkage: listed(
    'Products',
    'At cost, or at the selling price where you see no cost: what was written off, came back damaged or was missing in a count. What waits in isolation isn’t lost yet.',
  ),
  transfers: listed('Transfers', 'At selling prices.'),
  purchase_orders: listed('Deliveries', 'A delivery without costs of its own counts at what its products cost.'),
  agent_visits: listed('Sales Reps', 'Money for a sale that is in these figures itself counts once.'),
  agent_no_sale_reasons: { ...listed('Reasons'), chart: shares('reason', 'Why there was no sale') },
  field_target_attainment: listed('Sales Reps'),
  field_merchandising: listed('Visits'),
  field_merchandising_gallery: listed('Photos'),
  field_stock_count: listed('Counted products'),
  escrow_board: { ...listed('Payments', HELD_UNTIL_PAID_OUT), figuresBy: 'status' },
  funds_status: {
    ...listed('Places', 'Of the sales of the chosen days, before refunds: what was paid, and what isn’t yet.'),
    chart: shares('status', 'By status'),
  },
  listed_channel_escrow: { ...listed('Payments', HELD_UNTIL_PAID_OUT), figuresBy: 'status' },
};

/**
 * The id may be any string. A plain lookup of “toString” would find what objects inherit, a
 * function and not a look, so only keys of LOOKS itself count. An unlisted id gets rows called
 * “Rows”, with no chart, note or extra figures.
 */
export const lookOf = (reportId: string): ReportLook =>
  (Object.hasOwn(LOOKS, reportId) ? LOOKS[reportId as CcReportId] : undefined) ?? { rows: 'Rows', narrowBy: NOTHING };
