/*
 * Looks for an outlet that the person has been given and moves on once there is one. Failing that,
 * it looks for a pending invitation, and the panel changes from waiting to invited when one is
 * found. `useRepeatedCheck` gets the check, and its result goes to either panel.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { throwIfAborted } from '@/lib/async/abort';
import { authService } from '@/services/access/auth';
import { navigateAfterMemberships, toStoreMembershipSummaries } from '@/services/session/outlet-entry';
import { type MyInvitation, staffService } from '@/services/session/staff';
import { HoldingPanel } from './HoldingPanel';
import { useRepeatedCheck } from './use-repeated-check';

/** Somebody belongs to an organisation that hasn't given them an outlet yet. */
export function WaitingRoomScreen() {
  const router = useRouter();
  const [invitation, setInvitation] = useState<MyInvitation>();
  const wait = useRepeatedCheck(
    async (signal) => {
      const stores = toStoreMembershipSummaries(await authService.refreshUserStores());
      // Neither service call is given the signal, so it is tested after each of them. Otherwise a
      // late answer could still navigate or set state.
      throwIfAborted(signal);
      if (stores.length > 0) return navigateAfterMemberships({ stores, router });
      const [first] = await staffService.fetchMyInvitationsFromApi('pending');
      throwIfAborted(signal);
      // Only the first invitation is shown. An empty answer sets undefined, which brings the
      // waiting text back.
      setInvitation(first);
    },
    { looksAtOnce: true },
  );
  if (!invitation)
    return (
      <HoldingPanel
        icon="people-outline"
        title="Waiting for assignment"
        text="You are on the team. The owner still has to choose the store that you work in."
        wait={wait}
      />
    );
  return (
    <HoldingPanel
      icon="mail-open-outline"
      title="You are invited"
      text={`${invitation.store.name} would like you on its team. Accept, and you can start.`}
      wait={wait}
      next={{ title: 'See the invitation', onPress: () => router.push('/invitations') }}
    />
  );
}
