import { getDeviceIdentity, getOrCreateDeviceId, saveDeviceLabel } from '@/lib/access/device-utils';
import { requestSync } from '@/services/local-write';
import { authorizeDevice } from '@/services/session/device-access';
import { restorePendingUploadsBackupIfNeeded } from '@/services/sync/emergency-rescue-service';

/**
 * A browser whose data was cleared, or a reinstalled phone, is a new device to the server, which keeps unsent work by
 * device. With the owner's code it becomes the earlier one again. Gives how many changes came back; they are sent next.
 */
export async function becomeEarlierDevice(storeId: string, code: string): Promise<number> {
  const { label } = await getDeviceIdentity();
  // The server calls a device that nobody has named by the last part of its id, and takes none back without a name.
  if (!label) await saveDeviceLabel((await getOrCreateDeviceId()).split('_').at(-1) ?? '');
  await authorizeDevice(storeId, code);
  const { ok, error, queueInserted } = await restorePendingUploadsBackupIfNeeded(storeId);
  if (!ok) throw new Error(error);
  requestSync();
  return queueInserted;
}
