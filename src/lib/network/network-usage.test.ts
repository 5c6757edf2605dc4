/*
 * Checks the usage counters through their public functions, with a fake clock and the app's
 * key-value store. Records gather in module state that outlives a test, so the clean-up clears
 * memory, timer and store before the real clock returns. The cases follow counts from recording
 * through the delayed write to the rows, the range summary and the shared text.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import {
  clearNetworkUsageStats,
  dayKeyDaysAgo,
  flushNetworkUsageStats,
  formatNetworkUsageShareText,
  getNetworkUsageForRange,
  getNetworkUsageRows,
  recordHttpExchange,
  todayDayKey,
} from './network-usage';

const KEY = 'diagnostics:network_usage_v1';
const record = (endpoint: string, uploadBytes: number, downloadBytes: number) =>
  recordHttpExchange({ endpoint, uploadBytes, downloadBytes });

// One second before local midnight on 10 March (months count from 0), so a small advance moves
// into the next day.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 2, 10, 23, 59, 59) }));
afterEach(async () => {
  await clearNetworkUsageStats();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('counts by local day and kind, and reports the range newest first', async () => {
  // The path matches in any letter case, and 10.9 bytes are cut to 10.
  record('/Sync/push?x=1', 100, 10.9);
  // A "/sync" in the query doesn't make a request a sync one, and the negative size counts as 0.
  record('/products?from=/sync', 5, -3);
  vi.advanceTimersByTime(2000);
  record('/sync/pull', Number.NaN, 1000);

  // The bounds are given newest first on purpose; the summary puts them in order.
  const summary = await getNetworkUsageForRange(todayDayKey(), dayKeyDaysAgo(1));
  expect([summary.fromDay, summary.toDay]).toEqual(['2026-03-10', '2026-03-11']);
  expect(summary.days.map(({ day }) => day)).toEqual(['2026-03-11', '2026-03-10']);
  expect(summary.totals).toEqual({
    httpUploadBytes: 105,
    httpDownloadBytes: 1010,
    httpRequestCount: 3,
    syncUploadBytes: 100,
    syncDownloadBytes: 1010,
    syncRequestCount: 2,
    otherUploadBytes: 5,
    otherDownloadBytes: 0,
    otherRequestCount: 1,
  });
  const text = formatNetworkUsageShareText(summary, { storeName: 'Osu', deviceId: 'd1', appVersion: '1.0' }).split(
    '\n',
  );
  expect(text.slice(0, 5)).toEqual([
    'Vesk POS — Network usage estimate',
    'Range: 2026-03-10 → 2026-03-11',
    'Store: Osu',
    'Device: d1',
    'App: v1.0',
  ]);
  expect(text.slice(-4, -2)).toEqual(['2026-03-10,105,10,2,100,10,1', '2026-03-11,0,1000,1,0,1000,1']);
});

it('writes once a minute and keeps the counts of a write that failed', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const write = vi.spyOn(keyValueStore, 'setItem').mockRejectedValueOnce(new Error('full'));
  record('/a', 1, 1);
  record('/a', 1, 1);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(write).toHaveBeenCalledTimes(1);
  // The clock has passed midnight, so this count belongs to 11 March while the two of the failed
  // write stay with 10 March.
  record('/a', 1, 1);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(write).toHaveBeenCalledTimes(2);
  const { days } = JSON.parse((await keyValueStore.getItem(KEY)) ?? '');
  expect(days).toMatchObject({ '2026-03-10': { httpRequestCount: 2 }, '2026-03-11': { httpRequestCount: 1 } });
});

it('drops days beyond 90 and starts afresh from a store it can’t read', async () => {
  record('/a', 1, 1);
  await flushNetworkUsageStats();
  // 7 June is 89 days after 10 March, the last day on which that row is kept.
  vi.setSystemTime(new Date(2026, 5, 7));
  expect(await getNetworkUsageRows()).toHaveLength(1);
  vi.setSystemTime(new Date(2026, 5, 8));
  expect(await getNetworkUsageRows()).toEqual([]);

  await keyValueStore.setItem(KEY, '{"version":2,"days":{"2026-06-08":{}}}');
  record('/a', 1, 1);
  expect(await getNetworkUsageRows()).toMatchObject([{ day: '2026-06-08', httpRequestCount: 1 }]);
});

it('forgets everything, also what a write under way still holds', async () => {
  record('/a', 1, 1);
  // The flush has already taken the counts out of memory when the clearing starts.
  const flush = flushNetworkUsageStats();
  await Promise.all([clearNetworkUsageStats(), flush]);
  expect(await getNetworkUsageRows()).toEqual([]);
});
