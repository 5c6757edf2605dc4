import { withTimeoutOr } from '@/db/with-timeout';
import type { StoreMembershipSummary } from '@/lib/landing/post-login';
import { buildMerchantHomeData, type MerchantHomeData } from '@/services/access/merchants/merchant-records';
import { storeService } from '@/services/sync/store';

export const HUB_LOCAL_STATUS_TIMEOUT_MS = 1500;

/** An outlet's own row comes with any list of outlets; only its data makes it ready for work without a network. */
const isReadyOffline = async (storeId: string) => {
  const { available, metadata } = await storeService.getLocalStoreStatus(storeId);
  return available && metadata !== null;
};

/** The outlets with what this device holds of them. An answer that comes too late still lands in the map. */
export async function hydrateHubOutlets(
  stores: readonly StoreMembershipSummary[],
  {
    merchantId = null,
    isReady = isReadyOffline,
    buildHomeData = buildMerchantHomeData,
    timeoutMs = HUB_LOCAL_STATUS_TIMEOUT_MS,
  }: {
    /** The organisation whose record is shown; the outlets are all of them. */
    merchantId?: string | null;
    isReady?: (storeId: string) => Promise<boolean>;
    buildHomeData?: typeof buildMerchantHomeData;
    timeoutMs?: number;
  } = {},
): Promise<{ data: MerchantHomeData; offlineByStoreId: Record<string, boolean> }> {
  const offlineByStoreId: Record<string, boolean> = {};
  const checks = stores.map(async ({ id }) => {
    offlineByStoreId[id] = await isReady(id).catch(() => false);
  });
  await withTimeoutOr(Promise.all(checks), timeoutMs, null);
  const { merchant } = await buildHomeData({ stores, merchantId });
  const outlets = stores.map((store) => ({ ...store, offlineAvailable: offlineByStoreId[store.id] ?? false }));
  return { data: { merchant, outlets }, offlineByStoreId };
}
