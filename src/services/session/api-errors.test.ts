/*
 * Sends failures through handleApiError, or calls drainSyncThenLogout directly, for a signed-in
 * cashier, and reads the outcome from the stores: session, notices, visited paths, reconnect
 * prompt and reportable error. handleApiError returns before its background work ends, so tests of
 * a lost membership or session wait with vi.waitFor, while drainSyncThenLogout can be awaited. The
 * upload mock and the list of visited paths are shared and reset before each test. Faults set on
 * the test server decide how calls through apiClient fail.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { ApiError } from '@/lib/api/api-error';
import { forgetServerClock, noteServerDate } from '@/lib/api/server-clock';
import { clearServerSession } from '@/services/access/auth/session-tokens';
import { apiClient } from '@/services/api';
import { uploadUserIdentityDocument } from '@/services/documents/kyc';
import { installSyncEngine } from '@/services/local-write/sync-calls';
import { syncService } from '@/services/sync/outbox';
import { queueRow, readRow } from '@/services/sync/outbox/testing';
import { useAuthStore } from '@/stores/auth-store';
import { provideNavigation } from '@/stores/navigation';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import { useReportableErrorStore } from '@/stores/reportable-error-store';
import { TINY } from '../../../server/testing';
import { handleApiError } from './api-errors';
import { drainSyncThenLogout } from './membership-loss';
import { withSignedInCashier } from './testing';

const { cashier, storeId } = TINY;

const server = withSignedInCashier();
const session = useAuthStore.getState;
const notices = () => useNoticeStore.getState().notices;

const visited: string[] = [];
const stopNavigation = provideNavigation((path) => visited.push(path));
afterAll(stopNavigation);

const upload = vi.fn();
installSyncEngine(upload);
beforeEach(() => {
  visited.length = 0;
  // The default upload expects the session to be still there while it runs, so a sign-out that
  // came before the upload would make it reject. Its answer carries the cutoff that the first
  // test's rows are measured against.
  upload.mockReset().mockImplementation(async () => {
    expect(session().isAuthenticated).toBe(true);
    return { status: 'failed', membershipCutoffAt: '2026-01-01T00:00:00.000Z' };
  });
});

it('uploads what was sold before it signs somebody out who lost the outlet, once for all calls', async () => {
  const sale = { entity_type: 'transactions', payload: { store_id: storeId, cashier_id: cashier.id } };
  // With the cutoff of 2026-01-01 from the upload's answer, the row dated 2025-12-31 stays
  // pending. The other keeps the date queueRow gives it and ends as failed.
  const [before, after] = [await queueRow({ ...sale, created_at: '2025-12-31' }), await queueRow(sale)];
  handleApiError(new ApiError('No access', 403, undefined, null, 'suspended'));
  // A second loss with another reason and status arrives while the first is still being handled.
  // It must add neither an upload nor a notice, and the text stays that of the first, 'suspended'.
  handleApiError(new ApiError('No access', 401, undefined, null, 'revoked'));
  await vi.waitFor(() => expect(notices()).toHaveLength(1));
  expect(notices()).toMatchObject([
    { title: 'Access Suspended', message: expect.stringContaining('temporarily suspended') },
  ]);
  expect(upload).toHaveBeenCalledOnce();
  expect(await readRow(before)).toMatchObject({ sync_status: 'pending' });
  expect(await readRow(after)).toMatchObject({ sync_status: 'failed', retry_policy_reason: 'non_retriable' });
  // The notice is up but unanswered, and the session still stands. Only the answer below leads to
  // the sign-in screen.
  expect(session().isAuthenticated).toBe(true);

  const [notice] = notices();
  if (notice) answerNotice(notice, notice.buttons[0]);
  await vi.waitFor(() => expect(visited).toEqual(['/auth/login']));
  expect(session().isAuthenticated).toBe(false);
});

it('gives up nothing that was sold in time by a till whose clock is an hour fast', async () => {
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000);
  // Tells the app that the server's time is an hour behind this device. If the till reads 12:00,
  // the server has 11:00 and the cutoff below is 11:30. A sale stamped 12:00 then counts as made
  // at 11:00, in time; compared by its raw stamp it would be given up.
  noteServerDate(minutesAgo(60).toUTCString(), Date.now());
  // With the upload rejected, no cutoff comes back from it, so the one passed in has to decide.
  upload.mockRejectedValue(new Error('offline'));
  const sale = await queueRow({ entity_type: 'transactions', payload: { store_id: storeId, cashier_id: cashier.id } });
  const cutoffAt = minutesAgo(30).toISOString();
  await drainSyncThenLogout({ reason: 'revoked', userId: cashier.id, storeId, cutoffAt, showAlert: false });
  expect(await readRow(sale)).toMatchObject({ sync_status: 'pending', retry_policy_reason: 'auth_required' });
  // The noted offset outlives the test and would shift the times of those after it.
  forgetServerClock();
});

it('leaves the next person at the till alone, who signed in while that went up', async () => {
  upload.mockImplementation(async () => {
    // Swaps the user in the middle of the upload. The logout that follows was meant for the
    // cashier's id, and must notice that the session now belongs to the owner.
    useAuthStore.setState(({ user }) => ({ user: user && { ...user, id: TINY.owner.id } }));
    return { status: 'success' };
  });
  await drainSyncThenLogout({ reason: 'revoked', userId: cashier.id, storeId, showAlert: false });
  expect(session()).toMatchObject({ isAuthenticated: true, user: { id: TINY.owner.id } });
});

it('asks whoever signed in without the server for the passcode, and leaves them at their work', async () => {
  session().setAuthMode('offline');
  // Offline mode without a server session means there is nothing to renew. The 401 then has to
  // open the reconnect prompt and keep both the session and the open outlet, instead of showing a
  // notice or navigating.
  await clearServerSession();
  handleApiError(new ApiError('Not authenticated', 401));
  await vi.waitFor(() => expect(useOnlineReconnectStore.getState().isOpen).toBe(true));
  expect(session()).toMatchObject({ isAuthenticated: true, authMode: 'reauth_required', currentStoreId: storeId });
  expect([...visited, ...notices()]).toEqual([]);
  useOnlineReconnectStore.getState().dismiss();
});

it('signs out without a word where asked to, whatever fails on the way', async () => {
  upload.mockRejectedValue(new Error('offline'));
  // Upload and freeze both fail here, so the sign-out can depend on neither of them.
  vi.spyOn(syncService, 'applyScopedMembershipLossFreeze').mockRejectedValue(new Error('database is locked'));
  await drainSyncThenLogout({ reason: 'removed', showAlert: false });
  expect(notices()).toEqual([]);
  expect(session().isAuthenticated).toBe(false);
});

it('asks for a new sign-in when the session is over', async () => {
  await clearServerSession();
  // The empty message makes handleApiError fall back to its own sentence about the expired
  // session.
  handleApiError(new ApiError('', 401));
  await vi.waitFor(() => expect(notices()).toMatchObject([{ message: 'Your session expired. Please sign in again.' }]));
});

const TOKEN_REFUSED = { kind: 'status', status: 401, body: { error: 'Token expired.' } } as const;

it('signs nobody out whose session could only not be renewed', async () => {
  useReportableErrorStore.getState().hide();
  server().faults.next(/batches/, TOKEN_REFUSED);
  // The call is refused with 401 and the renewal that follows gets no answer, which doesn't prove
  // that the session is over. The failure is therefore reported as a connection problem and the
  // cashier stays signed in.
  server().faults.next('/auth/refresh', { kind: 'no-answer' });
  // The catch turns the rejection into a value, so handleApiError gets the very error that
  // apiClient throws.
  handleApiError(await apiClient.post(`/stores/${storeId}/fulfillment-batches`).catch((error: unknown) => error));
  await vi.waitFor(() => expect(useReportableErrorStore.getState().visible).toBe(true));
  expect(useReportableErrorStore.getState().message).toBe('Could not reach Vesk. Check your connection and try again.');
  expect(session().isAuthenticated).toBe(true);
});

it('signs out whose account was switched off', async () => {
  server().store.change({}, (write) => write.put('users', { id: cashier.id, is_active: false }));
  handleApiError(await apiClient.post(`/stores/${storeId}/fulfillment-batches`).catch((error: unknown) => error));
  await vi.waitFor(() => expect(session().isAuthenticated).toBe(false));
});

it('says once that the server ended the session', async () => {
  server().faults.always(/identity|refresh/, TOKEN_REFUSED);
  const photo = URL.createObjectURL(new Blob(['%PDF']));
  // handleApiError isn't called here: the notice comes from the failing upload itself. It is
  // counted right after the rejection, when both the call and its renewal have been refused.
  await expect(uploadUserIdentityDocument(photo, { fileName: 'id.pdf' })).rejects.toThrow('Token expired.');
  expect(notices()).toHaveLength(1);
});

// The rows follow the order in which a text is chosen: the screen's own, then the fixed ones for
// known cases, then the server's, then the fallback. Expected strings need only be contained in
// the message, since toMatch compares them.
it.each([
  ['what the screen says', new ApiError('x', 500), 'Could not assign', 'Could not assign'],
  ['an order that only this device knows', new ApiError('ORDERS were not found', 404), {}, /not on the server yet/],
  ['the same by its code', new ApiError('x', 409, undefined, { code: 'sales_not_found' }), {}, /not on the server yet/],
  [
    'a shop outlet without sales reps',
    new ApiError('x', 403, undefined, { code: 'SALES_REPS_OUTLET_UNAVAILABLE' }),
    {},
    /does not run on this shop outlet/,
  ],
  ['what the server says', new ApiError('Closed for stocktaking', 409), {}, 'Closed for stocktaking'],
  ['nothing at all', null, {}, 'An unexpected error occurred'],
])('reports %s', (_what, error, context, message) => {
  // No wait is needed: none of these errors has a membership reason or status 401, so the report
  // is made before the call returns.
  handleApiError(error, context);
  expect(useReportableErrorStore.getState()).toMatchObject({ visible: true, title: 'Error', error });
  expect(useReportableErrorStore.getState().message).toMatch(message);
});
