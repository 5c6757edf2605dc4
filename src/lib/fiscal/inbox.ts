/**
 * Prepares the list of fiscal documents that need attention or are still under way, with the money
 * collected set against the money stamped. `fiscalNeedsYouReason` settles why an event is listed,
 * and both its label and its buttons follow from that answer, while the tone reads the raw fields
 * by its own order. Inboxes of several outlets are merged into one of the same shape, whose totals
 * are worked out afresh by `taxPictureOf`. The remaining functions supply wording and links for
 * the screens and the till.
 */
export const FISCAL_INBOX_REPORT_ID = 'fiscal_inbox';
export const FISCAL_INBOX_HREF = `/merchant/reports/${FISCAL_INBOX_REPORT_ID}` as const;
export const FISCAL_INBOX_STALE_HOURS = 4;
export const FISCAL_INBOX_SETUP_TAB = 'tax';
export const FISCAL_INBOX_SIMULATOR_BANNER = 'Simulator — not a GRA invoice';
export const FISCAL_INBOX_BOOKS_DISCLAIMER = 'Our books versus stamps. This is not a GRA assessment.';

type MaybeText = string | null | undefined;

export interface FiscalInboxEvent {
  id: string;
  doc_type?: MaybeText;
  invoice_number?: MaybeText;
  channel?: MaybeText;
  status: string;
  needs_you_reason?: MaybeText;
  reprint_needed?: boolean;
  mode?: MaybeText;
  created_at?: MaybeText;
  last_error?: MaybeText;
}

/** Money collected against money stamped. */
export interface FiscalTaxPicture {
  collected_cents: number;
  refunds_cents: number;
  credit_notes_cents: number;
  net_collected_cents: number;
  stamped_cents: number;
  unstamped_cents: number;
}

export interface FiscalInbox {
  /** Of several outlets it may be "mixed". */
  mode: string | null;
  enabled: boolean;
  needs_you: FiscalInboxEvent[];
  in_flight: FiscalInboxEvent[];
  tax_picture: FiscalTaxPicture;
}

export type FiscalInboxAction = 'retry' | 'callback' | 'reprint_done';

/**
 * Builds a lookup that answers unknown, null and missing keys with `otherwise`. A Map holds just
 * the table's own entries, so a key like "constructor" finds nothing inherited.
 */
function labels(table: Record<string, string>, otherwise: string) {
  const known = new Map<MaybeText, string>(Object.entries(table));
  return (key: MaybeText) => known.get(key) ?? otherwise;
}

export const fiscalDocTypeLabel = labels({ refund: 'Refund', credit_note: 'Credit note' }, 'Sale');

export const fiscalModeLabel = labels(
  { simulator: 'Simulator', sandbox: 'GRA sandbox', live: 'Live', mixed: 'Mixed modes' },
  'EVAT off',
);

const reasonLabel = labels(
  {
    failed: 'Stamp failed',
    callback_needed: 'Callback needed',
    reprint_needed: 'Reprint stamped slip',
    stale: 'Pending too long',
  },
  'Needs you',
);

/**
 * A missing channel counts as the till. The patterns match the whole word in any case, and an
 * unknown channel is shown as it came.
 */
export function fiscalChannelLabel(channel: MaybeText): string {
  if (!channel || /^(till|in_store)$/i.test(channel)) return 'Till';
  if (/^(field|agent|van)$/i.test(channel)) return 'Field';
  return /^(marketplace|online(_b2[bc])?)$/i.test(channel) ? 'Marketplace' : channel;
}

/**
 * A reason given with the event wins, then a failed or callback status, and only then the reprint
 * flag. So a failed event that also needs a reprint reads as failed. An event still queued or sent
 * becomes "stale" without a look at its age; callers decide which events to ask about.
 */
export function fiscalNeedsYouReason({ needs_you_reason, status, reprint_needed }: FiscalInboxEvent): string | null {
  if (needs_you_reason) return needs_you_reason;
  if (status === 'failed' || status === 'callback_needed') return status;
  if (reprint_needed) return 'reprint_needed';
  return status === 'queued' || status === 'sent' ? 'stale' : null;
}

export const fiscalNeedsYouLabel = (event: FiscalInboxEvent): string => reasonLabel(fiscalNeedsYouReason(event));

/**
 * The most serious state wins, whether the status or the reason names it: a stamped event that
 * still needs a reprint is "primary", not "success".
 */
export function fiscalEventTone({ status, needs_you_reason, reprint_needed }: FiscalInboxEvent) {
  const says = (word: string) => status === word || needs_you_reason === word;
  if (says('failed')) return 'danger';
  if (says('callback_needed')) return 'warning';
  if (reprint_needed || says('reprint_needed')) return 'primary';
  return status === 'stamped' ? 'success' : 'neutral';
}

export function fiscalInboxActions(event: FiscalInboxEvent, canAct: boolean): FiscalInboxAction[] {
  if (!canAct) return [];
  const reason = fiscalNeedsYouReason(event);
  // "stale" alone doesn't say what to do, so the status decides: a queued document is sent again,
  // and for one already sent the callback is fetched.
  const stuckAt = reason === 'stale' ? event.status : null;
  const actions: FiscalInboxAction[] = [];
  if (reason === 'failed' || stuckAt === 'queued') actions.push('retry');
  if (reason === 'callback_needed' || stuckAt === 'sent') actions.push('callback');
  // Checked apart from the reason, so this can join another action: a failed event with the flag
  // set offers both "retry" and "reprint_done".
  if (reason === 'reprint_needed' || event.reprint_needed) actions.push('reprint_done');
  return actions;
}

export const isSimulatorInbox = (inbox?: FiscalInbox | null): boolean => inbox?.mode === 'simulator';

export const fiscalOutletSetupHref = (storeId: string): string =>
  `/merchant/outlets?storeId=${encodeURIComponent(storeId)}&tab=${FISCAL_INBOX_SETUP_TAB}`;

/**
 * Derives the two dependent figures, so they can't drift from the sums. With 120 collected, 20
 * refunded and 150 stamped, the net is 100 and the unstamped amount 0, because an excess of stamps
 * is not shown as a negative shortfall.
 */
export function taxPictureOf(sums: Omit<FiscalTaxPicture, 'net_collected_cents' | 'unstamped_cents'>) {
  const net = sums.collected_cents - sums.refunds_cents - sums.credit_notes_cents;
  return { ...sums, net_collected_cents: net, unstamped_cents: Math.max(0, net - sums.stamped_cents) };
}

export const emptyTaxPicture = (): FiscalTaxPicture =>
  taxPictureOf({ collected_cents: 0, refunds_cents: 0, credit_notes_cents: 0, stamped_cents: 0 });

/**
 * Dates are compared as text, which follows time only while they share one ISO-like format. An
 * event without a date counts as the empty text and sorts last.
 */
function newestFirst(first: FiscalInboxEvent, second: FiscalInboxEvent): number {
  const [a, b] = [first.created_at ?? '', second.created_at ?? ''];
  return Number(a < b) - Number(a > b);
}

export function mergeFiscalInboxes(inboxes: readonly FiscalInbox[]): FiscalInbox {
  // Outlets without a mode don't count, so one live outlet beside one with null is still "live".
  // With no mode at all the result is null.
  const modes = [...new Set(inboxes.map(({ mode }) => mode).filter(Boolean))];
  const sum = (field: keyof FiscalTaxPicture) => inboxes.reduce((all, inbox) => all + inbox.tax_picture[field], 0);
  // `flatMap` makes new arrays, so sorting leaves the outlets' own lists in their order. Only the
  // four basic sums are added up; the net and the shortfall are derived from the totals, which
  // lets one outlet's surplus offset another's gap.
  return {
    mode: modes.length > 1 ? 'mixed' : (modes[0] ?? null),
    enabled: inboxes.some(({ enabled }) => enabled),
    needs_you: inboxes.flatMap((inbox) => inbox.needs_you).sort(newestFirst),
    in_flight: inboxes.flatMap((inbox) => inbox.in_flight).sort(newestFirst),
    tax_picture: taxPictureOf({
      collected_cents: sum('collected_cents'),
      refunds_cents: sum('refunds_cents'),
      credit_notes_cents: sum('credit_notes_cents'),
      stamped_cents: sum('stamped_cents'),
    }),
  };
}

export function tillFiscalFailedInboxHint(till: { failedCount: number; canOpenFiscalInbox: boolean }): string | null {
  if (till.failedCount <= 0) return null;
  return till.canOpenFiscalInbox ? 'Open the fiscal inbox for details.' : 'Ask the owner to check the Fiscal inbox.';
}

export const tillFiscalInboxLinkVisible = (canOpenFiscalInbox: boolean, failedCount: number): boolean =>
  canOpenFiscalInbox && failedCount > 0;

/**
 * The first match wins, so the order matters: "GRA_EVAT_TIMEOUT:901" must meet the 901 pattern
 * before the one for timeouts.
 */
const PLAIN_ERRORS: readonly [RegExp, string][] = [
  [/GRA_EVAT_RATE_LIMITED|E990/i, 'GRA is busy. It will try again automatically.'],
  [/GRA_EVAT_FORBIDDEN|:901|901$/i, "GRA rejected the security key. Check the outlet's E-VAT settings."],
  [/NOT.?FOUND/i, 'GRA could not find this invoice yet. Try Fetch callback or retry.'],
  [/GRA_EVAT_NETWORK|TIMEOUT/i, 'GRA did not answer in time. The till will keep trying.'],
];

export function formatFiscalErrorPlain(lastError: MaybeText): string | null {
  const text = lastError?.trim();
  if (!text) return null;
  const known = PLAIN_ERRORS.find(([pattern]) => pattern.test(text));
  // Unknown errors show the part before the first colon, "E42" for "E42:levy". If nothing stands
  // before it, the whole text is shown.
  return known?.[1] ?? `GRA could not stamp this sale (${text.split(':')[0] || text}).`;
}
