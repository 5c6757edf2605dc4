import { invalidateUserStoresCache } from '@/services/access/auth';
import { apiClient } from '@/services/api';
import { authorization } from '@/services/api/authorization';
import { outletPath } from './policies';

export interface OutletClosure {
  status: 'open' | 'closing' | 'archived' | 'cancelled';
  /** Orders that hold the archiving up. */
  open_orders?: number;
  remove_by?: string;
  reason?: string;
}

/** From now on every till of the outlet refuses new sales. What they sold before still comes in. */
export async function requestCloseOutlet(
  storeId: string,
  { typedStoreName, reason, removeBy }: { typedStoreName: string; reason: string; removeBy: string },
): Promise<OutletClosure> {
  const body = { typed_store_name: typedStoreName, reason, remove_by: `${removeBy}T00:00:00.000Z` };
  const closure = await apiClient.post<OutletClosure>(outletPath(storeId, 'close'), body, await authorization());
  // An archived one is no longer among the person's outlets.
  invalidateUserStoresCache();
  return closure;
}

export async function cancelCloseOutlet(
  storeId: string,
  { typedStoreName, reason }: { typedStoreName: string; reason: string },
): Promise<OutletClosure> {
  const body = { typed_store_name: typedStoreName, reason };
  return apiClient.delete(outletPath(storeId, 'close'), body, await authorization());
}

export const getOutletClosure = async (storeId: string): Promise<OutletClosure> =>
  apiClient.get(outletPath(storeId, 'closure'), await authorization());
