import { withLocalDb } from '@/db';
import { isSqliteBusyError } from '@/db/db-turn';
import type { MerchantRow } from '@/db/schema/rows';
import { withTimeoutOr } from '@/db/with-timeout';
import type { StoreMembershipSummary } from '@/lib/landing/post-login';
import { isOnline } from '@/lib/network';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { listMyMerchants } from './my-merchants';

/** An organisation as its own screens show it. */
export type MerchantRecord = Omit<MerchantRow, 'metadata'>;

/** An outlet as the Control Centre lists it. */
export interface HubOutlet extends StoreMembershipSummary {
  /** Its data is on this device. */
  offlineAvailable: boolean;
}

export interface MerchantHomeData {
  merchant: MerchantRecord | null;
  outlets: HubOutlet[];
}

/** A database held by another writer must not hold up the home. */
const LOCAL_READ_MS = 1500;

const readLocalMerchant = (merchantId: string) =>
  withLocalDb((db) =>
    db.getFirstAsync<MerchantRecord>(
      `SELECT id, name, slug, owner_user_id, entity_type, legal_name, tin, kyc_status, kyc_submitted_at, status, version,
         created_at, updated_at FROM merchants WHERE id = ? LIMIT 1`,
      [merchantId],
    ),
  );

const toMerchantRecord = (row: ServerRow): MerchantRecord => ({
  id: String(row.id),
  name: filledText(row.name),
  slug: filledText(row.slug),
  owner_user_id: filledText(row.owner_user_id),
  entity_type: filledText(row.entity_type),
  legal_name: filledText(row.legal_name),
  tin: filledText(row.tin),
  kyc_status: filledText(row.kyc_status),
  kyc_submitted_at: filledText(row.kyc_submitted_at),
  status: filledText(row.status),
  version: Number(row.version) || 1,
  created_at: filledText(row.created_at),
  updated_at: filledText(row.updated_at),
});

/** The organisations that own these outlets: from this device when it has them all, else from the server. */
export async function resolveMerchantsForStores(
  stores: readonly Pick<StoreMembershipSummary, 'merchantId'>[],
): Promise<MerchantRecord[]> {
  const wanted = [...new Set(stores.flatMap(({ merchantId }) => (merchantId ? [merchantId] : [])))];
  const here: MerchantRecord[] = [];
  let hasFailed = false;
  for (const merchantId of wanted) {
    try {
      const merchant = await withTimeoutOr(readLocalMerchant(merchantId), LOCAL_READ_MS, null);
      if (merchant) here.push(merchant);
    } catch (error) {
      hasFailed = true;
      if (!isSqliteBusyError(error)) {
        console.warn('[MerchantService] Local merchant read failed', merchantId, error);
      }
    }
  }
  const hasAll = !hasFailed && here.length === wanted.length;
  if (hasAll || !(await isOnline())) return here;
  try {
    return (await listMyMerchants()).map(toMerchantRecord).filter(({ id }) => wanted.includes(id));
  } catch (error) {
    console.warn('[MerchantService] listMyMerchants failed; using local cache', error);
    return here;
  }
}

/** One organisation with its outlets; without its id all outlets, with the organisation of the first. */
export async function buildMerchantHomeData({
  stores,
  merchantId,
  offlineByStoreId = {},
}: {
  stores: readonly StoreMembershipSummary[];
  merchantId: string | null;
  offlineByStoreId?: Readonly<Record<string, boolean>>;
}): Promise<MerchantHomeData> {
  const own = merchantId ? stores.filter((store) => store.merchantId === merchantId) : stores;
  const merchants = await resolveMerchantsForStores(own);
  return {
    merchant: (merchantId ? merchants.find(({ id }) => id === merchantId) : merchants[0]) ?? null,
    outlets: own.map((store) => ({ ...store, offlineAvailable: offlineByStoreId[store.id] ?? false })),
  };
}
