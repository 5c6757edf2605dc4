import { MAX_PUSH_ATTEMPTS, NO_DISCARD_OUTBOX_TYPES } from '@/db/outbox-sql';

/** What the rules about a queued change look at; any part that a screen doesn't know may be left out. */
export interface QueuedChange {
  entityType?: string;
  operation?: string;
  syncStatus?: string;
  retryPolicyReason?: string | null;
  pushAttempts?: number | null;
  maxPushAttempts?: number;
  /** The answer of `outboundWillUpload`. */
  willUpload?: boolean;
  /** The change takes a customer out of the shop's list. */
  customerRemoval?: boolean;
}

export function attemptsUsedUp({ pushAttempts, maxPushAttempts = MAX_PUSH_ATTEMPTS }: QueuedChange): boolean {
  return (pushAttempts ?? 0) >= maxPushAttempts;
}

export function removesCustomer({ entityType, operation, customerRemoval }: QueuedChange): boolean {
  return entityType === 'customers' && (operation === 'delete' || customerRemoval === true);
}

/** Of what it adds there is no copy online. A stock movement is new, though its row names the product that it moves. */
export const addsRecord = ({ entityType, operation }: QueuedChange): boolean =>
  operation?.toLowerCase() === 'create' || entityType === 'inventory';

/** True while sync sends the change by itself. `heldReleasedForSyncStore`: its own outlet is the one that syncs now. */
export function outboundWillUpload(change: QueuedChange & { heldReleasedForSyncStore?: boolean }): boolean {
  const { syncStatus, retryPolicyReason: reason } = change;
  if (syncStatus !== 'pending' && syncStatus !== 'failed') return false;
  if (reason === 'non_retriable' || reason === 'needs_review') return false;
  if (reason === 'store_session_mismatch' && !change.heldReleasedForSyncStore) return false;
  return !attemptsUsedUp(change);
}

export function isHeldForOtherOutlet({ retryPolicyReason, willUpload }: QueuedChange): boolean {
  return retryPolicyReason === 'store_session_mismatch' && !willUpload;
}

export function canRetryBlockedOutbound({ retryPolicyReason, syncStatus, willUpload }: QueuedChange): boolean {
  if (retryPolicyReason === 'store_session_mismatch') return false;
  if (syncStatus === 'processing' || syncStatus === 'synced') return false;
  return syncStatus === 'failed' || !willUpload;
}

/** Unsent money may be the only record there is, so nobody is offered to discard it. */
export function isNeverDiscarded(entityType: string | undefined): boolean {
  return NO_DISCARD_OUTBOX_TYPES.some((type) => type === entityType);
}

export function canDiscardBlockedOutbound(change: QueuedChange & { canManageQueue?: boolean }): boolean {
  if (isNeverDiscarded(change.entityType) || !change.canManageQueue) return false;
  return change.syncStatus ? change.syncStatus === 'failed' : !change.willUpload;
}

export function canDropBlockedCustomerDelete(change: QueuedChange): boolean {
  return !change.willUpload && removesCustomer(change);
}

export interface SyncQueueCounts {
  pending: number;
  processing: number;
  failed: number;
  needsReview: number;
}

/** Rows that need review are failed ones too: they aren't counted twice. */
export function buildSyncQueueDisplayCounts(summary: SyncQueueCounts): SyncQueueCounts & { openOutbound: number } {
  const { pending, processing, failed, needsReview } = summary;
  return { pending, processing, failed, needsReview, openOutbound: pending + processing + failed };
}
