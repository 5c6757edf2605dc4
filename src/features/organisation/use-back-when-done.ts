import { useEffect, useEffectEvent } from 'react';
import { useIsInFront } from '@/components/data';

/** Leads back from a form that is saved. Who has left it already, or gone on from it, stays where they are. */
export function useBackWhenDone(isDone: boolean, onBack: () => void, afterMs = 0): void {
  const isInFront = useIsInFront();
  const leave = useEffectEvent(onBack);
  useEffect(() => {
    if (!isDone || !isInFront) return;
    const timer = setTimeout(() => leave(), afterMs);
    return () => clearTimeout(timer);
  }, [isDone, isInFront, afterMs]);
}
