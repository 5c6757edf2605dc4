/*
 * Lays a modal with the passcode entry over the app, along with the other ways out of a locked
 * session. A submitted code goes through usePasscodeCheck to unlockSession, and a failure comes
 * back to the callback here, which picks the message, counts wrong codes and queues an audit
 * event. Nothing here closes the modal: SessionLock draws it for as long as the lock store says
 * locked and somebody is signed in. While a code is being checked, the shared busy state disables
 * the buttons.
 */
import { useEffect, useState } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { ForgotPasscode } from '@/components/account/ForgotPasscode';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { handOverTill, signOut } from '@/components/account/sign-out';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { AppText, Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { useIsKeypadBeside } from '@/components/passcode/use-is-keypad-beside';
import { displayNameOf } from '@/lib/text/person-name';
import { enqueueSecurityAuditEvent } from '@/services/access/security-audit-queue';
import { readLastStoreCode } from '@/services/session/last-store-code';
import { sessionUnlockFailure, unlockAfterReset, unlockSession } from '@/services/session/unlock';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { usePasscodeCheck } from '../passcode/use-passcode-check';

/** Covers everything until the person whose session it is has entered their passcode. The session itself goes on. */
export function SessionLockScreen() {
  const colors = useThemeColor();
  const user = useAuthStore((state) => state.user);
  const outletName = useAuthStore((state) => state.selectedStore?.name);
  // Lives with the screen and starts at 0 each time it is mounted. It only feeds the audit events;
  // whether a lockout applies comes from sessionUnlockFailure.
  const [failedAttempts, setFailedAttempts] = useState(0);
  const name = displayNameOf(user);
  // Also widens the card, from at most 400 to at most 640, to make room for a keypad next to the
  // details.
  const isBeside = useIsKeypadBeside();
  /** People take turns at this till by its store code. */
  const [isShared, setIsShared] = useState(false);
  // Read once on mount. Until the code is known, and when there is none, the button for handing
  // over stays hidden.
  useEffect(() => {
    void readLastStoreCode().then((code) => setIsShared(code !== null));
  }, []);

  const entry = usePasscodeCheck(unlockSession, (error) => {
    const { message, countsAsWrongPin, lockedForMs } = sessionUnlockFailure(error);
    // Other failures say nothing about the code, so they neither raise the count nor reach the
    // audit queue.
    if (countsAsWrongPin) {
      setFailedAttempts(failedAttempts + 1);
      // The state still has this render's value here, so the new total is worked out again. On the
      // third wrong code failedAttempts is 2 and 3 is reported; with lockedForMs above 0 that goes
      // out as a lockout, otherwise as a failed unlock.
      reportFailure(failedAttempts + 1, lockedForMs > 0);
    }
    // A wrong code is cleared for a new try. After any other failure the digits stay, so the same
    // code can be sent again without typing.
    return { message, keepsDigits: !countsAsWrongPin };
  });

  // The empty onRequestClose keeps Android's Back from dismissing the lock. PasscodeEntry hands
  // its own element to the function inside it, which places it between the outlet's name and the
  // buttons. A missing outlet name becomes a space, so that the line keeps its height. Taps are
  // "handled" so that a button reacts to the first press while the keyboard is open.
  return (
    <Modal visible animationType="none" statusBarTranslucent onRequestClose={() => {}}>
      <AppSafeAreaView style={[styles.stage, { backgroundColor: colors.backgroundSoft }]}>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scroll}>
          <View
            role="main"
            aria-label="Locked"
            style={[styles.card, isBeside && styles.wideCard, { backgroundColor: colors.backgroundStrong }]}
          >
            <PasscodeEntry takesFocus {...entry} hint="Enter your passcode to go on.">
              {(passcode) => (
                <View style={styles.column}>
                  <View style={[styles.avatar, { backgroundColor: colors.primary }]}>
                    <Initials name={name} color="#FFFFFF" within={72} fontSize={FONT_SIZE.xl} />
                    <View
                      style={[styles.status, { backgroundColor: colors.success, borderColor: colors.backgroundStrong }]}
                    />
                  </View>
                  <Text style={[styles.label, { color: colors.neutral }]}>Locked</Text>
                  <AppText
                    role="heading"
                    variant="lg"
                    weight="bold"
                    style={[styles.centred, { color: colors.neutralStrong }]}
                  >
                    {name}
                  </AppText>
                  <AppText style={[styles.centred, { color: colors.neutral }]}>{outletName ?? ' '}</AppText>
                  {passcode}
                  <View style={styles.actions}>
                    <Button
                      title="Unlock"
                      size="lg"
                      disabled={entry.isBusy}
                      onPress={entry.onSubmit}
                      style={styles.unlock}
                    />
                    <Button
                      accessibilityLabel="Sign out"
                      size="lg"
                      variant="secondary"
                      disabled={entry.isBusy}
                      onPress={() => void signOut({ isLocked: true })}
                      style={styles.signOut}
                    >
                      <Text style={[styles.signOutLabel, { color: colors.danger }]}>Sign out</Text>
                    </Button>
                  </View>
                  {isShared ? (
                    <Button
                      variant="ghost"
                      title="Somebody else takes over"
                      disabled={entry.isBusy}
                      onPress={() => void handOverTill()}
                    />
                  ) : null}
                  {user ? (
                    <ForgotPasscode
                      phone={user.phone}
                      signedInAs={user}
                      disabled={entry.isBusy}
                      onReset={unlockAfterReset}
                    />
                  ) : null}
                </View>
              )}
            </PasscodeEntry>
          </View>
        </ScrollView>
      </AppSafeAreaView>
    </Modal>
  );
}

/**
 * Expects the count with the latest attempt included. The event isn't awaited, so the person's
 * message doesn't depend on the queue.
 */
function reportFailure(failedAttempts: number, isLockout: boolean): void {
  void enqueueSecurityAuditEvent({
    action: isLockout ? 'session_lockout' : 'session_unlock_fail',
    entityType: 'session',
    payload: { outcome: isLockout ? 'lockout' : 'failure', failed_attempts: failedAttempts },
  });
}

/**
 * The avatar's 72 has to match the width given to Initials, and its radius is half of that, which
 * makes it a circle. The status dot sits over its lower right corner, with a border in the card's
 * colour to set it apart. In the scroll style, flexGrow centres a short card and still lets a tall
 * one scroll.
 */
const styles = StyleSheet.create({
  stage: { flex: 1 },
  scroll: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 8 },
  card: { width: '100%', maxWidth: 400, borderRadius: 20, padding: 16 },
  wideCard: { maxWidth: 640 },
  column: { alignItems: 'center', gap: 4 },
  avatar: {
    width: 72,
    height: 72,
    borderRadius: 36,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 4,
  },
  status: { position: 'absolute', right: 2, bottom: 2, width: 16, height: 16, borderRadius: 8, borderWidth: 3 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '500', textTransform: 'uppercase', letterSpacing: 0.6 },
  centred: { textAlign: 'center' },
  actions: { flexDirection: 'row', alignSelf: 'stretch', gap: 12, marginTop: 8 },
  unlock: { flex: 1 },
  signOut: { minWidth: 128 },
  signOutLabel: { fontSize: FONT_SIZE.md, fontWeight: '700' },
});
