/*
 * Shows short messages in a corner of the screen and takes them away after a while. A screen calls
 * `useDemoToast`, passes `toasts` to `DemoToastStack` and calls `showToast` when it has something
 * to say. New messages go to the end of the list, and each one fades in once.
 */
import { useEffect, useRef, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { demoHub } from '@/theme/demo-hub';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';

export type DemoToastKind = 'info' | 'success' | 'warning';

export interface DemoToast {
  id: string;
  message: string;
  kind: DemoToastKind;
}

/**
 * Counted from the call, so the fade of 180 ms is part of it. Leaving has no fade.
 */
const SHOWN_MS = 2800;
const FADE_MS = 180;

/**
 * Some random numbers have few digits, hence the padding: 0.5 is "0.i" in base 36, which gives "i"
 * and then "i0000".
 */
const newId = () => `${Date.now()}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;

/** The toasts of one screen, gone with it. Failures are told as warnings. */
export function useDemoToast() {
  const [toasts, setToasts] = useState<readonly DemoToast[]>([]);
  const showToast = (message: string, kind: DemoToastKind = 'info') => {
    // The timer looks for this very object, so the same message told twice makes two toasts that
    // leave separately. Both updates start from the current list, because the one in the closure
    // may be old by then.
    const toast = { id: newId(), message, kind };
    setToasts((shown) => [...shown, toast]);
    setTimeout(() => setToasts((shown) => shown.filter((other) => other !== toast)), SHOWN_MS);
  };
  return { toasts, showToast };
}

const FILLS: Record<DemoToastKind, string> = {
  info: demoHub.slate800,
  success: demoHub.emerald700,
  warning: demoHub.amber800,
};

export function DemoToastStack({ toasts }: { toasts: readonly DemoToast[] }) {
  return (
    <View aria-live="polite" style={styles.stack}>
      {toasts.map((toast) => (
        <Bubble key={toast.id} {...toast} />
      ))}
    </View>
  );
}

function Bubble({ message, kind }: DemoToast) {
  // Held in a ref, so that a render caused by another toast doesn't start the fade again.
  const opacity = useRef(new Animated.Value(0)).current;
  useEffect(() => {
    Animated.timing(opacity, { toValue: 1, duration: FADE_MS, useNativeDriver: ON_ANIMATION_THREAD }).start();
  }, [opacity]);
  return (
    <Animated.View style={[styles.bubble, { backgroundColor: FILLS[kind], opacity }]}>
      <Text style={styles.message}>{message}</Text>
    </Animated.View>
  );
}

/**
 * `box-none` lets touches beside the bubbles reach the screen below.
 */
const styles = StyleSheet.create({
  stack: { position: 'absolute', top: 12, right: 12, zIndex: 50, maxWidth: 320, gap: 8, pointerEvents: 'box-none' },
  bubble: { paddingHorizontal: 14, paddingVertical: 10, borderRadius: demoHub.radiusLg },
  message: { fontSize: 12, fontWeight: '600', color: demoHub.white },
});
