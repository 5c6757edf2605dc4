import { showAlert } from '@/components/overlays/alerts';

/** A passcode is changed at the server. Until it can be reached, the old one goes on serving. */
export function tellPasscodeRotationIsDue(): Promise<void> {
  return new Promise((resolve) => {
    showAlert(
      'Passcode Rotation Required',
      'Your passcode needs to be changed, but you are offline. Please connect to the internet to update your passcode.',
      [{ text: 'Continue', style: 'cancel', onPress: resolve }],
    );
  });
}
