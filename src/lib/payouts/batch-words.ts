// What a person reads while money is paid out.

export type PayoutErrorAction =
  'retry_later' | 'open_payout_number' | 'contact_support' | 'open_verification' | 'refresh' | 'review_again' | 'none';

/**
 * What a person sees for one failure. `action` names the step to offer beside the text;
 * payoutErrorActionLabel gives its button text, or null where there is no button.
 */
export interface PayoutErrorCopy {
  title: string;
  message: string;
  action: PayoutErrorAction;
}

/** The server's priced batch, from the review to the confirmation. */
export interface PayoutBatchPreview {
  payout_profile_id: string;
  amount_cents: number;
  item_count: number;
  destination?: string | null;
  mobile_network?: string | null;
  /**
   * payoutConfirmView prefers this to `payout_number`, so the full number shows up there just when
   * no masked one came.
   */
  masked_account_number?: string | null;
  payout_number?: string | null;
  /** Payable payments that this batch leaves for the next. */
  remaining?: { count: number; cents: number } | null;
  /**
   * Counts in confirmItems together with a non-empty `items`; without both, the caller's own
   * selection is what gets confirmed.
   */
  selected_all?: boolean;
  items?: PayoutItem[];
}

export interface PayoutItem {
  type: 'goods' | 'collect';
  id: string;
}

/**
 * Of the statuses, 'paid', 'failed' and 'unknown' have their own words below; any other value
 * reads as a payout still on its way.
 */
export interface PayoutBatch {
  status: string;
  amount_cents: number;
  error_code?: string | null;
}

/** An outlet's payable money, and whether it may be paid out. */
export interface PayoutSummary {
  available: { cents: number; count: number };
  sending: { cents: number; count: number };
  failed: { cents: number; count: number };
  /**
   * canPayOutAll needs `ok` to enable its button, while payoutReadiness reads `code` to tell the
   * reason.
   */
  gate: { ok: boolean; code?: string | null };
  payout_number: { status: string };
}

export interface PayoutResult {
  title: string;
  tone: 'success' | 'warning' | 'info';
  text: string;
}

/**
 * Takes whole cents. The caller hands it in, so the texts here hold no currency of their own.
 */
type Money = (cents: number) => string;

/** The application asks the server at these many seconds after a payout; the server looks by itself after 300. */
export const PAYOUT_CLIENT_CHECK_SECONDS = [20, 60, 120] as const;
/**
 * Also the last mark of the countdown, but not one that claimDueCheckpoint hands out: the
 * application makes no check of its own at this second.
 */
export const PAYOUT_SERVER_CHECK_SECONDS = 300;

/**
 * Keyed by the server's error code. Each entry has an action other than 'none', and rowFailureText
 * in the ledger relies on that to tell a known code from an unknown one. Look codes up through
 * knownError, not by index.
 */
const ERRORS: Record<string, PayoutErrorCopy> = {
  platform_float_short: {
    title: 'Payout delayed',
    message: 'This payout is delayed on our side. Your money is safe. Try again in a few minutes.',
    action: 'retry_later',
  },
  payout_profile: {
    title: 'Payout number needed',
    message: 'Add a MoMo payout number and wait for it to be approved before paying out.',
    action: 'open_payout_number',
  },
  payout_hold: {
    title: 'Payouts paused',
    message: 'Payouts are paused for this shop. Contact support.',
    action: 'contact_support',
  },
  merchant_kyc_required: {
    title: 'Verification needed',
    message: 'Finish business verification before paying out.',
    action: 'open_verification',
  },
  payout_item_reserved: {
    title: 'Already being paid',
    message: 'Some of these are already in a payout. Refresh and try again.',
    action: 'refresh',
  },
  payout_item_not_held: {
    title: 'List changed',
    message: 'Some of these can no longer be paid out. Refresh and try again.',
    action: 'refresh',
  },
  payout_profile_changed: {
    title: 'Payout number changed',
    message: 'The payout number changed. Review and confirm again.',
    action: 'review_again',
  },
  payout_amount_changed: {
    title: 'Amount changed',
    message: 'The amount changed. Review and confirm again.',
    action: 'review_again',
  },
  payout_provider: {
    title: 'Payouts unavailable',
    message: 'Payouts are not available right now. Contact support.',
    action: 'contact_support',
  },
};

/**
 * Actions left out here get no button: payoutErrorActionLabel answers null for 'retry_later',
 * 'contact_support' and 'none'.
 */
const ACTION_LABELS: Partial<Record<PayoutErrorAction, string>> = {
  open_payout_number: 'Set payout number',
  open_verification: 'Finish verification',
  refresh: 'Refresh',
  review_again: 'Review again',
};

const NETWORKS: Record<string, string> = { 'mtn-gh': 'MTN', 'vodafone-gh': 'Telecel', 'tigo-gh': 'AT' };
const ANY_NUMBER = 'Your payout number';

/**
 * A code comes from outside and may be of any type. Object.hasOwn keeps a string such as
 * "constructor" from finding a member that every object inherits, which would then pass for copy.
 */
const knownError = (code: unknown) =>
  typeof code === 'string' && Object.hasOwn(ERRORS, code) ? ERRORS[code] : undefined;

/**
 * A known code wins over the message that came with it. For an unknown code the message is trimmed
 * and shown, and a blank one gives way to the general sentence, so the text is never empty.
 */
export const payoutErrorCopy = (code: unknown, message?: string | null): PayoutErrorCopy =>
  knownError(code) ?? {
    title: 'Could not pay out',
    message: message?.trim() || 'Something went wrong. Try again.',
    action: 'none',
  };

export const payoutErrorActionLabel = (action: PayoutErrorAction): string | null => ACTION_LABELS[action] ?? null;

/**
 * Ignores case and outer spaces: " MTN-GH" gives "MTN". An id that isn't in the table is shown in
 * capitals, and anything but a string gives '', which payoutConfirmView then drops from its line.
 */
export function payoutNetworkLabel(network: unknown): string {
  const id = typeof network === 'string' ? network.trim() : '';
  return NETWORKS[id.toLowerCase()] ?? id.toUpperCase();
}

export const payoutCountLabel = (count: number): string => (count === 1 ? '1 payment' : `${count} payments`);

interface Refusal {
  code?: unknown;
  message?: string | null;
}

export function previewFailureAlert({ code, message }: Refusal): { title: string; message: string } {
  const copy = payoutErrorCopy(code, message);
  return { title: copy.title, message: copy.message };
}

/**
 * Takes the sentence of a known code first, then the message that came along, then a default which
 * says that nothing was sent.
 */
export const submitFailureToast = ({ code, message }: Refusal): string =>
  knownError(code)?.message ?? (message || 'Could not send the payout. Nothing was sent.');

/**
 * Branches on the same statuses as batchResultMessage; a status added to one needs its words in
 * the other, or title and text will disagree.
 */
export function batchResultTitle(status: string): string {
  if (status === 'paid') return 'Payout sent';
  if (status === 'failed') return 'Payout did not go through';
  return status === 'unknown' ? 'Still checking' : 'Payout on its way';
}

export function batchResultMessage(
  batch: PayoutBatch,
  destination: string | null | undefined,
  money: Money,
): Omit<PayoutResult, 'title'> {
  if (batch.status === 'paid')
    return { tone: 'success', text: `${money(batch.amount_cents)} sent to ${destination || ANY_NUMBER}` };
  // The outcome is open here: the money may have gone already, and a second payout could pay it
  // twice. Hence the warning tone and the request to wait.
  if (batch.status === 'unknown')
    return { tone: 'warning', text: 'We are still checking this payout. Do not send it again yet.' };
  if (batch.status !== 'failed') return { tone: 'info', text: 'Payout sent. Waiting for confirmation.' };
  // The batch carries a code but no message, so an unknown code gets the general sentence.
  const text = knownError(batch.error_code)?.message ?? 'The payout did not go through. Nothing was sent.';
  return { tone: 'warning', text };
}

/**
 * Both times are in milliseconds, the result is in seconds. A start that lies ahead of `now`, as
 * when two clocks differ, counts as 0 instead of a negative time.
 */
const checksPassed = (startedAt: number, now: number) => Math.max(0, (now - startedAt) / 1000);

/** "Sending. Checking in 0:20" */
export function payoutStatusCountdownLabel(startedAt: number, now: number): string {
  // A start time that could not be read is NaN, and every comparison with it is false; without
  // this line the label would claim that all checks are over.
  if (!Number.isFinite(startedAt)) return 'Checking';
  const elapsed = checksPassed(startedAt, now);
  // Takes the first mark still ahead, so the marks must stay in rising order. At 5 seconds that is
  // 20, with 0:15 left; at exactly 20 it is already 60, with 0:40 left.
  const next = [...PAYOUT_CLIENT_CHECK_SECONDS, PAYOUT_SERVER_CHECK_SECONDS].find((second) => second > elapsed);
  if (next === undefined) return 'Still sending. We will keep checking.';
  // Rounded up, and `next` is strictly later than `elapsed`, so the clock shows at least 0:01. At
  // 130 seconds 170 are left, shown as 2:50.
  const left = Math.ceil(next - elapsed);
  const clock = `${Math.floor(left / 60)}:${String(left % 60).padStart(2, '0')}`;
  return next === PAYOUT_SERVER_CHECK_SECONDS
    ? `Still sending. Next check in ${clock}`
    : `Sending. Checking in ${clock}`;
}

/** The latest check that is due and that nobody made yet; earlier ones are made with it. */
export function claimDueCheckpoint(startedAt: number, now: number, claimed: Set<number>): number | null {
  if (!Number.isFinite(startedAt)) return null;
  const elapsed = checksPassed(startedAt, now);
  // With 65 seconds passed and nothing claimed, 20 and 60 are due: both go into the set, 60 is
  // returned, and the next call gives null until 120. The caller's set is changed in place, so
  // keep one set for each payout and start a new payout with an empty one.
  const due = PAYOUT_CLIENT_CHECK_SECONDS.filter((second) => second <= elapsed && !claimed.has(second));
  for (const second of due) claimed.add(second);
  return due.at(-1) ?? null;
}

/** The server chose the payments when everything was to be paid. */
export const confirmItems = (
  preview: PayoutBatchPreview,
  selectedItems: readonly PayoutItem[],
): readonly PayoutItem[] => (preview.selected_all && preview.items?.length ? preview.items : selectedItems);

/**
 * Without a preview the answer has the same fields, all blank, so a dialog can be drawn before the
 * price is there.
 */
export function payoutConfirmView(preview: PayoutBatchPreview | null | undefined, money: Money) {
  if (!preview) return { amount: '', countLine: '', destinationName: '', destinationLine: '', remainingLine: null };
  const { remaining, item_count } = preview;
  // Either may be missing; the line of network and number then holds what there is, without a
  // stray separator.
  const number = preview.masked_account_number || preview.payout_number;
  return {
    amount: money(preview.amount_cents),
    countLine: payoutCountLabel(item_count),
    destinationName: preview.destination || ANY_NUMBER,
    destinationLine: [payoutNetworkLabel(preview.mobile_network), number].filter(Boolean).join(' · '),
    remainingLine: remaining?.count
      ? `Paying the oldest ${item_count} now. ${money(remaining.cents)} is left: pay out again after this one.`
      : null,
  };
}

export function canPayOutAll(given: {
  canPayout: boolean;
  online: boolean;
  summary: PayoutSummary | null | undefined;
  formatAmount: Money;
}): { show: boolean; enabled: boolean; label: string } {
  const { canPayout, online, summary, formatAmount } = given;
  // Without a summary the available money counts as 0, so the button stays hidden until the
  // summary is there.
  const show = canPayout && (summary?.available.cents ?? 0) > 0;
  // Being offline or behind a closed gate disables the button but leaves it in view with its
  // amount.
  return {
    show,
    enabled: Boolean(show && online && summary?.gate.ok),
    label: summary ? `Pay out all ${formatAmount(summary.available.cents)}` : 'Pay out all',
  };
}
