/*
 * Decides which outlets a person may restore and moves the session to one of them. Owners qualify
 * by role, while managers also need the right to manage devices there.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { isRecord } from '@/lib/values/guards';
import { authService } from '@/services/access/auth';
import type { UserStore } from '@/services/access/auth/user-stores';
import { apiClient } from '@/services/api';

/** The outlets whose data the signed-in person may replace, by the server's word of this moment. */
export async function listServerResetOutlets(): Promise<UserStore[]> {
  const outlets: UserStore[] = [];
  for (const outlet of await authService.getUserStores({ maxAgeMs: 0 })) {
    // The order of the tests matters: permissions are requested only for managers, one outlet at a
    // time.
    if (outlet.role === 'owner' || (outlet.role === 'manager' && (await managesDevices(outlet.id)))) {
      outlets.push(outlet);
    }
  }
  return outlets;
}

async function managesDevices(storeId: string): Promise<boolean> {
  const path = `/stores/${encodeURIComponent(storeId)}/staff/me/permissions`;
  const grant: unknown = await apiClient.get(path, undefined, { suppressPermissionDenied: true });
  // An answer of another shape grants nothing.
  if (!isRecord(grant)) return false;
  const rights = Array.isArray(grant.permissions) ? grant.permissions : [];
  return grant.full_access === true || rights.includes('*') || rights.includes('devices:manage');
}

/** Moves the session to the outlet, or leaves it where it was. */
export async function bindOutlet(storeId: string): Promise<void> {
  // Read before the switch, so that the stored id can be put back when the switch yields no token.
  const previous = await secureStorage.getCurrentStoreId();
  if ((await authService.switchStoreContext(storeId))?.token) return;
  await (previous ? secureStorage.setCurrentStoreId(previous) : secureStorage.clearCurrentStoreId());
  throw new Error('Could not verify the selected outlet session. This device has not been reset.');
}
