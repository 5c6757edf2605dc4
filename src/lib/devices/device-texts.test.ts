/*
 * Checks the wording of device-texts at its limits, on records first put through
 * normalizeDeviceRecord. The cases that measure an age pass in the fixed NOW, so their results
 * don't hang on the machine's clock.
 */
import { expect, test } from 'vitest';
import { normalizeDeviceRecord } from './device-record';
import {
  formatRelativeSeen,
  isStationCode,
  merchantDeviceSubtitle,
  merchantDeviceTitle,
  rosterSubtitle,
} from './device-texts';

const NOW = Date.parse('2026-03-12T12:00:00Z');
const MINUTE = 60_000;
const ago = (ms: number) => new Date(NOW - ms).toISOString();
/**
 * The empty deviceName keeps out the default 'Unknown Device', which would otherwise win as the
 * title. The label comes from the id as TILL1, a station code, so it can't serve as a title
 * either.
 */
const device = (record: object) => normalizeDeviceRecord({ deviceId: 'k7f2_android_TILL1', deviceName: '', ...record });

test('what the server leaves out is read from the id', () => {
  expect(normalizeDeviceRecord({ deviceId: 'k7f2_android_TILL1', allowedStoreIds: ['a', 1, null] })).toMatchObject({
    fingerprint: 'k7f2_android',
    label: 'TILL1',
    platformId: 'android',
    deviceName: 'Unknown Device',
    status: 'active',
    allowedStoreIds: ['a'],
  });
  // An id without underscores has no second part to read a platform from, hence the fallback in
  // capitals.
  expect(normalizeDeviceRecord(null)).toMatchObject({ deviceId: 'unknown', label: 'unknown', platformId: 'UNKNOWN' });
});

test('a station code is three to seven letters or digits', () => {
  // AB is too short, ABCDEFGH has eight characters and TILL-1 a hyphen. The filter hands back the
  // value as it came, spaces included.
  expect([' till1 ', 'AB', 'ABCDEFGH', 'TILL-1', 'seen', 'Auto', 123].filter(isStationCode)).toEqual([' till1 ']);
});

test.each([
  [null, 'Never seen'],
  ['soon', 'Unknown'],
  [ago(-MINUTE), 'Just now'],
  [ago(59 * MINUTE), '59 min ago'],
  [ago(60 * MINUTE), '1h ago'],
  [ago(1440 * MINUTE), '1d ago'],
  [ago(7 * 1440 * MINUTE), '05 Mar'],
])('seen %s reads "%s"', (time, text) => expect(formatRelativeSeen(time, NOW)).toBe(text));

test.each([
  [{ deviceName: ' Front counter ' }, 'Front counter'],
  [{ deviceName: 'Mozilla/5.0', hardwareLabel: 'Handheld 2' }, 'Handheld 2'],
  [{ deviceName: 'x'.repeat(49), label: 'Back office' }, 'Back office'],
  [{ platform: 'android' }, 'Android phone'],
  [{}, 'Device'],
])('%o is titled "%s"', (record, title) => expect(merchantDeviceTitle(device(record))).toBe(title));

// One millisecond under five minutes is still online, five minutes sharp is not. A job of 25
// characters is one too long and is left out.
test.each([
  [{ platform: 'android' }, 'Android · No account yet · Never seen'],
  [
    { lastSeenAt: ago(5 * MINUTE - 1), lastUsedBy: { name: 'Esi', role: 'agent' } },
    'Browser · Esi · Online now · Sales Rep',
  ],
  [
    { lastSeenAt: ago(5 * MINUTE), lastUsedBy: { jobLabel: 'x'.repeat(25) } },
    'Browser · No account yet · Last opened 5 min ago',
  ],
])('%o has the subtitle "%s"', (record, text) =>
  expect(merchantDeviceSubtitle(device(record), { nowMs: NOW })).toBe(text),
);

test('a roster names a thing once', () => {
  expect(rosterSubtitle(device({ hardwareLabel: 'TILL1', isOnline: true }))).toBe('TILL1 · Online');
});
