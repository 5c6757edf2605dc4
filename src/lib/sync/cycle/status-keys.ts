/** `app_state`: what the device remembers of its syncs. */
export const SYNC_STATUS_KEYS = {
  /** The last cycle that sent something or found nothing to send. */
  LAST_PUSH_AT: 'sync:last_push_at',
  LAST_PUSH_DURATION_MS: 'sync:last_push_duration_ms',
  /** How the last cycle ended. */
  LAST_PUSH_STATUS: 'sync:last_push_status',
  LAST_FAILURE_REASON: 'sync:last_failure_reason',
  LAST_FAILURE_AT: 'sync:last_failure_at',
  LAST_QUEUE_DEPTH: 'sync:last_queue_depth',
  LAST_SERVER_TIMESTAMP: 'sync:last_server_timestamp',
  /** How often the device syncs by itself, in minutes, and why. */
  LAST_SCHEDULE_INTERVAL: 'sync:last_schedule_interval',
  LAST_SCHEDULE_REASON: 'sync:last_schedule_reason',
  OVERRIDE_INTERVAL: 'sync:override_interval',
  OVERRIDE_REASON: 'sync:override_reason',
  /** Only while no outlet is open, and from versions that knew nothing else: each outlet has a key of its own. */
  LAST_PULL_AT: 'sync:last_pull_at',
  LAST_SUCCESSFUL_SYNC_AT: 'sync:last_successful_sync_at',
} as const;

/** The server's time after which a pull by time asks for changes. */
export const lastPullAtKeyForStore = (storeId: string): string => `${SYNC_STATUS_KEYS.LAST_PULL_AT}:${storeId}`;

/** When the outlet last synced with success. */
export const lastSuccessfulSyncAtKeyForStore = (storeId: string): string =>
  `${SYNC_STATUS_KEYS.LAST_SUCCESSFUL_SYNC_AT}:${storeId}`;

/** When the last cycle ended whose pull ran. */
export const lastSuccessfulPullAtKeyForStore = (storeId: string): string => `sync:last_successful_pull_at:${storeId}`;

/** Where the time of the last successful sync may stand; the newest counts. */
export function successfulSyncFreshnessKeys(storeId: string | null | undefined): string[] {
  const shared = SYNC_STATUS_KEYS.LAST_SUCCESSFUL_SYNC_AT;
  return storeId
    ? [lastSuccessfulSyncAtKeyForStore(storeId), lastSuccessfulPullAtKeyForStore(storeId), shared]
    : [shared];
}
