import { FISCAL_INBOX_HREF, FISCAL_INBOX_REPORT_ID } from '@/lib/fiscal/inbox';
import { type Can, isAllowed, NEEDS_MANAGER, type ReportCatalog } from './catalog';

export const REPORT_HUB_HREF = '/(tabs)/reports';
const STAFF_CASH_UPS = 'staff_cash_ups';

export const TILL_HUB_ALWAYS_LISTED: readonly string[] = [STAFF_CASH_UPS];

export const TILL_HUB_PACK_LABELS: Readonly<Record<string, string>> = {
  reports_core: 'Core',
  reports_inventory: 'Inventory',
  reports_finance_tax: 'Finance & tax',
  reports_field: 'Field',
};

/** Where its figures come from: this device's rows, or a call. */
type Source = 'device' | 'server';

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

type Definition = (typeof TILL_HUB_DEFINITIONS)[number];

export type TillHubEntry = Definition & { state: 'open' | 'locked'; lockReason?: string };

export function composeTillHubEntries(
  catalog?: ReportCatalog | null,
  can?: Can,
  options?: { staffCashUpsVisible?: boolean },
): TillHubEntry[] {
  return TILL_HUB_DEFINITIONS.filter(
    ({ id }) => id !== STAFF_CASH_UPS || options?.staffCashUpsVisible !== false,
  ).flatMap((definition) => entryOf(definition, catalog, can) ?? []);
}

function entryOf(definition: Definition, catalog?: ReportCatalog | null, can?: Can): TillHubEntry | null {
  const [artifact, exclusion] = [catalog?.artifacts, catalog?.exclusions].map((list) =>
    list?.find(({ id }) => id === definition.id),
  );
  const permission = artifact?.permission ?? exclusion?.permission ?? definition.permission;
  const allowed = isAllowed(permission, can);
  const open: TillHubEntry = {
    ...definition,
    permission,
    title: artifact?.title ?? exclusion?.title ?? definition.title,
    domain: artifact?.domain ?? definition.domain,
    pack: artifact?.pack ?? exclusion?.pack ?? definition.pack,
    state: 'open',
  };
  const locked = (lockReason = NEEDS_MANAGER): TillHubEntry => ({ ...open, state: 'locked', lockReason });

  if (TILL_HUB_ALWAYS_LISTED.includes(definition.id)) return allowed ? open : null;
  if (artifact || (definition.isLocal && catalog?.source === 'offline_core')) return allowed ? open : locked();
  const reasons = exclusion?.reasons ?? [];
  if (!exclusion || reasons.some(({ code, lock }) => !lock && code !== 'permission')) return null;
  const [lock] = reasons;
  if (!allowed) return locked(lock?.message);
  if (!lock) return null;
  // A kept catalog was fetched for whoever was signed in then.
  return catalog?.source === 'cache' ? open : locked(lock.message);
}
