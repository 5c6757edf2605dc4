/*
 * Drives the network status with a pretend device and a pretend server in place of the platform's
 * network info and fetch. Device reports, API results, socket reports and probe answers go in; the
 * cached status, the subscriber calls and isOnline are what the cases look at. Time is faked,
 * since how long evidence counts and when a probe repeats depend on it. The status module keeps
 * state between calls, so a reset comes before every case.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { NetworkSnapshot } from '@/platform/net-info';
import {
  getCachedNetworkStatus,
  isOnline,
  registerSocketReachabilityProvider,
  reportApiResponseReached,
  reportApiTransportFailure,
  reportSocketReachability,
  resetNetworkState,
  serverAnswerCount,
  subscribeToNetworkStatus,
} from '.';

/**
 * Hoisted because the mock factory below runs before ordinary constants of this module are set.
 */
const device = vi.hoisted(() => ({
  snapshot: { isConnected: null, isInternetReachable: null, type: 'unknown' } as NetworkSnapshot,
  report: null as ((snapshot: NetworkSnapshot) => void) | null,
  recheck: vi.fn(),
}));
vi.mock('@/platform/net-info', () => ({
  netInfo: {
    configure: () => undefined,
    // Reads the snapshot at the time of the call, so a case can change what the device says
    // without reporting an event.
    fetch: async () => device.snapshot,
    recheck: device.recheck,
    subscribe: (listener: (snapshot: NetworkSnapshot) => void) => {
      device.report = listener;
      return () => {
        device.report = null;
      };
    },
  },
}));

const UNKNOWN = { isConnected: null, isInternetReachable: null, type: 'unknown' };
const WIFI = { isConnected: true, isInternetReachable: null, type: 'wifi' };
/**
 * Connected, but offline by the snapshot alone, because reachability is known to be false.
 */
const NO_INTERNET = { isConnected: true, isInternetReachable: false, type: 'wifi' };
const DISCONNECTED = { isConnected: false, isInternetReachable: false, type: 'none' };

const statuses = vi.fn();
const server = vi.fn();

/** The device reports a change, and goes on reporting it when asked. */
function deviceReports(snapshot: NetworkSnapshot) {
  // Set before the listener runs, so that a fetch made in response sees the same snapshot.
  device.snapshot = snapshot;
  device.report?.(snapshot);
}

beforeEach(() => {
  // Well above 0, which stands for "never" in the stored times.
  vi.useFakeTimers({ now: 1_000_000 });
  vi.stubGlobal('fetch', server);
  // No probe gets through unless a case says otherwise.
  server.mockReset().mockRejectedValue(new TypeError('no route'));
  statuses.mockReset();
  device.snapshot = UNKNOWN;
  resetNetworkState();
  subscribeToNetworkStatus(statuses);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const online = () => getCachedNetworkStatus().isOnline;

describe('the status', () => {
  it('is online until the device knows better, and an unknown report changes nothing', () => {
    expect(getCachedNetworkStatus()).toEqual({ isOnline: true, ...UNKNOWN });
    deviceReports(WIFI);
    expect(getCachedNetworkStatus()).toEqual({ isOnline: true, ...WIFI });
    deviceReports(DISCONNECTED);
    // A report that can't tell doesn't replace the last one that could.
    deviceReports(UNKNOWN);
    expect(getCachedNetworkStatus()).toEqual({ isOnline: false, ...DISCONNECTED });
  });

  it('trusts a server that answered lately more than a device that says it is offline', () => {
    deviceReports(DISCONNECTED);
    // A 404 is an answer too: it shows that the server was reached.
    reportApiResponseReached(404);
    vi.advanceTimersByTime(29_999);
    expect(online()).toBe(true);
    // Evidence must be younger than 30,000 ms, so it counts at 29,999 and no longer at 30,000.
    vi.advanceTimersByTime(1);
    expect(online()).toBe(false);
  });

  it('hears the server also once the clock was set back', () => {
    reportApiTransportFailure();
    // The answer now carries a time ten minutes before the failure, yet it must still be counted.
    vi.setSystemTime(Date.now() - 600_000);
    const heard = serverAnswerCount();
    reportApiResponseReached(200);
    expect(serverAnswerCount()).toBe(heard + 1);
  });

  it('drops the evidence from before a transport failure or a lost connection', () => {
    deviceReports(DISCONNECTED);
    reportApiResponseReached(200);
    vi.advanceTimersByTime(1000);
    reportApiTransportFailure();
    expect(online()).toBe(false);
    // The failure came at 1,001,000 and this answer is dated 1,000,500, so it is older and proves
    // nothing.
    reportApiResponseReached(200, { atMs: Date.now() - 500 });
    expect(online()).toBe(false);

    deviceReports(WIFI);
    reportApiResponseReached(200);
    // No time passes between the answer and the loss, and the loss must still win.
    deviceReports(DISCONNECTED);
    expect(online()).toBe(false);
  });

  it('marks a server that only fails, until it answers properly', () => {
    // The reports run in sequence on the same state, so a mark stays until the 200 removes it.
    const marks = [503, 500, 200, 502, 501].map((status) => {
      reportApiResponseReached(status);
      return getCachedNetworkStatus().serverDegraded ?? false;
    });
    expect(marks).toEqual([true, true, false, true, true]);
    // A connected socket clears the mark as well. The property has to be absent, not merely false.
    reportSocketReachability(true);
    expect(getCachedNetworkStatus()).not.toHaveProperty('serverDegraded');
  });

  it('follows the realtime socket, by its last report when the provider fails', () => {
    deviceReports(DISCONNECTED);
    reportSocketReachability(true);
    registerSocketReachabilityProvider(() => false);
    expect(online()).toBe(false);
    // With the provider throwing, the earlier report of a connected socket decides again.
    registerSocketReachabilityProvider(() => {
      throw new Error('gone');
    });
    expect(online()).toBe(true);
  });

  it('doesn’t wait for a socket that hasn’t noticed the lost network, unless the server still answers', async () => {
    deviceReports(WIFI);
    reportSocketReachability(true);
    deviceReports(DISCONNECTED);
    expect(online()).toBe(false);
    // Lets work started by the loss finish while the server still refuses, so it can't mix with
    // the second half.
    await vi.advanceTimersByTimeAsync(0);

    deviceReports(WIFI);
    server.mockResolvedValue({ status: 200 });
    deviceReports(DISCONNECTED);
    await vi.waitFor(() => expect(online()).toBe(true));
    // Twice as long as an answer counts, so being online no longer rests on that one answer.
    vi.advanceTimersByTime(60_000);
    expect(online()).toBe(true);
  });

  it('has the device look again, once, when the server goes away', () => {
    deviceReports(WIFI);
    reportSocketReachability(true);
    // Forgets calls made while the case was set up; the two signs of loss below may cause one
    // between them.
    device.recheck.mockClear();
    reportSocketReachability(false);
    reportApiTransportFailure();
    expect(device.recheck).toHaveBeenCalledOnce();
  });
});

describe('subscribers', () => {
  it('hear every event of the device, but only reports that change something, past one that throws', () => {
    const later = vi.fn();
    // This listener subscribed first, so its error would keep the later one from hearing if it
    // weren't contained.
    statuses.mockImplementation(() => {
      throw new Error('a screen’s fault');
    });
    const stop = subscribeToNetworkStatus(later);
    expect(later).not.toHaveBeenCalled();
    deviceReports(WIFI);
    deviceReports(WIFI);
    reportApiResponseReached(200);
    // Two equal device events make two calls; the 200 adds none, because the status was already
    // online and not degraded.
    expect(later).toHaveBeenCalledTimes(2);
    reportApiResponseReached(503);
    expect(later).toHaveBeenCalledTimes(3);
    stop();
    deviceReports(DISCONNECTED);
    expect(later).toHaveBeenCalledTimes(3);
  });
});

describe('isOnline', () => {
  it('asks nobody while the device is connected', async () => {
    // Set without a report, so isOnline has to ask the device itself.
    device.snapshot = WIFI;
    expect(await isOnline()).toBe(true);
    // A failing server is still reached, so it makes nobody offline and calls for no probe.
    reportApiResponseReached(503);
    expect(await isOnline()).toBe(true);
    expect(server).not.toHaveBeenCalled();
  });

  it('probes once for all who ask, and reuses the answer for a while', async () => {
    device.snapshot = DISCONNECTED;
    expect(await Promise.all([isOnline(), isOnline()])).toEqual([false, false]);
    expect(await isOnline()).toBe(false);
    expect(server).toHaveBeenCalledTimes(1);

    // The refusal is now too old to reuse, so the next question goes to the server again.
    vi.advanceTimersByTime(30_000);
    server.mockResolvedValue({ status: 404 });
    expect(await isOnline()).toBe(true);
    expect(server).toHaveBeenCalledTimes(2);
    // The probe's answer also reaches the cached status, although the device still says it is
    // disconnected.
    expect(online()).toBe(true);
  });

  it('gives up on a server that keeps silent', async () => {
    device.snapshot = DISCONNECTED;
    // Settles by the abort signal alone, so without the probe's time limit the answer would never
    // come.
    server.mockImplementation((_url, { signal }: RequestInit) => {
      return new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
    });
    const answer = isOnline();
    await vi.advanceTimersByTimeAsync(4000);
    expect(await answer).toBe(false);
  });

  it.each([
    ['an answer', () => 'anything', true, false],
    ['a refusal', () => ({ reachable: false }), false, false],
    ['a failing server', () => ({ reachable: true, status: 503 }), true, true],
    ['a rejection', () => Promise.reject(new Error('no')), false, false],
  ])('takes %s of the caller’s own check', async (_name, verifyApi, expected, isDegraded) => {
    device.snapshot = DISCONNECTED;
    expect(await isOnline({ verifyApi })).toBe(expected);
    // The mark is absent when the server isn't degraded, hence the fallback to false.
    expect(getCachedNetworkStatus().serverDegraded ?? false).toBe(isDegraded);
  });
});

describe('a network without internet', () => {
  it('is checked again with growing pauses, then steadily once the server answers', async () => {
    deviceReports(WIFI);
    deviceReports(NO_INTERNET);
    // Requires silence up to the last millisecond of the pause and exactly one request on it.
    const askedAfter = async (ms: number) => {
      server.mockClear();
      await vi.advanceTimersByTimeAsync(ms - 1);
      expect(server).not.toHaveBeenCalled();
      await vi.advanceTimersByTimeAsync(1);
      expect(server).toHaveBeenCalledTimes(1);
    };
    await vi.advanceTimersByTimeAsync(0);
    expect(server).toHaveBeenCalledTimes(1);
    expect(online()).toBe(false);
    // The pause doubles from 5 seconds but stops at 30, where doubling would give 40.
    for (const pause of [5000, 10_000, 20_000, 30_000]) await askedAfter(pause);

    server.mockResolvedValue({ status: 200 });
    await askedAfter(30_000);
    // After an answer the pause is 20 seconds, short enough to renew the evidence before its 30
    // seconds run out.
    await askedAfter(20_000);
    expect(online()).toBe(true);

    deviceReports(WIFI);
    server.mockClear();
    // Longer than any pause above, so a check still scheduled would show.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(server).not.toHaveBeenCalled();
  });
});
