/*
 * Keeps backups of the uploads still waiting in the outbox, and removes them once it is empty. One
 * entry point runs before an update and writes whenever something waits; the other follows a sync
 * cycle and skips a queue whose fingerprint was uploaded lately. Both read the queue first, then
 * the outlet, and share the steps that write and remove. A stored note links the runs: it tells a
 * later cycle whether there is anything to remove or upload again.
 */
import { messageOr } from '@/lib/error-message';
import type { OutboxEntry } from '@/lib/sync/outbox-row';
import type { SyncCycleResult } from '@/services/background-sync/types';
import { getStoreId } from '@/services/session/store-context-guard';
import { listOpenQueueItems } from '@/services/sync-service/open-rows';
import { forgetBackup, hasWrittenBackup, noteBackup, queueFingerprint, wasUploadedLately } from './backup-note';
import { clearRecordedCloudBackups } from './cloud-backup';
import { buildRescuePack } from './rescue-pack';
import { clearSilentPendingUploadsBackup, writeSilentPendingUploadsBackup } from './silent-backup';

export interface BackupResult {
  ok: boolean;
  /** There was nothing to back up, or nothing new. */
  skipped: boolean;
  queueCount: number;
  cloudUploaded?: boolean;
  error?: string;
}

const NO_OUTLET = 'No store selected for pending-upload backup';
const NOT_BACKED_UP = 'Could not back up pending uploads';

/** Until the server accepts them, the outbox holds the only copy of this device's sales. Never fails. */
export async function backupPendingUploadsBeforeUpdate(): Promise<BackupResult> {
  // Stands outside the try so that the catch can report it. It is still 0 when reading the queue
  // fails, so 0 with ok false doesn't mean an empty queue.
  let queueCount = 0;
  try {
    const items = await listOpenQueueItems();
    queueCount = items.length;
    const storeId = await getStoreId();
    // Checked before the outlet, because an empty queue is a success even where no outlet is
    // selected.
    if (queueCount === 0) {
      await removeBackups(storeId);
      return { ok: true, skipped: true, queueCount };
    }
    if (!storeId) {
      console.warn('[PendingUploadsBackup] Open queue has items but no store context; skipping silent backup');
      return { ok: false, skipped: false, queueCount, error: NO_OUTLET };
    }
    const { cloudUploaded } = await writeBackups(storeId, items);
    console.info(`[PendingUploadsBackup] Wrote backup (${queueCount} upload(s), cloud=${cloudUploaded})`);
    return { ok: true, skipped: false, queueCount, cloudUploaded };
  } catch (error) {
    console.warn('[PendingUploadsBackup] Silent backup failed', error);
    return { ok: false, skipped: false, queueCount, error: messageOr(error, NOT_BACKED_UP) };
  }
}

/** Lets the backups follow the outbox. Never fails. */
export async function backupPendingUploadsAfterSyncCycle({
  cycleStatus,
}: {
  cycleStatus: SyncCycleResult['status'];
}): Promise<BackupResult> {
  let queueCount = 0;
  try {
    const items = await listOpenQueueItems();
    queueCount = items.length;
    const storeId = await getStoreId();
    if (queueCount === 0) {
      // After a cycle that didn't succeed, an empty queue is no reason to delete anything. The
      // note spares the removal where no backup was written.
      if (cycleStatus === 'success' && (await hasWrittenBackup())) await removeBackups(storeId);
      return { ok: true, skipped: true, queueCount };
    }
    if (!storeId) return { ok: false, skipped: false, queueCount, error: NO_OUTLET };
    const fingerprint = await queueFingerprint(storeId, items);
    // Here cloudUploaded false means that this call uploaded nothing; an earlier one did.
    if (await wasUploadedLately(fingerprint)) return { ok: true, skipped: true, queueCount, cloudUploaded: false };
    const { cloudUploaded } = await writeBackups(storeId, items);
    // The fingerprint is noted only after an upload. A backup that didn't reach the cloud is
    // therefore tried again after the next cycle, even if the queue hasn't changed.
    if (cloudUploaded) await noteBackup(fingerprint);
    return { ok: true, skipped: false, queueCount, cloudUploaded };
  } catch (error) {
    console.warn('[PendingUploadsBackup] After-cycle backup failed', error);
    return { ok: false, skipped: false, queueCount, error: messageOr(error, NOT_BACKED_UP) };
  }
}

/**
 * The note is made before the backup is written, so a write that fails halfway has already left
 * its trace. Errors from building or writing go up to the callers, which turn them into a result.
 */
async function writeBackups(storeId: string, items: readonly OutboxEntry[]): Promise<{ cloudUploaded: boolean }> {
  const pack = await buildRescuePack({ storeId, items, proofs: 'all', scope: 'device' });
  // A database that takes no more writes needs its backup most.
  await noteBackup().catch((error: unknown) => console.warn('[PendingUploadsBackup] Could not note the backup', error));
  return writeSilentPendingUploadsBackup(pack, items);
}

async function removeBackups(storeId: string | null): Promise<void> {
  // An error here reaches the caller's catch, so a failed removal gives ok false although nothing
  // waits to be uploaded.
  await clearSilentPendingUploadsBackup(storeId);
  // While a copy is left at the server, the note stays, without the fingerprint of what has just been removed.
  await ((await clearRecordedCloudBackups()) ? forgetBackup() : noteBackup());
}
