import { setSqliteDriverForTests } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { newId } from '@/lib/ids';
import { keyValueStore } from '@/platform/storage/key-value';
import { authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { withBackupsToItself } from '@/services/sync/emergency-rescue-service/take-over';
import { endOfReload } from '@/services/sync/server-refresh/reload';
import { storeService } from '@/services/sync/store';
import { type TestServer, TINY } from '../server/testing';
import { goOnline } from './offline';
import { createPhoneDriver } from './phone/driver';

export type Till = <Result>(work: () => Promise<Result>) => Promise<Result>;

interface Person {
  phone: string;
  passcode: string;
}

/** A device with a database, an identity and a session of its own. Tills take turns: each works inside its call. */
export async function openTill(
  server: TestServer,
  name: string,
  person: Person = TINY.cashier,
  storeId: string = TINY.storeId,
): Promise<Till> {
  const at = await openDevice(server, name, person, [storeId]);
  return (work) => at(storeId, work);
}

/** The same for a device that holds the data of several outlets, and has one of them open for each piece of work. */
export async function openDevice(
  server: TestServer,
  name: string,
  { phone, passcode }: Person,
  storeIds: readonly string[],
): Promise<<Result>(openStoreId: string, work: () => Promise<Result>) => Promise<Result>> {
  const files = createPhoneDriver();
  const stored = new Map<string, string>();
  // Under the id of an earlier device it would get the backup that this has left at the server.
  const deviceId = `${name}_web_${newId()}`;
  const at = async <Result>(openStoreId: string, work: () => Promise<Result>): Promise<Result> => {
    await setSqliteDriverForTests(files);
    await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
    for (const [key, value] of stored) await keyValueStore.setItem(key, value);
    await secureStorage.setDeviceFingerprint(`${name}_web`);
    await secureStorage.setDeviceId(deviceId);
    await secureStorage.setDeviceLabel(name);
    goOnline(server.url);
    await authService.login({ phone, passcode, storeId: openStoreId });
    await rememberOpenStore(openStoreId);
    const result = await work();
    // What a sync has begun to back up, restore or load anew is this device's, and must not end in the next one's database.
    await withBackupsToItself(async () => {});
    await endOfReload(openStoreId);
    stored.clear();
    for (const key of await keyValueStore.getAllKeys()) stored.set(key, (await keyValueStore.getItem(key)) ?? '');
    return result;
  };
  for (const id of storeIds) await at(id, () => storeService.downloadAndBootstrapStore(id));
  return at;
}
