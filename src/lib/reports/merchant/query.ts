import type { ReportAudience, ReportChannel } from './labels';

// What is asked of the organisation's report library, and what it answers.

export const CC_REPORT_IDS = [
  'command_dashboard',
  'daily_summary',
  'product_sales',
  'category_sales',
  'sales_by_hour',
  'top_customers',
  'returns_discounts',
  'outlet_compare',
  'stock_on_hand',
  'stock_movements',
  'stock_valuation',
  'low_stock',
  'payment_mix',
  'channel_mix',
  'credit_aging',
  'institution_book',
  'debtors',
  'fulfilment_cycle_time',
  'batch_sla',
  'tax_report',
  'funds_status',
  'escrow_board',
  'cover_reorder',
  'dead_stock',
  'transfers',
  'shrinkage',
  'purchase_orders',
  'cogs_estimated',
  'listed_channel_escrow',
  'sales_by_cashier',
  'agent_visits',
  'field_agent_run',
  'agent_no_sale_reasons',
  'field_target_attainment',
  'field_merchandising',
  'field_merchandising_gallery',
  'field_stock_count',
  'field_visit_collections',
  'team_activity',
  'pivot_builder',
] as const;

export type CcReportId = (typeof CC_REPORT_IDS)[number];

export const isCcReportId = (id: string): id is CcReportId => CC_REPORT_IDS.some((known) => known === id);

const CURRENT_REPORTS: readonly string[] = [
  'stock_on_hand',
  'stock_valuation',
  'low_stock',
  'debtors',
  'credit_aging',
] satisfies CcReportId[];

/** It tells how things stand now, and has no period. */
export const isCurrentReport = (reportId: string): boolean => CURRENT_REPORTS.includes(reportId);

export const REPORT_PRESETS = ['today', 'thisWeek', 'thisMonth', 'lastMonth'] as const;
export type ReportPreset = (typeof REPORT_PRESETS)[number];

export interface MerchantReportQuery {
  /** The whole history in place of a period. */
  all_dates?: boolean;
  preset?: ReportPreset;
  /** Business dates. */
  from?: string;
  to?: string;
  channel?: ReportChannel | null;
  audience?: ReportAudience | null;
  store_id?: string | null;
  store_ids?: string;
  csv_preset?: string;
  compare?: boolean;
  agent_id?: string;
  customer_id?: string;
  /** Looks through all rows, also those that a long answer leaves out. */
  search?: string;
  row_dims?: string;
  col_dims?: string;
  measures?: string;
  async?: boolean;
}

const KEYS = [
  'all_dates',
  'preset',
  'from',
  'to',
  'channel',
  'audience',
  'store_id',
  'store_ids',
  'csv_preset',
  'compare',
  'agent_id',
  'customer_id',
  'search',
  'row_dims',
  'col_dims',
  'measures',
  'async',
] as const;

const sent = (key: (typeof KEYS)[number], value: string | true) =>
  value === true ? (key === 'compare' ? 'prior' : '1') : value;

/** With its question mark, or empty. */
export function reportQueryString(query: MerchantReportQuery): string {
  const pairs = KEYS.flatMap((key) => {
    const value = query[key];
    return value ? [[key, sent(key, value)]] : [];
  });
  return pairs.length ? `?${new URLSearchParams(pairs)}` : '';
}

interface CommandFigures {
  net_merchandise_cents: number;
  visit_count: number;
  basket_cents: number;
  returns_cents: number;
  /** What customers owe, in cents. */
  outstanding: number;
}

export interface OutletFigures {
  store_id: string;
  name: string;
  net_merchandise_cents: number;
  visit_count: number;
  outstanding: number;
}

/** What the command screen reads of its answer. */
export interface CommandData {
  kpis?: CommandFigures;
  comparison?: { kpis?: Partial<CommandFigures>; note?: string };
  outlet_strip?: OutletFigures[];
  pack_coverage?: { reports_credit_b2b?: { included: number; total: number } };
}

export interface MerchantReportData {
  report_id?: string;
  title?: string;
  /** Of all outlets in the answer. */
  currency?: string;
  /** Whether the person may take the report away, from each of its outlets. */
  can_export?: boolean;
  /** The answer was cut to its first rows. What it adds up counts all of them. */
  truncated?: boolean;
  row_count?: number;
  /** How many of them the search finds. */
  found_count?: number;
  range?: { preset?: string | null; from?: string | null; to?: string | null };
  coverage?: { label?: string };
  as_of?: string;
  /** By which the days were cut. */
  timezone?: string;
  rows?: Record<string, unknown>[];
  comparison?: { kpis?: Record<string, unknown>; note?: string };
  included_outlets?: { store_id: string; store_name?: string }[];
  [further: string]: unknown;
}

/** An older server answers a period when it is asked for everything. */
export const coversAllDates = ({ range }: MerchantReportData): boolean =>
  range?.preset === 'all' && range.from === null && range.to === null;
