import { withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { newId } from '@/lib/ids';
import { normalizeId } from '@/lib/ids/normalize-id';
import { withWebLock } from '@/platform/tabs/web-lock';
import { downloadPendingUploadsBackupsFromCloud } from './cloud-backup';
import { isPackOfOutlet } from './rescue-pack';
import { readSilentPendingUploadsBackup } from './silent-backup';
import { keepUntilRestored, listUnrestoredBackups } from './unrestored';

// A database looks into each place of the backups before it first writes or clears there, and puts aside what another
// database has left. The marks for that die with it: so after any wipe or reinstall a restore is owed by itself.

const DATABASE_ID_KEY = 'rescue:database_id';

/** The server keeps a backup for each person and device apart, and a reinstalled device may take its old id back later. */
const cloudSeenKey = async (storeId: string) =>
  `rescue:cloud_seen:${normalizeId(storeId)}:${await secureStorage.getUserId()}:${await getOrCreateDeviceId()}`;

/** That database's backup for the outlet was found inside the application, and the server's can't be newer. */
const inheritedKey = (databaseId: string | undefined, storeId: string) =>
  `rescue:inherited:${databaseId}:${normalizeId(storeId)}`;

const readMark = (key: string) => withLocalDb((db) => readAppState(db, key));
const writeMark = (key: string, value = '1') => withDbTransaction((db) => writeAppState(db, key, value), 'rescue:mark');

/** One backup, restore or wipe at a time, in all tabs: each reads the outbox and the places as one state. */
export const withBackupsToItself = <T>(work: () => Promise<T>): Promise<T> => withWebLock('rescue-backups', work);

export const readDatabaseId = (): Promise<string | null> => readMark(DATABASE_ID_KEY);

const hasSeenCloudBackup = async (storeId: string): Promise<boolean> =>
  (await readMark(await cloudSeenKey(storeId))) !== null;

/** Makes the places on the device this database's own, and gives its id. */
export async function takeOverLocalBackup(): Promise<string> {
  const known = await readDatabaseId();
  if (known) return known;
  const found = await readSilentPendingUploadsBackup();
  if (found) await keepUntilRestored(found);
  const databaseId = newId();
  try {
    if (found?.source === 'local') await writeMark(inheritedKey(found.pack.databaseId, found.pack.storeId));
    await writeMark(DATABASE_ID_KEY, databaseId);
  } catch (error) {
    // A database that takes no more writes needs its backup most.
    console.warn('[PendingUploadsBackup] Could not mark the database', error);
  }
  return databaseId;
}

/** Fails while the server doesn't say what it holds. */
export async function takeOverCloudBackup(storeId: string): Promise<void> {
  if (await hasSeenCloudBackup(storeId)) return;
  const seenKey = await cloudSeenKey(storeId);
  const databaseId = await takeOverLocalBackup();
  for (const pack of (await downloadPendingUploadsBackupsFromCloud(storeId)).reverse()) {
    const isNews = pack.databaseId !== databaseId && !(await readMark(inheritedKey(pack.databaseId, storeId)));
    if (isNews) await keepUntilRestored({ pack, source: 'cloud' });
  }
  await writeMark(seenKey);
}

export async function mayReplaceCloudBackup(storeId: string): Promise<boolean> {
  try {
    await takeOverCloudBackup(storeId);
    return !(await listUnrestoredBackups()).some(({ pack }) => isPackOfOutlet(pack, storeId));
  } catch {
    return false;
  }
}
