import { normalizeId } from '@/lib/ids/normalize-id';
import { messageOr } from '@/lib/values/error-message';
import { enqueueSecurityAuditEvent } from '@/services/access/security-audit-queue';
import { recordCloudBackupOwners } from './cloud-backup';
import { type ImportResult, importRefused, importRescuePack, NOTHING_IMPORTED } from './import-pack';
import { isPackOfOutlet } from './rescue-pack';
import type { FoundBackup } from './silent-backup';
import { takeOverCloudBackup, takeOverLocalBackup, withBackupsToItself } from './take-over';
import { keepOnly, listUnrestoredBackups } from './unrestored';

export interface RestoreResult extends ImportResult {
  /** Nothing was owed. */
  skipped: boolean;
  restored: boolean;
  source?: FoundBackup['source'];
}

const NOTHING_OWED: RestoreResult = { ok: true, skipped: true, restored: false, ...NOTHING_IMPORTED };

/**
 * Brings back what an earlier database of this device left unsent for the outlet. The backups stay in their places and
 * follow the outbox from here on: the rows are as unsent as before. Never fails; what didn't succeed stays owed.
 */
export async function restorePendingUploadsBackupIfNeeded(
  storeId: string | null,
  { askServer = true } = {},
): Promise<RestoreResult> {
  if (!storeId) return NOTHING_OWED;
  try {
    return await withBackupsToItself(async () => {
      await takeOverLocalBackup();
      // A failure is logged where it happened, and the server is asked again the next time.
      if (askServer) await takeOverCloudBackup(storeId).catch(() => {});
      return restoreWaiting(storeId);
    });
  } catch (error) {
    console.warn('[PendingUploadsBackup] Silent restore failed', error);
    const refusal = importRefused(messageOr(error, 'Could not restore pending-upload backup'));
    return { ...refusal, skipped: false, restored: false };
  }
}

async function restoreWaiting(storeId: string): Promise<RestoreResult> {
  let result = NOTHING_OWED;
  let waiting = await listUnrestoredBackups();
  for (const found of waiting.filter(({ pack }) => isPackOfOutlet(pack, storeId))) {
    const next = await restoreOne(found, storeId);
    if (next.ok) {
      waiting = waiting.filter((other) => other !== found);
      await keepOnly(waiting);
    }
    if (!result.restored) result = next;
  }
  return result;
}

async function restoreOne({ pack, source }: FoundBackup, storeId: string): Promise<RestoreResult> {
  const imported = await importRescuePack(pack, { storeId });
  const { ok, queueInserted, queueSkipped, relatedInserted } = imported;
  if (ok) {
    const owners = pack.queue.flatMap((row) => normalizeId(row.owner_store_id) ?? []);
    await recordCloudBackupOwners(owners.filter((owner) => owner !== normalizeId(storeId)));
    void enqueueSecurityAuditEvent({
      action: 'pending_backup_restore',
      entityType: 'pending_upload_backup',
      entityId: storeId,
      payload: { source, queue_inserted: queueInserted, queue_skipped: queueSkipped },
      flush: true,
    });
    console.info(`[PendingUploadsBackup] Restored from ${source} (inserted=${queueInserted}, skipped=${queueSkipped})`);
  }
  return { ...imported, skipped: false, restored: queueInserted + relatedInserted > 0, source };
}
