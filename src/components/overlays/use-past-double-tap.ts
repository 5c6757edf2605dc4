import { useLayoutEffect, useState } from 'react';

const DOUBLE_TAP_MS = 350;

/** What has just appeared may stand under a finger that is about to tap a second time: until then it takes no press. */
export function usePastDoubleTap(withinMs = DOUBLE_TAP_MS): boolean {
  const [isPast, setIsPast] = useState(false);
  useLayoutEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // From the frame that first shows it: a slow phone takes as long to get there, and as long again for what follows.
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setIsPast(true), withinMs);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [withinMs]);
  return isPast;
}
