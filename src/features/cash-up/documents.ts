/*
 * Turns a cash-up summary into two exports: an HTML report with totals above its table, and a CSV
 * with the counts alone. Both derive the expected cash as counted minus variance, so in each row
 * expected plus variance gives counted. Both write times in the timezone they are given.
 */
import type { CashUpRow, CashUpSummary } from '@/lib/cash-up/summary';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { buildCsv, csvMoney } from '@/lib/documents/csv';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import { formatCurrency } from '@/lib/money';

export interface CashUpDocument {
  title: string;
  subtitle: string;
  summary: CashUpSummary;
  timezone: string;
  currencyCode: string;
}

/**
 * Falls back to the id, so a count whose seller has no name can still be told apart.
 */
export const sellerOf = (row: CashUpRow): string => row.seller_name ?? row.seller_user_id;

/** With the cash that another device brought after the count, or the columns wouldn't add up on paper. */
const expectedOf = (row: CashUpRow): number => row.cash_counted_cents - row.cash_variance_cents;

/**
 * A null opening float is printed as blank, so that it isn't mistaken for a float of zero. The
 * pending figure counts `notCashedUp` only; the summary's other groups of people with uncounted
 * cash aren't in it.
 */
export function buildCashUpHtml({ title, subtitle, summary, timezone, currencyCode }: CashUpDocument): string {
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  const { cashExpectedCents, openingFloatCents, periodStart, notCashedUp, rows } = summary;
  return buildStandardReportHtml({
    title,
    subtitle,
    meta: [
      ['Expected cash', money(cashExpectedCents)],
      ['Opening float', openingFloatCents === null ? '' : money(openingFloatCents)],
      ['Counting since', formatStoreDateTime(periodStart, timezone)],
      ['Pending cash ups', notCashedUp.length],
    ],
    summaryCards: [
      { label: 'Expected cash', value: money(cashExpectedCents) },
      { label: 'Still to cash up', value: notCashedUp.length },
      { label: 'Recent cash ups', value: rows.length },
    ],
    columns: [
      { header: 'Staff', value: sellerOf },
      { header: 'Expected', align: 'right', value: (row) => money(expectedOf(row)) },
      { header: 'Counted', align: 'right', value: (row) => money(row.cash_counted_cents) },
      { header: 'Variance', align: 'right', value: (row) => money(row.cash_variance_cents) },
      { header: 'Submitted', value: (row) => formatStoreDateTime(row.period_end, timezone) },
    ],
    rows,
    emptyText: 'No cash ups yet.',
  });
}

/**
 * The cells must stay in the order of the headings, as nothing else ties them together. Title,
 * subtitle and currency code aren't used here.
 */
export const buildCashUpCsv = ({ summary, timezone }: CashUpDocument): string =>
  buildCsv(
    ['Staff', 'Expected', 'Counted', 'Variance', 'Submitted'],
    summary.rows.map((row) => [
      sellerOf(row),
      ...[expectedOf(row), row.cash_counted_cents, row.cash_variance_cents].map(csvMoney),
      formatStoreDateTime(row.period_end, timezone),
    ]),
  );
