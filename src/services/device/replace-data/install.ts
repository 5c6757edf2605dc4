import { withExclusiveDbAccess, withLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { normalizeId } from '@/lib/ids/normalize-id';
import { withWebLock } from '@/platform/tabs/web-lock';
import { restorePendingUploadsBackupIfNeeded } from '@/services/sync/emergency-rescue-service';
import { localStoreService } from '@/services/sync/local-store';
import { storeService } from '@/services/sync/store';
import { readSnapshotId } from '@/services/sync/sync-apply/pull-position';
import { snapshotsToInstall } from './install-owed';
import { bringBackKeptRows } from './kept-rows';
import { type Progress, type Snapshot, shopProgress } from './snapshots';

interface Install {
  snapshots: readonly Snapshot[];
  /** The outlets that the old database held. */
  formerStoreIds: readonly string[];
}

/** A tab that starts meanwhile must not take the work of another for an interrupted one. */
export const withInstallToItself = <T>(work: () => Promise<T>): Promise<T> => withWebLock('replace-device-data', work);

export async function keepSnapshots(snapshots: readonly Snapshot[]): Promise<Install> {
  const former = await withLocalDb((db) => db.getAllAsync<{ id: string }>('SELECT id FROM stores')).catch(() => []);
  const install = { snapshots, formerStoreIds: former.map(({ id }) => id) };
  await snapshotsToInstall().write(JSON.stringify(install));
  return install;
}

export const dropKeptSnapshots = (): Promise<void> => snapshotsToInstall().remove();

export function installKeptSnapshots(): Promise<void> {
  return withInstallToItself(async () => {
    await withExclusiveDbAccess(bringBackKeptRows);
    const install = parseInstall(await snapshotsToInstall().read());
    await (install ? installSnapshots(install, () => {}) : dropKeptSnapshots());
  });
}

/** Null where its own writing was cut off: that wipe never began. */
function parseInstall(text: string | null): Install | null {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** False when the old file is still there. Its outbox proves nothing: another tab may have sold since. */
export async function isDatabaseNew({ formerStoreIds }: Install): Promise<boolean> {
  return !(await Promise.all(formerStoreIds.map(hasSnapshot))).includes(true);
}

/** Needs no network, and may run again: an outlet that has its data is left alone. */
export async function installSnapshots({ snapshots, formerStoreIds }: Install, progress: Progress): Promise<void> {
  // With this note beside its bare name, an outlet would open offline as an empty till.
  for (const id of formerStoreIds) if (!(await hasSnapshot(id))) await storeService.clearBootstrapMetadata(id);

  const openId = normalizeId(await secureStorage.getCurrentStoreId());
  for (const [index, snapshot] of snapshots.entries()) {
    const { id, payload } = snapshot;
    if ((await hasSnapshot(id)) && (await storeService.getBootstrapMetadata(id))) continue;
    progress(shopProgress('Installing', snapshot, index, snapshots.length));
    // First: the snapshot is written around what is unsent, and takes it off the server's stock.
    const restore = await restorePendingUploadsBackupIfNeeded(id, { askServer: false });
    if (!restore.ok) console.warn('[webRecoveryService] Silent restore after wipe failed', restore.error);
    await storeService.downloadAndBootstrapStore(id, {
      preparedPayload: payload,
      force: true,
      skipPreSync: true,
      skipCatchUp: true,
      onProgress: ({ stage, message }) => stage === 'importing' && progress(message),
    });
    if (id === openId) await localStoreService.markActiveStore(id);
  }
  await dropKeptSnapshots();
}

async function hasSnapshot(storeId: string): Promise<boolean> {
  return (await withLocalDb((db) => readSnapshotId(db, storeId))) !== null;
}
