import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { isPressedElsewhere, type Press, passOnPress, timeOfPress } from '@/platform/screen/late-press';
import { DOUBLE_TAP_MS } from '../base/second-tap';

/** Nobody reads what has appeared sooner, and presses it. */
const READING_MS = 200;
const ONE_PRESS_MS = 300;

/** For the box that waits. A browser takes the second press for a double click, and would select the text around it. */
export const { TAKES_NO_PRESS } = StyleSheet.create({
  TAKES_NO_PRESS: { pointerEvents: 'box-only', userSelect: 'none' },
});

/**
 * What has just appeared may stand under a finger that is about to tap a second time: until then it takes no press. Give
 * the box that takes them meanwhile `latePress`. Each new step begins that anew.
 */
export function usePastDoubleTap(step?: string | number, readingMs = READING_MS) {
  const [pastStep, setPastStep] = useState<typeof step | null>(null);
  const isPast = pastStep === step;
  const seenAt = useRef(Number.POSITIVE_INFINITY);
  useLayoutEffect(() => {
    seenAt.current = Number.POSITIVE_INFINITY;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // From the frame that first shows it: a slow phone takes as long to get there, and as long again for what follows.
    const frame = requestAnimationFrame(() => {
      seenAt.current = performance.now();
      timer = setTimeout(() => setPastStep(step), DOUBLE_TAP_MS);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [step]);

  /** For keys, whose second press is as quick as a second tap. */
  const isTooSoon = ({ timeStamp }: { timeStamp: number }) => timeStamp - seenAt.current < DOUBLE_TAP_MS;
  const secondEnter = {
    onKeyDownCapture: (event: KeyboardEvent) => {
      if (event.key !== 'Enter' || !isTooSoon(event)) return;
      event.preventDefault();
      event.stopPropagation();
    },
  };

  /** A busy browser tells of a press before it lets the timer run, however late the press was made. */
  const onClick = (press: Press) => {
    const after = timeOfPress(press) - seenAt.current;
    // Where the timer ran while the button was down, the press is the box's as well.
    const isMeant = after >= (isPressedElsewhere() ? readingMs : DOUBLE_TAP_MS);
    const isOver = isPast && after >= DOUBLE_TAP_MS + ONE_PRESS_MS;
    if (!isMeant || isOver || press.target !== press.currentTarget) return;
    setPastStep(step);
    passOnPress(press);
  };
  return { isPast, isTooSoon, secondEnter, latePress: { onClick } };
}
