import { secureStorage } from '@/lib/access/secure-storage';
import { withinServerWait } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { getVersionInfo } from '@/lib/diagnostics/version-info';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { readDeviceInfo } from '@/platform/app/device-info';
import { authService } from '@/services/access/auth';
import type { DeadLetterRow } from '@/services/sync/background-sync/support-reports';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { buildDiagnosticsBundle, withoutSecrets } from './bundle';
import { ensureDiagnosticFlushListeners, flushDiagnosticOutbox, shortenError } from './delivery';
import { changeDiagnosticOutbox, type DiagnosticOutboxEntry, readDiagnosticOutbox } from './outbox';

const MAX_NOTE_LENGTH = 1000;

/** The last report that left the device: it can still be saved as a file. */
let lastSent: DiagnosticOutboxEntry | null = null;

export interface DiagnosticReportOptions {
  storeId?: string | null;
  note?: string | null;
  includeLogs?: boolean;
  /** Laid over the bundle. */
  extraBundle?: Record<string, unknown>;
  kind?: string;
  /** What the report is about. */
  subject?: { type: string; id: string };
}

export interface DiagnosticSubmitResult {
  /** The report waits on the device. */
  queued: boolean;
  sent: boolean;
  clientReportId: string;
  /** Reports that wait, this one included. */
  pendingCount: number;
  ticket: string | null;
  reportId: string | null;
}

/** Reports a problem. Without a network the report waits on the device. */
export async function submitDiagnosticReport(options: DiagnosticReportOptions = {}): Promise<DiagnosticSubmitResult> {
  ensureDiagnosticFlushListeners();
  const storeId = await resolveDiagnosticReportStoreId(options.storeId);
  if (!storeId) {
    throw new Error('Choose an outlet for this report (or share diagnostics if you have no outlet membership).');
  }
  const note = options.note?.trim().slice(0, MAX_NOTE_LENGTH) || null;
  const { includeLogs, extraBundle = {}, kind = 'device', subject } = options;
  const built = await buildDiagnosticsBundle({ note, storeId, storeName: await findStoreName(storeId), includeLogs });
  const entry: DiagnosticOutboxEntry = {
    ...newEntry(storeId, note, { ...built, ...withoutSecrets(extraBundle) }),
    reportKind: kind,
    subjectType: subject?.type ?? null,
    subjectId: subject?.id ?? null,
  };
  const { clientReportId } = entry;
  await append(entry);
  // On a bad line it is sent later, and nobody waits for that.
  const flushed = await withinServerWait(flushDiagnosticOutbox()).catch(() => null);
  const waiting = await changeDiagnosticOutbox((entries) =>
    entries.map((report) => (report.clientReportId === clientReportId ? { ...report, isTicketAwaited: true } : report)),
  );
  const queued = waiting.some((report) => report.clientReportId === clientReportId);
  if (!queued) lastSent = entry;
  return {
    queued,
    sent: !queued,
    clientReportId,
    pendingCount: flushed?.remaining ?? waiting.length,
    ticket: flushed?.tickets.get(clientReportId) ?? null,
    reportId: flushed?.reportIds.get(clientReportId) ?? null,
  };
}

/** The outlet a report is about: the one named, the open one, or the only one that the user belongs to. */
export async function resolveDiagnosticReportStoreId(storeId?: string | null): Promise<string | null> {
  const open = storeId?.trim() || openStoreIdOf(useAuthStore.getState()) || (await secureStorage.getCurrentStoreId());
  if (open) return open;
  const stores = await authService.getUserStores().catch(() => []);
  return stores.length === 1 ? (stores[0]?.id ?? null) : null;
}

async function findStoreName(storeId: string): Promise<string | null> {
  const { selectedStore } = useAuthStore.getState();
  if (selectedStore?.id === storeId && selectedStore.name) return selectedStore.name;
  const stores = await authService.getUserStores().catch(() => []);
  return stores.find(({ id }) => id === storeId)?.name ?? null;
}

function newEntry(storeId: string, note: string | null, bundle: Record<string, unknown>): DiagnosticOutboxEntry {
  return {
    clientReportId: newId(),
    storeId,
    note,
    bundle,
    deviceId: isRecord(bundle.device) ? filledText(bundle.device.deviceId) : null,
    platform: platformLabel(),
    appVersion: getVersionInfo().version,
    createdAt: nowIso(),
    attempts: 0,
    lastAttemptAt: null,
    lastError: null,
  };
}

const PLATFORM_LABELS: Readonly<Record<string, string>> = {
  android: 'Android',
  ios: 'iOS',
  web: 'Web',
  desktop: 'Desktop',
};

function platformLabel(): string {
  const { os } = readDeviceInfo();
  return PLATFORM_LABELS[os] ?? os;
}

async function append(entry: DiagnosticOutboxEntry): Promise<void> {
  await changeDiagnosticOutbox((entries) => [...entries, entry]);
}

/** Tells support by itself about changes that could not be applied on this device, however often they were tried. */
export async function enqueueSyncDeadLetterSupportReports(rows: readonly DeadLetterRow[]): Promise<void> {
  const storeId = openStoreIdOf(useAuthStore.getState());
  if (rows.length === 0 || !storeId || !(await isOnline())) return;
  ensureDiagnosticFlushListeners();
  const note = `Auto: ${rows.length} sync dead-letter row(s) exhausted after 6 online replay attempts.`;
  const syncDeadLettersExhausted = rows.map((row) => ({
    id: row.id,
    table: row.table_name,
    operation: row.operation,
    lastError: row.error_message ? shortenError(row.error_message) : null,
    replayCount: row.replay_count,
  }));
  const built = await buildDiagnosticsBundle({ note });
  await append(newEntry(storeId, note, { ...built, ...withoutSecrets({ syncDeadLettersExhausted }) }));
  await flushDiagnosticOutbox();
}

export const DIAGNOSTIC_REPORT_FILE_FORMAT = 'vesk-diagnostic-report';

/** The report as the text of a file, for somebody who sends it another way; null when it isn't at hand any more. */
export async function buildDiagnosticReportFile(clientReportId: string): Promise<string | null> {
  const known = [...(await readDiagnosticOutbox()), ...(lastSent ? [lastSent] : [])];
  const entry = known.find((report) => report.clientReportId === clientReportId);
  if (!entry) return null;
  const { subjectType: type, subjectId: id } = entry;
  return JSON.stringify({
    format: DIAGNOSTIC_REPORT_FILE_FORMAT,
    version: 1,
    client_report_id: clientReportId,
    store_id: entry.storeId,
    report_kind: entry.reportKind ?? 'device',
    subject: type && id ? { type, id } : null,
    client_note: entry.note,
    device_id: entry.deviceId,
    platform: entry.platform,
    app_version: entry.appVersion,
    saved_at: nowIso(),
    payload: entry.bundle,
  });
}
