/*
 * Checks that the theme store derives its palette from the stored mode and writes back nothing but
 * the mode.
 */
import { expect, it } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { darkColors, lightColors } from './palettes';
import { useThemeStore } from './theme-store';

it('restores the mode with its palette, and keeps the mode alone', async () => {
  await keyValueStore.setItem('theme-storage', '{"state":{"mode":"dark"},"version":0}');
  // The store was created on import, before this value was written, so it has to read the storage
  // again.
  await useThemeStore.persist.rehydrate();
  expect(useThemeStore.getState()).toMatchObject({ mode: 'dark', colors: darkColors });

  useThemeStore.getState().toggleTheme();
  expect(useThemeStore.getState()).toMatchObject({ mode: 'light', colors: lightColors });
  expect(JSON.parse((await keyValueStore.getItem('theme-storage')) ?? '')).toEqual({
    state: { mode: 'light' },
    version: 0,
  });
});
