/*
 * Defines the columns of the sales list and builds its printed page. For print, the flat run of
 * date headers and sales is first cut into sections, each section becomes a table, and a grand
 * total follows. The section and total sums go through standingCentsOf, so a cancelled sale is
 * counted as a row but adds no money. The filters and the period only describe the list in the
 * page's head; they don't narrow the groups, which must arrive already filtered.
 */
import type { DateGroupedEntry } from '@/lib/dates/date-groups';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { buildTableHtml, escapeHtml, type MetaPair, wrapReportHtml } from '@/lib/documents/report-page';
import { formatCurrency } from '@/lib/money';
import { formatPaymentFollowUpMethodLabel } from '@/lib/receivables/follow-up/tickets';
import { sumCents } from '@/lib/sales/cents';
import { saleOriginFilterLabel, saleOriginPersonLabel } from '@/lib/sales/sale-origin';
import type { HistoryColumnKey } from './csv';
import { type OrderReportRow, standingCentsOf } from './row';
import { customerNameOf, joinFacts, referenceOf } from './wording';

// The list of sales as a table: on paper, and on a wide window.

export interface ListColumn<Row> {
  header: string;
  value(row: Row): string;
  align?: 'right';
  nowrap?: boolean;
}

/**
 * The Record type asks for one column for each HistoryColumnKey, so a lookup by key always finds
 * one.
 */
export const salesListColumns = (
  currencyCode: string,
  timezone: string,
): Record<HistoryColumnKey, ListColumn<OrderReportRow>> => ({
  orderId: { header: 'Order', value: (row) => referenceOf(row.id), nowrap: true },
  date: { header: 'Date', value: (row) => formatStoreDate(row.orderDate, timezone), nowrap: true },
  status: { header: 'Status', value: (row) => row.moneyStatusLabel },
  source: { header: 'Source', value: (row) => joinFacts(saleOriginFilterLabel(row.origin), row.sourceLabel) },
  payment: {
    header: 'Payment',
    // joinFacts leaves out an empty side: "Cash" and "Paid" give "Cash · Paid", and without a
    // label just "Cash".
    value: (row) => joinFacts(formatPaymentFollowUpMethodLabel(row.paymentMethod), row.moneyStatusLabel.trim()),
  },
  customer: { header: 'Customer', value: customerNameOf },
  institution: { header: 'Organization', value: (row) => row.institutionName?.trim() || 'N/A' },
  salesperson: { header: 'Salesperson', value: (row) => saleOriginPersonLabel(row.cashierName, row.origin) },
  delivery: { header: 'Delivery', value: (row) => formatStoreDate(row.expectedDeliveryAt, timezone), nowrap: true },
  items: { header: 'Items', value: (row) => `${row.itemCount}x`, align: 'right' },
  total: { header: 'Amount', value: (row) => formatCurrency(row.totalCents, currencyCode), align: 'right' },
});

export interface SalesListPrintInput {
  columns: readonly HistoryColumnKey[];
  groups: readonly DateGroupedEntry<OrderReportRow>[];
  currencyCode: string;
  timezone: string;
  dateLabel: string;
  generatedAtLabel: string;
  /** What narrows the list; a pair without a value is left out. */
  filters?: readonly (readonly [label: string, values: readonly string[] | undefined])[];
}

/**
 * Relies on the order of the entries: a sale belongs to the last header before it. Sales ahead of
 * any header open a section with a null title, and a header without sales still leaves an empty
 * section.
 */
function sectionsFromGroups(groups: SalesListPrintInput['groups']) {
  const sections: { title: string | null; rows: OrderReportRow[] }[] = [];
  for (const entry of groups) {
    if (entry.type === 'header') sections.push({ title: entry.title, rows: [] });
    else if (sections.length === 0) sections.push({ title: null, rows: [entry.item] });
    else sections.at(-1)?.rows.push(entry.item);
  }
  return sections;
}

function buildSalesListPrintBody({ columns, groups, currencyCode, timezone }: SalesListPrintInput): string {
  const known = salesListColumns(currencyCode, timezone);
  // Sales of 5000 and a cancelled 3000 give a sum of 5000 beside a count of 2, although the Amount
  // column still shows the 3000.
  const moneyOf = (rows: OrderReportRow[]) => escapeHtml(formatCurrency(sumCents(rows, standingCentsOf), currencyCode));
  const sections = sectionsFromGroups(groups);
  const tables = sections.map(({ title, rows }) => {
    // The caller's list of keys decides which columns appear and in what order.
    const table = buildTableHtml(
      columns.map((key) => known[key]),
      rows,
    );
    // Without a title there is no heading to hold a subtotal, so the table stands alone. The test
    // is for null, so an empty title would still get its heading.
    if (title === null) return table;
    return `<div class="section"><h2>${escapeHtml(title)}</h2><p class="meta">${moneyOf(rows)} (${rows.length})</p>${table}</div>`;
  });
  // Taken from the sections rather than from the entries, which leaves the headers out of the
  // count.
  const all = sections.flatMap(({ rows }) => rows);
  return `${tables.join('')}<div class="totals"><span>Total (${all.length})</span><strong>${moneyOf(all)}</strong></div>`;
}

export function buildSalesListPrintHtml(input: SalesListPrintInput): string {
  // Values are trimmed and blank ones dropped before the pair is judged, so a pair holding only
  // blanks disappears as well: " Paid " and "" give "Paid".
  const meta = (input.filters ?? []).flatMap(([label, values = []]): MetaPair[] => {
    const text = values.flatMap((value) => value.trim() || []).join(', ');
    return text ? [[label, text]] : [];
  });
  const period = input.dateLabel.trim();
  // A blank period leaves no stray full stop: the line then starts at "Generated".
  const subtitle = `${period && `${period}. `}Generated ${input.generatedAtLabel}.`;
  return wrapReportHtml('Sales', subtitle, buildSalesListPrintBody(input), {
    orientation: 'landscape',
    meta,
    footerLabel: 'Sales',
  });
}
