/*
 * Settles what somebody may do at an outlet before it opens: the cached grant is read first, an
 * online session then asks for a fresh one, and the cached grant stands in when that request
 * fails.
 */
import { refusedWith } from '@/lib/api/api-error';
import { withinServerWait } from '@/lib/async/server-or-device';
import { isOnline } from '@/lib/network';
import type { PermissionGrant } from '@/lib/permissions/grant';
import { loadCachedPermissions, refreshEffectivePermissions } from '@/services/access/permissions';
import type { AuthMode } from '@/stores/session-state';

/** What the person may do at the outlet; null when only their job is known, which then decides alone. */
export async function prepareOutletPermissions(entry: {
  storeId: string;
  userId: string | null;
  memberRole: string | null;
  authMode: AuthMode | null;
}): Promise<PermissionGrant | null> {
  const { storeId, userId, memberRole, authMode } = entry;
  if (!userId) throw new Error('Sign in again before opening this store.');
  const cached = await loadCachedPermissions(storeId, userId);
  if (authMode === 'online' && (await isOnline())) {
    try {
      const asked = refreshEffectivePermissions(storeId, userId, { skipSessionInvalidation: true });
      // Awaited here so that a rejection lands in the catch below. Without a cached grant there is
      // nothing to fall back on, so the request is then awaited directly.
      return await (cached ? withinServerWait(asked) : asked);
    } catch (error) {
      // A 401 or 403 is the server's own answer and outranks the cached grant.
      if (refusedWith(error, 401, 403)) throw error;
      if (cached) return cached;
      throw new Error('Could not load your store permissions. Please try again.');
    }
  }
  if (!cached && !memberRole) throw new Error('Could not confirm your store access. Connect and try again.');
  return cached;
}
