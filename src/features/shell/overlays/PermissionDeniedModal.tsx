/*
 * Draws a notice over the application while the permission-denied store holds one open, and lets
 * its card fade and spring in. The store owns the words and whether the notice is open; this
 * component combines that with the sign-in and the lock to decide whether it is drawn. A lock only
 * hides the notice, while the end of the sign-in closes it in the store. The backdrop, the button
 * and the overlay's own dismissal lead to the same hide.
 */
import { useEffect, useRef } from 'react';
import { Animated, Platform, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import { useAuthStore } from '@/stores/auth-store';
import { usePermissionDeniedStore } from '@/stores/permission-denied-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * The card grows from 92% of its size: at its full width of 380 it starts at about 350.
 */
const SMALL = 0.92;

/** Tells somebody that their job doesn't include what they just tried. */
export function PermissionDeniedModal() {
  const colors = useThemeColor();
  const isSignedIn = useAuthStore((state) => state.isAuthenticated);
  const { visible, title, message, permission, hint, hide } = usePermissionDeniedStore();
  // It waits for the lock to go, or it would take the keys of the passcode.
  const isLocked = useSessionLockStore((state) => state.isLocked);
  // A notice raised while the till is locked stays open in the store, so it appears once the lock
  // goes.
  const isShown = visible && isSignedIn && !isLocked;
  const opacity = useRef(new Animated.Value(0)).current;
  const scale = useRef(new Animated.Value(SMALL)).current;

  // The notice is about the one who was signed in.
  useEffect(() => {
    // Without this the store would stay open through a sign-out, and the next person to sign in
    // would see the notice.
    if (visible && !isSignedIn) hide();
  }, [visible, isSignedIn, hide]);

  useEffect(() => {
    // Setting a value also stops an animation that still runs on it. The reset makes the next
    // notice start transparent and small instead of at 1.
    if (!isShown) {
      opacity.setValue(0);
      scale.setValue(SMALL);
      return;
    }
    // The fade ends after 180 ms; the spring has no set duration and settles by its friction and
    // tension. Both values style one view, so they share one driver setting.
    Animated.parallel([
      Animated.timing(opacity, { toValue: 1, duration: 180, useNativeDriver: ON_ANIMATION_THREAD }),
      Animated.spring(scale, { toValue: 1, friction: 7, tension: 80, useNativeDriver: ON_ANIMATION_THREAD }),
    ]).start();
  }, [isShown, opacity, scale]);

  return (
    <Overlay visible={isShown} onDismiss={hide} label={`${title}. ${message}`} style={styles.layer}>
      <Pressable accessibilityLabel="Dismiss" style={styles.backdrop} onPress={hide} />
      <Animated.View
        role="alertdialog"
        aria-modal
        aria-label={`${title}. ${message}`}
        style={[styles.card, { backgroundColor: colors.backgroundStrong, opacity, transform: [{ scale }] }]}
      >
        <View style={[styles.badge, { backgroundColor: colors.warningSurface }]}>
          <Icon name="lock-closed" size={28} color={colors.warningStrong} />
        </View>
        <Text style={[styles.title, { color: colors.neutralStrong }]}>{title}</Text>
        <Text style={[styles.text, { color: colors.neutral }]}>{message}</Text>
        {permission ? (
          <View style={[styles.chip, { backgroundColor: colors.surfaceHighlight }]}>
            <Icon name="key-outline" size={14} color={colors.neutral} />
            <Text style={[styles.permission, { color: colors.neutral }]}>{permission}</Text>
          </View>
        ) : null}
        {hint ? <Text style={[styles.hint, { color: colors.neutral }]}>{hint}</Text> : null}
        <Button fullWidth size="lg" title="Got it" onPress={hide} style={styles.button} />
      </Animated.View>
    </Overlay>
  );
}

/**
 * The backdrop is out of the layout: it covers the layer's padding too, and leaves the card alone
 * to be centred.
 */
const styles = StyleSheet.create({
  layer: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(15, 23, 42, 0.55)' },
  card: { width: '100%', maxWidth: 380, borderRadius: 20, padding: 24, alignItems: 'center', gap: 10 },
  badge: { width: 64, height: 64, borderRadius: 32, alignItems: 'center', justifyContent: 'center', marginBottom: 6 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700', textAlign: 'center' },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22, textAlign: 'center' },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    borderRadius: 999,
    paddingHorizontal: 12,
    paddingVertical: 6,
  },
  permission: { fontSize: FONT_SIZE.sm, fontFamily: Platform.select({ ios: 'Menlo', default: 'monospace' }) },
  hint: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20, textAlign: 'center' },
  button: { marginTop: 10 },
});
