import { useEffect, useState } from 'react';

const DOUBLE_TAP_MS = 350;

/** What has just appeared may stand under a finger that is about to tap a second time: until then it takes no press. */
export function usePastDoubleTap(withinMs = DOUBLE_TAP_MS): boolean {
  const [isPast, setIsPast] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // From when it can be seen: a slow phone takes as long to draw it.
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
