/** What the headline figures mean, so that every screen, export and document means the same by them. */
export const REPORT_METRIC_DICTIONARY_VERSION = 2;

export const REPORT_MONEY_AXES = [
  { id: 'merchandise', field: 'total_cents', rule: 'Goods + tax − discount. Never includes shipping_cents.' },
  {
    id: 'shipping',
    field: 'shipping_cents',
    rule: 'Delivery fee only. Never add into net merchandise or received funds.',
  },
  {
    id: 'funds_received',
    field: 'store_funds_status',
    rule: "Count merchandise only when store_funds_status = 'received'. Do not use buyer_payment_status.",
  },
] as const;

const METRIC_IDS = ['net_merchandise', 'received_funds', 'outstanding', 'basket', 'low_stock'] as const;
export type ReportMetricId = (typeof METRIC_IDS)[number];

export interface ReportMetricDefinition {
  id: ReportMetricId;
  label: string;
  shortLabel: string;
  csvHeader: string;
  unit: 'cents' | 'cents_per_visit' | 'count';
  moneyAxis: (typeof REPORT_MONEY_AXES)[number]['id'] | null;
  description: string;
  formula: string;
  sourceTables: readonly string[];
  notes: readonly string[];
}

export const REPORT_METRIC_DEFINITIONS: Readonly<Record<ReportMetricId, ReportMetricDefinition>> = {
  net_merchandise: {
    id: 'net_merchandise',
    label: 'Net merchandise',
    shortLabel: 'Net',
    csvHeader: 'net_merchandise_cents',
    unit: 'cents',
    moneyAxis: 'merchandise',
    description: 'Goods + tax − discount for the period. Excludes delivery.',
    formula:
      'SUM(sales.total_cents) for in-scope, non-void sales, minus completed sale_returns.total_refund_cents. Never add shipping_cents. Never UNION transactions.',
    sourceTables: ['sales', 'sale_returns'],
    notes: [
      'total_cents is merchandise only.',
      'Do not mix a sales total with a transactions total (dual-write would double-count).',
    ],
  },
  received_funds: {
    id: 'received_funds',
    label: 'Received funds',
    shortLabel: 'Received',
    csvHeader: 'received_funds_cents',
    unit: 'cents',
    moneyAxis: 'funds_received',
    description: 'Money the store has received (till or payout), not buyer-paid.',
    formula:
      "Real money on sales where store_funds_status = 'received': the sale total minus applied store credit (sales.source creditApplied), capped by amount paid when that is set. Minus completed refunds on those sales. Applied store credit is not received.",
    sourceTables: ['sales', 'sale_returns'],
    notes: ['Matches the Sales tab Received KPI.', 'buyer_payment_status is a different axis — do not substitute it.'],
  },
  outstanding: {
    id: 'outstanding',
    label: 'Outstanding',
    shortLabel: 'Outstanding',
    csvHeader: 'outstanding_cents',
    unit: 'cents',
    moneyAxis: 'merchandise',
    description: 'Merchandise the store has not received: unpaid, CoD, or in escrow.',
    formula: "SUM(sales.total_cents) where store_funds_status IS DISTINCT FROM 'received' and the sale is not voided.",
    sourceTables: ['sales'],
    notes: ['Matches the Sales tab Outstanding KPI.'],
  },
  basket: {
    id: 'basket',
    label: 'Average basket',
    shortLabel: 'Basket',
    csvHeader: 'avg_basket_cents',
    unit: 'cents_per_visit',
    moneyAxis: 'merchandise',
    description: 'Net merchandise per sale ticket in the period.',
    formula: 'net_merchandise_cents / visit_count. Zero visits is 0, not null.',
    sourceTables: ['sales'],
    notes: ['A visit is one sales row, not a line item.'],
  },
  low_stock: {
    id: 'low_stock',
    label: 'Low stock',
    shortLabel: 'Low stock',
    csvHeader: 'low_stock_count',
    unit: 'count',
    moneyAxis: null,
    description: 'Active products at or below the outlet low-stock threshold.',
    formula: 'COUNT products where on-hand <= COALESCE(product threshold, store_settings.low_stock_threshold, 10).',
    sourceTables: ['products', 'inventory_balances', 'store_settings'],
    notes: ['Point-in-time at as_of. Do not sum this across days.'],
  },
};

export const listReportMetricIds = (): ReportMetricId[] => [...METRIC_IDS];

export const getReportMetricDefinition = (id: string) =>
  Object.values(REPORT_METRIC_DEFINITIONS).find((metric) => metric.id === id);

export const isMerchandiseMetric = (id: ReportMetricId) => REPORT_METRIC_DEFINITIONS[id].moneyAxis === 'merchandise';

export const metricCsvHeaders = (ids: readonly ReportMetricId[] = METRIC_IDS) =>
  ids.map((id) => REPORT_METRIC_DEFINITIONS[id].csvHeader);
