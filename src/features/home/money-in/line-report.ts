/*
 * Puts one money-in line into words, for the screen and for print. rowTitle and rowSubtitle word a
 * single event, and buildLineHtml uses both as column values, so paper and list read alike. The
 * rows and the total are taken from the reading through the shared line helpers.
 */
import { rowMillis } from '@/lib/dates/business-hour';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { storeWallClock } from '@/lib/dates/store-timezone';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import type { ChequeBank } from '@/lib/receivables/cheque-banks';
import { parseChequeDetails } from '@/lib/receivables/cheque-details';
import { moneyInChequeRowSubtitle, moneyInChequeWhenLabel } from '@/lib/receivables/cheque-texts';
import { moneyInLineCents, moneyInLineLabel, moneyInLineRows } from '@/lib/reports/money-in/lines';
import type { MoneyInEvent, MoneyInLine } from '@/lib/reports/money-in/types';
import type { MoneyIn } from '@/services/reports/money-in';

export interface LineContext {
  line: MoneyInLine;
  timezone: string;
  banks: readonly ChequeBank[];
}

export const scopeLabel = (wholeShop: boolean) => (wholeShop ? 'Whole shop' : 'Your events');

export const EMPTY_LINE = 'Nothing in this line for the period.';

/**
 * An empty customer name counts as missing here, since || passes over it.
 */
export const rowTitle = ({ customerName, saleId }: MoneyInEvent): string =>
  customerName || (saleId ? 'Sale' : 'Payment');

export function rowSubtitle(row: MoneyInEvent, { line, timezone, banks }: LineContext): string {
  // A cheque is described by its details and its when-label; the amount is left out, as the list
  // and the report both show it in a place of its own.
  if (line === 'cheque') {
    const whenLabel = moneyInChequeWhenLabel(parseChequeDetails(row.chequeDetails), row.at);
    return moneyInChequeRowSubtitle({ ...row, banks, whenLabel, includeAmount: false, amountLabel: '' });
  }
  // The date is the outlet's, so the time beside it is too.
  const { hour, minute } = storeWallClock(rowMillis(row.at), timezone);
  // Padding keeps the width even: hour 9 and minute 5 become 09:05.
  const time = [hour, minute].map((part) => String(part).padStart(2, '0')).join(':');
  // Conditions that fail leave `false` in the array, and the filter drops it: a synced refund
  // keeps just its date and time.
  return [row.businessDate, time, line !== 'refunds' && moneyInLineLabel(row.method), !row.synced && 'Not yet synced']
    .filter(Boolean)
    .join(' · ');
}

/**
 * It extends LineContext so that the page itself can be handed to rowSubtitle.
 */
interface LinePage extends LineContext {
  result: MoneyIn;
  wholeShop: boolean;
  periodLabel: string;
  money(cents: number): string;
}

export function buildLineHtml(page: LinePage): string {
  const { line, result, money } = page;
  const rows = moneyInLineRows(result, line);
  return buildStandardReportHtml({
    title: moneyInLineLabel(line),
    subtitle: scopeLabel(page.wholeShop),
    meta: [
      ['Preset', page.periodLabel],
      ['Generated', formatStoreDateTime(new Date(), page.timezone)],
    ],
    summaryCards: [
      { label: moneyInLineLabel(line), value: money(moneyInLineCents(result, line)) },
      { label: 'Entries', value: rows.length },
    ],
    columns: [
      { header: 'Customer / Source', value: rowTitle },
      { header: 'When / Details', value: (row) => rowSubtitle(row, page) },
      { header: 'Amount', align: 'right', value: (row) => money(row.amountCents) },
    ],
    rows,
    emptyText: EMPTY_LINE,
    footerNote: result.olderSales ?? undefined,
  });
}
