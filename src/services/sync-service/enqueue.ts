import type { LocalDb } from '@/db';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { getOutboxAuthorToken } from '@/lib/outbox-author-token-storage';
import type { OutboxOperation, OutboxStatus } from '@/lib/sync/outbox-row';
import { nowIso } from '@/lib/time';
import { isSyncInProgress, triggerThrottledSync } from '@/services/background-sync';
import { assertCanMutateOffline } from '@/services/session/offline-policy';
import { useAuthStore } from '@/stores/auth-store';
import { publishQueueSummaryToEvents } from './counts';
import { onTurn } from './write';

/** One local change on its way to the server. */
export interface OutboxItem {
  /** The synced table. */
  entityType: string;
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

const INSERT_ROW = `
  INSERT INTO sync_queue (id, entity_type, entity_id, operation, payload, client_timestamp, sync_status, retry_count,
    push_attempts, created_at, created_by_user_id, outbox_author_token)
  VALUES (?, ?, ?, ?, ?, ?, ?, 0, 0, ?, ?, ?)`;

/** Queues a change for the server and gives the id of its row. */
export async function enqueue(item: OutboxItem, options: EnqueueOptions = {}): Promise<string> {
  if (options.assertPolicy !== false) await assertCanMutateOffline();

  const id = newId();
  const now = nowIso();
  const { user, selectedStore } = useAuthStore.getState();
  const authorId = item.createdByUserId || user?.id || null;
  const authorToken = item.outboxAuthorToken || (await readAuthorToken(selectedStore?.id, authorId));
  const { entityType, entityId, operation, clientTimestamp = now, syncStatus = 'pending' } = item;
  console.log('[syncService] enqueue: Adding to sync queue', {
    id,
    entityType,
    entityId,
    operation,
    syncStatus,
    clientTimestamp,
  });

  const payload = JSON.stringify(item.payload);
  const write = (db: LocalDb) =>
    db.runAsync(INSERT_ROW, [
      id,
      entityType,
      entityId,
      operation,
      payload,
      clientTimestamp,
      syncStatus,
      now,
      authorId,
      authorToken,
    ]);
  if (options.db) {
    await write(options.db);
    return id;
  }
  await onTurn(`enqueue:${entityType}:${entityId}`, write);
  announceQueuedRow();
  return id;
}

async function readAuthorToken(storeId: string | undefined, userId: string | null): Promise<string | null> {
  try {
    return await getOutboxAuthorToken(storeId, userId);
  } catch {
    return null;
  }
}

/** The row stands from here on: nothing that follows may report the change as failed, or it would be made twice. */
function announceQueuedRow(): void {
  publishQueueSummaryToEvents()
    .then((summary) => console.log('[syncService] enqueue: Item added, queue summary:', summary))
    .catch(() => {});
  schedulePromptOutboundSync();
}

/** Asks for an upload soon. A burst of changes ends in one cycle. */
export function schedulePromptOutboundSync(): void {
  isOnline()
    .then((online) => (online && !isSyncInProgress() ? triggerThrottledSync(3000, 'manual') : null))
    .catch(() => {});
}
