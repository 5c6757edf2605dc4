/*
 * Decides what becomes of an outbox row that the server did not save, and records it in the
 * outbox. The checks run from the particular to the general: answers that merely postpone the row
 * come first, then false successes and version conflicts, then lost access and missing parents,
 * and last a plain refusal. The returned settlement tells the caller how the row ended, so each
 * branch must pair its outbox mark with a matching one.
 */
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { classifyGateBWaitingResult } from '@/lib/sync/push/gate-b';
import { isStoreSessionMismatchResult, mainPushHandlesRefusal } from '@/lib/sync/push/push-rejection';
import type { PushResult } from '@/lib/sync/push/push-result';
import { classifyMembershipLossRow } from '@/lib/sync/review/membership-loss';
import { AUTH_REQUIRED_MESSAGE, deferStoreSessionMismatch, syncService } from '@/services/sync/outbox';
import type { ActiveSessionContext } from '../cycle-context';
import { markRefused, settleRefusal, waitForPaymentOrOrder } from './refusals';
import type { PushOutcome, Settlement } from './types';
import { type ConflictOutcome, handleVersionConflict } from './version-conflict';

export interface AnswerContext {
  /** Who is signed in as the answer is read. */
  session: ActiveSessionContext;
  outcome: Pick<PushOutcome, 'drain_only' | 'cutoff_at'>;
  defaultError: string;
  /**
   * When true, plain refusals go to settleRefusal, which picks the settlement; otherwise the row
   * is marked here and counts as refused. Conflict handling gets the flag too.
   */
  settlesRefusals: boolean;
}

/**
 * Typed over every conflict outcome, so a new one won't compile until it has a settlement.
 */
const CONFLICT_SETTLEMENTS: Readonly<Record<ConflictOutcome, Settlement>> = {
  rebased: 'rebased',
  review: 'refused',
  acknowledged: 'closed',
  // Somebody has changed the row since it was sent.
  changed: 'waiting',
};

/** The first reading of the answer that fits decides. */
export async function settleUnsavedRow(
  row: OutboxEntry,
  result: PushResult,
  { session, outcome, defaultError, settlesRefusals }: AnswerContext,
): Promise<Settlement> {
  // The mismatch concerns the session, not the change, so the row is kept for later.
  if (isStoreSessionMismatchResult(result)) {
    await deferStoreSessionMismatch(row.id, result.error);
    return 'waiting';
  }
  const wait = classifyGateBWaitingResult(result);
  if (wait) {
    // The session's details are spread last and win over fields of the same name in the wait.
    await syncService.markGateBWaiting(row.id, { ...wait, ...waitingBecause(result, session) });
    return 'waiting';
  }
  // An answer may claim success for a row that still wasn't saved. If both flags are set,
  // non_retriable wins over needs_review.
  if (result.success) {
    const retryPolicyReason = result.non_retriable ? 'non_retriable' : result.needs_review ? 'needs_review' : null;
    await syncService.markPushRejected(row.id, result.error || 'Server did not save this change', {
      retryPolicyReason,
    });
    return 'refused';
  }
  if (result.code === 'VERSION_CONFLICT') {
    // Only the first conflict is used; it is undefined when the answer lists none.
    const [conflict] = result.conflicts ?? [];
    return CONFLICT_SETTLEMENTS[await handleVersionConflict(row, conflict, session.storeId, settlesRefusals)];
  }
  // If any of these conditions fails, the row goes on to the ordinary refusal below.
  if (outcome.drain_only && result.reason === 'after_revoke' && isOwedByOthers(row, session, outcome.cutoff_at)) {
    await syncService.markWaitingAuthRequired(row.id, result.error || AUTH_REQUIRED_MESSAGE);
    return 'waiting';
  }
  const parentWait = await waitForPaymentOrOrder(row, result);
  if (parentWait) return parentWait;

  // An empty error text also falls back to the default.
  const error = result.error || defaultError;
  if (settlesRefusals) return settleRefusal(row, result, error);
  if (mainPushHandlesRefusal(row, result)) await syncService.markPushRejected(row.id, error);
  else await markRefused(row, result, error);
  return 'refused';
}

/**
 * Records under which user, store and token the row was held back.
 */
const waitingBecause = ({ error }: PushResult, { userId, storeId, tokenIat }: ActiveSessionContext) => ({
  errorMessage: error || 'Waiting to send until the required sign-in or parent record is ready.',
  deniedUserId: userId,
  deniedStoreId: storeId,
  deniedTokenIat: tokenIat,
});

/** The sender has lost access, but this change isn't theirs, or it is older than that. */
function isOwedByOthers(row: OutboxEntry, { userId }: ActiveSessionContext, cutoffAt: string | undefined): boolean {
  return classifyMembershipLossRow(row, { affectedUserId: userId, cutoffAt }).action === 'keep_recoverable';
}
