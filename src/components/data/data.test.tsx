// @vitest-environment jsdom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { isOnline } from '@/lib/network';
import { apiClient } from '@/services/api';
import { localDataEvents } from '@/stores/local-data-events';
import { startTestServer } from '../../../server/testing';
import { goOnline } from '../../../test/offline';
import { InFrontContext } from './in-front';
import { useLocalData, useServerData } from './index';

// Unmounts the screens, so that one left over doesn't hear the events of the next test.
afterEach(cleanup);

/**
 * The screen below watches 'products', so the default makes its data stale, and another table
 * should leave it alone.
 */
const change = (table = 'products') =>
  act(() => localDataEvents.emit({ source: 'local-write', reason: 'test', tables: [table] }));

/** A screen whose reads the test answers by hand. */
function openScreen() {
  // Reads lie here in the order they began, and stay pending until the test settles them by index.
  const reads: { key: string; answer(value: string): void; fail(error: Error): void }[] = [];
  // The wrapper looks at this while rendering, so a new value takes effect only with a rerender.
  const place = { isInFront: true };
  const wrapper = ({ children }: { children: ReactNode }) => (
    <InFrontContext value={place.isInFront}>{children}</InFrontContext>
  );
  const screen = renderHook(
    (key) =>
      useLocalData(key, ['products'], () => new Promise<string>((answer, fail) => reads.push({ key, answer, fail }))),
    { wrapper, initialProps: 'a' },
  );
  // The async act lets the promise and the state update that follows settle before the next line.
  // An index that hasn't been read yet is passed over silently.
  const answer = (index: number, value: string) => act(async () => reads[index]?.answer(value));
  return { ...screen, reads, place, answer };
}

test('a burst of changes brings one more read, and what is shown stays meanwhile', async () => {
  const { result, reads, answer } = openScreen();
  await answer(0, 'first');
  change('customers');
  expect(reads).toHaveLength(1);
  // Five events cost two reads, not five: one answered with 'second' and a follow-up answered with
  // 'third'. With the opening read that makes three.
  for (let times = 0; times < 5; times++) change();
  expect(result.current).toMatchObject({ status: 'ready', data: 'first' });
  await answer(1, 'second');
  await answer(2, 'third');
  expect(reads).toHaveLength(3);
  expect(result.current.data).toBe('third');
});

test('a screen behind another reads when it comes back, and only if something changed', async () => {
  const { reads, place, rerender, answer } = openScreen();
  const show = (isInFront: boolean) => {
    place.isInFront = isInFront;
    // The key stays 'a', so a new read can't come from a changed key.
    rerender('a');
  };
  await answer(0, 'first');
  // Going behind and coming back without a change must not read; the count of one below covers
  // this round too.
  show(false);
  show(true);
  show(false);
  // Arrives while the screen is behind: it is remembered, and read only on the return.
  change();
  expect(reads).toHaveLength(1);
  show(true);
  expect(reads).toHaveLength(2);
});

test('a failed read says so and can be tried again', async () => {
  const { result, reads, answer } = openScreen();
  await act(async () => reads[0]?.fail(new Error('disk')));
  expect(result.current).toMatchObject({ status: 'failed', error: { message: 'disk' } });
  // Nothing was read before the failure, so there is no data to keep and the status goes back to
  // 'loading'.
  act(() => result.current.retry());
  expect(result.current.status).toBe('loading');
  await answer(1, 'there');
  expect(result.current).toMatchObject({ status: 'ready', data: 'there' });
});

test('a slow answer for an earlier key is never shown', async () => {
  const { result, rerender, reads, answer } = openScreen();
  // The read for 'a' is still pending here. It is answered last on purpose: if late answers
  // counted, 'of a' would replace 'of b'.
  rerender('b');
  await answer(1, 'of b');
  await answer(0, 'of a');
  expect(reads.map(({ key }) => key)).toEqual(['a', 'b']);
  expect(result.current.data).toBe('of b');
});

test('without the server a screen is offline, and reads by itself when it is back', async () => {
  const server = await startTestServer();
  goOnline(server.url);
  // The pattern matches every path, so probes go unanswered as well as the read itself.
  server.faults.always(/./, { kind: 'no-answer' });
  const { result } = renderHook(() => useServerData('version', () => apiClient.get('/version')));
  await waitFor(() => expect(result.current.status).toBe('offline'));
  server.faults.clear();
  // As the application looks again and again: the first answer may go to a connection that has just ended.
  await vi.waitFor(async () => {
    // Only the network is probed here. The test doesn't call retry, so 'ready' shows that the hook
    // read again by itself.
    await act(() => isOnline({ forceProbe: true }));
    expect(result.current.status).toBe('ready');
  });
  await server.stop();
});
