/*
 * Drives pushes through the real service against a stubbed platform and a test server, and checks
 * the sync cycles, notices, history and navigation that follow. `happens` plays the phone by
 * calling the listener that the service has left in `listeners`. The service, the stores and the
 * engine state are shared by the tests, so they are set back around each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { saveDeviceLabel } from '@/lib/access/device-utils';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import { type PushData, type PushNotification, type PushPlatform, pushPlatform } from '@/platform/app/push';
import { engineState } from '@/services/local-write/engine-state';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { notificationHistoryService } from '@/services/messages/notification-history';
import '@/services/session';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { provideNavigation } from '@/stores/navigation';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { useNotificationStore } from '@/stores/notification-store';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { TINY } from '../../../../server/testing';
import { answerSyncPush } from './answer-push';
import { answerInBackground } from './in-background';
import { startPushNotifications } from './index';
import { pushService } from './push-service';

// Hoisted so that the variable is set before the imports are evaluated. Without a project id
// `mayGetToken` refuses, and no token would be fetched.
vi.hoisted(() => vi.stubEnv('EXPO_PUBLIC_PUSH_PROJECT_ID', 'project'));

const server = withSignedInCashier();
const HERE = { type: 'sync', scope: 'products', store_id: TINY.storeId } as const;
/**
 * The slash in the id shows whether it is encoded on its way into a URL.
 */
const ELSEWHERE = { ...HERE, store_id: 'other/outlet', store_name: 'Corner Shop' };

const listeners: Partial<Record<'received' | 'tapped', (notification: PushNotification) => void>> = {};
const listen = (event: keyof typeof listeners) => (listener: (notification: PushNotification) => void) => {
  listeners[event] = listener;
  return () => {};
};
const happens = (event: keyof typeof listeners, data: PushData) => listeners[event]?.({ title: null, data });
const notices = () => useNoticeStore.getState().notices;
/**
 * Debug events lie in the same store as the entries for the person, and would spoil the exact
 * comparisons below.
 */
const history = async () => (await notificationHistoryService.getAll()).filter(({ type }) => type !== 'sync_debug');

let cycles: number;
let posted: string[];
let stop = () => {};

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  [cycles, posted] = [0, []];
  // Outlives a test, so it is set back to keep an earlier test's cycle from throttling the next
  // one.
  engineState.lastStartMs = 0;
  // Reports a pull that ran and succeeded: `answerSyncPush` needs both before it marks an entry as
  // synced.
  installSyncEngine(async (trigger) => {
    cycles += 1;
    return { ...resultWithoutWork(trigger, {}), pullRan: true, pullSuccess: true };
  });
  Object.assign(pushPlatform, {
    canReceive: true,
    askPermission: async () => true,
    getToken: async () => 'token-1',
    setChannel: async () => {},
    post: async ({ title }) => void posted.push(title),
    onReceived: listen('received'),
    onTapped: listen('tapped'),
  } satisfies Partial<PushPlatform>);
  useNotificationStore.setState({ unreadCount: 0 });
});
// Listeners go first, then the token and device id. The flush comes last, so that no history write
// of this test lands in the next.
afterEach(async () => {
  stop();
  pushService.clearState();
  await notificationHistoryService.flushPending();
});

test('the token goes out once the device has a name, also to an outlet that has never met it', async () => {
  // The device has no name yet, so the server registration fails. The token fetched on the way
  // stays in the service for the second try.
  expect(await pushService.registerWithServer()).toBe(false);
  await saveDeviceLabel('Front counter');
  stop = startPushNotifications();
  await vi.waitFor(() => expect(pushService.isRegistered()).toBe(true));
  expect(server().store.all('push_tokens')).toMatchObject([{ token: 'token-1' }]);
});

test.each([
  ['shown', HERE, 1],
  ['silent', { ...HERE, silent: true }, 0],
])('a %s push syncs and is kept in the history', async (_kind, push, unread) => {
  stop = startPushNotifications();
  happens('received', push);
  // The listener returns before the push is answered, so the history is polled until the entry is
  // marked.
  await vi.waitFor(async () => expect(await history()).toMatchObject([{ title: 'Sync: products', action: 'synced' }]));
  // Both kinds run one cycle, but only the shown push counts as unread: [1, 1] against [1, 0].
  expect([cycles, useNotificationStore.getState().unreadCount]).toEqual([1, unread]);
});

test('a push that says "suspended" signs nobody out before the server says so too', async () => {
  // The server still has the cashier as an active member at first, so the reason in the push has
  // no effect on its own.
  const push = { ...HERE, reason: 'suspended' };
  await answerSyncPush(push, 'tap');
  expect(notices()).toEqual([]);
  expect(useAuthStore.getState().isAuthenticated).toBe(true);

  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, status: 'suspended' }));
  // Awaited only after the notice has been answered below, since the answer may be waiting for
  // that.
  const answered = answerSyncPush(push, 'receive');
  await vi.waitFor(() => expect(notices()).toMatchObject([{ title: 'Access Suspended' }]));
  for (const notice of notices()) answerNotice(notice, notice.buttons[0]);
  await answered;
  expect(useAuthStore.getState().isAuthenticated).toBe(false);
});

test('a push of another outlet interrupts nothing; its tap offers the way there once the till is unlocked', async () => {
  const replace = vi.fn();
  const stops = [provideNavigation(replace), startPushNotifications()];
  stop = () => stops.map((end) => end());
  // Drops the calls made while starting, so that only the navigation after the tap counts.
  replace.mockClear();
  await answerSyncPush(ELSEWHERE, 'receive');
  expect(notices()).toEqual([]);

  useSessionLockStore.setState({ isLocked: true });
  // The spy shows when the offer has begun to wait for the lock. Before that, an empty list of
  // notices would prove nothing.
  const subscribed = vi.spyOn(useSessionLockStore, 'subscribe');
  happens('tapped', ELSEWHERE);
  await vi.waitFor(() => expect(subscribed).toHaveBeenCalled());
  expect(notices()).toEqual([]);
  useSessionLockStore.setState({ isLocked: false });
  await vi.waitFor(() => expect(notices()).toMatchObject([{ message: expect.stringContaining('"Corner Shop"') }]));
  // The second button is "Switch Store"; the first one stays.
  for (const notice of notices()) answerNotice(notice, notice.buttons[1]);
  await vi.waitFor(() => expect(replace).toHaveBeenCalledWith(expect.stringMatching(/targetStoreId=other%2Foutlet$/)));
  expect(cycles).toBe(0);
});

test('a push of another outlet that is switched to stands in the history once', async () => {
  // With the other outlet open in the session, a push for `HERE` is the foreign one.
  useAuthStore.setState({ currentStoreId: ELSEWHERE.store_id });
  const answered = answerSyncPush(HERE, 'tap');
  await vi.waitFor(() => expect(notices()).toHaveLength(1));
  for (const notice of notices()) answerNotice(notice, notice.buttons[1]);
  await answered;
  // After the switch `answerSyncPush` calls itself with the `mark` of the first round, so no
  // second entry is added and the same one ends as synced.
  expect(await history()).toMatchObject([{ action: 'synced' }]);
});

test('the next person at the device doesn’t read what was pushed to a colleague', async () => {
  const push = { ...HERE, reason: 'suspended', suspensionReason: 'Two “short” drawers' };
  stop = startPushNotifications();
  listeners.received?.({ title: 'Two drawers short', data: push });
  await vi.waitFor(async () => expect(await history()).toHaveLength(1));
  // The user changes while the colleague's entry is still stored on the device.
  useAuthStore.setState(({ user }) => ({ user: user && { ...user, id: TINY.owner.id } }));
  // It may still stand among the phone's own notifications.
  await answerSyncPush(push, 'tap');
  expect(await history()).toEqual([]);
  const log = await notificationHistoryService.getAll();
  expect(log).toContainEqual(expect.objectContaining({ title: 'push:received' }));
  // "short" stands in both the title and the suspension reason, so its absence shows that neither
  // got into the log.
  expect(JSON.stringify(log)).not.toContain('short');
});

test('in the background another outlet’s push is shown unless it is silent, and syncs nothing', async () => {
  const texts = { notificationTitle: 'New order', notificationBody: 'From Adwoa' };
  // Three pushes: with texts, with texts but silent (the flag given as text), and without texts.
  // Only the first is posted, hence one title and no cycles.
  for (const more of [texts, { ...texts, silent: 'true' }, {}]) await answerInBackground({ ...ELSEWHERE, ...more });
  expect([posted, cycles]).toEqual([['New order'], 0]);
});
