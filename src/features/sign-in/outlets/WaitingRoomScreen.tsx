import { useRouter } from 'expo-router';
import { Button } from '@/components/kit';
import { throwIfAborted } from '@/lib/async/abort';
import { authService } from '@/services/access/auth';
import { navigateAfterMemberships, toStoreMembershipSummaries } from '@/services/session/outlet-entry';
import { HoldingPanel } from './HoldingPanel';
import { useRepeatedCheck } from './use-repeated-check';

/** Somebody belongs to an organisation that hasn't given them an outlet yet. */
export function WaitingRoomScreen() {
  const router = useRouter();
  const wait = useRepeatedCheck(async (signal) => {
    const stores = toStoreMembershipSummaries(await authService.refreshUserStores());
    throwIfAborted(signal);
    if (stores.length > 0) await navigateAfterMemberships({ stores, router });
  });
  return (
    <HoldingPanel
      icon="people-outline"
      title="Waiting for assignment"
      text="You are on the team. The owner still has to choose the store that you work in."
      wait={wait}
    >
      {/* The store that the owner chooses sends an invitation, and waits for an answer. */}
      <Button variant="outline" title="See your invitations" onPress={() => router.push('/invitations')} />
    </HoldingPanel>
  );
}
