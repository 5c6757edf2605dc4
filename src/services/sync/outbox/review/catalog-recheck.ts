import { withDbTransaction } from '@/db/db-queue';
import { DROPPED_ROW_CATALOG_TYPES, NO_DISCARD_OUTBOX_TYPES } from '@/db/outbox-sql';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { CATALOG_PERMISSION_RECHECK_KEY } from '@/lib/sync/outbox/payload-keys';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';
import { resolveQueueStoreId } from '../owner';

/**
 * A cashier's change to the catalogue is refused for good, and so is money that somebody took after losing the right.
 * When an owner or manager of the outlet signs in on the till, it gets another chance: they stand behind it.
 */

/** `last_error` of such a change that was refused for want of a permission, whatever words the server used. */
export const CATALOG_PERMISSION_DENIED_MESSAGE = 'Your role does not allow this change.';

const CATALOG_RECHECK_TYPES: readonly string[] = [...DROPPED_ROW_CATALOG_TYPES, ...NO_DISCARD_OUTBOX_TYPES];
const MAX_CONTEXTS = 3;

export const isRecheckedType = (entityType: string): boolean => CATALOG_RECHECK_TYPES.includes(entityType);

const contextOf = (storeId: string, userId: string) => `${storeId}:${userId}`;

function recheckRecord(payload: QueuePayload): Record<string, unknown> {
  const record = payload[CATALOG_PERMISSION_RECHECK_KEY];
  return isRecord(record) ? record : {};
}

/** Notes who was refused, so that the same person isn't tried again. */
export async function recordCatalogPermissionDenial(
  id: string,
  storeId: string | null | undefined,
  userId: string | null | undefined,
): Promise<void> {
  if (!storeId || !userId) return;
  await withDbTransaction(async (db) => {
    const row = await db.getFirstAsync<Pick<OutboxEntry, 'entity_type' | 'payload'>>(
      'SELECT entity_type, payload FROM sync_queue WHERE id = ?',
      [id],
    );
    const payload = parseQueuePayload(row?.payload);
    if (!row || !payload || !isRecheckedType(row.entity_type)) return;
    const record = { ...recheckRecord(payload), denied_context: contextOf(storeId, userId) };
    await db.runAsync('UPDATE sync_queue SET payload = ? WHERE id = ?', [
      JSON.stringify({ ...payload, [CATALOG_PERMISSION_RECHECK_KEY]: record }),
      id,
    ]);
  }, `outbox:catalog-denial:${id}`);
}

export async function recheckCatalogPermissionRows(
  storeId: string | null | undefined,
  userId: string | null | undefined,
): Promise<number> {
  if (!storeId || !userId) return 0;
  return withDbTransaction(async (db) => {
    // Who was taken back into the team may still carry a `deleted_at`.
    const manager = await db.getFirstAsync(
      `SELECT 1 FROM store_members WHERE store_id = ? AND user_id = ? AND is_active = 1 AND status = 'active'
         AND role IN ('owner', 'manager')`,
      [storeId, userId],
    );
    if (!manager) return 0;
    const refused = await db.getAllAsync<OutboxEntry>(
      `SELECT * FROM sync_queue
       WHERE sync_status = 'failed' AND retry_policy_reason = 'non_retriable' AND last_error = ?`,
      [CATALOG_PERMISSION_DENIED_MESSAGE],
    );
    let requeued = 0;
    for (const row of refused) {
      const payload = parseQueuePayload(row.payload);
      if (!payload || !isRecheckedType(row.entity_type)) continue;
      const record = withAttempt(recheckRecord(payload), contextOf(storeId, userId));
      if (!record || (await resolveQueueStoreId(db, row)) !== normalizeId(storeId)) continue;
      await db.runAsync(
        `UPDATE sync_queue SET sync_status = 'pending', push_attempts = 0, retry_policy_reason = NULL, last_error = NULL,
           processing_started_at = NULL, payload = ? WHERE id = ?`,
        [JSON.stringify({ ...payload, [CATALOG_PERMISSION_RECHECK_KEY]: record }), row.id],
      );
      requeued += 1;
    }
    return requeued;
  }, 'outbox:recheck-catalog-permission');
}

/** The record with this attempt added, or null when it would be one too many. */
function withAttempt(record: Record<string, unknown>, context: string): Record<string, unknown> | null {
  const stored = Array.isArray(record.attempted_contexts) ? record.attempted_contexts : [];
  const attempted = stored.filter((entry) => typeof entry === 'string');
  const isUsedUp = attempted.length >= MAX_CONTEXTS || attempted.includes(context);
  if (record.denied_context === context || isUsedUp) return null;
  return { ...record, attempted_contexts: [...attempted, context] };
}
