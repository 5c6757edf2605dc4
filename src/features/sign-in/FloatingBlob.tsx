import { StyleSheet, View, type ViewStyle } from 'react-native';

export interface FloatingBlobProps {
  size: number;
  place: ViewStyle;
  color: string;
  /** One way; then it turns back, for ever. */
  driftMs: number;
  startAfterMs: number;
}

/** A circle that drifts, grows and turns. The browser moves it by itself, without waking the application for a frame. */
export function FloatingBlob({ size, place, color, driftMs, startAfterMs }: FloatingBlobProps) {
  const look = {
    width: size,
    height: size,
    borderRadius: size / 2,
    backgroundColor: color,
    animationDuration: `${driftMs}ms`,
    animationDelay: `${startAfterMs}ms`,
  };
  return <View style={[styles.blob, place, look]} />;
}

/** Only browsers know the last four. */
const BLOB: ViewStyle & Record<`animation${string}`, unknown> = {
  position: 'absolute',
  pointerEvents: 'none',
  animationKeyframes: {
    '0%': { transform: 'translate(0px, 0px) scale(1) rotate(0deg)' },
    '100%': { transform: 'translate(26px, -22px) scale(1.14) rotate(24deg)' },
  },
  animationDirection: 'alternate',
  animationIterationCount: 'infinite',
  animationTimingFunction: 'ease-in-out',
};

const styles = StyleSheet.create({ blob: BLOB });
