/**
 * Sorts the answer to a payment check into paid, pending, failed or flagged as a double payment,
 * and words the cases where nobody should charge again. Statuses are compared through plainStatus,
 * so case and outer spaces don't matter.
 */
export const DOUBLE_PAYMENT_FLAGGED_MESSAGE =
  'This payment was received but not applied. It is flagged for a refund by hand. Do not charge again.';
export const CARD_VERIFY_RETRY_MESSAGE =
  'The card payment is not confirmed yet. Tap Verify Payment again in a moment. Do not charge the card again.';

const PAID = ['success', 'succeeded', 'paid', 'completed'];
const FAILED = ['failed', 'failure', 'error', 'declined', 'abandoned', 'cancelled', 'canceled', 'refunded'];

export const plainStatus = (status: unknown): string =>
  String(status ?? '')
    .trim()
    .toLowerCase();

type Answer = Readonly<Record<string, unknown>>;

export const isFlaggedAnswer = (answer: Answer): boolean =>
  answer.double_payment_flagged === true || plainStatus(answer.status) === 'double_payment_flagged';

/** A status that we don't know counts as pending: calling it failed would invite a second charge. */
export function resolveVerifyOutcome(answer: Answer): 'paid' | 'pending' | 'failed' | 'double_payment_flagged' {
  // Tested first, because double_payment_flagged may be true beside a status of 'success', which
  // would otherwise count as paid.
  if (isFlaggedAnswer(answer)) return 'double_payment_flagged';
  const status = plainStatus(answer.status);
  if (PAID.includes(status)) return 'paid';
  // pending: true outweighs a failed status, but not a paid one, which has already returned.
  return answer.pending === true || !FAILED.includes(status) ? 'pending' : 'failed';
}

export const isUnresolvedCardVerify = (status: unknown): boolean =>
  ['pending', 'network_error'].includes(plainStatus(status));

export function cardVerifyRetryMessage(message?: string | null): string {
  // Another message is replaced, since it would leave out the warning against a second charge.
  return message && /do not charge (the card )?again/i.test(message) ? message.trim() : CARD_VERIFY_RETRY_MESSAGE;
}
