/*
 * Works out the setup tasks by chaining two badge lookups: the store's branding badge yields the
 * merchant id, and that id keys the verification badge. A null id at either step stands for "not
 * applicable", so the hooks still run in the same order on each render. The results go through
 * listSetupTasks, and tasks without a screen are dropped.
 */
import { useEffect } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useBadge } from '@/components/badges/use-badge';
import { useIsInFront } from '@/components/data/in-front';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { jobMayAutoFetchMerchantOrg } from '@/lib/workspace/auto-fetch';
import { listSetupTasks, type SetupTask } from '@/lib/workspace/setup-tasks';
import { brandingBadge, verificationBadge } from '@/services/device/badges';
import { useAuthStore } from '@/stores/auth-store';

/** What the outlet's owner has left to set up, the most important first. Nothing for anybody else. */
export function useSetupTasks(): SetupTask[] {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? null);
  const isOwner = jobMayAutoFetchMerchantOrg(usePermission(storeId).role);
  const isInFront = useIsInFront();
  const screenExists = useScreenExists();
  const { isOnline } = useNetworkStatus();
  const outlet = useBadge(brandingBadge, isOwner ? storeId : null);
  // Offline, or before the outlet is known, there is no merchant id, and so no verification task
  // either.
  const merchantId = (isOnline && outlet?.merchant_id) || null;
  const needsVerification = useBadge(verificationBadge, merchantId)?.isOpen ?? false;
  // They may be coming back from handing in their papers.
  useEffect(() => {
    // Runs again when the screen comes to the front, but only while verification is still open;
    // once it is settled, this effect asks for no more recounts.
    if (isInFront && needsVerification && merchantId) verificationBadge.recount(merchantId);
  }, [isInFront, needsVerification, merchantId]);
  return listSetupTasks({ needsVerification, outlet }).filter(({ route }) => screenExists(route));
}
