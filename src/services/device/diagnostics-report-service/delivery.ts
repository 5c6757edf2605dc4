import { ApiError } from '@/lib/api/api-error';
import { nowIso } from '@/lib/dates/time';
import { isOnline, subscribeToNetworkStatus } from '@/lib/network';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { subscribeToAppState } from '@/platform/app/app-state';
import { apiClient, ofOutlet } from '@/services/api';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { useNotificationStore } from '@/stores/notification-store';
import { changeDiagnosticOutbox, type DiagnosticOutboxEntry, readDiagnosticOutbox } from './outbox';

const RETRY_WAIT_MS = 5000;
const LONGEST_RETRY_WAIT_MS = 60_000;
const MAX_ERROR_LENGTH = 240;

export interface DiagnosticFlushResult {
  sent: number;
  /** Reports that still wait on the device. */
  remaining: number;
  /** What support calls the reports that arrived, and their ids at the server, by `clientReportId`. */
  tickets: ReadonlyMap<string, string>;
  reportIds: ReadonlyMap<string, string>;
}

interface Receipt {
  ticket: string | null;
  reportId: string | null;
}

let running: Promise<DiagnosticFlushResult> | null = null;

/** Sends the waiting reports. Callers meanwhile get the result of the one that runs. */
export function flushDiagnosticOutbox(): Promise<DiagnosticFlushResult> {
  running ??= sendWaiting().finally(() => {
    running = null;
  });
  return running;
}

async function sendWaiting(): Promise<DiagnosticFlushResult> {
  const waiting = await readDiagnosticOutbox();
  const receipts = new Map<string, Receipt>();
  const failed = new Map<string, DiagnosticOutboxEntry>();
  const awaited = new Set<string>();
  let remaining = waiting.length;
  if (waiting.length > 0 && (await isOnline())) {
    for (const entry of waiting.filter((report) => isDue(report, Date.now()))) {
      try {
        receipts.set(entry.clientReportId, await deliver(entry));
      } catch (error) {
        failed.set(entry.clientReportId, afterFailure(entry, error));
      }
    }
    const left = await changeDiagnosticOutbox((entries) => {
      // As they stand now: whoever made one may have stopped waiting while it was sent.
      for (const { clientReportId, isTicketAwaited } of entries) if (isTicketAwaited) awaited.add(clientReportId);
      return entries
        .filter(({ clientReportId }) => !receipts.has(clientReportId))
        .map((entry) => ({ ...entry, ...failed.get(entry.clientReportId) }));
    });
    remaining = left.length;
    for (const [id, { ticket }] of receipts) if (ticket && awaited.has(id)) await announceTicket(ticket);
  }
  const given = (part: keyof Receipt) =>
    new Map([...receipts].flatMap(([id, receipt]) => (receipt[part] ? [[id, receipt[part]] as const] : [])));
  return { sent: receipts.size, remaining, tickets: given('ticket'), reportIds: given('reportId') };
}

async function announceTicket(ticket: string): Promise<void> {
  const notice = { type: 'support_ticket', title: 'Your problem report has arrived', body: `Ticket ${ticket}` };
  await notificationHistoryService.add(notice).then(
    () => useNotificationStore.getState().incrementUnread(),
    (error) => console.warn('[diagnostics] The ticket was not listed', error),
  );
}

function isDue({ attempts, lastAttemptAt }: DiagnosticOutboxEntry, now: number): boolean {
  const elapsed = now - Date.parse(lastAttemptAt ?? '');
  const wait = Math.min(LONGEST_RETRY_WAIT_MS, RETRY_WAIT_MS * attempts);
  // A time that can't be read, or one ahead of a clock that was set back, holds nothing up.
  return !(elapsed >= 0 && elapsed < wait);
}

async function deliver(entry: DiagnosticOutboxEntry): Promise<Receipt> {
  try {
    const answer = await apiClient.post('/support/diagnostic-reports', requestOf(entry), ofOutlet(entry.storeId));
    return receiptOf(answer);
  } catch (error) {
    // The server has the report: it came before, or only its answer can't be read.
    if (error instanceof ApiError && (error.statusCode === 409 || error.statusCode === 200)) {
      return { ticket: null, reportId: null };
    }
    throw error;
  }
}

function requestOf(entry: DiagnosticOutboxEntry) {
  return {
    client_report_id: entry.clientReportId,
    client_note: entry.note,
    device_id: entry.deviceId,
    platform: entry.platform,
    app_version: entry.appVersion,
    payload: entry.bundle,
    report_kind: entry.reportKind ?? 'device',
    subject_type: entry.subjectType ?? null,
    subject_id: entry.subjectId ?? null,
  };
}

function receiptOf(answer: unknown): Receipt {
  const report = isRecord(answer) && isRecord(answer.report) ? answer.report : {};
  const reportId = filledText(report.id);
  return { ticket: filledText(report.ticket)?.trim() || ticketFromId(reportId), reportId };
}

function ticketFromId(id: string | null): string | null {
  const digits = id?.replaceAll('-', '') ?? '';
  return digits.length >= 8 ? `DR-${digits.slice(0, 8).toUpperCase()}` : null;
}

function afterFailure(entry: DiagnosticOutboxEntry, error: unknown): DiagnosticOutboxEntry {
  const message = error instanceof Error ? error.message : String(error);
  return { ...entry, attempts: entry.attempts + 1, lastAttemptAt: nowIso(), lastError: shortenError(message) };
}

export function shortenError(message: string): string {
  return message.length > MAX_ERROR_LENGTH ? `${message.slice(0, MAX_ERROR_LENGTH)}…` : message;
}

/** Adds a file to a report that has arrived. Null when the server named none. */
export async function uploadDiagnosticAttachment({
  reportId,
  base64,
  storeId,
}: {
  reportId: string;
  base64: string;
  storeId: string;
}): Promise<{ id: string } | null> {
  const path = `/support/diagnostic-reports/${encodeURIComponent(reportId)}/attachments`;
  const answer = await apiClient.post(path, { data_base64: base64 }, ofOutlet(storeId));
  const id = isRecord(answer) && isRecord(answer.attachment) ? filledText(answer.attachment.id) : null;
  return id ? { id } : null;
}

let stopListening: (() => void) | null = null;

/** Sends what waits whenever the network is back or somebody returns to the application. */
export function ensureDiagnosticFlushListeners(): void {
  if (stopListening) return;
  const flush = () => {
    flushDiagnosticOutbox().catch((error) => console.warn('[diagnostics] Could not send reports', error));
  };
  const stops = [
    subscribeToNetworkStatus((status) => {
      if (status.isOnline) flush();
    }),
    subscribeToAppState((state) => {
      if (state === 'active') flush();
    }),
  ];
  stopListening = () => {
    for (const stop of stops) stop();
  };
}

export function stopDiagnosticFlushListeners(): void {
  stopListening?.();
  stopListening = null;
}
