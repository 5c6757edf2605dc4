import { useEffect, useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import type { ProductContext } from '@/lib/catalog/product-context';
import {
  canManageOutletUnitsByMerchantRole,
  canViewCosts,
  mapDetailPermissions,
  outletProductPermissions,
  type ProductWorkspacePermissions,
} from '@/lib/catalog/product-permissions';
import { listMyMerchants } from '@/services/access/merchants/my-merchants';

/** Whether costs and value at cost may be shown at the outlet; without one named, at the open outlet. */
export const useCanViewCosts = (storeId?: string | null): boolean => canViewCosts(usePermission(storeId).can);

/** `detail` is the loaded product: a catalog's brings its permissions along. */
export function useProductWorkspacePermissions(
  context: ProductContext | null,
  detail?: { permissions: Readonly<Record<string, unknown>> | null } | null,
): ProductWorkspacePermissions {
  const outlet = context?.kind === 'store' ? context : null;
  const access = usePermission(outlet?.storeId);
  const canManageOutletUnits = useManagesMerchant(outlet?.merchantId ?? null);
  if (outlet) return outletProductPermissions(access, canManageOutletUnits);
  return mapDetailPermissions(context && detail?.permissions);
}

function useManagesMerchant(merchantId: string | null): boolean {
  const [managed, setManaged] = useState<string | null>(null);
  useEffect(() => {
    if (!merchantId) return;
    let isCurrent = true;
    void listMyMerchants({ suppressPermissionDenied: true })
      .then((merchants) => canManageOutletUnitsByMerchantRole(merchants.find(({ id }) => id === merchantId)))
      .catch(() => false)
      .then((manages) => isCurrent && setManaged(manages ? merchantId : null));
    return () => {
      isCurrent = false;
    };
  }, [merchantId]);
  return merchantId !== null && managed === merchantId;
}
