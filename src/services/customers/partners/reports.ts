import { partnersPath, readData, withQuery } from './path';

export interface PartnerReportFilter {
  /** Store dates, "YYYY-MM-DD". */
  from?: string;
  to?: string;
  partnerId?: string | null;
  allDates?: boolean;
}

export interface PartnerReportSummary {
  count: number;
  customer_count: number;
  gross_cents: number;
  savings_cents: number;
  /** The lines are the newest so many. */
  is_partial: boolean;
  currency_code: string;
}

interface PartnerLine {
  placed_at: string;
  customer_name: string | null;
  partner_id: string;
  partner_name: string;
  gross_cents: number;
  savings_cents: number;
}

export type PartnerSaleLine = PartnerLine & { sale_id: string; receipt_number: string };
export type PartnerOrderLine = PartnerLine & { order_id: string; order_ref: string; status: string | null };

const reportPath = (storeId: string, parts: readonly string[], filter: PartnerReportFilter) =>
  withQuery(partnersPath(storeId, ...parts), {
    from: filter.from,
    to: filter.to,
    partner_id: filter.partnerId,
    all_dates: filter.allDates ? '1' : null,
  });

export const getPartnerSalesReport = (storeId: string, filter: PartnerReportFilter) =>
  readData<PartnerReportSummary>(reportPath(storeId, ['sales', 'report'], filter));

export const getPartnerSalesLines = (storeId: string, filter: PartnerReportFilter) =>
  readData<{ lines: PartnerSaleLine[] }>(reportPath(storeId, ['sales', 'lines'], filter));

export const getPartnerOrdersReport = (storeId: string, filter: PartnerReportFilter) =>
  readData<PartnerReportSummary>(reportPath(storeId, ['orders', 'report'], filter));

export const getPartnerOrdersLines = (storeId: string, filter: PartnerReportFilter) =>
  readData<{ lines: PartnerOrderLine[] }>(reportPath(storeId, ['orders', 'lines'], filter));
