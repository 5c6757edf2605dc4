/*
 * Registers an offline passcode for the owner of the open store, outside the numbered sign-up
 * steps. The chosen digits go through save, which holds the busy state, to registerPasscode, which
 * checks the session, the network and the membership before it sends them. Success ends in an
 * alert whose button enters the store.
 */
import { router } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showAlert } from '@/components/overlays/alerts';
import { SignupText, useStepWork } from '@/components/signup';
import { isOnline } from '@/lib/network';
import { messageOr } from '@/lib/values/error-message';
import { navigateAfterStoreEntry } from '@/services/session/landing';
import { findOwnMembershipId } from '@/services/session/sign-up';
import { staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { SignupFrame } from '../frame/SignupFrame';
import { NewPasscode } from './NewPasscode';

export function PasscodeSetupScreen() {
  const goBack = useSafeBackHandler();
  const { role, loading } = usePermission();
  const { isBusy, run } = useStepWork();
  // The catch sits inside run, so a failure is shown as an alert and run sees work that ended
  // normally.
  const save = (passcode: string) =>
    run(() =>
      registerPasscode(passcode).catch((error) =>
        showAlert('Error', messageOr(error, 'Failed to save passcode. Please try again.')),
      ),
    );
  // While the role is still loading neither branch shows, so an owner doesn't first read the words
  // meant for others.
  return (
    <SignupFrame
      title="Offline passcode"
      description="It opens your store when there is no network, too."
      onBack={goBack}
    >
      {role === 'owner' ? <NewPasscode isBusy={isBusy} onChosen={(passcode) => void save(passcode)} /> : null}
      {role !== 'owner' && !loading ? (
        <SignupText tone="lead">
          This is for the owner of the open store. Change your own passcode in your profile.
        </SignupText>
      ) : null}
    </SignupFrame>
  );
}

async function registerPasscode(passcode: string): Promise<void> {
  // Read at the moment of saving, not at render, so the passcode goes to the store that is open
  // now.
  const { user, selectedStore: store } = useAuthStore.getState();
  if (!user?.id || !user.username) throw new Error('User information not found');
  if (!store) throw new Error('Store details are still loading. Please try again.');
  // Being offline or having no membership ends with its own alert and a plain return; only thrown
  // errors reach the caller's catch.
  if (!(await isOnline())) return showAlert('Connect to the internet', 'Go online to register your offline passcode.');
  const memberId = await findOwnMembershipId(store.id, user.id);
  if (!memberId)
    return showAlert(
      'Membership Not Found',
      'We could not locate your store membership. Sync your store and try again.',
    );
  await staffService.rotatePasscode(store.id, memberId, passcode);
  const enter = () => void navigateAfterStoreEntry(store.id, router, { memberRole: 'owner', landingPrepared: true });
  showAlert('Success!', 'Your offline passcode is ready. We will keep it in sync whenever you rotate it online.', [
    { text: 'Get Started', onPress: enter },
  ]);
}
