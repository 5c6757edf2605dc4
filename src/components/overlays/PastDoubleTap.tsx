import { View, type ViewProps } from 'react-native';
import { TAKES_NO_PRESS, usePastDoubleTap } from './use-past-double-tap';

/** Around the buttons of a step: they stand where that of the step before stood, and a double tap there must not press them. */
export function PastDoubleTap({ style, ...view }: ViewProps) {
  const { isPast, latePress } = usePastDoubleTap();
  return <View {...view} {...latePress} style={[style, isPast ? null : TAKES_NO_PRESS]} />;
}
