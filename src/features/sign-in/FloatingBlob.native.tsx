/*
 * Draws the drifting circle on a phone or tablet with one animated value that runs from 0 to 1 and
 * back without end. Position, size and angle are all derived from it, so they can't get out of
 * step.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet } from 'react-native';
import type { FloatingBlobProps } from './FloatingBlob';

/** A circle that drifts, grows and turns, moved on the animation thread. */
export function FloatingBlob({ size, place, color, driftMs, startAfterMs }: FloatingBlobProps) {
  const [drift] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const move = (toValue: number) =>
      Animated.timing(drift, {
        toValue,
        duration: driftMs,
        easing: Easing.inOut(Easing.ease),
        useNativeDriver: true,
      });
    // The delay stands outside the loop and is waited for once. Each round ends at 0, where the
    // next begins, so nothing jumps; with a driftMs of 5000 a round takes 10 seconds.
    const floating = Animated.sequence([
      Animated.delay(startAfterMs),
      Animated.loop(Animated.sequence([move(1), move(0)])),
    ]);
    floating.start();
    return () => floating.stop();
  }, [drift, driftMs, startAfterMs]);

  // Halfway, at 0.5, the circle is 13 to the right, 11 up, 1.07 times its size and turned by 12
  // degrees.
  const upTo = (end: number, start = 0) => drift.interpolate({ inputRange: [0, 1], outputRange: [start, end] });
  const rotate = drift.interpolate({ inputRange: [0, 1], outputRange: ['0deg', '24deg'] });
  const transform = [{ translateX: upTo(26) }, { translateY: upTo(-22) }, { scale: upTo(1.14, 1) }, { rotate }];
  const look = { width: size, height: size, borderRadius: size / 2, backgroundColor: color };
  return <Animated.View style={[styles.blob, place, look, { transform }]} />;
}

const styles = StyleSheet.create({ blob: { position: 'absolute', pointerEvents: 'none' } });
