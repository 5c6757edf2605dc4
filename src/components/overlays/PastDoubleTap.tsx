import { View, type ViewProps } from 'react-native';
import { TAKES_NO_PRESS, usePastDoubleTap } from './use-past-double-tap';

interface PastDoubleTapProps extends ViewProps {
  /** Names the step where the buttons stay from one to the next, and with them the focus of a keyboard. */
  step?: string | number;
}

/** Around the buttons of a step: they stand where that of the step before stood, and a double tap there must not press them. */
export function PastDoubleTap({ step, style, ...view }: PastDoubleTapProps) {
  const { isPast, latePress, secondEnter } = usePastDoubleTap(step);
  const keys = step === undefined ? null : secondEnter;
  return <View {...view} {...keys} {...latePress} style={[style, isPast ? null : TAKES_NO_PRESS]} />;
}
