/*
 * Gathers the functions that work on the outbox into one object, syncService, so that callers need
 * a single import for them. The logic and its rules stay in the files imported here, partly beside
 * this one and partly in local-write; the groups in the object follow what a caller wants to do.
 * Types, messages and some helpers are exported by name instead and are not on the object. The
 * object takes its references once, at load, so replacing a member on it doesn't reach code that
 * imports the same function directly.
 */
import { enqueue, provideOutboxCounter, schedulePromptOutboundSync } from '@/services/local-write/enqueue';
import { clearAll, getMetadata, incrementVersion, listMetadata, upsertMetadata } from '@/services/local-write/metadata';
import { cancelPending, hasOpenOutbox, hasPending } from '@/services/local-write/open-rows';
import { getAgedMoneyReview } from './aged-money-review';
import { autoResolveRefusedAllocationCreates, markAllocationParentMissing } from './allocations';
import { markWaitingAuthRequired } from './auth-hold';
import { recheckCatalogPermissionRows, recordCatalogPermissionDenial } from './catalog-recheck';
import {
  compactDuplicateCustomerUpdates,
  compactDuplicateOrderUpdates,
  compactIdenticalUnitUpdates,
  retireOvertakenShelfRenames,
} from './compaction';
import { recordReviewConflict, resolveConflictByMerging } from './conflict-parking';
import {
  countUnsentForStore,
  getSummary,
  getSummaryForStore,
  listQueueCountsByOutlet,
  listUnsentWorkByOutlet,
  publishQueueSummaryToEvents,
} from './counts';
import { getDiagnosticsSnapshot } from './diagnostics';
import { markGateBWaiting, releaseGateBWaitingRows } from './gate-b';
import { markAllSynced, markFailed, markProcessing, markPushRejected, markSynced } from './marks';
import { applyScopedMembershipLossFreeze } from './membership-loss';
import { markOrphanDecisionNeedsDecider, resolveOrphanPayment } from './orphan-payments';
import { listOutboundStatusItems } from './outbound-list';
import { batchBelongsToStore } from './owner';
import { buildOwnerSyncShareText } from './owner-share-text';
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
import { reloadAfterDroppedRow } from './reload-dropped';
import {
  dropLocalCustomerRemoval,
  reconcileDefaultCustomerRemovalRows,
  resolveReviewKeepDevice,
  resolveReviewKeepServer,
} from './review-choices';
import { listNeedsReview } from './review-list';
import { resolveAutomaticReviewConflicts } from './review-settlement';
import {
  isLocalSchemaFaultStuck,
  reclaimLocalSchemaFaultDeadLetters,
  reclaimLocalSchemaFaultDeadLettersIfHealApplied,
  reclaimLocalSchemaFaultRows,
  updateSchemaFaultSkipLedger,
} from './schema-faults';
import { getPending, heldRowsForSyncStore } from './selection';
import { getAppStateValues, logSyncAudit, setAppStateEntries, updateScheduleState } from './status';
import { discardOutboundUpload, retryOutboundUpload } from './user-choices';

export type { OutboxEntry, OutboxOperation, OutboxRetryReason, OutboxStatus } from '@/lib/sync/outbox/outbox-row';
export { queuedRowOwnerStoreId, queuedRowOwnerUserId } from '@/lib/sync/outbox/row-owner';
export type { EnqueueOptions, OutboxItem } from '@/services/local-write/enqueue';
export { AUTH_REQUIRED_MESSAGE } from './auth-hold';
export { CATALOG_PERMISSION_DENIED_MESSAGE } from './catalog-recheck';
export { adoptServerCodShortSupplyRow, deferCodShortSupplySaleMissing } from './cod-short-supply';
export type { OutletQueueCounts, QueueSummary, StoreQueueSummary, UnsentOptions } from './counts';
export { adoptMergedCustomerInDb, repointLiveCartAndParked } from './customer-merge';
export type { SyncDiagnosticsSnapshot } from './diagnostics';
export type { OutboundStatusItem } from './outbound-list';
export { currentSyncStoreId, resolveQueueStoreId } from './owner';
export type { OwnerShareContext } from './owner-share-text';
export type { OwnerSyncStatusSnapshot, PendingPullSignal, SyncActivityEntry } from './owner-status';
export { healLocalPlaceholderIds } from './placeholder-heal';
export type { ReviewItem, ReviewScope } from './review-list';
export type { ApplyChange, SavedRowChange } from './review-settlement';
export type { PendingOptions } from './selection';
export { deferStoreSessionMismatch } from './store-mismatch';

// Runs once, when this module is first loaded, and hands the function over without calling it. The
// enqueue module is given its counter this way and not by an argument on each call. Importing this
// module therefore has an effect: code that takes enqueue straight from local-write gets no
// counter from this line unless something has loaded the module, and an import of types alone is
// erased and doesn't load it. The same function is also on syncService for callers that want to
// publish the summary themselves.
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
  retireOvertakenShelfRenames,
  purgeSynced,
};
