import { secureStorage } from '@/lib/access/secure-storage';

/** Remembers the outlet as the one the user works in, and among the user's outlets on this device. */
export async function rememberOpenStore(storeId: string): Promise<void> {
  await secureStorage.setCurrentStoreId(storeId);
  // Only an outlet of this list is opened again at the next start.
  await secureStorage.addStoreIdForUser(await secureStorage.getUserId(), storeId);
}
