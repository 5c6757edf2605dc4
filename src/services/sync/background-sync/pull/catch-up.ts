import type { LocalDb } from '@/db';
import type { PulledChange } from '@/db/marks/oplog-cursor';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';

// When the realtime channel connects again, the server sends what the device has missed. Each event is a change as the
// feed would bring it.

export function mapCatchupEventToChange(event: unknown): PulledChange {
  const { table, operation, rowId, data, timestamp } = isRecord(event) ? event : {};
  const row = isRecord(data) ? { ...data } : {};
  const entityId = filledText(rowId) ?? filledText(row.id);
  if (entityId) row.id ??= entityId;
  const word = String(operation ?? 'update').toLowerCase();
  return {
    table: String(table ?? ''),
    operation: word === 'insert' ? 'create' : word,
    entity_id: entityId,
    data: row,
    server_timestamp: timestamp,
    source: 'catchup',
  };
}

export interface CatchupResult {
  /** The time of the last event that was dealt with. */
  advancedCursor: string | null;
  appliedCount: number;
  skippedCount: number;
  /** An event failed: neither it nor any after it is here, and the cursor must not move past it. */
  stoppedEarly: boolean;
}

export async function applyCatchupEvents(
  db: LocalDb,
  events: readonly unknown[],
  applyChange: (db: LocalDb, change: PulledChange) => Promise<boolean>,
): Promise<CatchupResult> {
  const result: CatchupResult = { advancedCursor: null, appliedCount: 0, skippedCount: 0, stoppedEarly: false };
  for (const change of events.map(mapCatchupEventToChange)) {
    try {
      if (await applyChange(db, change)) result.appliedCount += 1;
      else result.skippedCount += 1;
    } catch (error) {
      console.warn('[Catchup] Failed to apply event, holding cursor', change.table, change.entity_id, error);
      return { ...result, stoppedEarly: true };
    }
    result.advancedCursor = filledText(change.server_timestamp) ?? result.advancedCursor;
  }
  return result;
}
