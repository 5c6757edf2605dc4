import { withLocalDb } from '@/db';
import { NO_DISCARD_OUTBOX_TYPES } from '@/db/outbox-sql';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueueTimestampMs } from '@/lib/sync/review/membership-loss';
import { HOUR_MS } from '@/lib/sync/review/review-rules';
import { legacyPaymentStoreId, resolveQueueStoreId } from '../owner';
import { BLAMELESS_ERROR_SQL } from './needs-review';

/** Money that has waited for somebody's decision for more than a day: support looks after such outlets. */
export async function getAgedMoneyReview(
  outletId: string | null | undefined,
): Promise<{ count: number; oldestAgeSeconds: number | null }> {
  const storeId = normalizeId(outletId);
  if (!storeId) return { count: 0, oldestAgeSeconds: null };
  const now = Date.now();
  const ages = new Map<string, number>();
  await withLocalDb(async (db) => {
    const rows = await db.getAllAsync<OutboxEntry>(
      `SELECT * FROM sync_queue
       WHERE sync_status = 'failed' AND retry_policy_reason IN ('version_conflict', 'needs_review', 'non_retriable')
         AND entity_type IN (${sqliteInPlaceholders(NO_DISCARD_OUTBOX_TYPES.length)}) AND ${BLAMELESS_ERROR_SQL}`,
      NO_DISCARD_OUTBOX_TYPES,
    );
    for (const row of rows) {
      const since = parseQueueTimestampMs(row.last_conflict_at) ?? parseQueueTimestampMs(row.created_at) ?? now;
      if (now - since <= 24 * HOUR_MS) continue;
      const owner =
        (await resolveQueueStoreId(db, row)) ??
        (row.entity_type === 'payments' ? await legacyPaymentStoreId(db, row.payload) : null);
      const record = `${row.entity_type}:${row.entity_id}`;
      if (owner === storeId) ages.set(record, Math.max(ages.get(record) ?? 0, now - since));
    }
  });
  const oldest = Math.max(...ages.values());
  return { count: ages.size, oldestAgeSeconds: ages.size > 0 ? Math.ceil(oldest / 1000) : null };
}
