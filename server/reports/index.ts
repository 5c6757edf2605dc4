/*
 * Ties each report id to its title, its place in the library, the pack and permission it belongs
 * to, and the function that builds its rows. The entries take what they share from a few small
 * groups, so changing a group changes every report that spreads it. The table needn't hold every
 * id and an entry needn't have a builder, so whoever looks one up has to allow for both being
 * absent. The fiscal inbox stands outside the table and carries its own id.
 */
import { FISCAL_INBOX_REPORT_ID } from '../../src/lib/fiscal/inbox';
import type { CcReportId } from '../../src/lib/reports/merchant/query';
import { commandDashboard } from './command';
import { escrowBoard, fundsStatus, listedChannelEscrow } from './escrow';
import {
  agentNoSaleReasons,
  agentVisits,
  fieldAgentRun,
  fieldMerchandising,
  fieldMerchandisingGallery,
  fieldStockCount,
  fieldTargetAttainment,
  fieldVisitCollections,
} from './field';
import { batchSla, fulfilmentCycleTime } from './fulfilment';
import { creditAging, dailySummary, debtors, institutionBook, paymentMix, taxReport } from './money';
import { pivotBuilder } from './pivot';
import {
  categorySales,
  channelMix,
  outletCompare,
  productSales,
  returnsDiscounts,
  salesByCashier,
  salesByHour,
  topCustomers,
} from './sales';
import type { ReportBuilder } from './scope';
import {
  cogsEstimated,
  coverReorder,
  deadStock,
  lowStock,
  purchaseOrders,
  shrinkage,
  stockOnHand,
  stockValuation,
  transfers,
} from './stock';
import { teamActivity } from './team';

/**
 * Describes a report without running it: the library's facts are plain data, and build is called
 * with a scope when the rows are wanted.
 */
interface ReportEntry {
  /**
   * Words for people, which may be far from the id: 'command_dashboard' is titled "Insights". Code
   * should go by the id, so that a title can be reworded freely.
   */
  title: string;
  /**
   * Entries that name a domain write it in front of the group they spread. A later spread wins in
   * an object literal, so a domain added to SALES or STAFF would replace the ones written there.
   */
  domain: 'sales' | 'channel' | 'inventory' | 'customers' | 'finance' | 'fulfilment' | 'staff';
  /**
   * Independent of the domain: 'reports_core' holds reports on sales, channels, customers,
   * fulfilment and staff alike.
   */
  pack: 'reports_core' | 'reports_inventory' | 'reports_finance_tax' | 'reports_field';
  /**
   * Any text is accepted by the type, so a misspelt permission isn't caught by the compiler.
   * Taking it from one of the groups below avoids that.
   */
  permission: string;
  /** How things stand, whatever the period. */
  isAsOfNow?: true;
  /** None for a report that the application draws from an outlet's own data. */
  build?: ReportBuilder;
}

/**
 * Leaves the domain to each entry, since these reports are spread over sales, channel, customers
 * and fulfilment. "as const" keeps the pack a literal; widened to a string it would no longer fit
 * ReportEntry.
 */
const SALES = { pack: 'reports_core', permission: 'reports:view_sales' } as const;
/**
 * Brings its domain along, so an entry adds a title and, where it has them, a builder and
 * isAsOfNow. That mark is set entry by entry, because the group also holds reports on a period,
 * such as transfers.
 */
const STOCK = { domain: 'inventory', pack: 'reports_inventory', permission: 'reports:view_inventory' } as const;
/**
 * Also used by the fiscal inbox below. Cost of goods sold belongs here although its builder comes
 * from the stock reports: what counts is who may see the figures, not where they are worked out.
 */
const FINANCE = { domain: 'finance', pack: 'reports_finance_tax', permission: 'reports:view_financial' } as const;
/**
 * Asks for the same permission as STAFF but belongs to another pack, so the two can't be merged
 * into one group.
 */
const FIELD = { domain: 'staff', pack: 'reports_field', permission: 'reports:view_staff' } as const;
/**
 * For staff reports of the core pack. It has no domain of its own, so its entries must name
 * 'staff' themselves.
 */
const STAFF = { pack: 'reports_core', permission: 'reports:view_staff' } as const;

/** The organisation's reports. One stands in the library once it is here. */
export const REPORTS: Partial<Record<CcReportId, ReportEntry>> = {
  command_dashboard: { title: 'Insights', domain: 'sales', ...SALES, build: commandDashboard },
  product_sales: { title: 'Sales by Products', domain: 'sales', ...SALES, build: productSales },
  category_sales: { title: 'Sales by category', domain: 'sales', ...SALES, build: categorySales },
  sales_by_hour: { title: 'Sales by hour', domain: 'sales', ...SALES, build: salesByHour },
  returns_discounts: { title: 'Returns & discounts', domain: 'sales', ...SALES, build: returnsDiscounts },
  outlet_compare: { title: 'Outlets compared', domain: 'sales', ...SALES, build: outletCompare },
  channel_mix: { title: 'Sales by channel', domain: 'channel', ...SALES, build: channelMix },
  top_customers: { title: 'Sales by Customers', domain: 'customers', ...SALES, build: topCustomers },
  daily_summary: { title: 'Daily summary', domain: 'sales', ...SALES, build: dailySummary },
  debtors: { title: 'Debtors', domain: 'customers', ...SALES, isAsOfNow: true, build: debtors },
  institution_book: { title: 'Institutions', domain: 'customers', ...SALES, build: institutionBook },
  fulfilment_cycle_time: { title: 'Time to deliver', domain: 'fulfilment', ...SALES, build: fulfilmentCycleTime },
  batch_sla: { title: 'Packing times', domain: 'fulfilment', ...SALES, build: batchSla },
  payment_mix: { title: 'Payment mix', ...FINANCE, build: paymentMix },
  credit_aging: { title: 'Credit aging', ...FINANCE, isAsOfNow: true, build: creditAging },
  tax_report: { title: 'Tax', ...FINANCE, build: taxReport },
  funds_status: { title: 'Where the money is', ...FINANCE, build: fundsStatus },
  escrow_board: { title: 'Wallet payments', ...FINANCE, build: escrowBoard },
  listed_channel_escrow: { title: 'Money of online orders', ...FINANCE, build: listedChannelEscrow },
  cogs_estimated: { title: 'Cost of goods sold', ...FINANCE, build: cogsEstimated },
  stock_on_hand: { title: 'Stock on hand', ...STOCK, isAsOfNow: true, build: stockOnHand },
  stock_valuation: { title: 'Stock value', ...STOCK, isAsOfNow: true, build: stockValuation },
  low_stock: { title: 'Low stock', ...STOCK, isAsOfNow: true, build: lowStock },
  cover_reorder: { title: 'Days of cover', ...STOCK, build: coverReorder },
  dead_stock: { title: 'Stock that doesn’t sell', ...STOCK, build: deadStock },
  transfers: { title: 'Transfers', ...STOCK, build: transfers },
  shrinkage: { title: 'Missing stock', ...STOCK, build: shrinkage },
  purchase_orders: { title: 'Deliveries ordered', ...STOCK, build: purchaseOrders },
  stock_movements: { title: 'Stock movements', ...STOCK },
  team_activity: { title: 'Team activity', domain: 'staff', ...STAFF, build: teamActivity },
  agent_visits: { title: 'Sales Reps compared', ...FIELD, build: agentVisits },
  field_agent_run: { title: 'A Sales Rep’s day', ...FIELD, build: fieldAgentRun },
  agent_no_sale_reasons: { title: 'Why visits brought no sale', ...FIELD, build: agentNoSaleReasons },
  field_target_attainment: { title: 'Sales Reps’ goals', ...FIELD, build: fieldTargetAttainment },
  field_merchandising: { title: 'Merchandising', ...FIELD, build: fieldMerchandising },
  field_merchandising_gallery: { title: 'Shelf photos', ...FIELD, build: fieldMerchandisingGallery },
  field_stock_count: { title: 'Stock counted at customers', ...FIELD, build: fieldStockCount },
  field_visit_collections: { title: 'Visit collections', ...FIELD, build: fieldVisitCollections },
  pivot_builder: { title: 'Pivot', domain: 'sales', ...SALES, build: pivotBuilder },
  sales_by_cashier: { title: 'Sales by cashier', domain: 'staff', ...STAFF, build: salesByCashier },
};

/** Each outlet that has e-VAT keeps its own. */
export const FISCAL_INBOX: ReportEntry & { id: string } = {
  id: FISCAL_INBOX_REPORT_ID,
  title: 'Fiscal inbox',
  ...FINANCE,
};
