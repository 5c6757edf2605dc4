/*
 * Lays a modal over the application while an outlet launch is active, with a spinner and the
 * progress message, or the error and a button back. Silence for 20 seconds is turned into an error
 * in the same store, so a stall reaches the screen by the same path as any other failure. Leaving
 * ends the launch and then goes to the landing for the user's role.
 */
import { useRouter } from 'expo-router';
import { useEffect } from 'react';
import { ActivityIndicator, Modal, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { resolveNoOutletLanding } from '@/lib/landing/post-login';
import { ScanField } from '@/platform/screen/scan-field';
import { useAuthStore } from '@/stores/auth-store';
import { dismissOutletLaunch, failOutletLaunch, useOutletLaunchStore } from '@/stores/outlet-launch-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const STALL_MS = 20_000;
const STALLED = 'Opening the till took too long. Your data is safe — try again from Control Centre.';

/** Covers the application while an outlet opens, and says so when it can't. */
export function OutletLaunchOverlay() {
  const colors = useThemeColor();
  const router = useRouter();
  const role = useAuthStore((state) => state.user?.role);
  const { active, message, progressSeq, error } = useOutletLaunchStore();

  // Every word of progress starts the time anew: a slow download is no stall.
  // biome-ignore lint/correctness/useExhaustiveDependencies: progressSeq is that word
  useEffect(() => {
    // No timer runs once there is an error, so the stall text can't replace the first reason.
    if (!active || error !== null) return;
    // Progress at 0 and at 15 seconds moves the deadline from 20 to 35, as each new progressSeq
    // clears the old timer.
    const timer = setTimeout(() => failOutletLaunch(STALLED), STALL_MS);
    return () => clearTimeout(timer);
  }, [active, error, progressSeq]);

  const leave = () => {
    // Closes the modal before moving on; otherwise it would still cover the screen that follows.
    dismissOutletLaunch();
    // Replaces the route, so going back doesn't lead to the screen the launch began on.
    router.replace(resolveNoOutletLanding(role));
  };

  return (
    <Modal
      visible={active}
      animationType="fade"
      statusBarTranslucent
      onRequestClose={() => {
        // Android's back button lands here. While the outlet is still opening it does nothing;
        // after an error it does the same as the button.
        if (error !== null) leave();
      }}
    >
      <ScanField />
      <View style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
        <View style={styles.content} aria-live="polite">
          {error === null ? (
            <ActivityIndicator accessibilityLabel="Loading" size="large" color={colors.primary} />
          ) : null}
          <Text style={[styles.message, { color: colors.neutralStrong }]}>{error ?? message}</Text>
          {error === null ? null : <Button size="lg" title="Back to Control Centre" onPress={leave} />}
        </View>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  content: { width: '100%', maxWidth: 420, alignItems: 'center', gap: 24 },
  message: { fontSize: FONT_SIZE.md, lineHeight: 24, fontWeight: '500', textAlign: 'center' },
});
