import { useRef } from 'react';
import { newId } from '@/lib/ids';

/** Gives the same content the same idempotency key: the server may have taken a save whose answer was lost. */
export function useAttemptKey(): (content: unknown) => string {
  const attempt = useRef({ content: '', key: '' });
  return (asked) => {
    const content = JSON.stringify(asked);
    if (attempt.current.content !== content) attempt.current = { content, key: newId() };
    return attempt.current.key;
  };
}
