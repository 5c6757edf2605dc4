import { expect, it } from 'vitest';
import { setSqliteDriverForTests } from '@/db';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { textFile } from '@/platform/files/files';
import { keyValueStore } from '@/platform/storage/key-value';
import { deviceService } from '@/services/access/devices';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { backupPendingUploadsBeforeUpdate } from '@/services/sync/emergency-rescue-service';
import { TINY } from '../../../server/testing';
import { createPhoneDriver } from '../../../test/phone/driver';
import { becomeEarlierDevice } from './earlier-device';

const { storeId } = TINY;
const server = withOpenTill();

/** The person has signed in again since. */
async function clearSiteData(): Promise<void> {
  await setSqliteDriverForTests(createPhoneDriver());
  await textFile('documents', 'pending-uploads-backup.json').remove();
  await keyValueStore.multiRemove((await keyValueStore.getAllKeys()).filter((key) => key.startsWith('rescue:')));
  for (const key of ['device_id', 'device_fingerprint', 'device_label']) await secureStorage.removeItem(key);
}

it('brings back what a cleared device had not sent, with a code from the owner', async () => {
  const earlierId = await getOrCreateDeviceId();
  await deviceService.registerCurrentDevice(storeId, 'Front till');
  const saleId = await sell(cocoaFor(1000, 'cash'));
  expect(await backupPendingUploadsBeforeUpdate()).toMatchObject({ cloudUploaded: true });
  await clearSiteData();
  expect(await getOrCreateDeviceId()).not.toBe(earlierId);
  await expect(becomeEarlierDevice(storeId, 'WRONG')).rejects.toThrow('wrong or has expired');

  const code = await deviceService.generateReclaimCode(storeId, earlierId);
  expect(await becomeEarlierDevice(storeId, ` ${code.toLowerCase()}`)).toBe(1);
  expect([await getOrCreateDeviceId(), await secureStorage.getDeviceLabel()]).toEqual([earlierId, 'Front till']);
  await runSyncCycle('manual');
  expect(server().store.get('transactions', saleId)).toMatchObject({ total_amount_cents: 1000 });
});
