import { useRef, useState } from 'react';

/**
 * One piece of work at a time: a second tap can arrive before the button is drawn as busy, and is dropped. Where several
 * buttons share it, each gives its work a name, and `running` is the name of the one at work.
 */
export function useOneAtATime() {
  const [running, setRunning] = useState<string | null>(null);
  const isRunning = useRef(false);
  const run = async (work: () => Promise<unknown>, name = 'work'): Promise<void> => {
    if (isRunning.current) return;
    isRunning.current = true;
    setRunning(name);
    await work().finally(() => {
      isRunning.current = false;
      setRunning(null);
    });
  };
  return [running !== null, run, running] as const;
}
