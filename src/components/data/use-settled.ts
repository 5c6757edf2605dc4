import { useEffect, useState } from 'react';

const TYPING_PAUSE_MS = 250;

/** The text once nobody has typed for a moment: each search asks the server. */
export function useSettled(text: string): string {
  const [settled, setSettled] = useState(text);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return settled.trim();
}
