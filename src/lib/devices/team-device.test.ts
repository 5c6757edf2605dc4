/*
 * Runs raw server overviews through readTeamDevice and checks the issue, heading, facts, search
 * and filters that follow. The helper read builds a healthy phone, and each case replaces just the
 * fields that it is about.
 */
import { expect, it } from 'vitest';
import {
  deviceCardHeading,
  deviceInFilter,
  deviceMatchesQuery,
  readTeamDevice,
  teamDeviceFacts,
  teamDeviceSubtitle,
} from './team-device';

const NOW = Date.parse('2025-03-10T12:00:00Z');
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

/**
 * The fields are spread last and replace whole values: a case that gives a queue must give all the
 * counts it needs, since nothing of the default queue is merged in.
 */
function read(fields: object) {
  const kofi = { userId: 'k', name: 'Kofi Boateng', role: 'cashier' };
  const queue = { pending: 0, failed: 0, reportedAt: ago(5), oldestWaitingAt: null };
  const device = { deviceId: 'd', label: 'TILL1', platform: 'android', status: 'active', lastSeenAt: ago(4), queue };
  const entry = readTeamDevice({ ...device, usualAccount: kofi, lastAccount: kofi, otherAccounts: [], ...fields }, NOW);
  if (!entry) throw new Error('no device');
  return entry;
}

// The rows pile up troubles to prove the order. Three failed less one to review leaves two, so
// "failed" wins over two pending; one failed less one to review leaves none, so "choice" is shown.
// A report eight hours old is silent, one three days old is unknown.
it.each([
  ['clear', {}],
  ['waiting', { queue: { pending: 2, failed: 0, reportedAt: ago(5) } }],
  ['failed', { queue: { pending: 2, failed: 3, reportedAt: ago(5) }, sync: { needsReviewCount: 1 } }],
  ['choice', { queue: { pending: 0, failed: 1, reportedAt: ago(5) }, sync: { needsReviewCount: 1 } }],
  ['mismatch', { sync: { differs: true } }],
  ['silent', { queue: { pending: 0, failed: 0, reportedAt: ago(8 * 60) } }],
  ['unknown', { queue: null }],
  ['unknown', { queue: { pending: 0, failed: 0, reportedAt: ago(3 * 24 * 60) } }],
  ['held', { uploadsHeldAt: ago(9), queue: { pending: 2, failed: 3, reportedAt: ago(5) } }],
  ['blocked', { uploadsHeldAt: ago(9), status: 'blocked' }],
])('a phone is "%s" by the gravest of its troubles', (tone, fields) => {
  expect(read(fields).issue.tone).toBe(tone);
});

// "auto" is no station code and still no name, so the phone gets the plain word. An aside appears
// when the label is a name that differs from the hardware.
it.each([
  [{ hardwareLabel: '', label: 'auto' }, { title: 'Phone' }],
  [{ hardwareLabel: 'Galaxy A06', label: 'Galaxy A06' }, { title: 'Galaxy A06' }],
  [
    { hardwareLabel: 'Galaxy A06', label: 'Front counter' },
    { title: 'Galaxy A06', aside: 'Front counter' },
  ],
  [{ hardwareLabel: 'TILL1', label: 'Front counter' }, { title: 'Front counter' }],
])('%j is called %j', (device, heading) => expect(deviceCardHeading(device)).toEqual(heading));

it('says who uses it, what is still on it, and finds it by either', () => {
  const esi = { userId: 'e', name: 'Esi Quaye', role: 'agent' };
  const entry = read({
    lastAccount: esi,
    queue: { pending: 2, failed: 0, reportedAt: null, oldestWaitingAt: ago(130) },
  });
  expect(teamDeviceSubtitle(entry, NOW)).toBe('Android · Esi Quaye · Online now · Sales Rep');
  // Kofi is the usual account and Esi the last, so the sign-in line appears. The 130 minutes are
  // rounded down to 2h, and without a sync both of its times read "Not recorded".
  expect(teamDeviceFacts(entry, NOW).map(({ text }) => text)).toEqual([
    'Station code TILL1',
    'Last signed in Esi Quaye (Sales Rep)',
    'Still to send 2 · Failed on the phone 0 · Reported Not recorded',
    'Oldest sale still on it 2h ago',
    'Last send attempt Not recorded · Last shop update Not recorded',
  ]);
  expect(['quaye', ' TILL1 ', 'front'].map((query) => deviceMatchesQuery(entry, query))).toEqual([true, true, false]);
  const filtersOf = (device: typeof entry) =>
    ['issues', 'clear', 'all'].map((filter) => deviceInFilter(device, filter));
  expect(filtersOf(entry)).toEqual([true, false, true]);
  // A silent phone is neither an issue nor clear, so it shows under "all" alone.
  expect(filtersOf(read({ queue: { pending: 0, failed: 0, reportedAt: ago(8 * 60) } }))).toEqual([false, false, true]);
});
