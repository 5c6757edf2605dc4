/*
 * Shows its children in a panel that slides in from the left, above a backdrop that calls
 * `onDismiss` when pressed. One animated number, -1 for away and 0 for fully in, drives the slide,
 * and the panel's width turns it into pixels. The caller owns `visible`; a press merely asks for
 * the change.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import { Animated, StyleSheet, useWindowDimensions } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Overlay } from '@/components/overlays/Overlay';
import { ELEVATION } from '@/theme/elevation';
import { MOTION, ON_ANIMATION_THREAD } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface SlidingDrawerProps {
  visible: boolean;
  onDismiss: () => void;
  children: ReactNode;
}

const WIDEST = 320;

/** Slides in from the left over the screen; a tap beside it puts it away. */
export function SlidingDrawer({ visible, onDismiss, children }: SlidingDrawerProps) {
  const colors = useThemeColor();
  const { width: windowWidth } = useWindowDimensions();
  // A window 360 wide gives 309.6 and keeps a strip of backdrop to tap; at 400 the share would be
  // 344, so 320 wins.
  const width = Math.min(WIDEST, windowWidth * 0.86);
  const offset = useRef(new Animated.Value(-1)).current;

  useEffect(() => {
    // Every change of `visible` puts the panel back outside first, so opening slides in while
    // closing has no slide of its own.
    offset.setValue(-1);
    if (visible)
      Animated.timing(offset, { toValue: 0, duration: MOTION.slide, useNativeDriver: ON_ANIMATION_THREAD }).start();
  }, [visible, offset]);

  const translateX = offset.interpolate({ inputRange: [-1, 0], outputRange: [-width, 0] });
  return (
    <Overlay visible={visible} onDismiss={onDismiss} label="App drawer">
      <Pressable
        accessibilityRole="button"
        accessibilityLabel="Close app drawer"
        onPress={onDismiss}
        style={[StyleSheet.absoluteFill, { backgroundColor: colors.backdropOverlay }]}
      />
      <Animated.View style={[styles.panel, { width, transform: [{ translateX }] }]}>{children}</Animated.View>
    </Overlay>
  );
}

const styles = StyleSheet.create({ panel: { flex: 1, boxShadow: ELEVATION.dialog } });
