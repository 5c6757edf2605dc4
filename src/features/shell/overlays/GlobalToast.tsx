/*
 * Shows the toast store's message in a coloured box near the bottom that fades and slides in and
 * out. The store's visible says what is wanted, isOnScreen what is still drawn: the second follows
 * the first at once on the way in, but on the way out only after the animation has ended. Further
 * effects wait for the box to be drawn, then lift it above everything and watch for taps on it.
 */
import { useEffect, useRef, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { globalToastBottomOffset, useFloatingTabBarClearance } from '@/components/navigation/tab-bar-clearance';
import { type ToastType, useToastStore } from '@/components/overlays/toast';
import { standAboveAll, watchTapsOn } from '@/platform/screen/top-layer';
import { ELEVATION } from '@/theme/elevation';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const RISE_MS = 300;
const SINK_MS = 200;
/**
 * How far below its place the toast starts. Halfway through, at presence 0.5, it is 10 too low and
 * half opaque.
 */
const DEPTH = 20;

function appearance(type: ToastType, colors: Palette): { color: string; icon: IconName } {
  switch (type) {
    case 'success':
      return { color: colors.mode === 'dark' ? colors.brandGreen : '#15803d', icon: 'checkmark-circle' };
    case 'error':
      return { color: colors.danger, icon: 'alert-circle' };
    case 'warning':
      return { color: colors.warning, icon: 'warning' };
    // A type without a case of its own gets the primary colour.
    default:
      return { color: colors.primary, icon: 'information-circle' };
  }
}

/** The one toast of the application. A tap puts it away, and still does what it was meant for below. */
export function GlobalToast() {
  const colors = useThemeColor();
  const { visible, message, type, keepClear, hide } = useToastStore();
  // The larger distance wins: an offset of 90 with keepClear 120 gives 120, with keepClear 0 it
  // stays 90.
  const bottom = Math.max(globalToastBottomOffset(useFloatingTabBarClearance()), keepClear);
  const [isOnScreen, setIsOnScreen] = useState(false);
  // Held in a ref so that each render moves the same value; a new one would jump back to 0.
  const presence = useRef(new Animated.Value(0)).current;
  const place = useRef<View>(null);
  const toast = useRef<View>(null);

  useEffect(() => {
    if (visible) setIsOnScreen(true);
    // Starts from wherever the value stands, so a toast called back while it sinks rises from
    // there.
    const move = Animated.timing(presence, {
      toValue: visible ? 1 : 0,
      duration: visible ? RISE_MS : SINK_MS,
      useNativeDriver: ON_ANIMATION_THREAD,
    });
    // A stopped animation reports finished as false. If a toast is wanted again during the
    // sinking, the clean-up stops the old move, and its callback can't take the new toast off the
    // screen.
    move.start(({ finished }) => {
      if (finished && !visible) setIsOnScreen(false);
    });
    return () => move.stop();
  }, [visible, presence]);

  // Keyed on isOnScreen and not on visible: before the view is drawn, the ref is still null.
  useEffect(() => {
    if (isOnScreen) standAboveAll(place.current);
  }, [isOnScreen]);
  // What watchTapsOn returns becomes the clean-up, so the watch ends as soon as the toast begins
  // to sink. The box itself lets touches through (pointerEvents none), which is why taps are
  // watched from outside.
  useEffect(() => (visible && isOnScreen ? watchTapsOn(toast.current, hide) : undefined), [visible, isOnScreen, hide]);

  if (!isOnScreen) return null;
  const { color, icon } = appearance(type, colors);
  const translateY = presence.interpolate({ inputRange: [0, 1], outputRange: [DEPTH, 0] });
  return (
    <Animated.View ref={place} style={[styles.place, { bottom, opacity: presence, transform: [{ translateY }] }]}>
      <View ref={toast} role="alert" style={[styles.toast, { backgroundColor: color }]}>
        <Icon name={icon} size={20} color="#FFFFFF" />
        <Text style={styles.message}>{message}</Text>
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  // Browsers give what stands above the page a size and edges of their own, unless it says all of them.
  place: {
    position: 'absolute',
    top: 'auto',
    left: 20,
    right: 20,
    width: 'auto',
    height: 'auto',
    zIndex: 1000,
    overflow: 'visible',
    alignItems: 'center',
    pointerEvents: 'none',
  },
  toast: {
    width: '100%',
    maxWidth: 400,
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderRadius: 12,
    paddingHorizontal: 16,
    paddingVertical: 12,
    boxShadow: ELEVATION.menu,
  },
  message: { flex: 1, color: '#FFFFFF', fontSize: FONT_SIZE.md, fontWeight: '600' },
});
