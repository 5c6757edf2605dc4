/*
 * Copies the open outbox rows into a backup on this device and one at the server, and removes the
 * copies once no row is open. One entry point serves the time before an update, the other the end
 * of a sync cycle. Both pass their decision to a shared frame, which reads the rows and the
 * outlet, keeps other backup work out meanwhile and turns an error into a result. After a cycle, a
 * fingerprint of the rows saves uploading the same content again.
 */
import type { SyncCycleResult } from '@/lib/sync/cycle/cycle-result';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { messageOr } from '@/lib/values/error-message';
import { noteFailedWrite } from '@/platform/storage/no-room';
import { getStoreId } from '@/services/access/store-context-guard';
import { listOpenQueueItems } from '@/services/local-write/open-rows';
import { forgetBackup, hasWrittenBackup, noteBackup, queueFingerprint, wasUploadedLately } from './backup-note';
import {
  clearPendingUploadsBackupFromCloud,
  clearRecordedCloudBackups,
  uploadOutletPacksToCloud,
} from './cloud-backup';
import { buildRescuePack } from './rescue-pack';
import { clearSilentPendingUploadsBackup, writeSilentPendingUploadsBackup } from './silent-backup';
import { mayReplaceCloudBackup, takeOverLocalBackup, withBackupsToItself } from './take-over';

export interface BackupResult {
  ok: boolean;
  /** There was nothing to back up, or nothing new. */
  skipped: boolean;
  /**
   * Stays 0 when the failure came before the rows could be read.
   */
  queueCount: number;
  /**
   * Also false when the same rows were uploaded lately; missing when no row was open or the backup
   * failed.
   */
  cloudUploaded?: boolean;
  error?: string;
}

type Outcome = Omit<BackupResult, 'queueCount'>;

const SKIPPED: Outcome = { ok: true, skipped: true };
const NO_OUTLET: Outcome = { ok: false, skipped: false, error: 'No store selected for pending-upload backup' };

/** Until the server accepts them, the outbox holds the only copy of this device's sales. Never fails. */
export function backupPendingUploadsBeforeUpdate(forStoreId?: string): Promise<BackupResult> {
  return withOpenRows('Silent backup failed', async (items, openStoreId, databaseId) => {
    // The outlet that is open now goes before the caller's, which serves only when none is open.
    const storeId = openStoreId ?? forStoreId ?? null;
    // Comes before the question of the outlet, because the copy on this device can be removed
    // without knowing one.
    if (items.length === 0) {
      await removeBackups(storeId);
      return SKIPPED;
    }
    if (!storeId) {
      console.warn('[PendingUploadsBackup] Open queue has items but no store context; skipping silent backup');
      return NO_OUTLET;
    }
    // The fingerprint is not consulted here: before an update the backup is written even if the
    // same rows went up a moment ago.
    const { cloudUploaded } = await writeBackups(storeId, items, databaseId);
    console.info(`[PendingUploadsBackup] Wrote backup (${items.length} upload(s), cloud=${cloudUploaded})`);
    return { ok: true, skipped: false, cloudUploaded };
  });
}

/** Lets the backups follow the outbox. Never fails. */
export function backupPendingUploadsAfterSyncCycle({
  cycleStatus,
}: {
  cycleStatus: SyncCycleResult['status'];
}): Promise<BackupResult> {
  return withOpenRows('After-cycle backup failed', async (items, storeId, databaseId) => {
    if (items.length === 0) {
      // An empty outbox is not enough to remove the copies: the cycle must have succeeded, and a
      // backup must have been noted.
      if (cycleStatus === 'success' && (await hasWrittenBackup())) await removeBackups(storeId);
      return SKIPPED;
    }
    if (!storeId) return NO_OUTLET;
    const fingerprint = await queueFingerprint(storeId, items);
    if (await wasUploadedLately(fingerprint)) return { ...SKIPPED, cloudUploaded: false };
    const { cloudUploaded } = await writeBackups(storeId, items, databaseId);
    // The fingerprint is noted only once the upload has succeeded. Otherwise a failed upload would
    // pass for a recent one, and the next cycle would skip it.
    if (cloudUploaded) await noteBackup(fingerprint);
    return { ok: true, skipped: false, cloudUploaded };
  });
}

async function withOpenRows(
  failure: string,
  backUp: (items: readonly OutboxEntry[], storeId: string | null, databaseId: string) => Promise<Outcome>,
): Promise<BackupResult> {
  // Declared outside the try so that the error result can still tell how many rows wait: with
  // three open rows and a failed write it is ok false and queueCount 3.
  let queueCount = 0;
  try {
    return await withBackupsToItself(async () => {
      const items = await listOpenQueueItems();
      queueCount = items.length;
      // The arguments are awaited before backUp starts, so the local backup is taken over before
      // either path can overwrite or remove it.
      return { ...(await backUp(items, await getStoreId(), await takeOverLocalBackup())), queueCount };
    });
  } catch (error) {
    console.warn(`[PendingUploadsBackup] ${failure}`, error);
    noteFailedWrite(error);
    return { ok: false, skipped: false, queueCount, error: messageOr(error, 'Could not back up pending uploads') };
  }
}

async function writeBackups(
  storeId: string,
  items: readonly OutboxEntry[],
  databaseId: string,
): Promise<{ cloudUploaded: boolean }> {
  const pack = await buildRescuePack({ storeId, items, databaseId, proofs: 'all', scope: 'device' });
  // A database that takes no more writes needs its backup most.
  await noteBackup().catch((error: unknown) => console.warn('[PendingUploadsBackup] Could not note the backup', error));
  // The local copy is written before the upload begins, so it is already there if the network
  // fails.
  await writeSilentPendingUploadsBackup(pack);
  return { cloudUploaded: await uploadOutletPacksToCloud(pack, items, mayReplaceCloudBackup) };
}

async function removeBackups(storeId: string | null): Promise<void> {
  await clearSilentPendingUploadsBackup();
  // Without an outlet this step is left out, but the server copies that were recorded are still
  // dealt with below.
  if (storeId) await clearPendingUploadsBackupFromCloud(storeId, mayReplaceCloudBackup);
  // While a copy is left at the server, the note stays, without the fingerprint of what has just been removed.
  await ((await clearRecordedCloudBackups(mayReplaceCloudBackup)) ? forgetBackup() : noteBackup());
}
