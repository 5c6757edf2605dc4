import type { CcReportId } from '../../src/lib/reports/merchant/query';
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

interface ReportEntry {
  title: string;
  domain: 'sales' | 'channel' | 'inventory' | 'customers' | 'finance' | 'fulfilment' | 'staff';
  pack: 'reports_core' | 'reports_inventory' | 'reports_finance_tax' | 'reports_field';
  permission: string;
  build: ReportBuilder;
}

const SALES = { pack: 'reports_core', permission: 'reports:view_sales' } as const;
const STAFF = { pack: 'reports_core', permission: 'reports:view_staff' } as const;

/** The organisation's reports. One stands in the library once it is here. */
export const REPORTS: Partial<Record<CcReportId, ReportEntry>> = {
  product_sales: { title: 'Sales by Products', domain: 'sales', ...SALES, build: productSales },
  category_sales: { title: 'Sales by category', domain: 'sales', ...SALES, build: categorySales },
  sales_by_hour: { title: 'Sales by hour', domain: 'sales', ...SALES, build: salesByHour },
  returns_discounts: { title: 'Returns & discounts', domain: 'sales', ...SALES, build: returnsDiscounts },
  outlet_compare: { title: 'Outlets compared', domain: 'sales', ...SALES, build: outletCompare },
  channel_mix: { title: 'Sales by channel', domain: 'channel', ...SALES, build: channelMix },
  top_customers: { title: 'Sales by Customers', domain: 'customers', ...SALES, build: topCustomers },
  sales_by_cashier: { title: 'Sales by cashier', domain: 'staff', ...STAFF, build: salesByCashier },
};
