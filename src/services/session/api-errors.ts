/*
 * Decides what follows a failed call. A lost membership uploads pending work and then signs out, a
 * 401 ends the session, and anything else is shown as a reportable error. Both sign-out paths run
 * in the background, so handleApiError returns before they finish; a 401 that turns out not to end
 * the session is reported after all.
 */
import { isMembershipLossReason, type MembershipLossReason } from '@/lib/access/device-access';
import { ApiError } from '@/lib/api/api-error';
import { isSalesRepsOutletUnavailable, SALES_REPS_OUTLET_UNAVAILABLE_COPY } from '@/lib/permissions/sales-rep-outlet';
import { extractCutoffAtFromPayload } from '@/lib/sync/review/membership-loss';
import { messageOr } from '@/lib/values/error-message';
import { endSessionWithoutToken } from '@/services/api/session-expiry';
import { showReportableError } from '@/stores/reportable-error-store';
import { drainSyncThenLogout } from './membership-loss';

/** Where a failure happened, or just what to say about it. */
export type ApiErrorContext = string | { message?: string; screen?: string; action?: string };

const REVOKED =
  'Your access to this store has been permanently revoked by the store owner. Uploading any unfinished work, then signing you out.';

/**
 * Keyed by the whole union, so a new reason doesn't compile until it has a text.
 */
const LOSS_MESSAGES: Readonly<Record<MembershipLossReason, string>> = {
  suspended:
    'Your access to this store has been temporarily suspended by the store owner. Uploading any unfinished work, then signing you out.',
  not_member: 'You are not a member of this store. Uploading any unfinished work if possible, then signing you out.',
  revoked: REVOKED,
  removed: REVOKED,
};

/** What a screen does with a failed call that it has no answer of its own to. */
export function handleApiError(error: unknown, context: ApiErrorContext = {}): void {
  const tell = () => report(error, typeof context === 'string' ? { message: context } : context);
  if (error instanceof ApiError) {
    const { payload, statusCode, message } = error;
    // Checked before the status, because a 401 can carry a reason such as 'revoked'. Taken as a
    // plain 401, it would end the session without uploading what was sold.
    if (isMembershipLossReason(error.reason)) {
      const { reason } = error;
      void drainSyncThenLogout({
        reason,
        message: LOSS_MESSAGES[reason],
        cutoffAt: extractCutoffAtFromPayload(payload),
      });
      return;
    }
    if (statusCode === 401) {
      const reason = message || 'Your session expired. Please sign in again.';
      endSessionWithoutToken({ reason, source: 'handle-api-error' }).then(
        (isOver) => isOver || tell(),
        (failure) => console.error('[handleApiError] Failed to end the session', failure),
      );
      return;
    }
  } else console.error('Non-API error:', error);
  tell();
}

function report(error: unknown, { message, screen, action }: Exclude<ApiErrorContext, string>): void {
  // An empty message counts as none, so the text is then derived from the error.
  showReportableError({ message: message || describe(error), screen, action, error });
}

function describe(error: unknown): string {
  if (error instanceof ApiError) {
    if (isSalesRepsOutletUnavailable(error)) return SALES_REPS_OUTLET_UNAVAILABLE_COPY;
    if (isOrderNotUploaded(error)) {
      return 'These orders are not on the server yet. Assign on this device first, or wait for sync to finish if they should already be uploaded.';
    }
  }
  return messageOr(error, 'An unexpected error occurred');
}

function isOrderNotUploaded({ payload, statusCode, message }: ApiError): boolean {
  // The code is enough under any status, for example 409. Without it, both a 404 and the wording
  // are needed; lower-casing lets 'ORDERS were not found' match.
  if (payload?.code === 'sales_not_found') return true;
  return statusCode === 404 && message.toLowerCase().includes('orders were not found');
}
