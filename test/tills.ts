import { setSqliteDriverForTests } from '@/db';
import { createMemoryDriver } from '@/db/driver/node';
import { secureStorage } from '@/lib/access/secure-storage';
import { keyValueStore } from '@/platform/key-value';
import { authService } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { storeService } from '@/services/sync/store';
import { type TestServer, TINY } from '../server/testing';
import { goOnline } from './offline';

export type Till = <Result>(work: () => Promise<Result>) => Promise<Result>;

/** A device with a database, an identity and a session of its own. Tills take turns: each works inside its call. */
export async function openTill(
  server: TestServer,
  name: string,
  { phone, passcode }: { phone: string; passcode: string } = TINY.cashier,
  storeId: string = TINY.storeId,
): Promise<Till> {
  const files = createMemoryDriver();
  const stored = new Map<string, string>();
  const at: Till = async (work) => {
    await setSqliteDriverForTests(files);
    await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
    for (const [key, value] of stored) await keyValueStore.setItem(key, value);
    await secureStorage.setDeviceFingerprint(`${name}_web`);
    await secureStorage.setDeviceId(`${name}_web_TILL`);
    await secureStorage.setDeviceLabel(name);
    goOnline(server.url);
    await authService.login({ phone, passcode, storeId });
    await rememberOpenStore(storeId);
    const result = await work();
    stored.clear();
    for (const key of await keyValueStore.getAllKeys()) stored.set(key, (await keyValueStore.getItem(key)) ?? '');
    return result;
  };
  await at(() => storeService.downloadAndBootstrapStore(storeId));
  return at;
}
