/*
 * Gathers the outbox functions into one object, syncService, and passes on types and some further
 * functions by name. It holds no queue logic or state: the members are the imported functions
 * themselves, and some come from the local-write services. Replacing a member on the object
 * affects only calls made through the object. For example, reclaimLocalSchemaFaultRows calls
 * updateSchemaFaultSkipLedger directly and wouldn't notice. Loading the module also has an effect
 * of its own, since it registers the function that publishes the queue summary.
 */
import { enqueue, provideOutboxCounter, schedulePromptOutboundSync } from '@/services/local-write/enqueue';
import { clearAll, getMetadata, incrementVersion, listMetadata, upsertMetadata } from '@/services/local-write/metadata';
import { cancelPending, hasOpenOutbox, hasPending } from '@/services/local-write/open-rows';
import { reloadAfterDroppedRow } from '@/services/sync/server-refresh';
import {
  compactDuplicateCustomerUpdates,
  compactDuplicateOrderUpdates,
  compactIdenticalUnitUpdates,
  retireOvertakenEdits,
} from './compaction';
import {
  countUnsentForStore,
  getSummary,
  getSummaryForStore,
  listQueueCountsByOutlet,
  listUnsentWorkByOutlet,
  publishQueueSummaryToEvents,
} from './counts';
import { getDiagnosticsSnapshot } from './diagnostics';
import { autoResolveRefusedAllocationCreates, markAllocationParentMissing } from './holds/allocations';
import { markWaitingAuthRequired } from './holds/auth-hold';
import { markGateBWaiting, releaseGateBWaitingRows } from './holds/gate-b';
import { applyScopedMembershipLossFreeze } from './holds/membership-loss';
import {
  isLocalSchemaFaultStuck,
  reclaimLocalSchemaFaultDeadLetters,
  reclaimLocalSchemaFaultDeadLettersIfHealApplied,
  reclaimLocalSchemaFaultRows,
  updateSchemaFaultSkipLedger,
} from './holds/schema-faults';
import { markAllSynced, markFailed, markProcessing, markPushRejected, markSynced } from './marks';
import { batchBelongsToStore } from './owner';
import { stampQueueOwnerStores } from './owner-stamps';
import {
  countUnconfirmedLocalOrphans,
  getOwnerSyncStatusSnapshot,
  getPullStatusSnapshot,
  listRecentSyncActivity,
} from './owner-status';
import { purgeSynced } from './purge';
import {
  escalateExhaustedPushRows,
  getProcessingDiagnostics,
  promoteBlockedPendingRows,
  recheckLegacyOperationalRefusals,
  reclaimServerFaultRows,
  reclaimStuckProcessing,
} from './reclaim';
import { hasSentChanges, returnLostChanges } from './return-lost';
import { getAgedMoneyReview } from './review/aged-money-review';
import { recheckCatalogPermissionRows, recordCatalogPermissionDenial } from './review/catalog-recheck';
import { recordReviewConflict, resolveConflictByMerging } from './review/conflict-parking';
import { markOrphanDecisionNeedsDecider, resolveOrphanPayment } from './review/orphan-payments';
import {
  dropLocalCustomerRemoval,
  reconcileDefaultCustomerRemovalRows,
  resolveReviewKeepDevice,
  resolveReviewKeepServer,
} from './review/review-choices';
import { listNeedsReview } from './review/review-list';
import { resolveAutomaticReviewConflicts } from './review/review-settlement';
import { discardOutboundUpload, retryOutboundUpload } from './review/user-choices';
import { getPending, heldRowsForSyncStore } from './selection';
import { getAppStateValues, logSyncAudit, setAppStateEntries, updateScheduleState } from './status';
import { listOutboundStatusItems } from './wording/outbound-list';
import { buildOwnerSyncShareText } from './wording/owner-share-text';

export type { OutboxEntry, OutboxRetryReason } from '@/lib/sync/outbox/outbox-row';
export { queuedRowOwnerStoreId, queuedRowOwnerUserId } from '@/lib/sync/outbox/row-owner';
export type { OutboxItem } from '@/services/local-write/enqueue';
export type { OutletQueueCounts, QueueSummary, StoreQueueSummary } from './counts';
export type { SyncDiagnosticsSnapshot } from './diagnostics';
export { AUTH_REQUIRED_MESSAGE } from './holds/auth-hold';
export { adoptServerCodShortSupplyRow, deferCodShortSupplySaleMissing } from './holds/cod-short-supply';
export { deferStoreSessionMismatch } from './holds/store-mismatch';
export { currentSyncStoreId, resolveQueueStoreId } from './owner';
export type { OwnerSyncStatusSnapshot, PendingPullSignal, SyncActivityEntry } from './owner-status';
export { healLocalPlaceholderIds } from './placeholder-heal';
export { type LostTime, readLostTimes } from './return-lost';
export { CATALOG_PERMISSION_DENIED_MESSAGE, isRecheckedType } from './review/catalog-recheck';
export { adoptMergedCustomerInDb, repointLiveCartAndParked } from './review/customer-merge';
export type { ReviewItem } from './review/review-list';
export type { ApplyChange } from './review/review-settlement';
export type { OutboundStatusItem } from './wording/outbound-list';
export type { OwnerShareContext } from './wording/owner-share-text';

// Runs once, when this module is first loaded, and hands the enqueue module the function that
// publishes the queue summary. The function is passed uncalled, so the enqueue side decides when
// it runs. An import of types alone is erased when TypeScript is compiled and doesn't trigger this
// registration; it takes an import of a value such as syncService. Keep the call at the top level:
// inside a function it would depend on somebody calling that first.
provideOutboxCounter(publishQueueSummaryToEvents);

/** The outbox: every local change on its way to the server. Each job has a file of its own beside this one. */
export const syncService = {
  enqueue,
  schedulePromptOutboundSync,
  cancelPending,
  hasOpenOutbox,
  hasPending,

  // What to send next, and what became of it.
  getPending,
  heldRowsForSyncStore,
  batchBelongsToStore,
  markProcessing,
  markSynced,
  markAllSynced,
  markFailed,
  markPushRejected,
  markAllocationParentMissing,
  markGateBWaiting,
  releaseGateBWaitingRows,
  markWaitingAuthRequired,
  applyScopedMembershipLossFreeze,
  hasSentChanges,
  returnLostChanges,

  // How much waits.
  getSummary,
  publishQueueSummaryToEvents,
  getSummaryForStore,
  listQueueCountsByOutlet,
  listUnsentWorkByOutlet,
  countUnsentForStore,
  getProcessingDiagnostics,

  // How sync gets on, for its screens and for support.
  logSyncAudit,
  updateScheduleState,
  setAppStateEntries,
  getAppStateValues,
  getDiagnosticsSnapshot,
  listOutboundStatusItems,
  listRecentSyncActivity,
  getPullStatusSnapshot,
  getOwnerSyncStatusSnapshot,
  buildOwnerSyncShareText,
  countUnconfirmedLocalOrphans,

  // Versions of synced records.
  upsertMetadata,
  incrementVersion,
  getMetadata,
  listMetadata,
  clearAll,

  // What a person does with a stopped upload.
  retryOutboundUpload,
  discardOutboundUpload,
  reloadAfterDroppedRow,

  // Records that differ between this device and the server.
  recordReviewConflict,
  resolveConflictByMerging,
  resolveAutomaticReviewConflicts,
  listNeedsReview,
  getAgedMoneyReview,
  resolveReviewKeepDevice,
  resolveReviewKeepServer,
  dropLocalCustomerRemoval,
  reconcileDefaultCustomerRemovalRows,
  markOrphanDecisionNeedsDecider,
  resolveOrphanPayment,

  // Passes that keep rows from getting stuck.
  stampQueueOwnerStores,
  reclaimStuckProcessing,
  escalateExhaustedPushRows,
  promoteBlockedPendingRows,
  reclaimServerFaultRows,
  recheckLegacyOperationalRefusals,
  reclaimLocalSchemaFaultRows,
  reclaimLocalSchemaFaultDeadLetters,
  reclaimLocalSchemaFaultDeadLettersIfHealApplied,
  updateSchemaFaultSkipLedger,
  isLocalSchemaFaultStuck,
  recordCatalogPermissionDenial,
  recheckCatalogPermissionRows,
  autoResolveRefusedAllocationCreates,
  compactDuplicateCustomerUpdates,
  compactDuplicateOrderUpdates,
  compactIdenticalUnitUpdates,
  retireOvertakenEdits,
  purgeSynced,
};
