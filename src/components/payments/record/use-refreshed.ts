import { useEffect, useEffectEvent, useState } from 'react';
import { messageOr } from '@/lib/values/error-message';
import { refreshThenRead } from '@/services/sync/pre-payment-refresh';

/**
 * What somebody is about to pay, after a short try to hear of what other tills have taken. It follows no later changes:
 * figures stand still while somebody confirms them. Without a key nothing is read.
 */
export function useRefreshed<Data>(
  key: string | null,
  read: () => Promise<Data>,
  { isConfirming, failureText }: { isConfirming: boolean; failureText: string },
) {
  const [data, setData] = useState<Data | null>(null);
  const [note, setNote] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [tries, setTries] = useState(0);
  const isBusy = useEffectEvent(() => isConfirming);
  const readNow = useEffectEvent(read);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each try reads anew
  useEffect(() => {
    if (key === null) return;
    let isGone = false;
    setError(null);
    refreshThenRead({
      read: () => readNow(),
      apply: setData,
      setNote,
      isCancelled: () => isGone,
      isBusy: () => isBusy(),
    }).catch((failure: unknown) => isGone || setError(messageOr(failure, failureText)));
    return () => {
      isGone = true;
    };
  }, [key, failureText, tries]);

  async function reread(): Promise<Data> {
    const current = await read();
    setData(current);
    return current;
  }
  return { data, reread, note, error, retry: () => setTries(tries + 1) };
}
