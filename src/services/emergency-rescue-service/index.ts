import { messageOr } from '@/lib/error-message';
import { getStoreId } from '@/services/session/store-context-guard';
import { listOpenQueueItems } from '@/services/sync-service/open-rows';
import { clearRecordedCloudBackups } from './cloud-backup';
import { buildRescuePack } from './rescue-pack';
import { clearSilentPendingUploadsBackup, writeSilentPendingUploadsBackup } from './silent-backup';

export interface BackupResult {
  ok: boolean;
  /** There was nothing to back up. */
  skipped: boolean;
  queueCount: number;
  cloudUploaded?: boolean;
  error?: string;
}

/** Until the server accepts them, the outbox holds the only copy of this device's sales. Never fails. */
export async function backupPendingUploadsBeforeUpdate(): Promise<BackupResult> {
  let queueCount = 0;
  try {
    const items = await listOpenQueueItems();
    queueCount = items.length;
    const storeId = await getStoreId();
    if (queueCount === 0) {
      await clearSilentPendingUploadsBackup(storeId);
      await clearRecordedCloudBackups();
      return { ok: true, skipped: true, queueCount };
    }
    if (!storeId) {
      console.warn('[PendingUploadsBackup] Open queue has items but no store context; skipping silent backup');
      return { ok: false, skipped: false, queueCount, error: 'No store selected for pending-upload backup' };
    }
    const pack = await buildRescuePack({ storeId, items, proofs: 'all', scope: 'device' });
    const { cloudUploaded } = await writeSilentPendingUploadsBackup(pack, items);
    console.info(`[PendingUploadsBackup] Wrote backup (${queueCount} upload(s), cloud=${cloudUploaded})`);
    return { ok: true, skipped: false, queueCount, cloudUploaded };
  } catch (error) {
    console.warn('[PendingUploadsBackup] Silent backup failed', error);
    return { ok: false, skipped: false, queueCount, error: messageOr(error, 'Could not back up pending uploads') };
  }
}
