/*
 * Interprets what a mobile-money payment reports: which network's look to show, how to word a
 * failure, and whether a socket event or a refused prompt settles the attempt. Statuses and
 * messages are trimmed and put in lower case before they are compared, so the words and patterns
 * here must be in lower case too. No state is kept; the caller passes in the attempt, the event or
 * the refusal.
 */
import { clockTime } from '@/lib/dates/clock-time';
import { isRecord } from '@/lib/values/guards';
import { plainStatus } from './verify-outcome';

const MTN = { id: 'mtn', name: 'MTN', color: '#FFCC00', ink: '#1A1A1A' } as const;
const TELECEL = { id: 'vodafone', name: 'Telecel', color: '#E4002B', ink: '#FFFFFF' } as const;
const AIRTELTIGO = { id: 'airteltigo', name: 'AirtelTigo', color: '#003DA5', ink: '#FFFFFF' } as const;

export const MOMO_NETWORKS = [MTN, TELECEL, AIRTELTIGO] as const;
export type MomoNetwork = (typeof MOMO_NETWORKS)[number];

export function momoNetworkTheme(network?: string | null): MomoNetwork {
  // Whatever isn't listed, also null, gets MTN's look, so the result doesn't prove that a network
  // is known.
  const name = plainStatus(network);
  if (['vodafone', 'telecel', 'vodafone-gh'].includes(name)) return TELECEL;
  return ['airteltigo', 'tigo-gh', 'airtel'].includes(name) ? AIRTELTIGO : MTN;
}

export const isValidMomoNumber = (phone: string): boolean => phone.replace(/\D/g, '').length >= 9;

export const isDefinitiveMomoFailure = (status: unknown): boolean => plainStatus(status) === 'failed';
export const isFlaggedMomoCapture = (status: unknown): boolean => plainStatus(status) === 'double_payment_flagged';

/**
 * The first match wins, so the order matters: 'timed out, then cancelled' reads 'Timed out'.
 */
const GLANCES: readonly [RegExp, string][] = [
  [/timed out|timeout/, 'Timed out'],
  [/still live/, 'Prompt still live'],
  [/cancel/, 'Cancelled'],
  [/whitelist|403|refused the payment prompt/, 'Prompt blocked'],
  [/invalid|wrong code|expired|too many/, 'Bad code'],
  [/could not prompt|could not send|no prompt/, 'No prompt'],
];

export function momoFailureGlance(message?: string | null): string {
  return GLANCES.find(([words]) => words.test(plainStatus(message)))?.[1] ?? 'Not paid';
}

const DOUBLE_PAYMENT = /reconciliation is required|not applied|flagged/;
/**
 * The bare word must be the whole text, so 'unsuccessful' is not taken for a success.
 */
const SUCCESS = /^success(ful)?\.?$|payment received|payment confirmed|held in escrow/;
const ERROR =
  /invalid|fail|could not|not approve|timed out|expired|too many|enter a valid|cancelled|canceled|refused|whitelist/;

export function momoStatusMessageTone(message?: string | null): 'success' | 'error' | 'neutral' {
  const text = plainStatus(message);
  // A double payment says "payment received" too, and is no success.
  if (SUCCESS.test(text) && !DOUBLE_PAYMENT.test(text)) return 'success';
  // A double payment lands here as well: 'payment received but not applied' has no error word and
  // stays neutral.
  return ERROR.test(text) ? 'error' : 'neutral';
}

export function momoManualCheckMessage(status: unknown, at: Date): string {
  return plainStatus(status) === 'network_error'
    ? `Could not reach the payment server at ${clockTime(at)}. The prompt may still go through. Do not prompt again.`
    : `Checked at ${clockTime(at)}: not paid yet. Ask the customer to approve, or tap Back to stop waiting.`;
}

/**
 * Blank texts are passed over like null, while 0 is kept as '0'.
 */
const firstText = (...values: unknown[]): string =>
  values.map((value) => String(value ?? '').trim()).find(Boolean) ?? '';

export function socketEventConfirmsMomoPayment(
  event: { id?: unknown; changes?: unknown },
  attempt: { saleId?: string | null; paymentRef?: string | null },
): boolean {
  const changes = isRecord(event.changes) ? event.changes : {};
  // Two missing ids would both be '' and look the same, so an empty one from the event never
  // matches. Without this, an event about another sale could confirm the attempt.
  const isSame = (own: unknown, told: string) => told !== '' && firstText(own) === told;
  const concernsAttempt =
    isSame(attempt.saleId, firstText(event.id, changes.id)) ||
    isSame(attempt.paymentRef, firstText(changes.paymentRef, changes.payment_ref));
  const status = (...keys: string[]) => firstText(...keys.map((key) => changes[key])).toLowerCase();
  // Only the first key that holds text is read: a paymentStatus of 'pending' hides a status of
  // 'completed'. The funds and escrow statuses below can still confirm the payment by themselves.
  const payment = status('paymentStatus', 'payment_status', 'buyer_payment_status', 'buyerPaymentStatus', 'status');
  return (
    concernsAttempt &&
    (['completed', 'paid', 'succeeded', 'success', 'successful'].includes(payment) ||
      ['in_escrow', 'received'].includes(status('storeFundsStatus', 'store_funds_status')) ||
      ['held_in_escrow', 'held'].includes(status('escrowStatus', 'escrow_status')))
  );
}

/** The server may have begun the charge before it gave one of these answers. */
const SAYS_NOTHING = [408, 409, 425, 429];
const ABOUT_THE_SESSION = [401, 403];

/** Whether a refused prompt is known to have charged nobody, so that the next one may take a new key. */
export function refusalEndsAttempt(refusal: {
  status: string;
  statusCode?: number;
  /** Some network's page, which knows of no charge. A browser may have sent the same prompt just before, by itself. */
  isPage: boolean;
  wasInterrupted: boolean;
}): boolean {
  const { status, statusCode = 0, isPage, wasInterrupted } = refusal;
  if (isPage || SAYS_NOTHING.includes(statusCode)) return false;
  // After an interruption, a 401 may answer only the second sending, while the first got through.
  // Without one, the same 401 ends the attempt.
  if (wasInterrupted && ABOUT_THE_SESSION.includes(statusCode)) return false;
  // With no code, statusCode is 0 and only the status 'failed' ends the attempt. A 422 ends it
  // whatever the status says; a 500 with another status leaves it open.
  return isDefinitiveMomoFailure(status) || (statusCode >= 400 && statusCode < 500);
}
