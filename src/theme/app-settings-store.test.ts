/*
 * Checks how the settings store takes in what the device has kept: old records pass through the
 * migration table, a broken one goes through real storage and rehydration. The last test drives
 * the setters of the shared store, whose state carries over between tests, since only the stored
 * record is removed before each.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { migrateAppSettings, useAppSettingsStore } from './app-settings-store';

const defaults = {
  forceMobileMode: false,
  showNavSubtitles: false,
  fontPreset: 'inter',
  textSizePreset: 'comfortable',
  textSizeOverrides: {},
};

beforeEach(() => keyValueStore.removeItem('app-settings-storage'));

// Each row is a stored value, its version and the expected result; fields absent from the record
// are expected only where the migration itself fills them.
it.each([
  [null, 5, defaults],
  [{ forceMobileMode: true }, 2, { ...defaults, forceMobileMode: true }],
  [{ ...defaults, textSizePreset: 'huge' }, 4, defaults],
  [
    { ...defaults, autoLogoutMinutes: 30, textSizePreset: 'large', textSizeOverrides: { md: 5 } },
    10,
    { ...defaults, textSizePreset: 'large', textSizeOverrides: { md: 2 } },
  ],
  [
    { ...defaults, sidebarCollapsed: false, textSizePreset: 'tiny', textSizeOverrides: { sm: 1 } },
    7,
    { ...defaults, textSizeOverrides: { sm: 1 } },
  ],
])('brings %o of version %i up to date', (stored, version, current) => {
  expect(migrateAppSettings(stored, version)).toEqual(current);
});

it('starts with the defaults when the stored record is broken, and says that it has started', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // JSON that is cut off, so parsing fails before any migration can run.
  await keyValueStore.setItem('app-settings-storage', '{"state":');
  await useAppSettingsStore.persist.rehydrate();
  expect(useAppSettingsStore.persist.hasHydrated()).toBe(true);
  expect(useAppSettingsStore.getState()).toMatchObject(defaults);
  warn.mockRestore();
});

it('forgets the fine tuning when another size is chosen', () => {
  const { setTextSizeOverride, setTextSizePreset } = useAppSettingsStore.getState();
  // Steps stop at two either way, so -3 is kept as -2.
  setTextSizeOverride('lg', -3);
  expect(useAppSettingsStore.getState().textSizeOverrides).toEqual({ lg: -2 });
  setTextSizePreset('large');
  expect(useAppSettingsStore.getState().textSizeOverrides).toEqual({});
});
