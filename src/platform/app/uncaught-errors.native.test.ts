import { afterEach, expect, it, vi } from 'vitest';
import { onUncaughtError } from './uncaught-errors.native';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const after = (ms: number) => () => new Promise((resolve) => setTimeout(resolve, ms));

it.each([
  ['that ends the application, when it is handled', true, after(300), 300],
  ['that ends it, when handling it takes too long', true, after(60_000), 2000],
  ['that ends it, when handling it fails', true, () => Promise.reject(new Error('no')), 0],
  ['that ends nothing, at once', false, after(300), 0],
])('hands the platform an error %s', async (_, isFatal, handler, expected) => {
  vi.useFakeTimers();
  const started = Date.now();
  const ends = vi.fn(() => Date.now() - started);
  let handle = (_error: unknown, _isFatal?: boolean) => {};
  vi.stubGlobal('ErrorUtils', {
    getGlobalHandler: () => ends,
    setGlobalHandler: (next: typeof handle) => {
      handle = next;
    },
  });
  onUncaughtError(handler);
  const error = new Error('uncaught');
  handle(error, isFatal);
  await vi.runAllTimersAsync();
  expect(ends).toHaveBeenCalledExactlyOnceWith(error, isFatal);
  expect(ends).toHaveReturnedWith(expected);
});
