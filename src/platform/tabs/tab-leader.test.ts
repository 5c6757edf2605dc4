/*
 * Runs several managers in one process as tabs of one browser profile. They share a fake lock and
 * a fake storage in `profile`, while each tab from `openTab` has its own visibility. The tests
 * change visibility or move the faked clock, then read the status, the lock's holder and the
 * stored record. `afterEach` destroys the tabs, so that none carries over into the next test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type LeadershipChange, SingleInstanceManager, type TabPage } from './tab-leader';

/** The browser profile that the tabs share: one lock, one storage. */
const profile = { holder: null as object | null, stored: new Map<string, string>() };
const RECORD = 'qivo-pos-primary-tab';

const locks = {
  // Behaves as a request with `ifAvailable`: a held lock gives the callback null at once instead
  // of letting it wait, and a granted one is held until the callback's promise settles.
  request: async (_name: string, _options: object, grant: (lock: object | null) => unknown) => {
    if (profile.holder) return grant(null);
    const lock = {};
    profile.holder = lock;
    try {
      return await grant(lock);
    } finally {
      // There may be another holder by now, which an old callback that ends late must not clear.
      if (profile.holder === lock) profile.holder = null;
    }
  },
} as unknown as LockManager;

const storage: TabPage['storage'] = {
  getItem: (key) => profile.stored.get(key) ?? null,
  setItem: (key, value) => void profile.stored.set(key, value),
  removeItem: (key) => void profile.stored.delete(key),
};

const tabs: SingleInstanceManager[] = [];

function openTab(options: { isHidden?: boolean; locks?: undefined } = {}) {
  let { isHidden = false } = options;
  const visibility = new Set<() => void>();
  const tab = new SingleInstanceManager({
    isHidden: () => isHidden,
    onVisibilityChange: (listener) => {
      visibility.add(listener);
      return () => visibility.delete(listener);
    },
    locks: 'locks' in options ? undefined : locks,
    storage,
  });
  tabs.push(tab);
  const changes: LeadershipChange[] = [];
  tab.onLeadershipChange((change) => changes.push(change));
  const show = (isShown: boolean) => {
    // The flag changes first, because the manager's listener asks `isHidden` again.
    isHidden = !isShown;
    for (const listener of visibility) listener();
  };
  return { tab, changes, show };
}

const becomes = (tab: SingleInstanceManager, status: string) =>
  vi.waitFor(() => expect(tab.getStatus()).toBe(status), { interval: 5 });

beforeEach(() => {
  // Only the heartbeat and the clock stand still; promises and messages go on by themselves.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  profile.holder = null;
  profile.stored.clear();
});
afterEach(() => {
  for (const tab of tabs.splice(0)) tab.destroy();
  vi.useRealTimers();
});

it('lets one visible tab lead, and hands over when that one is hidden', async () => {
  const [first, second, third] = [openTab(), openTab(), openTab({ isHidden: true })];
  expect(await Promise.all([first.tab.initialize(), first.tab.initialize()])).toEqual(['primary', 'primary']);
  expect(await second.tab.initialize()).toBe('secondary');
  expect(await third.tab.initialize()).toBe('secondary');

  const steps: string[] = [];
  // This handler fails on purpose: the next one must still run, and both before the lock is given
  // up.
  first.tab.registerBeforeYieldHandler(async () => {
    steps.push(`still ${first.tab.getStatus()}`);
    throw new Error('a handler’s fault');
  });
  first.tab.registerBeforeYieldHandler(async () => steps.push('next handler'));
  first.show(false);
  // The wait gives up after one second by default, before a heartbeat at 5000 ms, so the handover
  // comes from the message `leadership-released`.
  await becomes(second.tab, 'primary');
  expect(steps).toEqual(['still primary', 'next handler']);
  expect(second.changes.at(-1)).toEqual({ status: 'primary', previousStatus: 'secondary', promoted: true });
  expect(first.changes.map(({ promoted }) => promoted)).toEqual([false, false]);
  expect([first.tab.getStatus(), third.tab.getStatus()]).toEqual(['secondary', 'secondary']);

  // The first and third tabs are hidden as well, so nobody takes the free lock until the third is
  // shown.
  second.show(false);
  await becomes(second.tab, 'secondary');
  expect([profile.holder, profile.stored.get(RECORD)]).toEqual([null, undefined]);
  third.show(true);
  await becomes(third.tab, 'primary');
});

it('takes over from a tab that died, but never from one that still holds the lock', async () => {
  const dead = {};
  profile.holder = dead;
  storage.setItem(RECORD, JSON.stringify({ tabId: 'tab-dead', timestamp: Date.now() }));
  const { tab } = openTab();
  expect(await tab.initialize()).toBe('secondary');

  // At 5, 10 and 15 seconds the record still counts as fresh. At 20 it is too old and the tab
  // tries, but the lock is held.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(tab.getStatus()).toBe('secondary');

  storage.setItem(RECORD, JSON.stringify({ tabId: 'tab-dead', timestamp: Date.now() }));
  profile.holder = null;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(tab.getStatus()).toBe('secondary');
  // The lock has been free for 15 seconds, yet the record held the tab back; this beat finds it 20
  // seconds old.
  await vi.advanceTimersByTimeAsync(5000);
  expect(tab.getStatus()).toBe('primary');
});

it('leaves the record of another tab alone and keeps its own fresh', async () => {
  const { tab } = openTab();
  await tab.initialize();
  const written = storage.getItem(RECORD);
  await vi.advanceTimersByTimeAsync(5000);
  expect(storage.getItem(RECORD)).not.toBe(written);

  storage.setItem(RECORD, '{"tabId":"other","timestamp":1}');
  await tab.yieldLeadership();
  expect(storage.getItem(RECORD)).toContain('other');
});

it('frees the lock also when it is destroyed in the middle of the election', async () => {
  const { tab } = openTab();
  const election = tab.initialize();
  // The fake grants the lock within the call of `initialize`, so `destroy` finds it held, and the
  // election resumes only afterwards.
  tab.destroy();
  expect(await election).toBe('checking');
  await vi.waitFor(() => expect(profile.holder).toBeNull());
  expect(vi.getTimerCount()).toBe(0);
});

it('leads in every visible tab where browsers have no locks', async () => {
  const [first, second] = [openTab({ locks: undefined }), openTab({ locks: undefined })];
  expect([await first.tab.initialize(), await second.tab.initialize()]).toEqual(['primary', 'primary']);
});
