import { useEffect, useState } from 'react';

const DOUBLE_TAP_MS = 350;

/** What has just appeared may stand under a finger that is about to tap a second time: until then it takes no press. */
export function usePastDoubleTap(): boolean {
  const [isPast, setIsPast] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsPast(true), DOUBLE_TAP_MS);
    return () => clearTimeout(timer);
  }, []);
  return isPast;
}
