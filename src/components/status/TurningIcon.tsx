/*
 * Draws an icon that makes a full turn every 900 ms while `turns` is true, and stands still for
 * whoever prefers reduced motion.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { ON_ANIMATION_THREAD } from '@/theme/interaction';
import { usePrefersReducedMotion } from '@/theme/use-reduced-motion';

const TURN_MS = 900;

export function TurningIcon({ turns, ...icon }: { name: IconName; size: number; color: string; turns: boolean }) {
  // Made once by the initialiser, so a new render keeps the same value and doesn't disturb a turn
  // that is running.
  const [turn] = useState(() => new Animated.Value(0));
  const isStill = usePrefersReducedMotion() || !turns;
  useEffect(() => {
    if (isStill) return;
    const once = { toValue: 1, duration: TURN_MS, easing: Easing.linear, useNativeDriver: ON_ANIMATION_THREAD };
    const turning = Animated.loop(Animated.timing(turn, once));
    turning.start();
    return () => {
      turning.stop();
      // Without this the icon would stay tilted at the angle where it was stopped.
      turn.setValue(0);
    };
  }, [isStill, turn]);
  const rotate = turn.interpolate({ inputRange: [0, 1], outputRange: ['0deg', '360deg'] });
  return (
    <Animated.View style={{ transform: [{ rotate }] }}>
      <Icon {...icon} />
    </Animated.View>
  );
}
