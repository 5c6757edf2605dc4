/*
 * Turns the reports that the outlets offer into the entries of a library, each with a title, a
 * description, an icon, a domain and a line on its availability. `reportLibraryEntries` puts the
 * till operations first and sends the merged reports through `entryOf`, which takes its words from
 * `CC_ARTIFACT_META` and falls back on the catalog's where an id has no row there. A finished
 * entry then goes to `libraryAvailabilityLine` for its outlet count and to `reportSearchHaystack`
 * for the text that a search looks through. No state is kept: the tables are constants, and
 * entries are built anew on each call.
 */
import { FISCAL_INBOX_REPORT_ID } from '@/lib/fiscal/inbox';
import { type CcReportAvailability, ccUnavailableReason } from './availability';
import type { CcReportId } from './query';

// The library of the organisation's reports: what each is called, where it stands, and by which words it is found.

/** In the library's order. */
export const REPORT_DOMAINS = [
  { id: 'sales', label: 'Sales', icon: 'trending-up-outline' },
  { id: 'channel', label: 'Channels', icon: 'git-branch-outline' },
  { id: 'inventory', label: 'Inventory', icon: 'cube-outline' },
  { id: 'customers', label: 'Customers & credit', icon: 'people-outline' },
  { id: 'finance', label: 'Finance', icon: 'wallet-outline' },
  { id: 'fulfilment', label: 'Fulfilment', icon: 'checkmark-done-outline' },
  { id: 'staff', label: 'Staff', icon: 'id-card-outline' },
] as const;

/**
 * Used for a report that names no domain and for the till operations. It has to stay one of the
 * ids in `REPORT_DOMAINS`, or those entries would carry a domain that the list does not have.
 */
const DEFAULT_DOMAIN = 'sales';
const DEFAULT_ICON = 'document-text-outline';

/**
 * `Icon` is a type parameter so that each row keeps its icon as a literal type. With a plain
 * `string` here, `LibraryIcon` below would widen to `string` and no longer restrict anything.
 */
const meta = <Icon extends string>(icon: Icon, description: string, title?: string) => ({ icon, description, title });

/** What a report is shown as. Without a title of its own it has the catalog's. */
// biome-ignore format: a table
export const CC_ARTIFACT_META = {
  command_dashboard: meta('speedometer-outline', 'All outlets at a glance', 'Insights'),
  daily_summary: meta('calendar-outline', 'What each day sold, less returns'),
  product_sales: meta('pricetags-outline', 'What sold, in which quantity and for how much'),
  category_sales: meta('grid-outline', 'Which shelves bring the money'),
  sales_by_hour: meta('time-outline', 'When your shops are busy'),
  top_customers: meta('people-outline', 'Who buys the most'),
  returns_discounts: meta('arrow-undo-outline', 'What came back, and what was taken off'),
  outlet_compare: meta('podium-outline', 'Your outlets side by side'),
  stock_on_hand: meta('cube-outline', 'What lies where'),
  stock_movements: meta('swap-horizontal-outline', 'What came in and went out at one outlet'),
  stock_valuation: meta('calculator-outline', 'What the stock in the shops is worth, at cost and at retail'),
  low_stock: meta('alert-circle-outline', 'What is running out'),
  payment_mix: meta('card-outline', 'How customers pay'),
  channel_mix: meta('git-branch-outline', 'In the shop, online and wholesale'),
  credit_aging: meta('hourglass-outline', 'How long customers have owed'),
  institution_book: meta('business-outline', 'What schools, hotels and others bought, and what they owe'),
  debtors: meta('wallet-outline', 'Who owes, and since when'),
  fulfilment_cycle_time: meta('stopwatch-outline', 'How long an order takes to its buyer'),
  batch_sla: meta('layers-outline', 'How soon each batch was packed'),
  tax_report: meta('receipt-outline', 'Collected and credited, by component'),
  funds_status: meta('cash-outline', 'What of your sales has been received, and where the rest is'),
  escrow_board: meta('lock-closed-outline', 'What wallets paid, what is held of it and what was paid out'),
  cover_reorder: meta('repeat-outline', 'How many days the stock lasts, the soonest to run out first'),
  dead_stock: meta('snow-outline', 'What has stopped selling'),
  transfers: meta('git-compare-outline', 'What moved between your outlets'),
  shrinkage: meta('trending-down-outline', 'What was lost, damaged or expired'),
  purchase_orders: meta('download-outline', 'What you ordered, and what arrived'),
  cogs_estimated: meta('analytics-outline', 'What the sold goods cost you, about'),
  listed_channel_escrow: meta('storefront-outline', 'What buyers paid online, what is held of it and what was paid out'),
  sales_by_cashier: meta('person-outline', 'Who sold how much'),
  agent_visits: meta('walk-outline', 'How many visits ended in a sale, by rep'),
  field_agent_run: meta('map-outline', 'A rep’s day on the map'),
  agent_no_sale_reasons: meta('chatbubble-ellipses-outline', 'Why a visit brought no sale'),
  field_target_attainment: meta('flag-outline', 'How far each rep is with the month’s target'),
  field_merchandising: meta('clipboard-outline', 'How your products stand in the shops'),
  field_merchandising_gallery: meta('images-outline', 'The photos that reps took on their way'),
  field_stock_count: meta('file-tray-stacked-outline', 'What reps counted in the shops'),
  field_visit_collections: meta('cash-outline', 'Money collected on visits'),
  team_activity: meta('pulse-outline', 'What each of your people did'),
  pivot_builder: meta('apps-outline', 'Put your own table together', 'Pivot builder'),
  fiscal_inbox: meta('shield-checkmark-outline', 'Receipts that still need their stamp'),
} satisfies Record<CcReportId | typeof FISCAL_INBOX_REPORT_ID, { icon: string; description: string; title?: string }>;

type MetaId = keyof typeof CC_ARTIFACT_META;

/**
 * Asks for an own key because ids arrive as plain strings: a bare lookup of `toString` would find
 * the function that objects inherit. An id without a row gives undefined, and the callers choose
 * what to show instead.
 */
const metaOf = (id: string) => (Object.hasOwn(CC_ARTIFACT_META, id) ? CC_ARTIFACT_META[id as MetaId] : undefined);

export const describeReport = (id: string): string | undefined => metaOf(id)?.description;

/**
 * The table's title wins, so `command_dashboard` reads 'Insights' whatever the catalog calls it.
 * `??` passes over null and undefined but not over an empty string, which would be shown as it is.
 */
export const reportTitle = (id: string, catalogTitle: string | undefined): string =>
  metaOf(id)?.title ?? catalogTitle ?? 'Report';

// biome-ignore format: a table
export const REPORT_SEARCH_ALIASES: Readonly<Record<string, readonly string[]>> = {
  stock_valuation: ['inventory valuation', 'stock value', 'margin'],
  team_activity: ['staff activity', 'visit report', 'rep report', 'cashier report', 'what did they do'],
  sales_by_cashier: ['employee ranking', 'staff ranking'],
  staff_cash_ups: ['cash up', 'end shift', 'staff cash'],
  agent_visits: ['sales rep scoreboard', 'field agent scoreboard', 'agent visits', 'strike rate'],
  field_agent_run: ['sales rep run', 'field agent run', 'field map', 'agent map', 'beat replay'],
  agent_no_sale_reasons: ['unproductive reason', 'no sale', 'why no sale'],
  field_target_attainment: ['field targets', 'attendance', 'start day', 'productive percent'],
  field_merchandising: ['merchandising', 'shelf photos', 'merch report'],
  field_merchandising_gallery: ['shelf photos', 'merchandising gallery', 'photo gallery'],
  field_stock_count: ['stock count', 'van count', 'count qty'],
  field_visit_collections: ['visit collections', 'field collect', 'cheque collect', 'start day'],
  top_customers: ['customer report', 'sales by customers'],
  escrow_board: ['held money', 'escrow'],
  listed_channel_escrow: ['held for online orders', 'escrow'],
  debtors: ['customer report', 'who owes'],
  cogs_estimated: ['cost of goods sold', 'cogs', 'profit', 'earnings', 'margin'],
  tax_report: ['tax calculator', 'vat', 'nhil', 'getfund'],
  fiscal_inbox: ['evat', 'ghana tax stamp', 'gra', 'qivo', 'fiscal inbox', 'needs you'],
  dead_stock: ['dead stock'],
  slow_stock: ['dead stock'],
  product_sales: ['top selling items', 'best sellers', 'line items', 'product sales', 'sales by products'],
  agreed_prices: ['agreed price', 'manager override', 'given away', 'below cost', 'margin'],
  purchase_orders: ['purchase orders', 'supplier orders', 'grn', 'consignments'],
  stock_received: ['goods received', 'grn', 'receive stock', 'supplier deliveries', 'stock in'],
  stock_snapshot: ['stock as of', 'end of day stock', 'historical stock', 'stock on a date'],
};

/**
 * The text is in lower case, so the searched word has to be as well. Parts of words count: 'earn'
 * finds `cogs_estimated` through its alias 'earnings'. `domain` goes in as it is given, which for
 * a library entry is the id and not the label.
 */
export function reportSearchHaystack(entry: { id: string; title: string; description: string; domain?: string }) {
  const aliases = Object.hasOwn(REPORT_SEARCH_ALIASES, entry.id) ? REPORT_SEARCH_ALIASES[entry.id] : [];
  return [entry.title, entry.description, entry.domain ?? '', (aliases ?? []).join(' ')].join(' ').toLowerCase();
}

/**
 * The first two get entries of their own from `OPERATIONS`; the third is set by `entryOf` on a
 * report that comes from the catalog.
 */
type OutletOperation = 'day_close' | 'sales_history' | typeof FISCAL_INBOX_REPORT_ID;

/**
 * The prefix keeps these ids apart from the bare kinds: 'day_close' becomes `outlet_day_close`,
 * while `operation` carries the kind itself along.
 */
const operation = <Icon extends string>(kind: OutletOperation, title: string, description: string, icon: Icon) => ({
  id: `outlet_${kind}`,
  title,
  description,
  icon,
  operation: kind,
});

/** Reports of a till, which somebody opens at one outlet. */
const OPERATIONS = [
  operation('day_close', 'Day close', 'Open the till day-close report for one outlet', 'calendar-outline'),
  operation('sales_history', 'Sales history', 'Open the ticket ledger for one outlet', 'receipt-outline'),
];

/**
 * Gathered from the tables, so an icon added to a row is allowed at once, and one that no row uses
 * is refused by the compiler.
 */
type LibraryIcon =
  (typeof CC_ARTIFACT_META)[MetaId]['icon'] | (typeof OPERATIONS)[number]['icon'] | typeof DEFAULT_ICON;

export interface ReportLibraryEntry {
  id: string;
  title: string;
  description: string;
  icon: LibraryIcon;
  domain: string;
  /**
   * An empty string where the catalog gives none. `entryOf` also shows it as the description of a
   * report without a row in the table.
   */
  pack: string;
  enabled: boolean;
  /**
   * 'outlet_operation' is added to the catalog's own values for entries that were never merged
   * from outlets; `libraryAvailabilityLine` has a sentence of its own for them.
   */
  availability: CcReportAvailability['availability'] | 'outlet_operation';
  /**
   * How many of the `totalCount` outlets offer the report. For a till operation both are simply
   * the number of outlets.
   */
  includedCount: number;
  totalCount: number;
  unavailableReason: string | null;
  /**
   * Left out altogether on an ordinary report, so its presence tells an operation from a report.
   */
  operation?: OutletOperation;
}

/**
 * The reports keep the order in which they were given. `command_dashboard` is passed over here
 * although it has a row in the table, so its title and description can still be looked up while
 * the list goes without it.
 */
export function reportLibraryEntries(
  reports: readonly CcReportAvailability[],
  outletCount: number,
): ReportLibraryEntry[] {
  // One of these is opened by choosing an outlet, so with no outlets there is nothing to choose
  // and they are left out. Without reports as well, the list is empty.
  const operations = outletCount > 0 ? OPERATIONS : [];
  return [
    ...operations.map((own) => ({
      ...own,
      domain: DEFAULT_DOMAIN,
      pack: 'Outlet operation',
      enabled: true,
      availability: 'outlet_operation' as const,
      includedCount: outletCount,
      totalCount: outletCount,
      unavailableReason: null,
    })),
    ...reports.filter(({ id }) => id !== 'command_dashboard').map(entryOf),
  ];
}

/**
 * `||` lets an empty domain fall back to 'sales' too, whereas the default for `pack` fills in for
 * undefined alone. The last spread adds `operation` for the fiscal inbox; for other ids it spreads
 * `false`, which adds no key.
 */
function entryOf(report: CcReportAvailability): ReportLibraryEntry {
  const { id, title, pack = '', domain, enabled, availability } = report;
  const own = metaOf(id);
  return {
    id,
    title: reportTitle(id, title),
    description: own?.description ?? pack,
    icon: own?.icon ?? DEFAULT_ICON,
    domain: domain || DEFAULT_DOMAIN,
    pack,
    enabled,
    availability,
    includedCount: report.included_count,
    totalCount: report.total_count,
    unavailableReason: ccUnavailableReason(report),
    ...(id === FISCAL_INBOX_REPORT_ID && { operation: id }),
  };
}

/**
 * The order of the questions matters. A till operation is enabled too, so asked second it would
 * read '3 of 3 outlets' and not 'Choose 1 of 3 outlets'. The kind of lock counts once `enabled` is
 * false, and whatever is neither of the two named kinds reads 'Unavailable'.
 */
export function libraryAvailabilityLine(entry: ReportLibraryEntry): string {
  const { availability, enabled, includedCount, totalCount } = entry;
  if (availability === 'outlet_operation') return `Choose 1 of ${totalCount} outlets`;
  if (enabled) return `${includedCount} of ${totalCount} outlets`;
  if (availability === 'permission_locked') return 'Permission required';
  return availability === 'not_applicable' ? 'Not applicable yet' : 'Unavailable';
}
