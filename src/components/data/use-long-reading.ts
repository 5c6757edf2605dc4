import { useEffect, useState } from 'react';
import { throwIfAborted } from '@/lib/async/abort';
import { breathe } from '@/lib/async/breathe';
import { createSingleTimer } from '@/lib/async/single-timer';
import { currentAppState, subscribeToAppState } from '@/platform/app/app-state';
import { localDataEvents } from '@/stores/local-data-events';
import { useIsInFront } from './in-front';
import { type Reading, useReading } from './use-reading';

interface Changes {
  tables: readonly string[];
  /** A burst of changes brings one read, this long after the last of them. */
  calmMs: number;
}

function watchChanges({ tables, calmMs }: Changes, markStale: () => void): () => void {
  const timer = createSingleTimer();
  const stopEvents = localDataEvents.subscribe((event) => {
    if (event.tables.some((table) => tables.includes(table))) timer.arm(calmMs, markStale);
  });
  const stopAppState = subscribeToAppState(() => {
    if (currentAppState() === 'active') markStale();
  });
  return () => {
    timer.disarm();
    stopEvents();
    stopAppState();
  };
}

function createGate() {
  let passing = Promise.resolve();
  let open = () => {};
  return {
    pass: () => passing,
    open: () => open(),
    close() {
      passing = new Promise((resolve) => {
        open = resolve;
      });
    },
  };
}

/**
 * As `useLocalData`, for a read in slices that awaits `pace` between them. It stands still while its screen is behind
 * another, so that a year's figures never hold up the till, and ends when nobody wants them any more.
 */
export function useLongReading<T>(
  key: string | null,
  changes: Changes,
  read: (pace: () => Promise<void>, first: (data: T) => void) => Promise<T>,
): Reading<T> {
  const isInFront = useIsInFront();
  const [gate] = useState(createGate);
  useEffect(() => {
    if (isInFront) return;
    gate.close();
    return gate.open;
  }, [gate, isInFront]);

  const paceOf = (signal: AbortSignal) => async () => {
    await breathe();
    await gate.pass();
    throwIfAborted(signal);
  };
  return useReading(
    key,
    (signal, _later, first) => read(paceOf(signal), first),
    (markStale) => watchChanges(changes, markStale),
  );
}
