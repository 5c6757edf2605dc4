import type { KeyboardEvent } from 'react';
import { View, type ViewProps } from 'react-native';
import { TAKES_NO_PRESS, usePastDoubleTap } from './use-past-double-tap';

/** Around the buttons of a step: they stand where that of the step before stood, and a double tap or Enter there must not press them. */
export function PastDoubleTap({ style, ...view }: ViewProps) {
  const { isPast, isTooSoon, latePress } = usePastDoubleTap();
  const secondEnter = {
    onKeyDownCapture: (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || !isTooSoon(event)) return;
      event.preventDefault();
      event.stopPropagation();
    },
  };
  return <View {...view} {...latePress} {...secondEnter} style={[style, isPast ? null : TAKES_NO_PRESS]} />;
}
