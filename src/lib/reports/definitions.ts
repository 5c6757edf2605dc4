/*
 * Builds the fixed table of reports that a till can list, with the texts, route, permission and
 * pack of each. Every row goes through one helper, which derives the pack, the full permission
 * name and the two flags from a few short arguments, so that the rows can't disagree on how these
 * are formed. The hub walks the table in order, lays the catalog's values over it and decides
 * whether each entry is open, locked or left out. An id must therefore match the catalog's, or the
 * hub finds neither an artifact nor an exclusion for it.
 */
import { FISCAL_INBOX_HREF, FISCAL_INBOX_REPORT_ID } from '@/lib/fiscal/inbox';

/**
 * Shared with the hub, which treats this report apart from the others: it can be switched off by
 * an option, and it is never shown as locked.
 */
export const STAFF_CASH_UPS = 'staff_cash_ups';

/** What a till opens that has never had the server's catalog. */
const OFFLINE_CORE = [
  'till_day_close',
  'product_sales',
  'stock_on_hand',
  'low_stock',
  'tax_report',
  'debtors',
  'top_customers',
];

/** Where its figures come from: this device's rows, or a call. */
type Source = 'device' | 'server';

/**
 * Inventory is tested first, so a report of that domain lands in reports_inventory whatever right
 * it needs; after that the right decides, not the domain. The tax report needs "financial" and
 * gets reports_finance_tax, while the payment mix, also in the finance domain, needs "sales" and
 * stays in reports_core. The type parameter keeps each icon's name as a literal type instead of
 * widening it to string. A source of "device" matters beyond display: it lets the hub open the
 * report under the offline core catalog, even when that catalog doesn't list it.
 */
const report = <Icon extends string>(
  id: string,
  title: string,
  description: string,
  href: string,
  icon: Icon,
  right: string,
  domain: string,
  source: Source,
) => ({
  id,
  title,
  description,
  href,
  icon,
  permission: `reports:view_${right}`,
  domain,
  pack: domain === 'inventory' ? 'reports_inventory' : right === 'financial' ? 'reports_finance_tax' : 'reports_core',
  isLocal: source === 'device',
  isOfflineCore: OFFLINE_CORE.includes(id),
});

/** The till's reports in the hub's order. Title, permission, domain and pack hold where the catalog gives none. */
// biome-ignore format: a table
export const TILL_HUB_DEFINITIONS = [
  report('till_day_close', 'Day close', 'The day’s totals, tenders and expected cash', '/(tabs)/day-close-report', 'moon-outline', 'sales', 'sales', 'device'),
  report('product_sales', 'Sales by Products', 'What sold, by product or line by line', '/(tabs)/sales-line-items-report', 'pricetags-outline', 'sales', 'sales', 'device'),
  report('category_sales', 'Sales by category', 'Which shelves bring the money', '/(tabs)/sales-by-category-report', 'grid-outline', 'sales', 'sales', 'device'),
  report('sales_by_hour', 'Sales by hour', 'When the shop is busy', '/(tabs)/sales-by-hour-report', 'time-outline', 'sales', 'sales', 'device'),
  report('returns_discounts', 'Returns & discounts', 'What came back, and what was taken off', '/(tabs)/returns-discounts-report', 'arrow-undo-outline', 'sales', 'sales', 'device'),
  report('insights', 'Insights', 'Top products, categories and daily sales', '/(tabs)/insights-report', 'trending-up-outline', 'sales', 'sales', 'device'),
  report('payment_mix', 'Payment mix', 'How customers pay', '/(tabs)/payment-mix-report', 'card-outline', 'sales', 'finance', 'device'),
  report('tax_report', 'Tax', 'Collected and credited, by component', '/(tabs)/tax-report', 'receipt-outline', 'financial', 'finance', 'device'),
  report(FISCAL_INBOX_REPORT_ID, 'Fiscal inbox', 'Receipts that still need their stamp', FISCAL_INBOX_HREF, 'shield-checkmark-outline', 'financial', 'finance', 'server'),
  report('top_customers', 'Sales by Customers', 'Who buys the most', '/(tabs)/top-customers-report', 'people-outline', 'sales', 'customers', 'device'),
  report('debtors', 'Debtors', 'Who owes, and since when', '/(tabs)/debtors-report', 'wallet-outline', 'sales', 'customers', 'device'),
  report('stock_on_hand', 'Stock on hand', 'What is on the shelves now', '/(tabs)/stock-on-hand-report', 'cube-outline', 'inventory', 'inventory', 'device'),
  report('low_stock', 'Low stock', 'What is running out', '/(tabs)/low-stock-report', 'alert-circle-outline', 'inventory', 'inventory', 'device'),
  report('slow_stock', 'Slow-moving stock', 'What has stopped selling', '/(tabs)/slow-moving-stock-report', 'hourglass-outline', 'inventory', 'inventory', 'device'),
  report('stock_valuation', 'Stock valuation', 'What the stock is worth, at cost and at retail', '/(tabs)/inventory-valuation-report', 'calculator-outline', 'inventory', 'inventory', 'device'),
  report('stock_received', 'Stock received', 'What came in, and from whom', '/(tabs)/stock-received-report', 'download-outline', 'inventory', 'inventory', 'server'),
  report('stock_snapshot', 'Stock snapshot', 'The stock as it stood on a day', '/(tabs)/stock-snapshot-report', 'camera-outline', 'inventory', 'inventory', 'server'),
  report('sales_by_cashier', 'Sales by cashier', 'Who sold how much', '/(tabs)/sales-by-cashier-report', 'person-outline', 'staff', 'staff', 'device'),
  report(STAFF_CASH_UPS, 'Staff cash-ups', 'Counted drawers, over and short', '/(tabs)/staff-cash-ups-report', 'cash-outline', 'staff', 'staff', 'server'),
  report('agreed_prices', 'Agreed prices', 'Lines sold below their usual price', '/merchant/reports/agreed-prices', 'pricetag-outline', 'staff', 'staff', 'server'),
  report('listing_exceptions', 'Sold outside listing', 'Sales of products that weren’t on sale here', '/merchant/reports/listing-exceptions', 'eye-off-outline', 'staff', 'staff', 'server'),
  report('job_exceptions', 'Sold without the right', 'Sales by people whose job doesn’t include selling', '/merchant/reports/job-exceptions', 'hand-left-outline', 'staff', 'staff', 'server'),
];
