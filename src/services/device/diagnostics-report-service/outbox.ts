import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';
import { withSharedKeys } from '@/platform/storage/shared-keys';

const OUTBOX_KEY = 'support:diagnostic_outbox';

/** A report on its way to support. It waits on the device until the server has it, however long that takes. */
export interface DiagnosticOutboxEntry {
  /** The report's identity at the server. */
  clientReportId: string;
  storeId: string;
  note: string | null;
  bundle: Record<string, unknown>;
  deviceId: string | null;
  platform: string;
  appVersion: string | null;
  createdAt: string;
  /** Failed deliveries so far. */
  attempts: number;
  lastAttemptAt: string | null;
  lastError: string | null;
  /** "device" when missing. */
  reportKind?: string;
  subjectType?: string | null;
  subjectId?: string | null;
  /** The person was told that the ticket's number comes later. */
  isTicketAwaited?: boolean;
}

const isEntry = (value: unknown): value is DiagnosticOutboxEntry =>
  isRecord(value) && typeof value.clientReportId === 'string' && typeof value.storeId === 'string';

/** Oldest first. What can't be read counts as empty. */
export async function readDiagnosticOutbox(): Promise<DiagnosticOutboxEntry[]> {
  try {
    const stored: unknown = JSON.parse((await keyValueStore.getItem(OUTBOX_KEY)) ?? '[]');
    return Array.isArray(stored) ? stored.filter(isEntry) : [];
  } catch {
    return [];
  }
}

/** One change at a time, over all tabs: a report made while others are being sent must not get lost. */
export function changeDiagnosticOutbox(
  change: (entries: DiagnosticOutboxEntry[]) => DiagnosticOutboxEntry[],
): Promise<DiagnosticOutboxEntry[]> {
  return withSharedKeys(OUTBOX_KEY, async () => {
    const entries = change(await readDiagnosticOutbox());
    await keyValueStore.setItem(OUTBOX_KEY, JSON.stringify(entries));
    return entries;
  });
}

export async function getDiagnosticOutboxCount(): Promise<number> {
  return (await readDiagnosticOutbox()).length;
}
