import { clearLocalDatabaseStorage, getLocalDb, reinitializeLocalDbAfterWipe } from '@/db';
import { acquireExclusiveWriter } from '@/db/exclusive-writer';
import { waitForWritesToEnd } from '@/db/turn-queue';
import { delay } from '@/lib/dates/time';
import { OPEN_ROW_SQL } from '@/services/local-write/open-rows';
import { resetUnauthenticatedLandingCache } from '@/services/session/unauthenticated-landing';
import { withBackupsToItself } from '@/services/sync/emergency-rescue-service/take-over';
import { getTill } from '@/stores/till';
import { bringBackKeptRows, saveKeptRows } from './kept-rows';

/** The outbox rows that are safe elsewhere; "unreadable" when a person has agreed to do without them. */
export type SavedRows = readonly { id: string; payload: string | null }[] | 'unreadable';

/** A write that another tab began as the file was taken from it still reaches the database. */
const OTHER_TABS_SETTLE_MS = 100;

/** Deletes the database, unless it holds a change that isn't saved. Nobody in any tab writes between look and wipe. */
export function wipeUnlessUnsaved(saved: SavedRows): Promise<'wiped' | 'unsaved'> {
  return withBackupsToItself(async () => {
    const release = await acquireExclusiveWriter();
    try {
      await waitForWritesToEnd();
      await delay(OTHER_TABS_SETTLE_MS);
      if (saved !== 'unreadable' && (await hasRowBeyond(saved))) return 'unsaved';
      await saveKeptRows();
      resetUnauthenticatedLandingCache();
      await clearLocalDatabaseStorage();
      // The stored copy of the open sale went with the data, and the device may die at any moment.
      await getTill()
        ?.flush()
        .catch((error) => console.warn('[DeviceRestore] The open sale was not kept', error));
      // Still under the lock: a sale that waited must not have its connection closed under it.
      await reinitializeLocalDbAfterWipe();
      await bringBackKeptRows(await getLocalDb());
      return 'wiped';
    } finally {
      release();
    }
  });
}

async function hasRowBeyond(saved: Exclude<SavedRows, 'unreadable'>): Promise<boolean> {
  const payloads = new Map(saved.map(({ id, payload }) => [id, payload ?? '{}']));
  const db = await getLocalDb();
  const open = await db.getAllAsync<{ id: string; payload: string | null }>(
    `SELECT id, payload FROM sync_queue WHERE ${OPEN_ROW_SQL}`,
  );
  return open.some(({ id, payload }) => payloads.get(id) !== (payload ?? '{}'));
}
