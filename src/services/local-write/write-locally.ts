import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { localDataEvents } from '@/stores/local-data-events';
import { announceQueuedRows, enqueue, type OutboxItem } from './enqueue';
import { requestSync } from './sync-calls';

export interface LocalChange {
  /** Names the change to the screens, such as "shelf-label-updated". */
  reason: string;
  /** The tables that the work writes. Steps add theirs with `touch`. */
  tables: readonly string[];
  /** Names the transaction in the logs, such as "createProduct:<id>"; by default the reason. */
  label?: string;
  /** False for a copy of what the server has done already: that is kept even while new records are paused. */
  assertPolicy?: boolean;
  /** False for a caller that runs the cycle itself and waits for its result (`triggerForegroundSync`). */
  askForSync?: boolean;
}

/** One open transaction. A step that is part of a larger write takes this as its first argument. */
export interface LocalWrite {
  db: LocalDb;
  /** For a part that may fail by itself: `withDbTransaction(part, label, tx)` gives it a savepoint. */
  tx: QueueToken;
  /** Queues a change for the server, to commit with the rows, and gives the id of its outbox row. */
  enqueue(item: OutboxItem): Promise<string>;
  /** Adds to what the screens are told after the commit. */
  touch(tables: readonly string[], productIds?: readonly string[]): void;
}

/**
 * The one way to change synced data: checks the offline policy, runs the work in one queued transaction, and after the
 * commit tells the screens and asks for a sync of what was queued. Nothing in the work may wait for the network, or for
 * another write.
 */
export async function writeLocally<T>(change: LocalChange, work: (write: LocalWrite) => Promise<T>): Promise<T> {
  const { reason, label = reason, assertPolicy = true, askForSync = true } = change;
  if (assertPolicy) await assertCanMutateOffline();

  const tables = new Set(change.tables);
  const productIds = new Set<string>();
  let hasQueued = false;
  const result = await withDbTransaction(
    (db, tx) =>
      work({
        db,
        tx,
        enqueue(item) {
          hasQueued = true;
          return enqueue(item, { db, assertPolicy: false });
        },
        touch(touchedTables, touchedProductIds = []) {
          for (const table of touchedTables) tables.add(table);
          for (const id of touchedProductIds) productIds.add(id);
        },
      }),
    label,
  );

  const products = productIds.size > 0 && { productIds: [...productIds] };
  if (tables.size > 0) localDataEvents.emit({ source: 'local-write', reason, tables: [...tables], ...products });
  if (hasQueued) announceQueuedRows();
  if (hasQueued && askForSync) requestSync();
  return result;
}

/** For a repair inside a transaction of sync's own, which asks no policy and tells the screens itself. */
export const joinAsWrite = (db: LocalDb, tx: QueueToken): LocalWrite => ({
  db,
  tx,
  enqueue: (item) => enqueue(item, { db, assertPolicy: false }),
  touch() {},
});
