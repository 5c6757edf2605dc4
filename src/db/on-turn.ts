import { getLocalDb, type LocalDb } from '@/db';
import { withQueuedTransaction } from '@/db/db-queue';

/**
 * Runs one statement of its own on a turn of the write queue. All writers share one connection: outside a turn the
 * statement could land in somebody else's open transaction and vanish with its rollback, after success was reported.
 */
export function onTurn<T>(label: string, statement: (db: LocalDb) => Promise<T>): Promise<T> {
  return withQueuedTransaction(async () => statement(await getLocalDb()), label, { ownBegin: true });
}
