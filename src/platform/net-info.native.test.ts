/*
 * Runs the app's network status on the native net-info, with a fake NetInfo module and a fetch
 * that takes 100 ms of fake time. What the device says and whether the server answers are switched
 * separately, so the tests show how the two combine. Module state outlives a single test, which is
 * why a change of network resets it before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getCachedNetworkStatus, reportApiTransportFailure, subscribeToNetworkStatus } from '@/lib/network';

/** What Android says: that Google answers on this network. Our own address it never asks. */
const device = vi.hoisted(() => {
  const listeners = new Set<(state: object) => void>();
  const stateOn = (type: string) => ({ type, isConnected: type !== 'none', isInternetReachable: type !== 'none' });
  let state = stateOn('cellular');
  return {
    configure: () => {},
    fetch: async () => state,
    // Repeats an unchanged state on purpose: askAddress calls this so that listeners get a new
    // snapshot once its own finding has changed.
    async refresh() {
      for (const listener of listeners) listener(state);
      return state;
    },
    addEventListener(listener: (state: object) => void) {
      listeners.add(listener);
      listener(state);
      return () => listeners.delete(listener);
    },
    go(type: string) {
      state = stateOn(type);
      for (const listener of listeners) listener(state);
    },
  };
});
vi.mock('@react-native-community/netinfo', () => ({ default: device }));
vi.mock('@/platform/net-info', () => import('./net-info.native'));

const server = { isUp: true, asked: 0 };
const heard: boolean[] = [];
const isOnline = () => getCachedNetworkStatus().isOnline;

vi.useFakeTimers();
vi.stubGlobal('fetch', async () => {
  server.asked += 1;
  await new Promise((answer) => setTimeout(answer, 100));
  if (!server.isUp) throw new TypeError('no route');
  return new Response('ok');
});
subscribeToNetworkStatus((status) => heard.push(status.isOnline));

// The type has to change, as snapshotOf drops an earlier silence, open question and timer only
// then. The minute lets late answers arrive before the counters are cleared.
beforeEach(async () => {
  device.go('none');
  server.isUp = true;
  device.go('cellular');
  await vi.advanceTimersByTimeAsync(60_000);
  heard.length = 0;
  server.asked = 0;
});

it('a phone with internet is offline for as long as the server is away, and soon hears that it is back', async () => {
  await vi.advanceTimersByTimeAsync(600_000);
  expect(server.asked).toBe(0);

  server.isUp = false;
  for (let minute = 0; minute < 10; minute++) {
    reportApiTransportFailure();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(isOnline()).toBe(false);
  }
  expect(heard).not.toContain(true);
  // Over 600 seconds this means more than 8 seconds between questions on average, reported
  // failures included.
  expect(server.asked).toBeLessThan(70);

  server.isUp = true;
  // No call reports a failure here, so the good news has to come from a question asked unprompted.
  await vi.advanceTimersByTimeAsync(16_000);
  expect(heard.at(-1)).toBe(true);
  server.asked = 0;
  await vi.advanceTimersByTimeAsync(600_000);
  expect(server.asked).toBeLessThan(2);
});

it('one call that fails makes no phone offline whose server answers', async () => {
  reportApiTransportFailure();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(heard).not.toContain(false);
});

it.each([
  ['had answered nothing', 1000],
  ['was still being asked', 0],
])('a phone that was out of reach is online once it has a network again, though the server %s', async (_what, ms) => {
  server.isUp = false;
  reportApiTransportFailure();
  // The fake fetch fails after 100 ms, so 1000 ms leaves a recorded silence and 0 ms an open
  // question. The server stays down: only forgetting both on the new network gives online.
  await vi.advanceTimersByTimeAsync(ms);
  device.go('none');
  expect(isOnline()).toBe(false);
  device.go('cellular');
  await vi.advanceTimersByTimeAsync(1000);
  expect(isOnline()).toBe(true);
});
