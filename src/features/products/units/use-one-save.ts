import { useRef, useState } from 'react';

/** Lets one save through at a time. The mark is a ref: a second tap can come before the screen is drawn again. */
export function useOneSave() {
  const isRunning = useRef(false);
  const [isSaving, setIsSaving] = useState(false);
  async function run<Result>(save: () => Promise<Result>): Promise<Result | undefined> {
    if (isRunning.current) return undefined;
    isRunning.current = true;
    setIsSaving(true);
    return save().finally(() => {
      isRunning.current = false;
      setIsSaving(false);
    });
  }
  return { isSaving, run };
}
