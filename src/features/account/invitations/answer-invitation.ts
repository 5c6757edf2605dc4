/*
 * Answers an invitation to join an outlet, either way. Accepting looks for an obstacle on the
 * device, asks the server, then loads the memberships afresh and hands them to the navigation that
 * leads on from there. Declining starts with a confirmation instead. Both turn a refused or failed
 * request into an alert, so a caller has only to wait for them.
 */
import { router } from 'expo-router';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { isRepeatedDigitPasscode, PASSCODE_LENGTH, REPEATED_DIGIT_PASSCODE_MESSAGE } from '@/lib/access/passcode-rules';
import { ApiError } from '@/lib/api/api-error';
import { getCachedNetworkStatus } from '@/lib/network';
import { authService } from '@/services/access/auth';
import { navigateAfterMemberships, toStoreMembershipSummaries } from '@/services/session/outlet-entry';
import { type MyInvitation, staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { outletNameOf } from './invitation-texts';

export interface Acceptance {
  passcode: string;
  useDefaultPasscode: boolean;
}

const messageOf = (error: unknown) =>
  error instanceof ApiError ? error.message : 'Something went wrong. Please try again.';

/**
 * Being offline comes first, since no passcode would help then. The default passcode skips both
 * passcode checks, so whatever stands in the field is not looked at.
 */
function obstacleTo({ passcode, useDefaultPasscode }: Acceptance): [title: string, message: string] | null {
  if (!getCachedNetworkStatus().isOnline) return ['Offline', 'Reconnect to the internet to accept invitations.'];
  if (useDefaultPasscode) return null;
  if (passcode.length !== PASSCODE_LENGTH) return ['Invalid passcode', 'Please enter your 6-digit passcode.'];
  return isRepeatedDigitPasscode(passcode) ? ['Invalid passcode', REPEATED_DIGIT_PASSCODE_MESSAGE] : null;
}

/** The answer may be all that got lost, and then the invitation is gone. */
const hasJoined = ({ store }: MyInvitation): Promise<boolean> =>
  authService.refreshUserStores().then(
    (outlets) => outlets.some(({ id }) => id === store.id),
    () => false,
  );

/** Joins the outlet and leads the person on by their memberships. Never fails: what goes wrong is told. */
export async function accept(invitation: MyInvitation, answer: Acceptance, onAccepted: () => void): Promise<void> {
  const obstacle = obstacleTo(answer);
  if (obstacle) return showAlert(...obstacle);
  try {
    // A request that failed here may still have done its work on the server. If the refreshed
    // memberships include the outlet, the error is dropped and the flow goes on as accepted.
    // Otherwise the same error travels on to the alerts below.
    await staffService
      .acceptInvitation(invitation.id, answer.passcode, answer.useDefaultPasscode)
      .catch(async (error) => {
        if (!(await hasJoined(invitation))) throw error;
      });
    onAccepted();
    const stores = toStoreMembershipSummaries(await authService.refreshUserStores());
    await navigateAfterMemberships({ stores, router, userId: useAuthStore.getState().user?.id });
  } catch (error) {
    console.warn('[InvitationsScreen] Failed to accept invitation', error);
    // This one code gets instructions of its own. Other failures go through messageOf, which shows
    // the text of an ApiError and a general sentence for the rest.
    const needsRestore = error instanceof ApiError && error.payload?.code === 'MEMBERSHIP_RESTORE_REQUIRED';
    if (!needsRestore) return showAlert('Could not accept invitation', messageOf(error));
    showAlert(
      'Restore needed',
      'You already have previous membership history in this store. Ask the store owner to restore your access before accepting a new invitation.',
    );
  }
}

export async function decline(invitation: MyInvitation): Promise<void> {
  const warning = `To join ${outletNameOf(invitation)} later, you need a new invitation.`;
  // Without a yes nothing is sent, and the invitation stays open.
  if (!(await confirm('Decline this invitation?', warning, { confirmText: 'Decline', destructive: true }))) return;
  await staffService
    .declineInvitation(invitation.id)
    .catch((error) => showAlert('Could not decline invitation', messageOf(error)));
}
