import Ionicons from '@expo/vector-icons/Ionicons';
import { useFonts } from 'expo-font';
import { useEffect, useState } from 'react';
import { useAuthStore } from '@/stores/auth-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { applyFontPreset } from '@/theme/font-presets';

/** A till on a slow phone opens its database and its session in a few seconds; after this something hangs. */
const AUTH_CHECK_TIMEOUT_MS = 10_000;

/** The icons have loaded, and the typeface that this device's settings ask for. What fails doesn't hold the start up. */
export function useFontsReady(): boolean {
  const [iconsLoaded, iconsError] = useFonts(Ionicons.font);
  const hydrated = useSettingsHydrated();
  const fontPreset = useAppSettingsStore((state) => state.fontPreset);
  const [isPresetApplied, setIsPresetApplied] = useState(false);

  useEffect(() => {
    if (iconsError) {
      console.warn('[RootLayout] Font loading error (likely a timeout in Electron):', iconsError);
    }
  }, [iconsError]);

  useEffect(() => {
    if (!hydrated) return;
    let isCurrent = true;
    applyFontPreset(fontPreset)
      .catch((error: unknown) => console.warn('[RootLayout] Display font apply failed:', error))
      .finally(() => {
        if (isCurrent) setIsPresetApplied(true);
      });
    return () => {
      isCurrent = false;
    };
  }, [hydrated, fontPreset]);

  return (iconsLoaded || iconsError !== null) && hydrated && isPresetApplied;
}

function useSettingsHydrated(): boolean {
  const [hydrated, setHydrated] = useState(() => useAppSettingsStore.persist.hasHydrated());
  useEffect(() => {
    if (useAppSettingsStore.persist.hasHydrated()) setHydrated(true);
    return useAppSettingsStore.persist.onFinishHydration(() => setHydrated(true));
  }, []);
  return hydrated;
}

/** The session is known, or looking for it has taken too long once. */
export function useSessionSettled(): boolean {
  const isLoading = useAuthStore((state) => state.isLoading);
  const [hasTimedOut, setHasTimedOut] = useState(false);
  useEffect(() => {
    if (!isLoading) return;
    const timer = setTimeout(() => {
      console.warn(`[RootLayout] Auth check timed out after ${AUTH_CHECK_TIMEOUT_MS}ms - forcing app ready`);
      setHasTimedOut(true);
    }, AUTH_CHECK_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, [isLoading]);
  return !isLoading || hasTimedOut;
}
