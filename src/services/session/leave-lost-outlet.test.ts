/*
 * Checks who is signed out when the server refuses a member, and who stays. Each test gives the
 * server a member status or a fault for the status call, starts leaveLostOutlet,
 * drainSyncThenLogout or an ordinary API call, and then looks at the notices and the session. A
 * run that shows a notice stands still until its button is pressed, so those tests start it
 * without awaiting it and wait for the notice instead.
 */
import { expect, it, vi } from 'vitest';
import { apiClient } from '@/services/api';
import { useAuthStore } from '@/stores/auth-store';
import { noteObservedPathname, provideNavigation } from '@/stores/navigation';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { TINY } from '../../../server/testing';
import { leaveLostOutlet } from './leave-lost-outlet';
import { drainSyncThenLogout } from './membership-loss';
import { withSignedInCashier } from './testing';

const { storeId, cashier } = TINY;
const server = withSignedInCashier();
const isSignedIn = () => useAuthStore.getState().isAuthenticated;

const STATUS_PATH = `/stores/${storeId}/staff/me/status`;
const refusal = (status: number, reason?: string) => ({
  kind: 'status' as const,
  status,
  body: { error: 'No', reason },
});

it.each([
  ['suspended', 'Access Suspended'],
  ['revoked', 'Removed from Store'],
] as const)('signs out whoever was %s meanwhile, once they have read why', async (status, title) => {
  const { store } = server();
  const member = store.all('store_members').find(({ user_id }) => user_id === cashier.id);
  store.change({}, (write) => write.put('store_members', { id: String(member?.id), status }));
  // Awaiting it here would hang, as the run ends only after the notice below is answered.
  const leaving = leaveLostOutlet(storeId, cashier.id);
  await vi.waitFor(() => expect(useNoticeStore.getState().notices).toMatchObject([{ title }]));
  // The upload is over by now, but the session has to last until the person has read the notice.
  expect(isSignedIn()).toBe(true);
  const [notice] = useNoticeStore.getState().notices;
  // Pressing the only button, OK, resolves the promise that the sign-out waits for.
  if (notice) answerNotice(notice, notice.buttons[0]);
  await leaving;
  expect(isSignedIn()).toBe(false);
});

// The subscription plays the navigation check: as soon as the session ends, it reports the sign-in
// page as the current path. The sign-out must then not navigate a second time.
it('leaves the sign-in page alone that the navigation check has led to meanwhile', async () => {
  const visited: string[] = [];
  const stops = [
    provideNavigation((path) => visited.push(path)),
    useAuthStore.subscribe((session) => session.isAuthenticated || noteObservedPathname('/auth/login')),
  ];
  // Earlier sign-outs found no router.
  visited.length = 0;
  // Without the notice nothing waits for a button, so this can be awaited to its end.
  await drainSyncThenLogout({ reason: 'revoked', showAlert: false });
  for (const stop of stops) stop();
  // The observed path outlives this test, so it is moved off the sign-in page again.
  noteObservedPathname('/');
  expect(isSignedIn()).toBe(false);
  expect(visited).toEqual([]);
});

it('acts on a suspension that any call about the open outlet hears of', async () => {
  const { store } = server();
  const member = store.all('store_members').find(({ user_id }) => user_id === cashier.id);
  store.change({}, (write) => write.put('store_members', { id: String(member?.id), status: 'suspended' }));
  // The refusal itself is of no interest. It reaches the handler that leave-lost-outlet registers
  // on import, which starts the run unawaited; hence the waiting below.
  await apiClient.get(`/messages/unread-count?storeId=${storeId}`).catch(() => {});
  await vi.waitFor(() => expect(useNoticeStore.getState().notices).toMatchObject([{ title: 'Access Suspended' }]));
  const [notice] = useNoticeStore.getState().notices;
  if (notice) answerNotice(notice, notice.buttons[0]);
  await vi.waitFor(() => expect(isSignedIn()).toBe(false));
});

// Neither a 401, a 500 nor a 403 that isn't JSON proves that the membership is gone, and a 403
// with a device reason concerns the device. Only the first case has no fault and gets the server's
// real answer.
it.each([
  ['an active member', null],
  ['a session that the server no longer knows', refusal(401)],
  ['a server in trouble', refusal(500)],
  ['a network with a page of its own', { kind: 'not-json', status: 403 } as const],
  ['a blocked device, which is the sync engine’s matter', refusal(403, 'device_blocked')],
])('leaves the till alone for %s', async (_what, fault) => {
  if (fault) server().faults.always(STATUS_PATH, fault);
  await leaveLostOutlet(storeId, cashier.id);
  expect(useNoticeStore.getState().notices).toEqual([]);
  expect(isSignedIn()).toBe(true);
});

it('signs out whoever is no member at all', async () => {
  // A 403 without a reason is taken as not_member, which has the title Access Ended.
  server().faults.always(STATUS_PATH, refusal(403));
  void leaveLostOutlet(storeId, cashier.id);
  await vi.waitFor(() => expect(useNoticeStore.getState().notices).toMatchObject([{ title: 'Access Ended' }]));
});
