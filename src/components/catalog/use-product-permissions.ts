import { usePermission } from '@/components/access/use-permission';
import { useServerData } from '@/components/data';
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

/** Whether the person may change what single outlets do with a product. Null until the server has said so. */
export function useManagesMerchant(merchantId: string | null): boolean | null {
  const merchants = useServerData(merchantId, () => listMyMerchants({ suppressPermissionDenied: true })).data;
  return merchants ? canManageOutletUnitsByMerchantRole(merchants?.find(({ id }) => id === merchantId)) : null;
}
