import { useRef } from 'react';
import { isAlreadyDone } from '@/lib/api/api-error';
import { newId } from '@/lib/ids';
import { isRecord } from '@/lib/values/guards';

/** Where the key lies of what outlasts its page. */
export interface KeptKey {
  current: string | null;
}

/**
 * A save is one attempt until it has succeeded, whatever is changed in the form meanwhile: the answer may be all that got
 * lost, and under the same key the server does it once. A result with `ok: false` is no success. Where the server says that
 * it was done already, and differently, the next save is a new one. Call it where the typed text lives.
 */
export function useAttempt(kept?: KeptKey): <T>(save: (key: string) => Promise<T>) => Promise<T> {
  const own = useRef<string | null>(null);
  const held = kept ?? own;
  return async (save) => {
    const key = held.current ?? newId();
    held.current = key;
    // A later save may have taken another key meanwhile.
    const end = () => {
      if (held.current === key) held.current = null;
    };
    try {
      const result = await save(key);
      if (!isRecord(result) || result.ok !== false || result.isDone === true) end();
      return result;
    } catch (error) {
      if (isAlreadyDone(error)) end();
      throw error;
    }
  };
}
