import { getLocalDb } from '@/db';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { openStoreIdOf } from '@/stores/session-state';
import { refreshEffectivePermissions } from './effective-permissions';

/**
 * A new job, pack or place arrives as a change of the membership, which doesn't say what it allows. So the rights are
 * asked for anew, once for each such change. `onRenewed` leads the person on, if need be.
 */
export function renewRightsWithMembership(
  onRenewed: (storeId: string, userId: string) => Promise<void> = async () => {},
): () => void {
  let known: string | undefined;

  async function look(): Promise<void> {
    const state = useAuthStore.getState();
    const [storeId, userId] = [openStoreIdOf(state), state.user?.id];
    if (!storeId || !userId) return;
    const db = await getLocalDb();
    const member = await db.getFirstAsync(
      'SELECT id, role, role_version, sells_from_location_id, status FROM store_members WHERE store_id = ? AND user_id = ?',
      [storeId, userId],
    );
    const stamp = JSON.stringify(member);
    if (!member || stamp === known) return;
    await refreshEffectivePermissions(storeId, userId, { force: true, skipSessionInvalidation: true });
    known = stamp;
    await onRenewed(storeId, userId);
  }

  return localDataEvents.subscribe(({ tables }) => {
    if (!tables.includes('store_members')) return;
    look().catch((error) => console.warn('[permissions] The rights could not be renewed', error));
  });
}
