import { runsOrganisation, usePermission } from '@/components/access/use-permission';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { filterMerchantNavItemsByPermission, type MerchantNavItem } from './places';

/** Rights belong to an outlet. Without one only those who run the organisation stand here, and the server decides. */
export function useMerchantRights() {
  const hasOutlet = useAuthStore(openStoreIdOf) !== null;
  const access = usePermission();
  const { can, loading } = access;
  const runsAll = runsOrganisation(access) || !hasOutlet;
  return {
    can: (resource: string, action: string) => runsAll || can(resource, action),
    loading: loading && !runsAll,
    hasOutlet,
  };
}

/** Those of the places that exist and that the person may go to now. */
export function useOpenPlaces(items: readonly MerchantNavItem[]): MerchantNavItem[] {
  const screenExists = useScreenExists();
  const { can, hasOutlet } = useMerchantRights();
  const there = items.filter(
    ({ href, leadsTo = href, needsOutlet }) =>
      screenExists(href) && screenExists(leadsTo) && (hasOutlet || !needsOutlet),
  );
  return filterMerchantNavItemsByPermission(there, can);
}
