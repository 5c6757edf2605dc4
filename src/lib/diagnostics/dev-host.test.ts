/*
 * Checks when a sample place may stand in for a real position, and which one. Page address,
 * storage and API address are replaced for each case, since the decision rests on them together.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setApiBaseUrlForTests } from '@/constants/api';
import { LIVE_WEB_DOMAINS, STAGING_API_URL } from '@/constants/deployment';
import { localServerUrl } from '@/platform/local-server';
import {
  captureVisitCoords,
  DEV_GPS_PRESETS,
  generateRandomCoordsInCountry,
  getDevGpsPresetCoords,
  getDevGpsPresetIndex,
  isLiveWebHost,
} from './dev-host';

const LIVE = LIVE_WEB_DOMAINS[0] ?? '';
const stored = new Map<string, string>();

/**
 * Only hostname and search are given, the two parts of the address that dev-host reads.
 */
function open(hostname: string, search = '') {
  vi.stubGlobal('document', {});
  vi.stubGlobal('window', { location: { hostname, search } });
}

beforeEach(() => {
  stored.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  // unstubAllGlobals restores globals but not this address, so a case that changes it would
  // otherwise leak into the next.
  setApiBaseUrlForTests(STAGING_API_URL);
});
afterEach(() => vi.unstubAllGlobals());

// Capitals and outer spaces don't matter, but a subdomain needs its dot: a longer name that merely
// ends alike isn't live.
it.each([
  [LIVE, true],
  [`App.${LIVE} `, true],
  [`not${LIVE}`, false],
  ['localhost', false],
])('%s is a live host: %s', (host, expected) => {
  open(host);
  expect(isLiveWebHost()).toBe(expected);
});

it('remembers the sample place that an address asked for', () => {
  // The order counts, as the storage is shared: 7 is cut to 3, the last of four places, and
  // remembered for the bare address. Then -1 becomes 0, "abc" falls back to that stored 0, and
  // "2nd" is read as 2.
  const indexes = ['?devGps=7', '', '?devGpsPreset=-1', '?devGps=abc', '?devGps=2nd'].map((search) => {
    open('localhost', search);
    return getDevGpsPresetIndex();
  });
  expect(indexes).toEqual([3, 3, 0, 0, 2]);
  expect(getDevGpsPresetCoords(Number.NaN)).toBe(DEV_GPS_PRESETS[0]);
});

describe('a field visit', () => {
  const noFix = async () => null;
  // Attempts count from 0, so the third one, number 2, is the first that may get a sample place.
  const attempts = () => Promise.all([0, 1, 2].map((attempt) => captureVisitCoords(null, noFix, attempt)));

  it('gets a sample place on staging after two failures', async () => {
    const { latitude, longitude } = getDevGpsPresetCoords(0);
    expect(await attempts()).toEqual([null, null, { latitude, longitude }]);
    const fix = { latitude: 1, longitude: 2 };
    // toBe proves that a real position is handed on untouched, however late it comes.
    expect(await captureVisitCoords(null, async () => fix, 5)).toBe(fix);
  });

  // The private range runs from 172.16 to 172.31, so 172.32 is outside. A name that starts like
  // 10.0.0 isn't an address of four numbers.
  it.each([
    ['localhost', true],
    ['192.168.1.5', true],
    ['172.31.0.5', true],
    ['172.32.0.5', false],
    ['10.0.0.shop.example', false],
    ['pos.shop.example', false],
  ])('gets one where page and server share %s: %s', async (hostname, isGiven) => {
    open(hostname);
    setApiBaseUrlForTests(localServerUrl() ?? '');
    expect((await attempts())[2] !== null).toBe(isGiven);
    // The page is unchanged, but its server is now another one, so a private address alone isn't
    // enough.
    setApiBaseUrlForTests('https://api.elsewhere.example');
    expect((await attempts())[2]).toBeNull();
  });

  // The API address is still staging here, so this shows that the live host outweighs it.
  it('never gets one on a live host', async () => {
    open(LIVE);
    expect(await attempts()).toEqual([null, null, null]);
  });
});

// Code with a space, unknown code and none at all end in the same country. The draw is random, so
// the test checks limits, not values.
it.each(['gh ', 'XX', undefined])('draws a position in Ghana for %s', (code) => {
  const { latitude, longitude } = generateRandomCoordsInCountry(code);
  expect(latitude > 4.7 && latitude < 11.2 && longitude > -3.3 && longitude < 1.2).toBe(true);
});
