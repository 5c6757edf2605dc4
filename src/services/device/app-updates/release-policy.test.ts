/*
 * Checks how a version answer becomes a policy, how version texts become numbers, and what is made
 * of a reply that isn't JSON. Only the last test needs a server.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { startTestServer } from '../../../../server/testing';
import { evaluateAppReleasePolicy, fetchAppReleasePolicy, parseVersionNumeric } from './release-policy';

afterEach(() => vi.restoreAllMocks());

// The forced flag has no effect without a newer version, while a minimum above 1.35.4 makes the
// update required by itself.
it.each([
  [{ version: '1.36.0' }, true, false],
  [{ version: '1.36.0', forceUpdate: true }, true, true],
  [{ version: '1.35.4', forceUpdate: true }, false, false],
  [{ minSupportedVersion: '1.36.0' }, true, true],
  [{ version: '1.4.0' }, false, false],
])('reads %j for version 1.35.4: offered %s, required %s', (body, updateAvailable, forceUpdate) => {
  expect(evaluateAppReleasePolicy('1.35.4', body)).toMatchObject({ updateAvailable, forceUpdate });
});

// The piece "v1" isn't a number and counts as 0, which leaves 2 * 1000 + 3.
it.each([
  ['1.35', 1_035_000],
  ['1.2.3-beta', 1_002_003],
  ['v1.2.3', 2003],
  ['', 0],
])('counts version "%s" as %d', (version, number) => {
  expect(parseVersionNumeric(version)).toBe(number);
});

it('takes a page in place of an answer for no answer', async () => {
  const server = await startTestServer();
  setApiBaseUrlForTests(server.url);
  try {
    expect(await fetchAppReleasePolicy('0.0.1')).toMatchObject({ updateAvailable: true, currentVersion: '0.0.1' });
    // Status 200 passes the `ok` test, so the null must come from the reply's form.
    server.faults.next('/version', { kind: 'not-json', status: 200 });
    expect(await fetchAppReleasePolicy()).toBeNull();
  } finally {
    await server.stop();
  }
});
