import { atNamedOutlet } from '../auth/access';
import { may } from '../auth/roles';
import type { Router } from '../http/router';
import type { Services } from '../services';

// biome-ignore format: a table
const REPORTS: [id: string, title: string, domain: string, right: string, isOfflineCore?: boolean][] = [
  ['till_day_close', 'Day close', 'sales', 'sales', true],
  ['product_sales', 'Sales by Products', 'sales', 'sales', true],
  ['category_sales', 'Sales by category', 'sales', 'sales'],
  ['sales_by_hour', 'Sales by hour', 'sales', 'sales'],
  ['returns_discounts', 'Returns & discounts', 'sales', 'sales'],
  ['insights', 'Insights', 'sales', 'sales'],
  ['payment_mix', 'Payment mix', 'finance', 'sales'],
  ['tax_report', 'Tax', 'finance', 'financial', true],
  ['fiscal_inbox', 'Fiscal inbox', 'finance', 'financial'],
  ['top_customers', 'Sales by Customers', 'customers', 'sales', true],
  ['debtors', 'Debtors', 'customers', 'sales', true],
  ['stock_on_hand', 'Stock on hand', 'inventory', 'inventory', true],
  ['low_stock', 'Low stock', 'inventory', 'inventory', true],
  ['slow_stock', 'Slow-moving stock', 'inventory', 'inventory'],
  ['stock_valuation', 'Stock valuation', 'inventory', 'inventory'],
  ['stock_received', 'Stock received', 'inventory', 'inventory'],
  ['stock_snapshot', 'Stock snapshot', 'inventory', 'inventory'],
  ['sales_by_cashier', 'Sales by cashier', 'staff', 'staff'],
  ['staff_cash_ups', 'Staff cash-ups', 'staff', 'staff'],
  ['agreed_prices', 'Agreed prices', 'staff', 'staff'],
  ['listing_exceptions', 'Sold outside listing', 'staff', 'staff'],
  ['job_exceptions', 'Sold without the right', 'staff', 'staff'],
];

const PACKS = new Map([
  ['inventory', 'reports_inventory'],
  ['financial', 'reports_finance_tax'],
]);
const LOCK = { code: 'permission', message: 'You need a manager permission to open this report.', lock: true };

export function reportCatalogCalls(routes: Router, services: Services): void {
  routes.get('/reports/catalog', (call) => {
    const { store: outlet, member } = atNamedOutlet(services, call);
    const reports = REPORTS.map(([id, title, domain, right, offline_core = false]) => {
      const permission = `reports:view_${right}`;
      const enabled = may(member, permission);
      const reasons = enabled ? [] : [{ ...LOCK, permission }];
      return {
        id,
        title,
        domain,
        pack: PACKS.get(right) ?? 'reports_core',
        permission,
        offline_core,
        enabled,
        reasons,
      };
    });
    return {
      store_id: outlet.id,
      audiences: outlet.target ?? [],
      packs: {},
      artifacts: reports.filter(({ enabled }) => enabled),
      exclusions: reports.filter(({ enabled }) => !enabled),
      version: 1,
    };
  });
}
