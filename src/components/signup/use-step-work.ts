import { useRef, useState } from 'react';
import { messageOr } from '@/lib/values/error-message';

/** One piece of work at a time, however quick the second tap, and the words for why it failed. */
export function useStepWork(failure = 'That did not work. Please try again.') {
  const isRunning = useRef(false);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();

  const run = async (work: () => Promise<unknown>): Promise<void> => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsBusy(true);
    setError(undefined);
    await work().catch((thrown) => setError(messageOr(thrown, failure)));
    isRunning.current = false;
    setIsBusy(false);
  };
  return { isBusy, error, setError, run };
}
