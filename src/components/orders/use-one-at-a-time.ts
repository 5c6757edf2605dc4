import { useRef, useState } from 'react';

/** Runs one action at a time, and names the one that is running. A second tap meanwhile does nothing. */
export function useOneAtATime() {
  const [running, setRunning] = useState<string | null>(null);
  const isRunning = useRef(false);
  const run = async (name: string, action: () => Promise<unknown>): Promise<void> => {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(name);
    await action().finally(() => {
      isRunning.current = false;
      setRunning(null);
    });
  };
  return { running, run };
}
