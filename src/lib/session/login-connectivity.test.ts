/*
 * Checks the verdicts on a failed sign-in, first by feeding made-up probe outcomes to the
 * classifier, then by running the real probes against a local test server that is told to fail.
 */
import { afterEach, expect, it } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { resetNetworkState } from '@/lib/network';
import { startTestServer } from '../../../server/testing';
import { classifyLoginConnectivityProbes, type ProbeOutcome, runLoginConnectivityProbes } from './login-connectivity';

// The probes report what they saw to shared network state, which would otherwise carry over into
// the next test.
afterEach(resetNetworkState);

// The rows also pin down precedence: a 503 blames the server even when the device says it is
// offline, while a 403 from the server falls through to the last verdict.
it.each<[ProbeOutcome, number | null, boolean, ProbeOutcome, string, string]>([
  ['ok', 200, true, 'ok', 'SIGN_IN_GLITCH', 'unclear'],
  ['http_error', 503, false, 'fail', 'QIVO_SERVICE_DOWN', 'qivo'],
  ['http_error', 404, false, 'ok', 'API_ROUTE_MISMATCH', 'unclear'],
  ['fail', null, false, 'ok', 'PHONE_OFFLINE', 'this_device'],
  ['timeout', null, true, 'ok', 'CANT_REACH_QIVO', 'their_network'],
  ['fail', null, true, 'fail', 'PHONE_OFFLINE', 'this_device'],
  ['fail', null, true, 'timeout', 'SLOW_CONNECTION', 'their_network'],
  ['http_error', 403, true, 'ok', 'CANT_REACH_QIVO', 'their_network'],
])('server %s %s, device online %s, internet %s: %s', (apiHealth, status, phoneLooksOnline, internet, code, side) => {
  const verdict = classifyLoginConnectivityProbes({
    phoneLooksOnline,
    generalInternet: internet,
    apiHealth,
    apiHealthStatus: status,
  });
  expect(verdict).toMatchObject({ supportCode: code, faultSide: side });
});

it('says nothing of an internet that it hasn’t looked at', () => {
  const dead = { phoneLooksOnline: true, apiHealth: 'timeout', apiHealthStatus: null } as const;
  const says = (generalInternet: ProbeOutcome) => classifyLoginConnectivityProbes({ ...dead, generalInternet });
  expect(says('ok').userMessage).toMatch(/^Your internet works/);
  // A skipped internet check must not lead to the claim that the internet works, hence the more
  // general title.
  expect(says('skipped')).toMatchObject({ supportCode: 'CANT_REACH_QIVO', userTitle: "Can't Reach Vesk" });
});

it('reports a server that answers with a failure, with the host that support asks for', async () => {
  const server = await startTestServer();
  try {
    // The trailing slash has to be dropped before the health path is added.
    setApiBaseUrlForTests(`${server.url}/`);
    server.faults.always('/healthz', { kind: 'status', status: 503 });
    const report = await runLoginConnectivityProbes();
    expect(report).toMatchObject({ apiHealth: 'http_error', apiHealthStatus: 503, supportCode: 'QIVO_SERVICE_DOWN' });
    expect(report.network.serverDegraded).toBe(true);
    // The loose parts leave room for network type and internet result, which depend on the machine
    // running the test.
    expect(report.supportDetailsLine).toMatch(/^QIVO_SERVICE_DOWN · side=qivo · .*vesk http 503 · .*127\.0\.0\.1:\d+$/);
  } finally {
    await server.stop();
  }
});
