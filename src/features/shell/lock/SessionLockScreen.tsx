import { useRef, useState } from 'react';
import { Modal, ScrollView, StyleSheet, TextInput, View } from 'react-native';
import { AppSafeAreaView } from '@/components/AppSafeAreaView';
import { confirm } from '@/components/alerts';
import { Button } from '@/components/kit';
import { PasscodeDots } from '@/components/PasscodeDots';
import { PasscodeKeypad } from '@/components/PasscodeKeypad';
import { AppText, Text } from '@/components/Text';
import { displayNameOf, initialsOf } from '@/lib/person-name';
import { enqueueSecurityAuditEvent } from '@/services/security-audit-queue';
import { sessionUnlockFailure, unlockSession } from '@/services/session/unlock';
import { useAuthStore } from '@/stores/auth-store';
import { getTill } from '@/stores/till';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const PASSCODE_LENGTH = 6;

/** Covers everything until the person whose session it is has entered their passcode. The session itself goes on. */
export function SessionLockScreen() {
  const colors = useThemeColor();
  const user = useAuthStore((state) => state.user);
  const outletName = useAuthStore((state) => state.selectedStore?.name);
  const logout = useAuthStore((state) => state.logout);
  const [passcode, setPasscode] = useState('');
  const [problem, setProblem] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [failedAttempts, setFailedAttempts] = useState(0);
  const keyboard = useRef<TextInput>(null);
  const name = displayNameOf(user);

  const submit = async (entered: string) => {
    if (isBusy) return;
    if (entered.length !== PASSCODE_LENGTH) return setProblem('Enter your 6-digit passcode to continue.');
    setIsBusy(true);
    setProblem(null);
    try {
      await unlockSession(entered);
    } catch (error) {
      const { message, countsAsWrongPin, lockedForMs } = sessionUnlockFailure(error);
      setProblem(message);
      if (countsAsWrongPin) {
        setPasscode('');
        setFailedAttempts(failedAttempts + 1);
        reportFailure(failedAttempts + 1, lockedForMs > 0);
      }
    } finally {
      setIsBusy(false);
    }
  };

  const enter = (digits: string) => {
    if (isBusy) return;
    const entered = digits.replaceAll(/\D/g, '').slice(0, PASSCODE_LENGTH);
    setPasscode(entered);
    setProblem(null);
    if (entered.length === PASSCODE_LENGTH && entered !== passcode) void submit(entered);
  };
  const pressKey = (digits: string) => {
    keyboard.current?.focus();
    enter(digits);
  };
  const signOut = async () => {
    const loss = 'The open sale on this till is discarded.';
    const mayEnd =
      !getTill()?.hasLines() || (await confirm('Sign out?', loss, { confirmText: 'Sign out', destructive: true }));
    if (mayEnd) await logout();
  };

  return (
    <Modal visible animationType="none" statusBarTranslucent onRequestClose={() => {}}>
      <AppSafeAreaView style={[styles.stage, { backgroundColor: colors.backgroundSoft }]}>
        <ScrollView contentContainerStyle={styles.scroll}>
          <View role="main" aria-label="Locked" style={[styles.card, { backgroundColor: colors.backgroundStrong }]}>
            <View style={[styles.avatar, { backgroundColor: colors.primary }]}>
              <AppText variant="xl" weight="bold" style={styles.initials}>
                {initialsOf(name)}
              </AppText>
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
            <PasscodeDots length={passcode.length} error={problem !== null} style={styles.dots} />
            <AppText
              variant="sm"
              aria-live="polite"
              style={[styles.message, { color: problem ? colors.danger : colors.neutral }]}
            >
              {problem ?? 'Enter your passcode to go on.'}
            </AppText>
            <PasscodeKeypad
              disabled={isBusy}
              onKeyPress={(digit) => pressKey(passcode + digit)}
              onDelete={() => pressKey(passcode.slice(0, -1))}
            />
            <TextInput
              ref={keyboard}
              autoFocus
              accessibilityLabel="Passcode"
              value={passcode}
              onChangeText={enter}
              onSubmitEditing={() => void submit(passcode)}
              secureTextEntry
              autoComplete="off"
              inputMode="none"
              showSoftInputOnFocus={false}
              submitBehavior="submit"
              style={styles.keyboard}
            />
            <View style={styles.actions}>
              <Button
                title="Unlock"
                size="lg"
                loading={isBusy}
                onPress={() => void submit(passcode)}
                style={styles.unlock}
              />
              <Button
                accessibilityLabel="Sign out"
                size="lg"
                variant="secondary"
                disabled={isBusy}
                onPress={() => void signOut()}
                style={styles.signOut}
              >
                <Text style={[styles.signOutLabel, { color: colors.danger }]}>Sign out</Text>
              </Button>
            </View>
          </View>
        </ScrollView>
      </AppSafeAreaView>
    </Modal>
  );
}

function reportFailure(failedAttempts: number, isLockout: boolean): void {
  void enqueueSecurityAuditEvent({
    action: isLockout ? 'session_lockout' : 'session_unlock_fail',
    entityType: 'session',
    payload: { outcome: isLockout ? 'lockout' : 'failure', failed_attempts: failedAttempts },
  });
}

const styles = StyleSheet.create({
  stage: { flex: 1 },
  scroll: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 12 },
  card: { width: '100%', maxWidth: 400, borderRadius: 20, padding: 20, alignItems: 'center', gap: 4 },
  avatar: {
    width: 72,
    height: 72,
    borderRadius: 36,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 12,
  },
  initials: { color: '#FFFFFF' },
  status: { position: 'absolute', right: 2, bottom: 2, width: 16, height: 16, borderRadius: 8, borderWidth: 3 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '500', textTransform: 'uppercase', letterSpacing: 0.6 },
  centred: { textAlign: 'center' },
  dots: { marginTop: 16, marginBottom: 12 },
  message: { minHeight: 40, lineHeight: 20, textAlign: 'center' },
  actions: { flexDirection: 'row', alignSelf: 'stretch', gap: 12, marginTop: 16 },
  unlock: { flex: 1 },
  signOut: { minWidth: 128 },
  signOutLabel: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  // For a real keyboard: it takes the digits without showing.
  keyboard: { position: 'absolute', width: 1, height: 1, opacity: 0 },
});
