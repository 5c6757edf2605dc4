import { withDbTransaction } from '@/db/db-queue';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload } from '@/lib/sync/outbox/queue-payload';
import { type AuthoredRow, resolveWaitingAuthorUserId } from '@/lib/sync/outbox/row-author';
import {
  AUTHOR_SIGN_IN,
  extractGateBWaitingMeta,
  GATE_B_WAITING_REASON,
  type GateBWait,
  type GateBWaitingMeta,
  normalizeReleaseBy,
  withGateBWaitingMeta,
  withoutGateBWaitingMeta,
} from '@/lib/sync/push/gate-b';
import { type GateBReleaseEvent, matchesGateBReleaseEvent } from '@/lib/sync/push/gate-b-release';
import { resolveQueueStoreId } from '../owner';

/** What the server said of a row that it lets wait, and who was signed in here at that moment. */
export interface GateBHold extends Partial<Omit<GateBWait, 'isWaiting'>> {
  errorMessage: string;
  deniedUserId?: string | null;
  deniedStoreId?: string | null;
  deniedTokenIat?: number | null;
}

/** The row waits: it is offered again after a growing hold, or as soon as what it waits for happens. */
export function markGateBWaiting(id: string, hold: GateBHold, nowMs: number = Date.now()): Promise<void> {
  const now = new Date(nowMs).toISOString();
  return withDbTransaction(async (db) => {
    const row = await db.getFirstAsync<AuthoredRow>(
      'SELECT entity_type, payload, created_by_user_id, outbox_author_token FROM sync_queue WHERE id = ?',
      [id],
    );
    await db.runAsync(
      `UPDATE sync_queue SET sync_status = 'pending', last_error = ?, synced_at = NULL, processing_started_at = NULL,
         last_conflict_at = ?, retry_policy_reason = '${GATE_B_WAITING_REASON}', payload = COALESCE(?, payload)
       WHERE id = ?`,
      [hold.errorMessage, now, row && notedPayload(row, hold, now), id],
    );
  }, `outbox:gate-b-waiting:${id}`);
}

/** Null for a payload that can't take the note without getting lost: such a row only waits for its hold to run out. */
function notedPayload(row: AuthoredRow, hold: GateBHold, now: string): string | null {
  if (row.payload && !parseQueuePayload(row.payload)) return null;
  return JSON.stringify(withGateBWaitingMeta(row.payload, nextMeta(row, hold, now)));
}

/** What the new answer leaves open is known from the one before. */
function nextMeta(row: AuthoredRow, hold: GateBHold, now: string): GateBWaitingMeta {
  const earlier = extractGateBWaitingMeta(row.payload);
  const issuedAt = Number.isFinite(hold.deniedTokenIat) ? hold.deniedTokenIat : earlier?.denied_token_iat;
  return {
    released_by: normalizeReleaseBy(hold.releasedBy) ?? AUTHOR_SIGN_IN,
    code: hold.code || earlier?.code || null,
    reason: hold.reason || earlier?.reason || null,
    waiting_since: earlier?.waiting_since ?? now,
    author_user_id: normalizeId(hold.authorUserId) ?? earlier?.author_user_id ?? resolveWaitingAuthorUserId(row),
    denied_user_id: normalizeId(hold.deniedUserId) ?? earlier?.denied_user_id ?? null,
    denied_store_id: normalizeId(hold.deniedStoreId) ?? earlier?.denied_store_id ?? null,
    denied_token_iat: issuedAt ?? null,
    parent_entity_type: normalizeId(hold.parentEntityType) ?? earlier?.parent_entity_type ?? null,
    parent_entity_id: normalizeId(hold.parentEntityId) ?? earlier?.parent_entity_id ?? null,
  };
}

/** Lets rows go that waited for this event, and tells how many. They are sent with the next sync. */
export function releaseGateBWaitingRows(event: GateBReleaseEvent): Promise<number> {
  return withDbTransaction(async (db) => {
    const waiting = await db.getAllAsync<OutboxEntry>(
      `SELECT * FROM sync_queue
       WHERE sync_status IN ('pending', 'failed') AND retry_policy_reason = '${GATE_B_WAITING_REASON}'`,
    );
    const released: OutboxEntry[] = [];
    for (const row of waiting) {
      if (matchesGateBReleaseEvent(row, event, await resolveQueueStoreId(db, row))) released.push(row);
    }
    return db.runRowsAsync(
      `UPDATE sync_queue SET sync_status = 'pending', retry_policy_reason = NULL, last_conflict_at = NULL,
         last_error = NULL, processing_started_at = NULL, retry_count = 0, payload = ?
       WHERE id = ?`,
      released.map((row) => [JSON.stringify(withoutGateBWaitingMeta(row.payload)), row.id]),
    );
  }, `outbox:gate-b-release:${event.kind}`);
}
