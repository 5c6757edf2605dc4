import type { OutboxEntry } from '@/lib/sync/outbox-row';
import { durableBackup } from '@/platform/durable-backup';
import { textFile } from '@/platform/files';
import { keyValueStore } from '@/platform/key-value';
import { clearPendingUploadsBackupFromCloud, uploadOutletPacksToCloud } from './cloud-backup';
import { type RescuePack, withPackProofs } from './rescue-pack';

/** It must outlive a wipe of the device's data, which takes the keys that begin with "sync:" or "pos:". */
const BACKUP_KEY = 'rescue:pending-uploads:v1';

/**
 * The key-value store holds about 5 MB, for the session and the cart too: days of sales without a network would fill it to
 * the brim. Beyond this many characters the file alone has the backup.
 */
const LONGEST_ENTRY = 1_000_000;

const backupFile = () => textFile('documents', 'pending-uploads-backup.json');

/** Only the two copies inside the application must succeed. */
export async function writeSilentPendingUploadsBackup(
  pack: RescuePack,
  items: readonly OutboxEntry[],
): Promise<{ cloudUploaded: boolean }> {
  const text = JSON.stringify(pack);
  await backupFile().write(text);
  await (text.length > LONGEST_ENTRY ? keyValueStore.removeItem(BACKUP_KEY) : keyValueStore.setItem(BACKUP_KEY, text));
  await durableBackup
    .write(JSON.stringify(withPackProofs(pack, 'store')))
    .catch((error: unknown) => console.warn('[PendingUploadsBackup] Durable copy failed', error));
  return { cloudUploaded: await uploadOutletPacksToCloud(pack, items) };
}

export async function clearSilentPendingUploadsBackup(storeId?: string | null): Promise<void> {
  await Promise.allSettled([backupFile().remove(), keyValueStore.removeItem(BACKUP_KEY), durableBackup.clear()]);
  if (storeId) await clearPendingUploadsBackupFromCloud(storeId);
}
