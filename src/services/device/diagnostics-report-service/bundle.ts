import { API_BASE_URL } from '@/constants/api';
import { BUILD_ENVIRONMENT } from '@/constants/deployment';
import { withLocalDb } from '@/db';
import { getOplogCursor } from '@/db/marks/oplog-cursor';
import { getStoredLocalSchemaVersion, LOCAL_SCHEMA_VERSION, readSqliteSchemaVersion } from '@/db/migrations/revision';
import { errorText } from '@/db/sql-helpers';
import { withTimeoutOr } from '@/db/with-timeout';
import { parseUrl } from '@/lib/api/parse-url';
import { nowIso } from '@/lib/dates/time';
import { loggingService } from '@/lib/diagnostics/logger';
import { redactSecrets } from '@/lib/diagnostics/redaction';
import { collectSupportEnvironment } from '@/lib/diagnostics/support-environment';
import { getUpdateChannel } from '@/lib/diagnostics/version-info';
import { getCachedNetworkStatus } from '@/lib/network';
import { getSyncLeaderStatusSnapshot } from '@/lib/sync/cycle/sync-leader';
import {
  getDeviceStorageSnapshot,
  getDeviceStorageWarnings,
  getStoragePersistenceSnapshot,
} from '@/services/device/device-storage';
import { getPrinterDiagSnapshot } from '@/services/printing/printers/diagnostics';
import { getSyncRuntimeSnapshot } from '@/services/sync/background-sync';
import { getLastLocalIntegrityReport } from '@/services/sync/local-data-integrity';
import { syncService } from '@/services/sync/outbox';
import { getLastSchemaHandshakeSnapshot } from '@/services/sync/schema-handshake';
import { useAuthStore } from '@/stores/auth-store';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { syncEvents } from '@/stores/sync-events';

/** A device that needs a report may be stuck: what doesn't answer must not keep the rest from support. */
const SECTION_TIMEOUT_MS = 5000;
/** The newest part of the log; the whole file would take minutes on a slow network. */
const MAX_LOG_LENGTH = 60_000;

export interface DiagnosticsBundleOptions {
  note?: string | null;
  storeId?: string | null;
  storeName?: string | null;
  includeLogs?: boolean;
}

/** What support has to know of this device for one outlet. Never fails, and never holds a secret. */
export async function buildDiagnosticsBundle(options: DiagnosticsBundleOptions = {}): Promise<Record<string, unknown>> {
  const { note = null, storeId = null, storeName = null, includeLogs = false } = options;
  const sections: Record<string, () => unknown> = {
    api: describeClientApi,
    device: collectSupportEnvironment,
    network: getCachedNetworkStatus,
    session: describeSession,
    database: () => describeDatabase(storeId),
    integrity: getLastLocalIntegrityReport,
    sync: () => describeSync(storeId),
    differences: () => useSyncAnomalyStore.getState().anomalyDetails,
    printers: getPrinterDiagSnapshot,
    storage: describeStorage,
    ...(includeLogs && { logs: readNewestLogs }),
  };
  const described = await Promise.all(
    Object.entries(sections).map(async ([name, describe]) => [name, await attempt(describe)] as const),
  );
  const report = { generatedAt: nowIso(), note, store: { id: storeId, name: storeName } };
  return withoutSecrets({ ...report, ...Object.fromEntries(described) });
}

export function withoutSecrets(bundle: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(bundle).map(([key, section]) => [key, redactSecrets(section)]));
}

async function attempt(describe: () => unknown): Promise<unknown> {
  try {
    const late = { error: `No answer within ${SECTION_TIMEOUT_MS / 1000} seconds` };
    return await withTimeoutOr(Promise.resolve(describe()), SECTION_TIMEOUT_MS, late);
  } catch (error) {
    return { error: errorText(error) };
  }
}

export function describeClientApi(): { environment: string; host: string | null } {
  return { environment: BUILD_ENVIRONMENT || getUpdateChannel(), host: parseUrl(API_BASE_URL)?.host ?? null };
}

function describeSession() {
  const { isAuthenticated, authMode, user, currentStoreId, selectedStore, deviceAuthStatus } = useAuthStore.getState();
  const { offlineRecoveryMessage, lastCriticalConvergenceAt, criticalConvergenceWarning } = useAuthStore.getState();
  return {
    isAuthenticated,
    authMode,
    userId: user?.id ?? null,
    accountRole: user?.role ?? null,
    openStoreId: currentStoreId ?? selectedStore?.id ?? null,
    deviceAuthStatus,
    offlineRecoveryMessage,
    lastCriticalConvergenceAt,
    criticalConvergenceWarning,
  };
}

function describeDatabase(storeId: string | null) {
  return withLocalDb(async (db) => ({
    expectedSchema: LOCAL_SCHEMA_VERSION,
    storedSchema: await getStoredLocalSchemaVersion(db),
    sqliteSchemaVersion: await readSqliteSchemaVersion(db),
    cursor: storeId && (await getOplogCursor(storeId)),
  }));
}

async function describeSync(storeId: string | null) {
  return {
    leader: getSyncLeaderStatusSnapshot(),
    engine: getSyncRuntimeSnapshot(),
    health: syncEvents.getState(),
    attention: useSyncAttentionStore.getState(),
    handshake: getLastSchemaHandshakeSnapshot(),
    outbox: await syncService.getDiagnosticsSnapshot(),
    queueOfStore: storeId && (await syncService.getSummaryForStore(storeId)),
    queueByOutlet: await syncService.listQueueCountsByOutlet(),
    processing: await syncService.getProcessingDiagnostics(),
  };
}

async function describeStorage() {
  const device = await getDeviceStorageSnapshot();
  return {
    persistence: await getStoragePersistenceSnapshot(),
    device,
    warnings: getDeviceStorageWarnings(device),
  };
}

async function readNewestLogs(): Promise<string> {
  return (await loggingService.getLogs()).slice(-MAX_LOG_LENGTH);
}
