import { outletShortName } from '@/lib/organisation/outlet-form';
import { authService } from '@/services/access/auth';

/** An outlet in the strip above its configuration. */
export interface OutletSummary {
  id: string;
  name: string;
  shortName: string;
  code: string;
  role: string;
  orgRole: 'admin' | null;
}

/** The outlets of an organisation that the signed-in person belongs to, and the one to show. */
export async function loadMerchantOutlets(
  merchantId: string | null,
  preferredStoreId?: string | null,
): Promise<{ outlets: OutletSummary[]; storeId: string | null }> {
  const stores = (await authService.getUserStores()).filter((store) => (store.merchantId ?? null) === merchantId);
  const outlets = stores.map(({ id, name, storeCode, role, orgRole }) => ({
    id,
    name,
    shortName: outletShortName(name),
    code: storeCode ?? '—',
    role,
    orgRole,
  }));
  const storeId = outlets.find(({ id }) => id === preferredStoreId)?.id ?? outlets[0]?.id ?? null;
  return { outlets, storeId };
}
