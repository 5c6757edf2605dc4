export { announceQueuedRows, enqueue, type OutboxItem } from './enqueue';
export { cancelPending, hasOpenOutbox, hasPending, OPEN_ROW_SQL, settleOutboxRows } from './open-rows';
export { endOfSync, isSyncInProgress, requestSync, triggerForegroundSync, triggerThrottledSync } from './sync-calls';
export { joinAsWrite, type LocalWrite, writeLocally } from './write-locally';
