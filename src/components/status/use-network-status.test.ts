/*
 * Checks when `followNetworkStatus` passes on a change of the network, using fake timers and a
 * captured listener in place of the platform's. Each test starts online, with nothing in `shown`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getCachedNetworkStatus, type NetworkStatus, reportSocketReachability, resetNetworkState } from '@/lib/network';
import { type NetworkSnapshot, netInfo } from '@/platform/net-info';
import { followNetworkStatus } from './use-network-status';

const WIFI = { type: 'wifi', isConnected: true, isInternetReachable: true } as NetworkSnapshot;
const NONE = { type: 'none', isConnected: false, isInternetReachable: false } as NetworkSnapshot;

let report: (snapshot: NetworkSnapshot) => void;
let shown: NetworkStatus[];
let end = () => {};

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(netInfo, 'fetch').mockImplementation(async () => WIFI);
  vi.spyOn(netInfo, 'subscribe').mockImplementation((listener) => {
    report = listener;
    return () => {};
  });
  shown = [];
  end = followNetworkStatus(getCachedNetworkStatus(), (status) => shown.push(status));
  // Lets the mocked first `fetch` settle. What it caused is then cleared, so a test sees only the
  // effect of its own reports.
  await vi.advanceTimersByTimeAsync(0);
  shown = [];
});

afterEach(() => {
  end();
  resetNetworkState();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// The first drop ends after 1000 ms and leaves no trace. The second is still held at 2999 ms and
// is shown at 3000.
it('holds a drop until it has lasted, and shows the way back at once', () => {
  report(NONE);
  vi.advanceTimersByTime(1000);
  report(WIFI);
  vi.advanceTimersByTime(5000);
  expect(shown).toEqual([]);

  report(NONE);
  vi.advanceTimersByTime(2999);
  expect(shown).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(shown.map(({ isOnline }) => isOnline)).toEqual([false]);
  report(WIFI);
  expect(shown.map(({ isOnline }) => isOnline)).toEqual([false, true]);
});

it('says nothing when the server was reached after all, or the screen has gone', () => {
  report(NONE);
  reportSocketReachability(true);
  vi.advanceTimersByTime(5000);
  // Online may be repeated here, so the list needn't be empty; a single offline entry would fail.
  expect(shown.every(({ isOnline }) => isOnline)).toBe(true);
  shown = [];
  reportSocketReachability(false);
  // Ends the following while a drop is still being held, so its wait must not report afterwards.
  end();
  vi.advanceTimersByTime(5000);
  expect(shown).toEqual([]);
});
