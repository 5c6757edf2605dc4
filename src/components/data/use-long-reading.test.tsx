// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { InFrontContext } from './in-front';
import { useLongReading } from './use-long-reading';

test('a long read stands still behind another screen, and ends when its period is left', async () => {
  // One entry for each slice that has begun; it stays open until the test finishes it.
  const slices: { key: string; finish(): void }[] = [];
  let isInFront = true;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <InFrontContext value={isInFront}>{children}</InFrontContext>
  );
  // Pace is awaited before a slice and not after it, so a held or ended read shows as a slice that
  // doesn't begin.
  const readInThree = async (key: string, pace: () => Promise<void>) => {
    for (let slice = 0; slice < 3; slice++) {
      await pace();
      await new Promise<void>((finish) => slices.push({ key, finish }));
    }
    return key;
  };
  // Without tables to watch, only the key and the place of the screen steer the read.
  const { result, rerender } = renderHook(
    (key) => useLongReading(key, { tables: [], calmMs: 0 }, (pace) => readInThree(key, pace)),
    { wrapper, initialProps: 'year' },
  );
  const finishSlice = async (at: number) => {
    await waitFor(() => expect(slices[at]).toBeDefined());
    await act(async () => slices[at]?.finish());
  };
  await waitFor(() => expect(slices).toHaveLength(1));

  isInFront = false;
  rerender('year');
  await finishSlice(0);
  // The wait is meant to fail: for 100 ms no second slice begins, though the first is finished,
  // because pace is held while the screen is behind.
  await expect(waitFor(() => expect(slices).toHaveLength(2), { timeout: 100 })).rejects.toThrow();

  isInFront = true;
  rerender('year');
  await waitFor(() => expect(slices).toHaveLength(2));
  // The second slice of 'year' is still open when the key changes.
  rerender('today');
  // Finishing slice 1 takes 'year' back to pace, which throws as its signal is aborted. A third
  // 'year' slice never begins, and slices 2 to 4 belong to 'today'.
  for (const at of [1, 2, 3, 4]) await finishSlice(at);
  expect(slices.map(({ key }) => key)).toEqual(['year', 'year', 'today', 'today', 'today']);
  expect(result.current.data).toBe('today');
});
