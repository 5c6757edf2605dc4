import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useIsInFront } from './in-front';

/** What a screen has of its data. A read that fails leaves the last good answer in `data`. */
export type Reading<T> = { isRefreshing: boolean; retry(): void } & (
  | { status: 'loading'; data: undefined; error: null }
  | { status: 'ready'; data: T; error: null }
  | { status: 'failed'; data: T | undefined; error: Error }
);

interface Answer<T> {
  key: string;
  good: { data: T } | null;
  error: Error | null;
  isRefreshing: boolean;
}

interface Reader {
  /** Reads now, after the read under way, or when the screen is in front again. */
  markStale(): void;
  setInFront(isInFront: boolean): void;
}

/** One read at a time: however many changes arrive during it, one more follows. */
function createReader(readOnce: () => Promise<void>): Reader {
  let isStale = true;
  let isInFront = false;
  let isReading = false;
  const catchUp = async () => {
    if (isReading) return;
    isReading = true;
    while (isStale && isInFront) {
      isStale = false;
      await readOnce();
    }
    isReading = false;
  };
  return {
    markStale() {
      isStale = true;
      void catchUp();
    },
    setInFront(next) {
      isInFront = next;
      void catchUp();
    },
  };
}

/**
 * The reading that local and server data share. `watch` calls its argument whenever the data may have changed. An answer
 * for an earlier key is never shown; with a null key nothing is read. What `read` hands to `later` takes the place of its
 * answer, unless it was read again since; what it hands to `first` shows until then, where nothing is shown yet.
 */
export function useReading<T>(
  key: string | null,
  read: (signal: AbortSignal, later: (data: T) => void, first: (data: T) => void) => Promise<T>,
  watch: (markStale: () => void) => () => void,
): Reading<T> {
  const isInFront = useIsInFront();
  const [answer, setAnswer] = useState<Answer<T> | null>(null);
  // No state: a screen would be drawn twice for every letter of its search.
  const reader = useRef<Reader | null>(null);
  const readLatest = useEffectEvent(read);
  const startWatching = useEffectEvent(watch);
  const start = useEffectEvent((own: Reader) => own.setInFront(isInFront));

  useEffect(() => {
    if (key === null) return;
    const ended = new AbortController();
    const settle = (news: Partial<Answer<T>>) => {
      if (ended.signal.aborted) return;
      const nothing = { key, good: null, error: null };
      setAnswer((last) => ({ ...(last?.key === key ? last : nothing), isRefreshing: false, ...news }));
    };
    const first = (data: T) => {
      const begun = { key, good: { data }, error: null, isRefreshing: false };
      if (!ended.signal.aborted) setAnswer((last) => (last?.key === key && last.good ? last : begun));
    };
    let latest = 0;
    const own = createReader(() => {
      latest += 1;
      const round = latest;
      const later = (data: T) => {
        if (round === latest) settle({ good: { data }, error: null });
      };
      return (async () => readLatest(ended.signal, later, first))().then(
        (data) => settle({ good: { data }, error: null }),
        (failure) => {
          if (!ended.signal.aborted) console.warn('[useReading] Could not read', key, failure);
          settle({ error: failure instanceof Error ? failure : new Error(String(failure)) });
        },
      );
    });
    reader.current = own;
    const stopWatching = startWatching(own.markStale);
    start(own);
    return () => {
      ended.abort();
      own.setInFront(false);
      reader.current = null;
      stopWatching();
    };
  }, [key]);

  useEffect(() => reader.current?.setInFront(isInFront), [isInFront]);

  const retry = () => {
    setAnswer((last) => last && { ...last, error: null, isRefreshing: true });
    reader.current?.markStale();
  };
  const { good = null, error = null, isRefreshing = false } = answer?.key === key ? answer : {};
  if (error) return { status: 'failed', data: good?.data, error, isRefreshing, retry };
  if (good) return { status: 'ready', data: good.data, error: null, isRefreshing, retry };
  return { status: 'loading', data: undefined, error: null, isRefreshing, retry };
}
