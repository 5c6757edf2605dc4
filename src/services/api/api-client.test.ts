/*
 * Runs the API client against a started test server and makes that server misbehave through
 * `faults`: `next` spoils one answer, `always` goes on until it is cleared. One server serves the
 * whole file, while cooldowns, cached network status and stored secrets outlive a test and are
 * reset after each. Expected rejections are turned into values by `failureOf`, so that their
 * fields can be compared; the last case hands such values on to `getLoginFailureDetails`.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { secureStorage } from '@/lib/access/secure-storage';
import { getCachedNetworkStatus, resetNetworkState } from '@/lib/network';
import { useAuthStore } from '@/stores/auth-store';
import { hidePermissionDenied, usePermissionDeniedStore } from '@/stores/permission-denied-store';
import { startTestServer, type TestServer } from '../../../server/testing';
import { API_ERROR_REASON, apiClient, getApiRateLimitWaitMs } from './index';
import { getLoginFailureDetails, isServerUnreachableError } from './login-failure';
import { resetCooldownsForTests } from './rate-limits';

let server: TestServer;

beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

beforeEach(() => {
  setApiBaseUrlForTests(server.url);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
// A cooldown left over would make the client skip calls in the next test, and a fault not yet used
// up would hit a request it wasn't meant for.
afterEach(async () => {
  server.faults.clear();
  resetCooldownsForTests();
  resetNetworkState();
  await secureStorage.clear();
  vi.restoreAllMocks();
});

/**
 * Both handlers go into one `then`: the throw for an unexpected success isn't caught by the second
 * handler, so it fails the test instead of passing as the awaited error.
 */
const failureOf = (call: Promise<unknown>) =>
  call.then(
    () => expect.unreachable(),
    (error: unknown) => error,
  );

it('passes on what the server explains about a refusal', async () => {
  server.faults.next('/products', {
    kind: 'status',
    status: 422,
    body: { error: 'Price missing', reason: 'incomplete', errors: { price: 'required' } },
  });
  expect(await failureOf(apiClient.post('/products', { name: 'Milo' }))).toMatchObject({
    name: 'ApiError',
    message: 'Price missing',
    statusCode: 422,
    reason: 'incomplete',
    errors: { price: 'required' },
    payload: { reason: 'incomplete' },
  });
});

it('repeats a read that never arrived, and never a write', async () => {
  server.faults.next('/healthz', { kind: 'no-answer' });
  await expect(apiClient.get('/healthz')).resolves.toBeDefined();

  // The fault is spent on the first try. A repeated POST would reach the server and get some
  // answer, and the reason expected here would be gone.
  server.faults.next('/auth/logout', { kind: 'no-answer' });
  expect(await failureOf(apiClient.post('/auth/logout', {}))).toMatchObject({
    reason: API_ERROR_REASON.SERVER_UNREACHABLE,
    statusCode: undefined,
  });
});

it('gives up after its time limit, without another try', async () => {
  server.faults.always('/healthz', { kind: 'slow', ms: 500 });
  // The answer takes 500 ms and the limit is 30 ms, so the limit ends the call.
  const error = await failureOf(apiClient.get('/healthz', undefined, { timeoutMs: 30 }));
  expect(error).toMatchObject({ reason: API_ERROR_REASON.NETWORK_TIMEOUT });
  expect(isServerUnreachableError(error)).toBe(true);
});

it('ends with an abort that every check by name recognises', async () => {
  server.faults.next('/healthz', { kind: 'slow', ms: 500 });
  const abort = new AbortController();
  const call = failureOf(apiClient.get('/healthz', undefined, { signal: abort.signal }));
  setTimeout(() => abort.abort(), 10);
  expect(await call).toMatchObject({ name: 'AbortError', reason: API_ERROR_REASON.REQUEST_ABORTED });
  // A call that its own caller cancelled says nothing about the network, so the cached status must
  // not turn to offline.
  expect(getCachedNetworkStatus().isOnline).toBe(true);
});

it("tells a network's own page apart from an answer, also when it says that all is well", async () => {
  server.faults.next('/version', { kind: 'not-json', status: 200 });
  const error = await failureOf(apiClient.get('/version'));
  // A status code without a payload is the mark by which `isNetworksOwnPage` knows such a page, so
  // both fields matter here.
  expect(error).toMatchObject({ statusCode: 200, payload: undefined });
  expect(String(error).toLowerCase()).toContain('non-json response');
});

it('leaves a group of routes alone for as long as a 429 answer asks', async () => {
  server.faults.next('/sync/pull', { kind: 'rate-limited', waitSeconds: 20 });
  expect(await failureOf(apiClient.get('/sync/pull'))).toMatchObject({ statusCode: 429, retryAfterMs: 20_000 });
  // The refusal of a pull also holds back a push, as both belong to one group. The bound is 19 of
  // the 20 seconds because some time has passed since the answer.
  expect(getApiRateLimitWaitMs('/sync/push')).toBeGreaterThan(19_000);
  expect(getApiRateLimitWaitMs()).toBeGreaterThan(19_000);
  expect(getApiRateLimitWaitMs('payments')).toBe(0);

  const skipped = await failureOf(apiClient.get('/sync/counts'));
  expect(skipped).toMatchObject({ statusCode: 429, message: expect.stringContaining('Skipping request') });
  await expect(apiClient.get('/healthz')).resolves.toBeDefined();
});

it('shows a missing permission to whoever is signed in, but no refusal of the device or of a quiet read', async () => {
  useAuthStore.setState({ isAuthenticated: true });
  const refuse = async (path: string, body: object, suppressPermissionDenied = false) => {
    // Hidden first, so that what is visible afterwards comes from this call and not from the one
    // before.
    hidePermissionDenied();
    server.faults.next(path, { kind: 'status', status: 403, body });
    await failureOf(apiClient.get(path, undefined, { suppressPermissionDenied }));
    return usePermissionDeniedStore.getState().visible;
  };
  const missing = { error: 'Forbidden', permission: 'sales:void' };
  expect(await refuse('/products', missing)).toBe(true);
  expect(usePermissionDeniedStore.getState().message).toBe("You don't have permission to void sales.");
  expect(await refuse('/products', missing, true)).toBe(false);
  expect(await refuse('/products', { reason: 'device_blocked' })).toBe(false);
  expect(await refuse('/products', { reason: 'suspended' })).toBe(false);
  // The same body that opened the message for `/products` must leave it closed for a sync route.
  expect(await refuse('/sync/pull', missing)).toBe(false);
});

it('finds a wrong passcode, a server in trouble, a network’s own page and a local cooldown behind a failed sign-in', async () => {
  const signIn = () => apiClient.post('/auth/login-passcode', { phone: '+233240000001', passcode: '000001' });
  expect(await getLoginFailureDetails(await failureOf(signIn()))).toMatchObject({
    isCredentialIssue: true,
    supportCode: 'BAD_PASSCODE',
  });

  server.faults.next('/auth/login-passcode', { kind: 'status', status: 500 });
  server.faults.next('/healthz', { kind: 'status', status: 503 });
  const failure = await getLoginFailureDetails(await failureOf(signIn()));
  expect(failure).toMatchObject({ title: 'Vesk Service Problem', supportCode: 'QIVO_SERVICE_DOWN' });
  expect(failure.message).toContain(failure.supportDetailsLine);

  // Even with status 401, a page that isn't JSON must not be reported as a wrong passcode. The
  // health check meets the same page, so the probes find that the service can't be reached.
  server.faults.always(/login-passcode|healthz/, { kind: 'not-json', status: 401 });
  expect(await getLoginFailureDetails(await failureOf(signIn()))).toMatchObject({ supportCode: 'CANT_REACH_QIVO' });

  server.faults.next('/products', { kind: 'rate-limited', waitSeconds: 5 });
  await failureOf(apiClient.get('/products'));
  // The first call got the 429; this one is held back by the client itself, and its cooldown text
  // must give way to the sentence written for people.
  const cooldown = await getLoginFailureDetails(await failureOf(apiClient.get('/products')));
  expect(cooldown.message).toContain('try again in 15 minutes');
});
