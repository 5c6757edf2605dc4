/*
 * Gives an outlet's merchant its real name where the local row has none or only a placeholder. The
 * list of the user's merchants is asked first; where that call fails or doesn't hold this
 * merchant, a small snapshot is fetched and its merchant is written here. Both ways end by reading
 * the local database again, so the result tells what the device holds and not what was fetched.
 */
import { withLocalDb } from '@/db';
import { isPlaceholderMerchantName } from '@/lib/access/merchant-identity';
import { isOnline } from '@/lib/network';
import { persistMerchantIdentityLocally } from '@/services/access/merchants/local-identity';
import { listMyMerchants } from '@/services/access/merchants/my-merchants';
import { getBootstrapData } from './envelope';

/** One try for each outlet in a run of the application. */
const attempted = new Set<string>();

interface OutletMerchant {
  merchant_id: string | null;
  name: string | null;
  legal_name: string | null;
}

/** Fetches the merchant's name where the device has none yet. True when it has one now. */
export async function repairPlaceholderMerchantIfNeeded(storeId: string): Promise<boolean> {
  if (!storeId || attempted.has(storeId)) return false;
  try {
    const merchantId = await findPlaceholderMerchant(storeId);
    if (!merchantId || !(await isOnline())) return false;
    // Marked only once there is something to repair and a network, so a call made offline doesn't
    // use up the try. The mark stays when the fetch below fails.
    attempted.add(storeId);
    console.info('[StoreService] #361 placeholder merchant row detected; refreshing from server', storeId, merchantId);
    // Only null moves on to the snapshot. A false from the first step, for a merchant that was
    // listed but is still unnamed here, is the final answer.
    return (await repairFromMyMerchants(storeId, merchantId)) ?? (await repairFromSnapshot(storeId, merchantId));
  } catch (error) {
    console.warn('[StoreService] #361 placeholder merchant repair failed', error);
    return false;
  }
}

/** The outlet's merchant, if the device doesn't know its name. */
async function findPlaceholderMerchant(storeId: string): Promise<string | null> {
  // The LEFT JOIN keeps an outlet whose merchant row is missing altogether. Both names are null
  // then, and it counts as unnamed.
  const row = await withLocalDb((db) =>
    db.getFirstAsync<OutletMerchant>(
      `SELECT s.merchant_id, m.name, m.legal_name FROM stores s LEFT JOIN merchants m ON m.id = s.merchant_id
       WHERE s.id = ? LIMIT 1`,
      [storeId],
    ),
  );
  if (!row?.merchant_id) return null;
  // One real name in either column is enough.
  const isNamed = [row.name, row.legal_name].some((name) => name?.trim() && !isPlaceholderMerchantName(name));
  return isNamed ? null : row.merchant_id;
}

const isRepaired = async (storeId: string) => (await findPlaceholderMerchant(storeId)) === null;

/** Null when the answer says nothing about the merchant. */
async function repairFromMyMerchants(storeId: string, merchantId: string): Promise<boolean | null> {
  try {
    const merchants = await listMyMerchants({ suppressPermissionDenied: true });
    return merchants.some(({ id }) => id === merchantId) ? await isRepaired(storeId) : null;
  } catch (error) {
    console.warn('[StoreService] #361 /merchants/mine refresh failed; trying store download', error);
    return null;
  }
}

async function repairFromSnapshot(storeId: string, merchantId: string): Promise<boolean> {
  const { merchant } = await getBootstrapData(storeId, ['merchant', 'business']);
  // A snapshot without a merchant, or with another one, is not written.
  if (merchant?.id !== merchantId) return false;
  await persistMerchantIdentityLocally(merchant);
  return isRepaired(storeId);
}

export function forgetMerchantRepairsForTests(): void {
  attempted.clear();
}
