import { showAlert } from '@/components/overlays/alerts';
import { passcodeRotationGate } from '@/lib/access/passcode-rotation';
import { useAuthStore } from '@/stores/auth-store';

/**
 * Whether whoever has just signed in chooses a new passcode first. It is changed at the server: until that can be reached,
 * the old one goes on serving.
 */
export async function mustChangePasscode(online: boolean): Promise<boolean> {
  const { requiresPasscodeRotation, completeLoginAfterRotation } = useAuthStore.getState();
  const gate = passcodeRotationGate(requiresPasscodeRotation, online);
  if (gate === 'offline-continue') {
    await tellThatItIsDue();
    completeLoginAfterRotation();
  }
  return gate === 'change-passcode';
}

function tellThatItIsDue(): Promise<void> {
  return new Promise((resolve) => {
    showAlert(
      'Passcode Rotation Required',
      'Your passcode needs to be changed, but you are offline. Please connect to the internet to update your passcode.',
      [{ text: 'Continue', style: 'cancel', onPress: resolve }],
    );
  });
}
