import type { CcReportId } from '@/lib/reports/merchant/query';
import { COUNTS_ALL_SALES, COUNTS_PAID_SALES } from '../../sales/SalesReportFrame';
import type { Narrowing } from '../MerchantReportFrame';

/** What the table of a report has around it. */
export interface ReportLook {
  /** What its rows are. */
  rows: string;
  /** False for a report of how things stand now. */
  hasPeriod?: boolean;
  narrowBy?: readonly Narrowing[];
  /** The main amount by this field: as shares of the whole, through the day, or day after day. */
  chart?: { kind: 'shares' | 'bars' | 'days'; by: string; title: string };
  /** Said under the table: reports of the same days differ by what they count. */
  counts?: string;
}

const SALES: readonly Narrowing[] = ['audience', 'channel', 'compare'];
const NOTHING: readonly Narrowing[] = [];
const shares = (by: string, title: string) => ({ kind: 'shares', by, title }) as const;

const paid = (rows: string, chart: ReportLook['chart']): ReportLook => ({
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
const stock = (rows: string, by = 'category', title = 'By category'): ReportLook => ({
  rows,
  chart: shares(by, title),
  narrowBy: NOTHING,
  hasPeriod: false,
});
const listed = (rows: string, chart?: ReportLook['chart'], counts?: string): ReportLook => ({
  rows,
  chart,
  narrowBy: NOTHING,
  counts,
});

const LOOKS: Partial<Record<CcReportId, ReportLook>> = {
  product_sales: paid('Products', shares('category', 'By category')),
  category_sales: paid('Categories', shares('category', 'Share of sales')),
  sales_by_hour: paid('Hours', { kind: 'bars', by: 'hour', title: 'Through the day' }),
  top_customers: paid('Customers', shares('customer_name', 'Share of sales')),
  returns_discounts: placed('Returns and discounts', shares('status', 'By kind')),
  outlet_compare: placed('Outlets', shares('store_name', 'Share of sales')),
  channel_mix: placed('Channels', shares('channel', 'Share of sales')),
  payment_mix: placed('Tenders', shares('name', 'Share of sales')),
  daily_summary: placed('Days', { kind: 'days', by: 'date', title: 'Day after day' }),
  sales_by_cashier: placed('Cashiers', shares('cashier_name', 'Share of sales')),
  tax_report: {
    ...placed('Outlets', shares('store_name', 'By outlet')),
    counts: 'A return takes its share off the tax of the sale that it belongs to.',
  },
  institution_book: {
    ...placed('Institutions', shares('institution_name', 'Share of sales')),
    counts: 'Sales of the chosen days; what is outstanding is what they owe now.',
  },
  fulfilment_cycle_time: placed('Orders'),
  batch_sla: placed('Batches'),
  debtors: { ...stock('Customers', 'store_name', 'By outlet'), counts: 'What customers owe now.' },
  credit_aging: {
    ...stock('Customers', 'bucket', 'By age'),
    counts: 'The age is that of the oldest debt that still stands.',
  },
  stock_on_hand: stock('Products'),
  stock_valuation: stock('Products'),
  low_stock: stock('Products', 'store_name', 'By outlet'),
  cover_reorder: listed('Products', undefined, 'At the pace of the chosen days, the stock lasts so long.'),
  dead_stock: listed('Products', shares('category', 'By category'), 'In stock, and not sold in the chosen days.'),
  cogs_estimated: listed('Products', undefined, 'At what the products cost now.'),
  shrinkage: listed('Products', shares('product', 'By product')),
  transfers: listed('Transfers'),
  purchase_orders: listed('Deliveries', shares('supplier_name', 'By supplier')),
  agent_visits: listed('Sales Reps', undefined, 'Money for a sale that is in these figures itself counts once.'),
  agent_no_sale_reasons: listed('Reasons'),
  field_target_attainment: listed('Sales Reps'),
  field_merchandising: listed('Visits'),
  field_merchandising_gallery: listed('Photos'),
  field_stock_count: listed('Counted products'),
  escrow_board: listed('Payments'),
  funds_status: listed('Outlets', shares('status', 'By status')),
  listed_channel_escrow: listed('Payments'),
};

export const lookOf = (reportId: string): ReportLook =>
  (Object.hasOwn(LOOKS, reportId) ? LOOKS[reportId as CcReportId] : undefined) ?? { rows: 'Rows', narrowBy: NOTHING };
