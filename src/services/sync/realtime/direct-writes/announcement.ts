import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { isSyncInProgress } from '@/services/local-write/sync-calls';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { localDataEvents } from '@/stores/local-data-events';
import { getCurrentDeviceId } from '../event-filter';

/** What the server says of one changed row. */
export interface Announcement {
  readonly id: string | null;
  /** The whole row, or only the columns that changed. */
  readonly changes: ServerRow | null;
  /** Null unless it is a number above 0. */
  readonly version: number | null;
  readonly timestamp: string | null;
  readonly payload: ServerRow;
}

export function readAnnouncement(sent: unknown): Announcement {
  const payload = isRecord(sent) ? sent : {};
  const changes = isRecord(payload.changes) ? payload.changes : null;
  return {
    id: filledText(payload.id),
    changes,
    version: versionOf(payload.version ?? changes?.version),
    timestamp: filledText(payload.timestamp),
    payload,
  };
}

export function versionOf(value: unknown): number | null {
  const version = numberOr(value, 0);
  return version > 0 ? version : null;
}

/** For the log, and for the history that support reads. */
export function noteReceived(event: string, body: string, data: Record<string, unknown> = {}): void {
  console.log(`[RealtimeSync] Received ${event}`, body);
  noteTraffic(`socket:${event}`, body, data);
}

export function noteTraffic(title: string, body: string, data: Record<string, unknown> = {}): void {
  notificationHistoryService.addDebugEvent({ title, body, data: { ...data, deviceId: getCurrentDeviceId() } });
}

/** A cycle under way writes the same rows, and may know newer ones. */
export function leavesItToTheCycle(what: string, id: string | null): boolean {
  if (!isSyncInProgress()) return false;
  console.log(`[RealtimeSync] Sync in progress, skipping direct ${what} for`, id);
  return true;
}

export function tellScreens(reason: string, tables: string[], productIds?: string[]): void {
  localDataEvents.emit({ source: 'realtime-sync', reason, tables, ...(productIds && { productIds }) });
}
