import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useIsInFront } from '@/components/data/in-front';

const EVERY_MS = 30_000;

export interface RepeatedCheck {
  isChecking: boolean;
  /** The last look came to nothing, for want of a network as a rule. */
  hasFailed: boolean;
  /** For the person who can't wait. */
  check: () => void;
}

/**
 * Looks now and then whether the wait is over. The signal says that the person has left, also to a screen above this one:
 * nobody is led on then.
 */
export function useRepeatedCheck(
  look: (signal: AbortSignal) => Promise<void>,
  /** For a screen that knows nothing yet when it opens. */
  { looksAtOnce = false } = {},
): RepeatedCheck {
  const [isChecking, setIsChecking] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const visit = useRef<AbortController>(null);
  const isInFront = useIsInFront();
  const check = async () => {
    const signal = visit.current?.signal;
    if (!signal || isChecking) return;
    setIsChecking(true);
    try {
      await look(signal);
      setHasFailed(false);
    } catch (error) {
      if (signal.aborted) return;
      console.warn('[Waiting] The check failed', error);
      setHasFailed(true);
    }
    if (!signal.aborted) setIsChecking(false);
  };
  const repeat = useEffectEvent(() => void check());
  useEffect(() => {
    if (!isInFront) return;
    visit.current = new AbortController();
    if (looksAtOnce) repeat();
    const timer = setInterval(() => repeat(), EVERY_MS);
    return () => {
      clearInterval(timer);
      visit.current?.abort();
      setIsChecking(false);
    };
  }, [isInFront, looksAtOnce]);
  return { isChecking, hasFailed, check: () => void check() };
}
