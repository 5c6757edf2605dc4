/*
 * Asks for the passcode in a sheet and uses it to bring a session without the server back online.
 * The store says whether the prompt is open, while the sign-in, its mode and the lock decide
 * whether it may show. The form passes the entered digits through the passcode check, which holds
 * the busy state and the problem text.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { signOut } from '@/components/account/sign-out';
import { Button, Sheet } from '@/components/kit';
import { showSuccessToast } from '@/components/overlays/toast';
import { messageOr } from '@/lib/values/error-message';
import { useAuthStore } from '@/stores/auth-store';
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { usePasscodeCheck } from './use-passcode-check';

/** Takes a till online again that sold without the server. Opened by the person, never by itself. */
export function OnlineReconnectPrompt() {
  const { isOpen, dismiss } = useOnlineReconnectStore();
  const isLocked = useSessionLockStore((state) => state.isLocked);
  const isWithoutServer = useAuthStore((state) => state.isAuthenticated && state.authMode !== 'online');
  // The signed-in state must be other than 'online'; someone signed out has nothing to reconnect.
  const isShown = isOpen && isWithoutServer && !isLocked;
  // A lock closes the prompt as well, so it doesn't come back after unlocking: it has to be opened
  // again.
  useEffect(() => {
    // The session came back by itself, or ended.
    if (isOpen && !isShown) dismiss();
  }, [isOpen, isShown, dismiss]);
  return (
    <Sheet scroll visible={isShown} onClose={dismiss} title="Go online">
      <ReconnectForm onClose={dismiss} />
    </Sheet>
  );
}

function ReconnectForm({ onClose }: { onClose: () => void }) {
  // A first name of only spaces trims to an empty string, and the username is used instead.
  const firstName = useAuthStore(({ user }) => user?.first_name?.trim() || user?.username);
  const reconnect = useAuthStore((state) => state.reconnectOnlineWithPasscode);
  // The toast waits for the reconnection to succeed. A rejection goes to the second function,
  // which doesn't ask to keep the digits, so they are cleared for the next try. Nothing closes the
  // sheet here: it goes when the mode becomes 'online'.
  const check = usePasscodeCheck(
    async (passcode) => {
      await reconnect(passcode);
      showSuccessToast('Online again. Syncing now.');
    },
    (error) => ({ message: messageOr(error, 'Could not sync this till. Try again.') }),
  );
  // The prompt closes before the sign-out begins, and doesn't return if the person stays signed
  // in.
  const changePerson = () => {
    onClose();
    void signOut();
  };
  return (
    <PasscodeEntry takesFocus {...check} hint={`${firstName}, enter your passcode to sync.`}>
      {(passcode) => (
        <View style={styles.form}>
          {passcode}
          <View style={styles.actions}>
            <Button
              title={`Not ${firstName}?`}
              variant="ghost"
              disabled={check.isBusy}
              onPress={changePerson}
              style={styles.action}
            />
            <Button title="Not now" variant="secondary" onPress={onClose} style={styles.action} />
          </View>
        </View>
      )}
    </PasscodeEntry>
  );
}

const styles = StyleSheet.create({
  form: { gap: 16 },
  actions: { flexDirection: 'row', gap: 12 },
  action: { flex: 1 },
});
