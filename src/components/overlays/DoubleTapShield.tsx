import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { MOTION } from '@/theme/interaction';

const closings = createStore(() => 0);

export const noteOverlayClosed = () => closings.setState((count) => count + 1, true);

/** Over the page, under every overlay: a double tap that closes one would press with its second half what lay below. */
export function DoubleTapShield() {
  const latest = useStore(closings);
  const [over, setOver] = useState(latest);
  useEffect(() => {
    const timer = setTimeout(() => setOver(latest), MOTION.fade);
    return () => clearTimeout(timer);
  }, [latest]);
  return latest === over ? null : <View aria-hidden style={StyleSheet.absoluteFill} />;
}
