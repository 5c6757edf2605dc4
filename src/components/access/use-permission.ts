import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { isMerchantHomeRole } from '@/lib/landing/post-login';
import {
  createAccessStore,
  followAccess,
  hasWarehouse,
  type PermissionAccess,
  permissionAccess,
} from '@/services/access/permissions';
import { useAuthStore } from '@/stores/auth-store';

/** What the signed-in user may do at the outlet; without one named, at the open outlet. */
export function usePermission(storeId?: string | null): PermissionAccess {
  const userId = useAuthStore((state) => state.user?.id ?? null);
  const accountRole = useAuthStore((state) => state.user?.role ?? null);
  const openStoreId = useAuthStore((state) => state.currentStoreId ?? state.selectedStore?.id ?? null);
  const outletId = storeId || openStoreId;
  const storeOwnerUserId = useAuthStore(({ selectedStore }) =>
    selectedStore?.id === outletId ? (selectedStore?.owner_id ?? null) : null,
  );

  const [access] = useState(createAccessStore);
  const held = useStore(access);
  useEffect(
    () => followAccess(access, { userId, accountRole, storeId: outletId, storeOwnerUserId }),
    [access, userId, accountRole, outletId, storeOwnerUserId],
  );
  return permissionAccess(held, { userId, accountRole, storeId: outletId, storeOwnerUserId });
}

/** Whether somebody runs the organisation, by their job. The account's role is "owner" for all who once signed up. */
export const runsOrganisation = ({ role, orgRole }: Pick<PermissionAccess, 'role' | 'orgRole'>): boolean =>
  isMerchantHomeRole(orgRole ?? role);

export interface StorePermissions {
  role: string | null;
  loading: boolean;
  canManageInventoryProducts: boolean;
  canSetupWarehouse: boolean;
  isReadOnlyInventoryUser: boolean;
  hasExistingWarehouse: boolean;
}

const PRODUCT_CHANGES = [
  ['products', 'create'],
  ['products', 'update'],
  ['products', 'delete'],
] as const;

/** The permissions that inventory screens ask for. */
export function useStorePermissions(storeId?: string | null): StorePermissions {
  const { role, loading, can, canAny } = usePermission(storeId);
  const [hasExistingWarehouse, setHasExistingWarehouse] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another outlet may have brought its warehouse along
  useEffect(() => {
    let isShown = true;
    void hasWarehouse().then((exists) => {
      if (isShown) setHasExistingWarehouse(exists);
    });
    return () => {
      isShown = false;
    };
  }, [storeId]);

  const canManageInventoryProducts = canAny(PRODUCT_CHANGES);
  return {
    role,
    loading,
    canManageInventoryProducts,
    canSetupWarehouse: can('warehouse', 'create'),
    isReadOnlyInventoryUser: !loading && !canManageInventoryProducts,
    hasExistingWarehouse,
  };
}
