import type { LocalDb } from '@/db';
import { onTurn } from '@/db/on-turn';
import { SENDABLE_ROW_SQL } from '@/db/push-selection';
import { getOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import type { QueuedKind } from '@/lib/sync/outbox/kinds';
import type { OutboxOperation, OutboxStatus } from '@/lib/sync/outbox/outbox-row';
import { OUTBOX_STORE_KEY } from '@/lib/sync/outbox/payload-keys';
import { OUTBOX_STORE_KEY_TYPES } from '@/lib/sync/outbox/row-owner';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { useAuthStore } from '@/stores/auth-store';
import { OPEN_ROW_SQL } from './open-rows';
import { isSyncInProgress, triggerThrottledSync } from './sync-calls';

/** One local change on its way to the server. */
export interface OutboxItem {
  entityType: QueuedKind;
  entityId: string;
  operation: OutboxOperation;
  /** The record's fields as the server expects them. */
  payload: object;
  /** When the change was made; by default now. */
  clientTimestamp?: string;
  syncStatus?: OutboxStatus;
  /** The author, and the author's token; by default of the signed-in user. */
  createdByUserId?: string | null;
  outboxAuthorToken?: string | null;
}

export interface EnqueueOptions {
  /**
   * The handle of the caller's open transaction: the change and its outbox row then stand or fall together. Always give
   * it inside a transaction, where a call without it would wait for that very transaction to end. The caller then
   * announces its change and asks for a sync after the commit.
   */
  db?: LocalDb;
  /** False leaves out the check whether this device may change data now. */
  assertPolicy?: boolean;
}

/**
 * Changes go out by the time of their queueing. When the clock was set back since the last ones, the next comes a
 * millisecond behind them, or an older change of the same record would be sent after it and win. Of one record
 * no two share a millisecond: their random ids would decide which is the later.
 */
const QUEUED_AT_SQL = `COALESCE((
  SELECT strftime('%Y-%m-%dT%H:%M:%fZ', MAX(created_at), '+0.001 seconds') FROM (
    SELECT created_at FROM sync_queue WHERE ${SENDABLE_ROW_SQL} AND created_at > ?6
    UNION ALL SELECT created_at FROM sync_queue WHERE sync_status = 'processing' AND created_at > ?6
    UNION ALL SELECT created_at FROM sync_queue WHERE entity_id = ?3 AND created_at >= ?6 AND entity_type = ?2
      AND ${OPEN_ROW_SQL}
    UNION ALL SELECT client_timestamp FROM sync_queue WHERE entity_id = ?3 AND client_timestamp = ?6 AND entity_type = ?2
      AND ${OPEN_ROW_SQL}
  )), ?6)`;

const INSERT_ROW = `
  INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, created_at, client_timestamp, sync_status,
    retry_count, push_attempts, created_by_user_id, outbox_author_token)
  SELECT ?1, ?2, ?3, ?4, ?5, queued_at, COALESCE(?7, queued_at), ?8, 0, 0, ?9, ?10
  FROM (SELECT ${QUEUED_AT_SQL} AS queued_at)`;

/** Queues a change for the server and gives the id of its row. */
export async function enqueue(item: OutboxItem, options: EnqueueOptions = {}): Promise<string> {
  if (options.assertPolicy !== false) await assertCanMutateOffline();

  const id = newId();
  const now = nowIso();
  const { user, selectedStore } = useAuthStore.getState();
  const authorId = item.createdByUserId || user?.id || null;
  const authorToken = item.outboxAuthorToken || (await readAuthorToken(selectedStore?.id, authorId));
  const { entityType, entityId, operation, clientTimestamp = null, syncStatus = 'pending' } = item;
  console.log('[syncService] enqueue: Adding to sync queue', {
    id,
    entityType,
    entityId,
    operation,
    syncStatus,
    clientTimestamp,
  });

  // Left unnamed, a part of a product would wait for the product's home outlet, which this device may never open.
  const outlet = OUTBOX_STORE_KEY_TYPES.includes(entityType) &&
    selectedStore && { [OUTBOX_STORE_KEY]: selectedStore.id };
  const payload = JSON.stringify(outlet ? { ...outlet, ...item.payload } : item.payload);
  const write = (db: LocalDb) =>
    db.runAsync(INSERT_ROW, [
      id,
      entityType,
      entityId,
      operation,
      payload,
      now,
      clientTimestamp,
      syncStatus,
      authorId,
      authorToken,
    ]);
  if (options.db) {
    await write(options.db);
    return id;
  }
  await onTurn(`enqueue:${entityType}:${entityId}`, write);
  announceQueuedRows();
  schedulePromptOutboundSync();
  return id;
}

async function readAuthorToken(storeId: string | undefined, userId: string | null): Promise<string | null> {
  try {
    return await getOutboxAuthorToken(storeId, userId);
  } catch {
    return null;
  }
}

let countQueuedRows: (() => Promise<unknown>) | null = null;

/** The outbox's counts are kept a floor above, which hands over its way to renew them. */
export function provideOutboxCounter(count: () => Promise<unknown>): void {
  countQueuedRows = count;
}

/** The rows stand from here on: nothing that follows may report the change as failed, or it would be made twice. */
export function announceQueuedRows(): void {
  countQueuedRows?.().catch(() => {});
}

/** Asks for an upload soon. A burst of changes ends in one cycle. */
export function schedulePromptOutboundSync(): void {
  isOnline()
    .then((online) => (online && !isSyncInProgress() ? triggerThrottledSync(3000, 'manual') : null))
    .catch(() => {});
}
