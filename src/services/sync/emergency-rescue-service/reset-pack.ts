/*
 * Chooses the pack to hand over: the backup on the device if it belongs to the outlet, else the
 * first from the server, else an empty one. Either backup loses all its author tokens on the way.
 */
import { normalizeId } from '@/lib/ids/normalize-id';
import { downloadPendingUploadsBackupsFromCloud, readCloudBackupOwners } from './cloud-backup';
import { buildRescuePack, isPackOfOutlet, type RescuePack, withPackProofs } from './rescue-pack';
import { readSilentPendingUploadsBackup } from './silent-backup';
import { isBackupRetired } from './unrestored';

/** All that support can be given of a device whose database can't be read: its last backup. */
export async function getUnreadableDeviceResetPack(storeId: string, deviceId: string): Promise<RescuePack> {
  const local = (await readSilentPendingUploadsBackup().catch(() => null))?.pack;
  const last =
    local && isPackOfOutlet(local, storeId)
      ? local
      : (await downloadPendingUploadsBackupsFromCloud(storeId).catch(() => []))[0];
  const others = (await readCloudBackupOwners()).filter((owner) => owner !== normalizeId(storeId));
  // A retired backup counts as none, so the warning then says that there is no backup.
  const isUsable = last && !(await isBackupRetired(last));
  // With no items readRelatedRows returns before it opens the database, so the empty pack can be
  // built even here.
  return {
    ...(isUsable ? withPackProofs(last, 'none') : await buildRescuePack({ storeId, deviceId, items: [] })),
    deviceId,
    resetWarning: isUsable ? 'local_database_unreadable_last_backup_only' : 'local_database_unreadable_no_backup',
    ...(others.length > 0 && { otherOutletCloudPacks: others }),
  };
}
