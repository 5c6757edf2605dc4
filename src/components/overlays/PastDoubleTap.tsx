import { StyleSheet, View, type ViewProps } from 'react-native';
import { usePastDoubleTap } from './use-past-double-tap';

/** Around the buttons of a step: they stand where that of the step before stood, and a double tap there must not press them. */
export function PastDoubleTap({ style, ...view }: ViewProps) {
  return <View {...view} style={[style, usePastDoubleTap() ? null : styles.untouchable]} />;
}

const styles = StyleSheet.create({ untouchable: { pointerEvents: 'none' } });
