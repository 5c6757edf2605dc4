/*
 * Reads one person's report preferences from the device's key-value store and writes changes back.
 * State keeps them together with the key they were read under, and only a matching key makes them
 * ready.
 */
import { useEffect, useState } from 'react';
import {
  type MerchantReportLibraryPrefs,
  merchantReportLibraryPrefsKey,
  parseMerchantReportLibraryPrefs,
  recordRecentReport,
  toggleFavoriteReport,
} from '@/lib/reports/merchant/preferences';
import { keyValueStore } from '@/platform/storage/key-value';

/**
 * Stands in until the reading is done, and for good if it fails.
 */
const NONE = parseMerchantReportLibraryPrefs(null);

/** The favourites and latest reports of one person in one organisation, on this device. */
export function useMerchantReportLibraryPrefs(merchantId: string | null, userId: string | null) {
  const key = merchantId && userId ? merchantReportLibraryPrefsKey(merchantId, userId) : null;
  const [held, setHeld] = useState<{ key: string; prefs: MerchantReportLibraryPrefs } | null>(null);
  useEffect(() => {
    if (!key) return;
    // A slow reading for an earlier key must not replace what belongs to the present one.
    let isCurrent = true;
    const hold = (prefs: MerchantReportLibraryPrefs) => {
      if (isCurrent) setHeld({ key, prefs });
    };
    keyValueStore.getItem(key).then(
      (text) => hold(parseMerchantReportLibraryPrefs(text)),
      () => hold(NONE),
    );
    return () => {
      isCurrent = false;
    };
  }, [key]);

  const ready = held !== null && held.key === key;
  const prefs = ready ? held.prefs : NONE;
  const hold = (next: MerchantReportLibraryPrefs) => {
    // Before the reading is done prefs is only NONE, and saving a change to that would overwrite
    // what is stored.
    if (!ready) return;
    setHeld({ key: held.key, prefs: next });
    keyValueStore.setItem(held.key, JSON.stringify(next)).catch(() => {
      // It holds as long as this screen.
    });
  };
  return {
    ...prefs,
    ready,
    toggleFavorite: (reportId: string) => hold(toggleFavoriteReport(prefs, reportId)),
    markRecent: (reportId: string) => hold(recordRecentReport(prefs, reportId)),
  };
}
