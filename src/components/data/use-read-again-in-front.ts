import { useEffect, useEffectEvent } from 'react';
import { useIsInFront } from './in-front';

/** Another page may change what this one shows: it reads again when it comes back to the front. */
export function useReadAgainInFront(retry: () => void): void {
  const isInFront = useIsInFront();
  const readAgain = useEffectEvent(retry);
  useEffect(() => {
    if (!isInFront) readAgain();
  }, [isInFront]);
}
