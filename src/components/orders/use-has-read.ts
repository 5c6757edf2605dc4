import { useEffect, useState } from 'react';

const READING_MS = 1000;

/**
 * False for a moment after the step has changed. Who taps again after half a second, as nothing seemed to happen, means the
 * step before: it must not book money or hand out goods.
 */
export function useHasRead(step: string): boolean {
  const [read, setRead] = useState<string | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setRead(step), READING_MS);
    return () => clearTimeout(timer);
  }, [step]);
  return read === step;
}
