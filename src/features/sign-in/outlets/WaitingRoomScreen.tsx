import { useRouter } from 'expo-router';
import { authService } from '@/services/auth';
import { loadMerchantMemberships, navigateAfterMemberships, toStoreMembershipSummaries } from '@/services/outlet-entry';
import { HoldingPanel } from './HoldingPanel';
import { useRepeatedCheck } from './use-repeated-check';

/** Somebody belongs to an organisation that hasn't given them an outlet yet. */
export function WaitingRoomScreen() {
  const router = useRouter();
  const { isChecking, check } = useRepeatedCheck(async () => {
    const stores = toStoreMembershipSummaries(await authService.refreshUserStores());
    if (stores.length > 0) await navigateAfterMemberships({ stores, router });
    else await navigateAfterMemberships({ stores, merchants: await loadMerchantMemberships(), router });
  });
  return (
    <HoldingPanel
      icon="people-outline"
      title="Waiting for assignment"
      text="You are on the team. The owner still has to choose the store that you work in."
      isChecking={isChecking}
      onCheck={check}
    />
  );
}
