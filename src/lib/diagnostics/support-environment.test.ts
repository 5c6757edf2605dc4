/*
 * Pins down the wording and order of the support text, then the collector's answer when the key
 * store fails. The formatting cases pass their facts by hand, so they touch no platform source.
 * The last case runs the collector itself and needs its two spies in place before the call.
 */
import { expect, it, vi } from 'vitest';
import { secureKeyStore } from '@/platform/storage/secure-key-store';
import { collectSupportEnvironment, formatSupportEnvironmentLines } from './support-environment';

it('writes one line for each known fact, in a fixed order', () => {
  // Model and device name are equal here, so no "Device name" row is expected, and the null label
  // leaves no row either.
  const phone = {
    runtimeTarget: 'native',
    os: 'android',
    osName: 'Android',
    osVersion: '14',
    deviceType: 'phone',
    brand: 'Tecno',
    modelName: 'Spark 20',
    deviceName: 'Spark 20',
    isPhysicalDevice: false,
    appVersion: '1.35.4',
    buildNumber: '244',
    channel: 'production',
    updateId: '0123456789abcdef',
    isEmbeddedLaunch: false,
    deviceLabel: null,
    networkOnline: false,
    networkType: 'wifi',
    screen: '360x800@3',
  };
  expect(formatSupportEnvironmentLines(phone, { heading: 'Device' })).toEqual([
    'Device',
    '  Runtime: native / android',
    '  Device type: phone',
    '  Hardware: Tecno Spark 20',
    '  OS: Android 14',
    '  Physical device: no (simulator/emulator)',
    '  App: v1.35.4 · build 244 · production · ota 01234567',
    '  Network: offline (wifi)',
    '  Screen: 360x800@3',
  ]);
});

// The heading is cut off and the rows are joined by commas, so two rows show up as one string. The
// last case expects no row: the id "embedded" alone, without an embedded launch, gives no mark.
it.each([
  [{ isElectron: true, electronVersion: '38.1' }, '  Runtime: Electron / electron 38.1'],
  [{ updateId: 'embedded', isEmbeddedLaunch: true }, '  App: embedded'],
  [{ deviceName: 'Till 1' }, '  Hardware: Till 1,  Device name: Till 1'],
  [{ networkType: 'cellular' }, '  Network: offline (cellular)'],
  [{ updateId: 'embedded', isEmbeddedLaunch: false }, ''],
])('writes %o as "%s"', (facts, lines) => {
  expect(formatSupportEnvironmentLines(facts).slice(1).join()).toBe(lines);
});

it('collects what it can when a source fails', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(secureKeyStore, 'getItem').mockRejectedValue(new Error('locked'));
  const environment = await collectSupportEnvironment({ deviceLabel: 'Till 1' });
  // The label comes from the override, while the rejected read leaves the id null.
  expect(environment).toMatchObject({ runtimeTarget: 'native', deviceId: null, deviceLabel: 'Till 1', screen: null });
  expect(environment.timezone).toBeTruthy();
});
