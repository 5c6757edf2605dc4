/*
 * Turns a fiscal inbox into one ordered list of entries and, from that list, a printable report.
 * The inbox screen uses the same entries, title and empty text, so page and print agree on order
 * and wording.
 */
import { formatReportDateTime } from '@/lib/dates/report-date-time';
import { buildStandardReportHtml } from '@/lib/documents/report-page';
import {
  FISCAL_INBOX_BOOKS_DISCLAIMER,
  type FiscalInbox,
  fiscalChannelLabel,
  fiscalDocTypeLabel,
  fiscalModeLabel,
  fiscalNeedsYouLabel,
} from '@/lib/fiscal/inbox';
import { formatCurrency } from '@/lib/money';

export const INBOX_TITLE = 'Fiscal inbox';
/**
 * Serves as queue name, heading and summary label at once.
 */
const NEEDS_YOU = 'Needs you';
/**
 * Exported because the screen compares an entry's queue with it to tell which documents are in
 * flight.
 */
export const IN_FLIGHT = 'In flight';

export const emptyInboxText = ({ enabled }: FiscalInbox): string =>
  enabled ? 'Fiscal inbox is clear.' : 'EVAT is off.';

/** Those that need somebody first. */
export const inboxEntries = (inbox: FiscalInbox) => [
  ...inbox.needs_you.map((event) => ({ event, queue: NEEDS_YOU, status: fiscalNeedsYouLabel(event) })),
  ...inbox.in_flight.map((event) => ({ event, queue: IN_FLIGHT, status: event.status })),
];

/**
 * Derived from the function, so a field added to the entries reaches the report's columns without
 * a second declaration.
 */
export type InboxEntry = ReturnType<typeof inboxEntries>[number];

export function buildInboxReportHtml(
  inbox: FiscalInbox,
  outlet: { name?: string | null; currency_code?: string | null },
) {
  // Takes cents and binds the outlet's currency, so that the sums in the report cannot differ in
  // currency.
  const money = (cents: number) => formatCurrency(cents, outlet.currency_code);
  const picture = inbox.tax_picture;
  // The summary counts come from the two queues, and the rows from both joined: 2 and 3 documents
  // give cards of 2 and 3 above 5 rows. A missing or empty invoice number prints as still being
  // allocated. For documents in flight the status column holds the raw status, for the others the
  // label of what is needed.
  return buildStandardReportHtml<InboxEntry>({
    title: INBOX_TITLE,
    subtitle: outlet.name ?? '',
    orientation: 'portrait',
    meta: [
      ['Mode', fiscalModeLabel(inbox.mode)],
      ['Sales collected', money(picture.collected_cents)],
      ['Net collected', money(picture.net_collected_cents)],
      ['Stamped', money(picture.stamped_cents)],
      ['Unstamped remainder', money(picture.unstamped_cents)],
    ],
    summaryCards: [
      { label: NEEDS_YOU, value: String(inbox.needs_you.length) },
      { label: IN_FLIGHT, value: String(inbox.in_flight.length) },
    ],
    columns: [
      { header: 'Queue', value: ({ queue }) => queue },
      { header: 'Document', value: ({ event }) => fiscalDocTypeLabel(event.doc_type) },
      { header: 'Invoice #', value: ({ event }) => event.invoice_number || 'Allocating…' },
      { header: 'Channel', value: ({ event }) => fiscalChannelLabel(event.channel) },
      { header: 'Status', value: ({ status }) => status },
      { header: 'Created', value: ({ event }) => formatReportDateTime(event.created_at) },
    ],
    rows: inboxEntries(inbox),
    emptyText: emptyInboxText(inbox),
    footerNote: FISCAL_INBOX_BOOKS_DISCLAIMER,
  });
}
