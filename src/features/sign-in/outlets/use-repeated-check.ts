import { useEffect, useEffectEvent, useState } from 'react';

const EVERY_MS = 30_000;

/** Looks now and then whether the wait is over. `check` is also for the person who can't wait. */
export function useRepeatedCheck(look: () => Promise<void>): { isChecking: boolean; check: () => void } {
  const [isChecking, setIsChecking] = useState(false);
  const check = async () => {
    if (isChecking) return;
    setIsChecking(true);
    try {
      await look();
    } catch (error) {
      console.warn('[Waiting] The check failed', error);
    } finally {
      setIsChecking(false);
    }
  };
  const repeat = useEffectEvent(() => void check());
  useEffect(() => {
    const timer = setInterval(() => repeat(), EVERY_MS);
    return () => clearInterval(timer);
  }, []);
  return { isChecking, check: () => void check() };
}
