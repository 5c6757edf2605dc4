/*
 * Remembers whether the navigation rail is collapsed and which menu was chosen, and works out
 * which menu to show. Stored data passes through migrate when its version differs, then through
 * merge, which lets only valid values into the store. The store keeps the bare preference;
 * resolveMerchantChromeMode combines a preference with the number of outlets and changes no state.
 */
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { isRecord } from '@/lib/values/guards';
import { followOtherTabs, storedPreferences } from '@/lib/values/stored-preferences';

export type MerchantMenuMode = 'simple' | 'full';

export const MERCHANT_SHELL_MENU_MODE_KEY = 'merchant-shell-menu-mode';

interface StoredChrome {
  railCollapsed: boolean;
  /**
   * Null until a mode is chosen, which resolveMerchantChromeMode reads as the simple menu.
   */
  menuModePreference: MerchantMenuMode | null;
}

interface MerchantShellState extends StoredChrome {
  setRailCollapsed(isCollapsed: boolean): void;
  toggleRailCollapsed(): void;
  setMenuModePreference(mode: MerchantMenuMode): void;
}

const isMenuMode = (value: unknown): value is MerchantMenuMode => value === 'simple' || value === 'full';

/** How this device shows the Control Centre's navigation. */
export const useMerchantShellStore = create<MerchantShellState>()(
  persist(
    (set) => ({
      railCollapsed: false,
      menuModePreference: null,
      setRailCollapsed: (railCollapsed) => set({ railCollapsed }),
      toggleRailCollapsed: () => set(({ railCollapsed }) => ({ railCollapsed: !railCollapsed })),
      setMenuModePreference: (menuModePreference) => set({ menuModePreference }),
    }),
    {
      name: 'merchant-shell-nav',
      version: 1,
      storage: storedPreferences(),
      partialize: ({ railCollapsed, menuModePreference }): StoredChrome => ({ railCollapsed, menuModePreference }),
      // "full" was what everybody had before there was a choice.
      migrate: (stored, version) => {
        const chrome = isRecord(stored) ? stored : {};
        // A "full" stored under version 0 becomes "simple", while one stored under version 1 was
        // chosen and stays. The rail's state is carried over either way.
        return version < 1 && chrome.menuModePreference === 'full'
          ? { ...chrome, menuModePreference: 'simple' }
          : chrome;
      },
      merge: (stored, current) => {
        const { railCollapsed, menuModePreference } = isRecord(stored) ? stored : {};
        // Storage may hold anything, so values of the wrong kind fall back to an open rail and no
        // preference.
        return {
          ...current,
          railCollapsed: railCollapsed === true,
          menuModePreference: isMenuMode(menuModePreference) ? menuModePreference : null,
        };
      },
    },
  ),
);
followOtherTabs(useMerchantShellStore);

export interface MerchantChromeMode {
  effectiveMode: MerchantMenuMode;
  resolvedPreference: MerchantMenuMode;
  /** The full menu was chosen, but there is no outlet to fill it. */
  forcedSimpleByEmpty: boolean;
}

/**
 * With the preference "full" and no outlets, the effective mode is "simple", the resolved
 * preference stays "full" and forcedSimpleByEmpty is true. With two outlets the effective mode is
 * "full" and the flag is false.
 */
export function resolveMerchantChromeMode({
  preference,
  outletCount,
}: {
  preference?: unknown;
  outletCount?: number | null;
}): MerchantChromeMode {
  const resolvedPreference = isMenuMode(preference) ? preference : 'simple';
  // A missing count is taken as zero, so the menu stays simple until the number of outlets is
  // known.
  const isEmpty = Math.trunc(outletCount ?? 0) <= 0;
  return {
    effectiveMode: isEmpty ? 'simple' : resolvedPreference,
    resolvedPreference,
    forcedSimpleByEmpty: isEmpty && resolvedPreference === 'full',
  };
}
