/*
 * Checks how aborts and time-outs are told apart, and that combined signals let go of their
 * sources. The exchanges run on real timers, so those meant to time out get 5 ms and the others a
 * minute. The work used for both just waits for its signal, which shows that the signal reaches
 * it.
 */
import { expect, test } from 'vitest';
import { delay } from '@/lib/dates/time';
import { combineAbortSignals, delayWithAbort, isAbortError, runFetchWithAbortTimeout } from './abort';

const untilAborted = (signal: AbortSignal) => delayWithAbort(60_000, signal);

test('an exchange that takes too long fails as a time-out, one that the caller ends as an abort', async () => {
  await expect(runFetchWithAbortTimeout(5, null, 'Too slow.', untilAborted)).rejects.toMatchObject({
    message: 'Too slow.',
    reason: 'network_timeout',
  });
  const caller = new AbortController();
  const ended = runFetchWithAbortTimeout(60_000, caller.signal, 'Too slow.', untilAborted);
  caller.abort();
  await expect(ended).rejects.toSatisfy(isAbortError);
  // This caller has already left, so the call fails before its work starts.
  await expect(runFetchWithAbortTimeout(5, caller.signal, 'Too slow.', () => delay(0))).rejects.toSatisfy(isAbortError);
  await expect(runFetchWithAbortTimeout(5, null, 'Too slow.', () => Promise.reject(new Error('x')))).rejects.toThrow(
    'x',
  );
});

test('a combined signal fires with either and is let go of afterwards', () => {
  const [first, second] = [new AbortController(), new AbortController()];
  const combined = combineAbortSignals(first.signal, second.signal);
  const released = combineAbortSignals(first.signal, second.signal);
  released.cleanup();
  second.abort();
  // Cleanup took the listeners off before the abort, so the released signal stays quiet.
  expect([combined.signal?.aborted, released.signal?.aborted]).toEqual([true, false]);
  // With one signal missing there is nothing to combine, and the other comes back itself.
  expect(combineAbortSignals(null, first.signal).signal).toBe(first.signal);
});
