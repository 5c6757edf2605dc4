/*
 * Gathers the signed-in user, the selected store and the role's rights into one answer on access
 * to the sync details, and returns it with the ids and the role beside it.
 */
import { usePermission } from '@/components/access/use-permission';
import { isMerchantHomeRole } from '@/lib/landing/post-login';
import { syncDetailsAccess } from '@/lib/sync/outbox/queue-access';
import { useAuthStore } from '@/stores/auth-store';

export function useSyncAccess() {
  const userId = useAuthStore((state) => state.user?.id ?? null);
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? null);
  const { gateRole: role, can } = usePermission();
  const access = syncDetailsAccess({
    hasActiveStore: storeId !== null,
    merchantHome: isMerchantHomeRole(role),
    settingsRead: can('settings', 'read'),
  });
  return { ...access, userId, storeId, role };
}
