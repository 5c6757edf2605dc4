/*
 * Warns a signed-in user about a weak passcode and opens the dialog to change it. Two stores have
 * to agree before it shows: one that a hint is due, the other that somebody is signed in. The
 * notice stack asks the same hook to place what comes below, so both always get the same answer.
 * The cross clears the hint in its store, while closing the dialog changes local state alone.
 */
import { StatusBar } from 'expo-status-bar';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ChangePasscodeModal } from '@/components/account/ChangePasscodeModal';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { IconButton } from '@/components/kit/IconButton';
import { WEAK_PASSCODE_HINT } from '@/lib/access/passcode-rules';
import { useAuthStore } from '@/stores/auth-store';
import {
  clearWeakPasscodeHint,
  getWeakSignInPasscode,
  useWeakPasscodeHintStore,
} from '@/stores/weak-passcode-hint-store';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { getColor } from '@/theme/palettes';
import { useResolvedTopSafeInset } from '@/theme/safe-area';
import { FONT_SIZE } from '@/theme/type-scale';

export function useHasWeakPasscode(): boolean {
  const isSignedIn = useAuthStore((state) => state.isAuthenticated);
  // The hook call has to stand left of `&&`. On the right it would be skipped while nobody is
  // signed in, and React needs the same hooks on each render.
  return useWeakPasscodeHintStore((state) => state.visible) && isSignedIn;
}

/** Amber in light and dark: it is about the safety of the till. */
const FILL = getColor('warningSurface');
const INK = getColor('brandGold');

/** Whoever signed in with a passcode that others guess may change it on the spot, without typing the old one again. */
export function WeakPasscodeNotice() {
  const top = useResolvedTopSafeInset(8);
  const isShown = useHasWeakPasscode();
  const [isChanging, setIsChanging] = useState(false);
  // Comes after all the hooks for the same reason. The dialog is a child of the notice, so it goes
  // too when the hint is cleared or the user signs out.
  if (!isShown) return null;
  // The status bar gets dark signs as long as this is mounted, since the fill stays amber in the
  // dark theme too. The dialog hides its field for the current passcode and takes the value from
  // the hint store instead.
  return (
    <View role="alert" style={[styles.notice, { paddingTop: top + 8 }]}>
      <StatusBar style="dark" />
      <Icon name="shield-outline" size={20} color={INK} />
      <Pressable
        role="link"
        accessibilityLabel={WEAK_PASSCODE_HINT}
        onPress={() => setIsChanging(true)}
        style={({ pressed }) => [styles.link, pressed && styles.pressed]}
      >
        <Text style={styles.text}>{WEAK_PASSCODE_HINT}</Text>
      </Pressable>
      <IconButton icon="close" label="Dismiss weak passcode notice" color={INK} onPress={clearWeakPasscodeHint} />
      <ChangePasscodeModal
        visible={isChanging}
        mode="optional"
        hideCurrentPasscode
        currentPasscode={getWeakSignInPasscode()}
        onClose={() => setIsChanging(false)}
        onSuccess={() => setIsChanging(false)}
      />
    </View>
  );
}

/**
 * The link takes all the width between the icon and the cross, so a tap beside the words counts as
 * well.
 */
const styles = StyleSheet.create({
  notice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingLeft: 16,
    backgroundColor: FILL,
  },
  link: { flex: 1, minHeight: TOUCH_TARGET, justifyContent: 'center' },
  text: { fontSize: FONT_SIZE.sm, fontWeight: '600', lineHeight: 20, textDecorationLine: 'underline', color: INK },
  pressed: { opacity: OPACITY.pressedIcon },
});
