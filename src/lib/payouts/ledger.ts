/*
 * Merges orders and account collections into one list of rows, each in one of four states, and
 * derives the page's figures, cards, filters and captions from it. buildPayoutLedgerRows comes
 * first; the filters and sums take its rows. Money that left is counted from activity events
 * instead, because rows tell the present state and not when a transfer was made. The later part
 * turns the payout summary into a notice and reads from the events which payments failed last and
 * which payouts are unfinished. No function keeps state or changes the lists it is given.
 */
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { textSearch } from '@/lib/values/fold';
import { wordOf } from '@/lib/values/words';
import { type PayoutErrorAction, type PayoutSummary, payoutErrorCopy } from './batch-words';
import { type EscrowActivityEvent, escrowActivityLabel, isPaidOutEvent, sentCentsFromActivity } from './history';
import { OPEN_ESCROW_STATUSES, payoutOpenBucket } from './open-money';
import {
  canPayOutPosEscrowRow,
  type EscrowPayoutRow,
  isCollectEscrowRow,
  PAYOUT_ACCOUNT_BALANCE_LABEL,
  PAYOUT_PAID_OUT_LABEL,
  PAYOUT_PROCESSING_LABEL,
} from './payout-rows';

// Every payment that the server holds, has held or has paid out for an outlet, in one list.

export interface LedgerItem {
  id: string;
  productName: string;
  quantity: number;
  selectedQuantity?: number | null;
  selectedUomAbbreviation?: string | null;
  selectedUomName?: string | null;
  subtotalCents: number;
}

/** A sale of the order report, or a collection made to look like one. */
export interface EscrowLedgerRecord extends EscrowPayoutRow {
  customerName?: string | null;
  totalCents: number;
  /**
   * Null means that no separate share is known; the row's net is then the whole total.
   */
  marketplaceNetPayoutCents?: number | null;
  /**
   * The part of the total settled by credit; cameInCents takes it off the gross.
   */
  creditAppliedCents?: number | null;
  orderDate: string;
  items: readonly LedgerItem[];
}

/** Money taken on an account through the server. */
export interface CollectedPayment {
  payment_ref: string;
  amount_cents: number;
  customer_name?: string | null;
  escrow_status?: string | null;
  payout_status?: string | null;
  created_at?: string | null;
  updated_at?: string | null;
}

/**
 * 'paid' is what remains when a payment has no open bucket; the other three match the buckets one
 * to one through STATES.
 */
type PayoutLedgerState = 'review' | 'in_progress' | 'held' | 'paid';

export interface PayoutLedgerRow {
  id: string;
  kind: 'goods' | 'collect';
  reference: string;
  customerName: string;
  grossCents: number;
  /** What the outlet gets. */
  netCents: number;
  state: PayoutLedgerState;
  stateLabel: string;
  /**
   * The status after wordOf, ready for comparison; `record` still has it as it came.
   */
  escrowStatus: string;
  dateIso: string;
  items: readonly LedgerItem[];
  saleChannel: string;
  /**
   * Kept whole because the retry test and cameInCents need fields that the row doesn't carry.
   */
  record: EscrowLedgerRecord;
}

export const PAYOUT_LEDGER_FILTERS = ['all', 'came_in', 'paid_out', 'held', 'in_progress', 'review'] as const;
/** They show the money of this moment, whatever the period. */
export const PAYOUT_OPEN_FILTERS = ['held', 'in_progress', 'review', 'available', 'retry_failed'] as const;
export type PayoutLedgerFilter = (typeof PAYOUT_LEDGER_FILTERS)[number] | (typeof PAYOUT_OPEN_FILTERS)[number];

/**
 * Money that was released came in as well, so this is the open statuses and that one more.
 */
export const PAYOUT_CAME_IN_ESCROW_STATUSES = [...OPEN_ESCROW_STATUSES, 'released'];

/** Both ends belong to it; null leaves one open. */
export interface PayoutRange {
  start: string | null;
  end: string | null;
}

export interface Sum {
  cents: number;
  count: number;
}

/**
 * `retryableFailed` has no state of its own: it counts those rows in review that can be sent
 * again.
 */
export interface PayoutCards {
  cameIn: Sum;
  /** Null where the activity wasn't asked for. */
  sent: Sum | null;
  held: Sum;
  retryableFailed: Sum;
  inProgress: Sum;
}

/**
 * For an id such as "a1b2c3d4-e5f6" this is "A1B2C3D4". It is for reading: two ids may share it,
 * so don't use it as a key.
 */
export const shortPayoutReference = (id: string): string => id.slice(0, 8).toUpperCase();

const cameIn = (escrowStatus: unknown) => PAYOUT_CAME_IN_ESCROW_STATUSES.includes(wordOf(escrowStatus));

export const isPayoutLedgerMember = (record: EscrowLedgerRecord): boolean =>
  cameIn(record.escrowStatus) || payoutOpenBucket(record) !== null;

const STATES = { review: 'review', progress: 'in_progress', held: 'held' } as const;

/**
 * No open bucket reads as 'paid', also for a record that never belonged to the ledger. Ask
 * isPayoutLedgerMember first, as buildPayoutLedgerRows does.
 */
export function payoutLedgerState(record: EscrowLedgerRecord): PayoutLedgerState {
  const bucket = payoutOpenBucket(record);
  return bucket ? STATES[bucket] : 'paid';
}

/**
 * Three states have one label each. Review is split further, and a dispute is named before a
 * failure, so a disputed payment whose payout failed reads "Disputed".
 */
function stateLabelOf(record: EscrowLedgerRecord, state: PayoutLedgerState): string {
  if (state === 'in_progress') return PAYOUT_PROCESSING_LABEL;
  if (state === 'held') return PAYOUT_ACCOUNT_BALANCE_LABEL;
  if (state === 'paid') return PAYOUT_PAID_OUT_LABEL;
  if (wordOf(record.escrowStatus) === 'disputed') return 'Disputed';
  // Either status can tell of the failure, so both are asked.
  const failed = wordOf(record.escrowStatus) === 'release_failed' || wordOf(record.payoutStatus) === 'failed';
  return failed ? 'Failed' : 'Needs review';
}

/**
 * Collections keep their whole id as reference, since that is the payment reference, and they list
 * no items. An empty customer name gets a general one by kind.
 */
function toLedgerRow(record: EscrowLedgerRecord): PayoutLedgerRow {
  const kind = isCollectEscrowRow(record) ? 'collect' : 'goods';
  const state = payoutLedgerState(record);
  return {
    id: record.id,
    kind,
    reference: kind === 'collect' ? record.id : shortPayoutReference(record.id),
    customerName: record.customerName || (kind === 'collect' ? 'Account collect' : 'Walk-in customer'),
    grossCents: record.totalCents,
    netCents: record.marketplaceNetPayoutCents ?? record.totalCents,
    state,
    stateLabel: stateLabelOf(record, state),
    escrowStatus: wordOf(record.escrowStatus),
    dateIso: record.orderDate,
    items: kind === 'collect' ? [] : record.items,
    saleChannel: record.saleChannel ?? '',
    record,
  };
}

export function buildPayoutLedgerRows(
  orders: readonly EscrowLedgerRecord[],
  collections: readonly EscrowLedgerRecord[],
): PayoutLedgerRow[] {
  const byId = new Map<string, EscrowLedgerRecord>();
  // The first record of an id stays, and orders go before collections, so a payment found in both
  // is counted once, with the order's fields. Membership is tested after this, so a collection
  // can't take the place of an order with the same id that was left out.
  for (const record of [...orders, ...collections]) if (!byId.has(record.id)) byId.set(record.id, record);
  return [...byId.values()].filter(isPayoutLedgerMember).map(toLedgerRow);
}

/**
 * Gives a collection the fields of a sale so that both take the same path. The payment reference
 * serves as id, and the share equals the whole amount. Missing statuses are taken as held. Without
 * any date it gets the start of 1970, which can be parsed but lies outside any recent period.
 */
export const collectPaymentsToRecords = (payments: readonly CollectedPayment[]): EscrowLedgerRecord[] =>
  payments.map((payment) => ({
    id: payment.payment_ref,
    saleChannel: 'pos',
    customerName: payment.customer_name || null,
    moneyStatusLabel: 'Held for you',
    escrowStatus: payment.escrow_status || 'held_in_escrow',
    payoutStatus: payment.payout_status || 'held',
    escrowHoldReason: null,
    totalCents: payment.amount_cents,
    marketplaceNetPayoutCents: payment.amount_cents,
    creditAppliedCents: 0,
    orderDate: payment.created_at || payment.updated_at || new Date(0).toISOString(),
    items: [],
    metadata: { account_collect: true, payment_only: true, collect_escrow: true, payment_ref: payment.payment_ref },
  }));

/** A transfer that failed and can be made again. */
export const isRetryableFailedPayout = ({ state, record }: PayoutLedgerRow): boolean =>
  state === 'review' && canPayOutPosEscrowRow(record);

export function isInPayoutRange(iso: string | null | undefined, { start, end }: PayoutRange): boolean {
  // Without bounds everything belongs, even a row that has no date.
  if (!start && !end) return true;
  const at = iso ? Date.parse(iso) : Number.NaN;
  // With a bound set, a date that is missing or can't be read is out. Both comparisons include the
  // bound itself, so an event at the very moment of `end` still counts.
  return !Number.isNaN(at) && (!start || at >= Date.parse(start)) && (!end || at <= Date.parse(end));
}

export function payoutRowMatchesSearch(row: PayoutLedgerRow, search: string): boolean {
  // The number as a receipt shows it, so that a search typed from paper finds the row.
  const onReceipt = `#${formatShortOrderReference(row.id)}`;
  return [row.customerName, row.reference, row.stateLabel, onReceipt].some(textSearch(search));
}

/**
 * The record type demands an entry for every filter name, so a new name won't compile without its
 * test and caption. Captions that end in a comma and a space are completed by payoutLedgerCaption
 * with the period; those of open filters stand alone.
 */
const FILTERS: Record<PayoutLedgerFilter, { keeps: (row: PayoutLedgerRow) => boolean; caption: string }> = {
  all: { keeps: () => true, caption: 'All payments and collections, ' },
  came_in: { keeps: ({ escrowStatus }) => cameIn(escrowStatus), caption: 'Money that came in, ' },
  paid_out: { keeps: ({ state }) => state === 'paid', caption: 'Paid out in, ' },
  available: {
    // Joins money that was never sent with failed transfers that can be repeated; other rows in
    // review stay out.
    keeps: (row) => row.state === 'held' || isRetryableFailedPayout(row),
    caption: 'Money you can send, now',
  },
  retry_failed: { keeps: isRetryableFailedPayout, caption: 'Failed payouts you can send again' },
  held: { keeps: ({ state }) => state === 'held', caption: 'In your account, now' },
  in_progress: { keeps: ({ state }) => state === 'in_progress', caption: 'Processing payouts, now' },
  review: { keeps: ({ state }) => state === 'review', caption: 'Disputed, failed, and held-back items, now' },
};

/**
 * Tells whether a filter ignores the period. Both the rows and the caption ask here, so they can't
 * disagree on it.
 */
const isOpenFilter = (filter: PayoutLedgerFilter) => PAYOUT_OPEN_FILTERS.some((open) => open === filter);

/**
 * A payment held since last year still shows under 'held' when the period is this week, but not
 * under 'came_in'.
 */
export const filterLedgerRows = (
  rows: readonly PayoutLedgerRow[],
  filter: PayoutLedgerFilter,
  range: PayoutRange,
): PayoutLedgerRow[] =>
  rows.filter((row) => FILTERS[filter].keeps(row) && (isOpenFilter(filter) || isInPayoutRange(row.dateIso, range)));

export const payoutLedgerCaption = (filter: PayoutLedgerFilter, periodLabel: string): string =>
  `${FILTERS[filter].caption}${isOpenFilter(filter) ? '' : periodLabel}`;

/** What was paid in. The share of an online sale is less by the marketplace's fee, which was paid in as well. */
function cameInCents({ grossCents, netCents, saleChannel, record }: PayoutLedgerRow): number {
  const isOnline = wordOf(saleChannel).startsWith('marketplace');
  // Away from the marketplace a known share is what came in: 900 of a gross 1000 counts as 900.
  // Online the gross counts, less credit.
  if (!isOnline && record.marketplaceNetPayoutCents != null) return netCents;
  // With a gross of 1000 and 200 of credit, 800 came in. Credit that is missing, unreadable or
  // below zero takes off nothing, and credit above the gross can't push the sum below 0.
  return Math.max(0, grossCents - Math.max(0, Math.round(Number(record.creditAppliedCents) || 0)));
}

/**
 * Adds the outlet's share unless another measure is given; the came-in figures pass cameInCents.
 */
function sumOf(rows: readonly PayoutLedgerRow[], centsOf = ({ netCents }: PayoutLedgerRow) => netCents): Sum {
  return { cents: rows.reduce((sum, row) => sum + centsOf(row), 0), count: rows.length };
}

const inState = (rows: readonly PayoutLedgerRow[], wanted: PayoutLedgerState) =>
  rows.filter(({ state }) => state === wanted);

export function payoutHeaderFigures(given: {
  rows: readonly PayoutLedgerRow[];
  range: PayoutRange;
  search?: string;
  activityRows?: readonly EscrowActivityEvent[];
}): { accountCents: number; processingCents: number; cameInCents: number; paidOutCents: number | null } {
  // Two of the figures ignore search and period: the account and the payouts in process describe
  // this moment. Money that came in and money paid out follow both.
  const { rows, range, search = '', activityRows } = given;
  const hasText = textSearch(search);
  const found = rows.filter((row) => payoutRowMatchesSearch(row, search));
  // Holds ids and short references, because an event may name its payment by either.
  const names = new Set(found.flatMap(({ id, reference }) => [id, reference]));
  // An event is found by its own text or by belonging to a found row. The second way lets a search
  // for a customer's name reach payouts whose events don't mention the customer.
  const isFound = ({ summary, paymentRef, saleId }: EscrowActivityEvent) =>
    hasText([summary, paymentRef, saleId].filter(Boolean).join(' ')) ||
    [saleId, paymentRef].some((name) => name !== null && names.has(name));
  // Without activity the paid-out figure is null, meaning not known, which differs from a 0 for
  // nothing paid.
  return {
    accountCents: sumOf(inState(rows, 'held')).cents,
    processingCents: sumOf(inState(rows, 'in_progress')).cents,
    cameInCents: sumOf(filterLedgerRows(found, 'came_in', range), cameInCents).cents,
    paidOutCents: activityRows
      ? sentCentsFromActivity(activityRows.filter((event) => isInPayoutRange(event.createdAt, range) && isFound(event)))
      : null,
  };
}

export function buildPayoutCards(given: {
  rows: readonly PayoutLedgerRow[];
  range: PayoutRange;
  activityRows?: readonly EscrowActivityEvent[];
}): PayoutCards {
  const { rows, range, activityRows } = given;
  // Narrowed to paid-out events before counting, so that `count` covers the same events as the
  // sum.
  const sent = activityRows?.filter((event) => isPaidOutEvent(event) && isInPayoutRange(event.createdAt, range));
  return {
    cameIn: sumOf(filterLedgerRows(rows, 'came_in', range), cameInCents),
    sent: sent ? { cents: sentCentsFromActivity(sent), count: sent.length } : null,
    held: sumOf(inState(rows, 'held')),
    retryableFailed: sumOf(rows.filter(isRetryableFailedPayout)),
    inProgress: sumOf(inState(rows, 'in_progress')),
  };
}

export function payoutAvailableCaptionParts(given: {
  readyCents: number;
  failedCents: number;
  readyText: string;
  failedText: string;
}): { leading: string; failedLabel: string } | null {
  // Nothing failed, so there is nothing to split and the plain caption will do. With failures but
  // nothing ready, `leading` is empty and the failed part stands alone.
  if (given.failedCents <= 0) return null;
  return {
    leading: given.readyCents > 0 ? `${given.readyText} ready · ` : '',
    failedLabel: `${given.failedText} failed`,
  };
}

export const payoutPeriodSummaryText = (given: { periodLabel: string; cameInText: string; paidOutText: string }) =>
  `${given.periodLabel.trim() || 'This period'}: ${given.cameInText} Came In • ${given.paidOutText} Paid Out`;

/**
 * Reads the view from an address, where a repeated parameter comes as a list; the first one
 * counts. 'failed' opens the review filter, and any value not named here shows everything.
 */
export function payoutOverviewFilterFromView(view: string | string[] | null | undefined): PayoutLedgerFilter {
  const wanted = Array.isArray(view) ? view[0] : view;
  if (wanted === 'came_in' || wanted === 'held' || wanted === 'in_progress') return wanted;
  return wanted === 'review' || wanted === 'failed' ? 'review' : 'all';
}

export interface PayoutReadiness {
  tone: 'warning' | 'info' | 'danger';
  title: string;
  message: string;
  action: Extract<PayoutErrorAction, 'open_payout_number' | 'open_verification'> | null;
  actionLabel: string | null;
}

/**
 * Leaves action and label null for notices that the outlet can't settle with a button.
 */
const notice = (
  tone: PayoutReadiness['tone'],
  title: string,
  message: string,
  action: PayoutReadiness['action'] = null,
  actionLabel: string | null = null,
): PayoutReadiness => ({ tone, title, message, action, actionLabel });

/** What keeps an outlet from being paid, or null. */
export function payoutReadiness(summary: PayoutSummary | null | undefined): PayoutReadiness | null {
  // Null here means that nothing is known yet, and it looks the same to the caller as no obstacle.
  if (!summary) return null;
  const { payout_number: number, gate } = summary;
  // The tests run from the number's own status to the gate, and the first that fits is the one
  // shown. An outlet with neither a number nor verification is asked for the number first.
  if (number.status === 'missing')
    return notice(
      'warning',
      'Add a payout number',
      'Add the MoMo number your payouts should go to.',
      'open_payout_number',
      'Set payout number',
    );
  if (number.status === 'pending')
    return notice('info', 'Payout number is being checked', 'You can pay out once it is approved.');
  if (number.status === 'rejected')
    return notice(
      'danger',
      'Payout number was not approved',
      'Check the number and name, then save it again.',
      'open_payout_number',
      'Update payout number',
    );
  // A hold can show on the number or at the gate; both lead to the same notice.
  if (number.status === 'held' || gate.code === 'payout_hold')
    return notice('warning', 'Payouts are paused', 'Payouts are paused for this shop. Contact support.');
  if (gate.code === 'merchant_kyc_required')
    return notice(
      'warning',
      'Finish business verification',
      'Finish business verification before paying out.',
      'open_verification',
      'Finish verification',
    );
  if (gate.code === 'payout_profile')
    return notice(
      'warning',
      'Payout number needs attention',
      'Check the payout number and network.',
      'open_payout_number',
      'Update payout number',
    );
  // `gate.ok` isn't read here: a closed gate with any other code gives no notice, though
  // canPayOutAll still keeps its button disabled.
  return null;
}

export interface PayoutFailureNote {
  error_code: string | null;
  provider_error: string | null;
}

/**
 * In milliseconds. A missing or unreadable time becomes 0, so such an event sorts before all dated
 * ones instead of upsetting the order with NaN.
 */
const momentOf = ({ createdAt }: EscrowActivityEvent) => (createdAt && Date.parse(createdAt)) || 0;

/** The payments that an event is about. */
const paymentsOf = ({ items, saleId, paymentRef }: EscrowActivityEvent) =>
  [...items.map(({ id }) => id), saleId, paymentRef].filter((id) => id !== null);

/** Why the last transfer of each payment failed, unless it went through since. */
export function latestFailureByItem(events: readonly EscrowActivityEvent[]): Map<string, PayoutFailureNote> {
  const notes = new Map<string, PayoutFailureNote>();
  // From oldest to newest, so that each event overrides what came before: a failure at 10:00 and a
  // success at 10:05 leave no note, the reverse order leaves one. toSorted works on a copy, and
  // events of the same moment keep their given order.
  for (const event of events.toSorted((a, b) => momentOf(a) - momentOf(b))) {
    const type = event.eventType.toLowerCase();
    // Skipped before the test for "fail": a refund that failed says nothing about the transfer to
    // the outlet.
    if (/revers|refund/.test(type)) continue;
    for (const id of paymentsOf(event)) {
      // One event may set the same note under item ids, sale id and payment reference, so a row
      // can be looked up by whichever it has.
      if (type.includes('fail')) notes.set(id, { error_code: event.errorCode, provider_error: event.providerError });
      else if (/paid|released|succeeded/.test(type)) notes.delete(id);
    }
  }
  return notes;
}

/**
 * Labels of escrowActivityLabel, compared as text; they must be spelled as in the history's
 * tables.
 */
const UNDER_WAY = ['Queued', 'Processing'];
const ENDED = ['Paid', 'Failed', 'Reversed', 'Held back'];

/** The events of payouts of which no later one tells the end. */
export function payoutEventsUnderWay(events: readonly EscrowActivityEvent[]): Set<EscrowActivityEvent> {
  const endedAt = new Map<string, number>();
  for (const event of events) {
    if (!ENDED.includes(escrowActivityLabel(event.eventType))) continue;
    // Keeps the latest end of each payment, whatever order the events come in.
    for (const id of paymentsOf(event)) endedAt.set(id, Math.max(momentOf(event), endedAt.get(id) ?? 0));
  }
  // An event is open when each of its payments ended before it or not at all. Queued at 100 and
  // paid at 200 is closed; queued again at 300 is open. An end at the same moment closes it, and
  // for a batch one payment with a later end is enough. The -1 lets an undated event, at moment 0,
  // stay open when no end is known.
  const isOpen = (event: EscrowActivityEvent) =>
    UNDER_WAY.includes(escrowActivityLabel(event.eventType)) &&
    paymentsOf(event).every((id) => (endedAt.get(id) ?? -1) < momentOf(event));
  // Holds the event objects themselves, so ask it with the same objects that were passed in, not
  // with copies.
  return new Set(events.filter(isOpen));
}

export function rowFailureText(note: PayoutFailureNote | null | undefined): string {
  const copy = note?.error_code ? payoutErrorCopy(note.error_code) : null;
  // The action 'none' marks a code without copy of its own, whose general title would tell nothing
  // here. The provider's own words aren't shown; they just prove that there was a failure.
  if (copy && copy.action !== 'none') return copy.title;
  return note?.provider_error ? 'Did not go through' : '';
}

export const selectAllLabel = (shown: number): string => (shown === 0 ? 'Select all' : `Select ${shown} shown`);

/**
 * `netCents` wins even when it is 0; `amountCents` steps in where it is absent, and an item with
 * neither adds 0.
 */
export const selectedNetCents = (items: readonly { netCents?: number; amountCents?: number }[]): number =>
  items.reduce((sum, { netCents, amountCents = 0 }) => sum + (netCents ?? amountCents), 0);

/**
 * With nothing selected the label leaves out the amount, so it never offers to pay out zero.
 */
export const payOutLabel = (count: number, cents: number, format: (cents: number) => string): string =>
  count === 0 ? 'Pay out' : `Pay out ${format(cents)}`;
