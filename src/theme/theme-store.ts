import { createContext, useContext } from 'react';
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { isRecord } from '@/lib/values/guards';
import { followOtherTabs, storedPreferences } from '@/lib/values/stored-preferences';
import { paintPage } from '@/platform/screen/page-look';
import { darkColors, lightColors, type Palette, type ThemeMode } from './palettes';

interface ThemeState {
  mode: ThemeMode;
  colors: Palette;
  setMode(mode: ThemeMode): void;
  toggleTheme(): void;
}

/** Mode and palette change together, so that no reader ever sees one without the other. */
const themed = (mode: unknown): Pick<ThemeState, 'mode' | 'colors'> =>
  mode === 'dark' ? { mode: 'dark', colors: darkColors } : { mode: 'light', colors: lightColors };

export const useThemeStore = create<ThemeState>()(
  persist(
    (set, get) => ({
      ...themed('light'),
      setMode: (mode) => set(themed(mode)),
      toggleTheme: () => set(themed(get().mode === 'light' ? 'dark' : 'light')),
    }),
    {
      name: 'theme-storage',
      storage: storedPreferences(),
      partialize: ({ mode }) => ({ mode }),
      merge: (stored, current) => ({ ...current, ...themed(isRecord(stored) ? stored.mode : undefined) }),
    },
  ),
);
followOtherTabs(useThemeStore);

const paint = ({ mode, colors }: ThemeState) =>
  paintPage({ mode, background: colors.background, focusRing: colors.primary });

paint(useThemeStore.getState());
useThemeStore.subscribe(paint);

/** For a surface that looks the same on every device: what stands on it takes its colours from there. */
export const SurfacePalette = createContext<Palette | null>(null);

/** The active palette; the component redraws when the theme changes. */
export function useThemeColor(): Palette {
  const active = useThemeStore((state) => state.colors);
  return useContext(SurfacePalette) ?? active;
}
