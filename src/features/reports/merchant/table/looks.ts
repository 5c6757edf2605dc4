import type { CcReportId } from '@/lib/reports/merchant/query';
import { COUNTS_ALL_SALES, COUNTS_PAID_SALES } from '../../sales/SalesReportFrame';
import type { Narrowing } from '../MerchantReportFrame';

/** What the table of a report has around it. */
export interface ReportLook {
  /** What its rows are. */
  rows: string;
  narrowBy?: readonly Narrowing[];
  /** The main amount by this field: as shares of the whole, through the day, or day after day. */
  chart?: { kind: 'shares' | 'bars' | 'days'; by: string; title: string };
  /** A figure for each value of this field. */
  figuresBy?: string;
  /** Said under the table: reports of the same days differ by what they count. */
  counts?: string;
}

const SALES: readonly Narrowing[] = ['audience', 'channel', 'compare'];
const NOTHING: readonly Narrowing[] = [];
const shares = (by: string, title: string) => ({ kind: 'shares', by, title }) as const;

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

const LOOKS: Partial<Record<CcReportId, ReportLook>> = {
  product_sales: paid('Products', shares('category', 'By category')),
  category_sales: paid('Categories', shares('category', 'Share of sales')),
  sales_by_hour: paid('Hours', { kind: 'bars', by: 'hour', title: 'Through the day' }),
  top_customers: paid('Customers', shares('customer_name', 'Share of sales')),
  returns_discounts: { ...placed('Returns and discounts'), figuresBy: 'status' },
  outlet_compare: placed('Outlets', shares('store_name', 'Share of sales')),
  channel_mix: placed('Channels', shares('channel', 'Share of sales')),
  payment_mix: placed('Tenders', shares('name', 'Share of sales')),
  daily_summary: placed('Days', { kind: 'days', by: 'date', title: 'Day after day' }),
  sales_by_cashier: placed('Cashiers', shares('cashier_name', 'Share of sales')),
  tax_report: {
    ...placed('Outlets'),
    counts: 'A return takes its share off the tax of the sale that it belongs to.',
  },
  institution_book: {
    ...placed('Institutions'),
    counts: 'Sales of the chosen days; what is outstanding is what they owe now.',
  },
  fulfilment_cycle_time: placed('Orders'),
  batch_sla: placed('Batches'),
  debtors: listed('Customers', 'What customers owe now.'),
  credit_aging: {
    ...listed('Customers', 'By the oldest debt that still stands. What no debt explains is unaged.'),
    figuresBy: 'bucket',
  },
  stock_on_hand: listed('Products', 'What lies on the outlets’ floors.'),
  stock_valuation: listed('Products', 'What lies on the outlets’ floors.'),
  low_stock: listed('Products'),
  cover_reorder: listed('Products', 'How long the stock lasts at the pace of the chosen days.'),
  dead_stock: listed('Products', 'In stock, and not sold in the chosen days.'),
  cogs_estimated: listed('Products', 'At what the products cost now.'),
  shrinkage: listed('Products', 'What counts and write-offs took from the stock.'),
  transfers: listed('Transfers'),
  purchase_orders: listed('Deliveries'),
  agent_visits: listed('Sales Reps', 'Money for a sale that is in these figures itself counts once.'),
  agent_no_sale_reasons: { ...listed('Reasons'), chart: shares('reason', 'Why there was no sale') },
  field_target_attainment: listed('Sales Reps'),
  field_merchandising: listed('Visits'),
  field_merchandising_gallery: listed('Photos'),
  field_stock_count: listed('Counted products'),
  escrow_board: listed('Payments'),
  funds_status: { ...listed('Places'), chart: shares('status', 'By status') },
  listed_channel_escrow: listed('Payments'),
};

export const lookOf = (reportId: string): ReportLook =>
  (Object.hasOwn(LOOKS, reportId) ? LOOKS[reportId as CcReportId] : undefined) ?? { rows: 'Rows', narrowBy: NOTHING };
