// No caller yet.

import { deleteAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { clearOplogCursor } from '@/db/marks/oplog-cursor';
import { clearSyncRecoveryState } from '@/db/marks/sync-recovery-state';
import { lastPullAtKeyForStore, SYNC_STATUS_KEYS } from '@/lib/sync/cycle/status-keys';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { resolvePullCursorStoreId, setLastPullAt } from './times';

// For support and repair: lets the device take in again what it has already, or seems to have missed.

interface ResyncOptions {
  /** False leaves the next sync to whatever starts one. */
  autoSync?: boolean;
}

const HOUR_MS = 3_600_000;

export async function resetSyncCursor(hoursAgo = 24, { autoSync = true }: ResyncOptions = {}): Promise<void> {
  const newCursor = new Date(Date.now() - hoursAgo * HOUR_MS).toISOString();
  console.log('[backgroundSync] Manually resetting sync cursor', { hoursAgo, newCursor });
  await setLastPullAt(newCursor);
  if (autoSync) startSync('cursor reset');
}

/** The next pull begins at the start of the change feed. */
export async function forceFullResync({ autoSync = true }: ResyncOptions = {}): Promise<void> {
  console.log('[backgroundSync] Forcing full resync - clearing cursor');
  const storeId = await resolvePullCursorStoreId();
  await withDbTransaction(async (db) => {
    await deleteAppState(db, SYNC_STATUS_KEYS.LAST_PULL_AT);
    if (storeId) await deleteAppState(db, lastPullAtKeyForStore(storeId));
  }, 'pull:force-full-resync');
  if (storeId) {
    await clearOplogCursor(storeId);
    await clearSyncRecoveryState(storeId);
  }
  if (autoSync) startSync('full resync');
}

/** Without a value the last seven days come again. */
export async function resetPullCursor(value?: string | null): Promise<void> {
  const newCursor = value || new Date(new Date().setDate(new Date().getDate() - 7)).toISOString();
  console.log('[backgroundSync] Resetting pull cursor to:', newCursor);
  await setLastPullAt(newCursor);
  console.log('[backgroundSync] Pull cursor reset complete. Next sync will fetch recent changes.');
}

function startSync(after: string): void {
  triggerForegroundSync().catch((error: unknown) => {
    console.warn(`[backgroundSync] Sync after ${after} failed`, error);
  });
}
