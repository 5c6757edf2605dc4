import { secureStorage } from '@/lib/access/secure-storage';

/** One for the whole device, whoever is signed in: the Control Centre opens on the organisation last seen here. */
const ACTIVE_MERCHANT_ID_KEY = 'active_merchant_id';

export async function persistActiveMerchantId(merchantId: string | null): Promise<void> {
  if (merchantId) return secureStorage.setItem(ACTIVE_MERCHANT_ID_KEY, merchantId);
  await secureStorage.removeItem(ACTIVE_MERCHANT_ID_KEY).catch(() => {});
}

export async function readPersistedActiveMerchantId(): Promise<string | null> {
  return (await secureStorage.getItem(ACTIVE_MERCHANT_ID_KEY))?.trim() || null;
}
