/*
 * Holds the columns of the report tables and finds them by a report's id. reportColumnsOf looks
 * among the reports with a screen of their own, then hands over to specFor, which looks in the
 * main table and ends at four general columns, so an id that neither knows still gets a table. A
 * column's key ties it to the code that formats cells, while its label is just the heading.
 * Columns such as PRODUCT are single objects shared by several reports, so changing one in place
 * would change it in all of them.
 */
import type { CcReportId } from '../query';
import { ESCROW_BOARD_COLUMNS } from './escrow-board';

// Which columns a report's table has. What a key shows is decided in `cells.ts`.

export interface ReportColumn {
  /**
   * Picks the field and the format of the cell, so a new key may need an entry among the money,
   * percentage or count keys of `cells.ts`. Without one its value is shown as plain text, and a
   * search looks through it as words.
   */
  key: string;
  /**
   * Not unique within a report: field_target_attainment has three columns headed "Goal", which
   * their keys alone tell apart.
   */
  label: string;
  /** In layout units. */
  width: number;
}

/**
 * Widths are given just where 120 doesn't suit.
 */
const column = (key: string, label: string, width = 120): ReportColumn => ({ key, label, width });

/**
 * Some reports write the same key out by hand to get another width, as outlet_compare does with
 * 200.
 */
const OUTLET = column('store_name', 'Outlet', 160);
const CUSTOMER = column('customer_name', 'Customer', 200);
const PRODUCT = column('product', 'Product', 220);
const CATEGORY = column('category', 'Category', 160);
/**
 * Reads as a written day on the screen, and as the bare value in a file.
 */
const DATE = column('date', 'Date', 110);
const REP = column('agent_name', 'Sales Rep', 160);
/** All sales that weren't voided, less discounts and returns; what counts something else has a name of its own. */
const NET = column('net_merchandise', 'Net sales', 130);
/**
 * Has the key of NET and so reads the same net_merchandise_cents. The heading alone differs, to
 * say what the report counts in it.
 */
const GOODS_SOLD = column('net_merchandise', 'Goods sold', 130);
const PAID_SALES = column('net_merchandise', 'Paid sales', 130);
/**
 * A count key: if the row also has an on_hand_label, the cell shows that text in place of the
 * number.
 */
const ON_HAND = column('on_hand', 'On hand', 100);
/**
 * A row may come without these cents. If no row has them, hasReportColumn answers false for this
 * key.
 */
const AT_COST = column('estimated_cost_value', 'Value at cost', 130);

/**
 * One list under two ids, cover_reorder and dead_stock, so an edit here shows in both. The tests
 * expect the very same array from each.
 */
const COVER_REORDER_COLUMNS = [
  PRODUCT,
  OUTLET,
  ON_HAND,
  column('net_qty', 'Sold', 90),
  column('days_of_cover', 'Days of cover', 120),
  column('estimated_value', 'Value at price', 130),
  AT_COST,
];

/**
 * The four keys stay the same and only the headings change. The cells of primary, secondary and
 * meta show the first filled field of a list in `cells.ts`, and amount reads amount_cents. For
 * low_stock, "Left" is thus the heading over whatever meta finds in the row.
 */
const named = (primary: string, secondary: string, amount: string, meta: string) => [
  column('primary', primary, 220),
  column('secondary', secondary, 180),
  column('amount', amount, 140),
  column('meta', meta, 160),
];
/**
 * What specFor gives for an id without an entry.
 */
const DEFAULT_COLUMNS = named('Item', 'Detail', 'Amount', 'Meta');

/**
 * Order counts for more than looks. When a page is of one outlet, withoutSingleOutlet drops a
 * store_name column unless it stands first. So outlet_compare, tax_report and funds_status, which
 * begin with it, keep theirs, while stock_on_hand loses its own. One key may also have different
 * headings: visit_count is "Sales" for top_customers and "Visits" for agent_no_sale_reasons, yet
 * both cells read the same field.
 */
const COLUMNS: Partial<Record<CcReportId, readonly ReportColumn[]>> = {
  low_stock: named('Product', 'Outlet', 'Value at price', 'Left'),
  shrinkage: named('Product', 'Outlet', 'Value', 'Missing'),
  transfers: named('Transfer', 'From and to', 'Value at price', 'Status'),
  fulfilment_cycle_time: named('Customer', 'Outlet', 'Order', 'Delivered in'),
  batch_sla: named('Batch', 'Outlet', 'Goods', 'Packed'),
  listed_channel_escrow: named('Customer', 'Outlet', 'Amount', 'Status'),
  category_sales: [
    column('category', 'Category', 220),
    column('net_qty', 'Packs and pieces', 140),
    column('ticket_count', 'Sales'),
    GOODS_SOLD,
  ],
  sales_by_hour: [column('hour', 'Hour'), column('ticket_count', 'Sales'), PAID_SALES],
  top_customers: [
    CUSTOMER,
    OUTLET,
    column('visit_count', 'Sales', 90),
    column('basket', 'Average sale', 130),
    PAID_SALES,
  ],
  returns_discounts: [
    DATE,
    column('reference', 'Sale', 110),
    column('status', 'Kind', 110),
    OUTLET,
    column('cashier_name', 'Cashier', 160),
    column('amount', 'Amount', 130),
  ],
  outlet_compare: [
    column('store_name', 'Outlet', 200),
    NET,
    column('visit_count', 'Sales', 90),
    column('average_ticket', 'Average sale', 130),
    column('discounts', 'Discounts', 130),
    column('returns', 'Returns', 130),
  ],
  stock_on_hand: [
    PRODUCT,
    column('sku', 'SKU', 130),
    OUTLET,
    CATEGORY,
    ON_HAND,
    column('estimated_value', 'Value at price', 130),
    AT_COST,
  ],
  stock_movements: [
    DATE,
    PRODUCT,
    OUTLET,
    column('reference', 'Document', 140),
    column('quantity_change', 'Change', 100),
  ],
  stock_valuation: [
    PRODUCT,
    OUTLET,
    CATEGORY,
    ON_HAND,
    column('unit_cost', 'Unit cost'),
    AT_COST,
    column('estimated_value', 'Value at price', 130),
  ],
  credit_aging: [
    CUSTOMER,
    OUTLET,
    column('outstanding', 'Outstanding', 130),
    column('bucket', 'Age', 120),
    column('unaged', 'Unaged', 130),
    column('aging_method', 'Method', 180),
  ],
  institution_book: [
    column('institution_name', 'Institution', 200),
    OUTLET,
    column('order_count', 'Sales', 90),
    column('net_sales', 'Net sales', 130),
    column('outstanding', 'Outstanding', 130),
  ],
  debtors: [
    CUSTOMER,
    OUTLET,
    column('credit_elsewhere', 'Credit elsewhere', 180),
    column('phone', 'Phone', 140),
    column('outstanding', 'Owes', 130),
    column('age_label', 'Since', 120),
  ],
  tax_report: [
    column('store_name', 'Outlet', 200),
    column('tax_vat', 'VAT'),
    column('tax_nhil', 'NHIL'),
    column('tax_getfund', 'GETFund'),
    column('net', 'All taxes', 130),
  ],
  funds_status: [
    OUTLET,
    column('status', 'Status', 160),
    column('tx_count', 'Sales', 100),
    column('amount', 'Amount', 130),
  ],
  sales_by_cashier: [
    column('cashier_name', 'Cashier', 180),
    OUTLET,
    column('visit_count', 'Sales', 90),
    column('average_ticket', 'Average sale', 130),
    column('share_pct', 'Share', 90),
    NET,
  ],
  agent_visits: [
    REP,
    OUTLET,
    column('ended_visits', 'Visits', 90),
    column('productive_count', 'Productive', 110),
    column('strike_rate', 'Strike rate', 110),
    column('avg_dwell_seconds', 'Average stay', 120),
    column('van_sale', 'Van sales'),
    column('booked', 'Booked'),
    column('collected', 'Collected'),
  ],
  agent_no_sale_reasons: [
    column('reason', 'Reason', 220),
    OUTLET,
    column('visit_count', 'Visits', 90),
    column('share_pct', 'Share', 90),
  ],
  field_target_attainment: [
    REP,
    column('attendance_pct', 'Attendance', 110),
    column('attendance_goal_pct', 'Goal', 80),
    column('visits_pct', 'Visits', 90),
    column('visits_goal_pct', 'Goal', 80),
    column('productive_pct', 'Productive', 110),
    column('productive_goal_pct', 'Goal', 80),
    OUTLET,
  ],
  field_merchandising: [
    CUSTOMER,
    column('activity', 'Activity', 180),
    REP,
    DATE,
    OUTLET,
    column('photo_count', 'Photos', 90),
  ],
  field_merchandising_gallery: [DATE, REP, CUSTOMER, OUTLET, column('photo_count', 'Photos', 90)],
  field_stock_count: [PRODUCT, CUSTOMER, REP, DATE, OUTLET, column('qty', 'Counted', 100), column('uom', 'Unit', 90)],
  field_visit_collections: [
    DATE,
    CUSTOMER,
    REP,
    OUTLET,
    column('tender', 'Paid by', 110),
    column('cheque_status', 'Cheque', 110),
    column('amount', 'Amount'),
  ],
  cover_reorder: COVER_REORDER_COLUMNS,
  dead_stock: COVER_REORDER_COLUMNS,
  purchase_orders: [
    DATE,
    column('reference', 'Delivery', 140),
    column('supplier_name', 'Supplier', 180),
    OUTLET,
    column('status', 'Status', 110),
    column('qty_ordered', 'Ordered', 100),
    column('qty_received', 'Received', 100),
    column('ordered_cost', 'Ordered at cost', 130),
    column('received_cost', 'Received at cost', 130),
  ],
  cogs_estimated: [
    PRODUCT,
    OUTLET,
    column('net_qty', 'Sold', 90),
    column('net_sales', 'Goods sold', 130),
    column('unit_cost', 'Unit cost'),
    column('estimated_cogs', 'Cost of goods', 130),
  ],
  escrow_board: ESCROW_BOARD_COLUMNS,
};

/** Reports that have a screen of their own kind, and a day's line of the summary. */
const OWN_COLUMNS: Partial<Record<CcReportId, readonly ReportColumn[]>> = {
  product_sales: [PRODUCT, column('sku', 'SKU', 130), CATEGORY, column('net_qty', 'Quantity', 100), GOODS_SOLD],
  payment_mix: [
    column('name', 'Paid by', 200),
    column('tx_count', 'Tickets', 100),
    column('net_merchandise', 'Sales', 130),
  ],
  channel_mix: [column('channel', 'Channel', 200), column('visit_count', 'Visits', 100), NET],
  daily_summary: [
    column('date', 'Day', 140),
    column('visit_count', 'Sales', 100),
    column('average_ticket', 'Average sale', 130),
    NET,
  ],
};

/** As the report's own screen and its file have them. */
export const reportColumnsOf = (reportId: string): readonly ReportColumn[] =>
  (Object.hasOwn(OWN_COLUMNS, reportId) ? OWN_COLUMNS[reportId as CcReportId] : undefined) ?? specFor(reportId);

/**
 * The id may be any string, and a plain index would also find what objects inherit: "constructor"
 * would give a function where callers expect a list. hasOwn sends such an id to the default
 * columns.
 */
export const specFor = (reportId: string): readonly ReportColumn[] =>
  (Object.hasOwn(COLUMNS, reportId) ? COLUMNS[reportId as CcReportId] : undefined) ?? DEFAULT_COLUMNS;
