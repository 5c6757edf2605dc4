import { useRef, useState } from 'react';
import { messageOr } from '@/lib/values/error-message';

/** One piece of work at a time: a second tap does nothing, and a failure stays as words until the next try. */
export function useWorkWithError() {
  const isRunning = useRef(false);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function attempt(work: () => Promise<void>, fallback: string): Promise<void> {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsBusy(true);
    setError(null);
    await work().catch((failure: unknown) => setError(messageOr(failure, fallback)));
    isRunning.current = false;
    setIsBusy(false);
  }
  return { attempt, isBusy, error, setError };
}
