/*
 * Keeps two choices about a report's look in the device's key-value store: which columns show,
 * under a key built from report, store and user, and one arrangement shared by reports. A change
 * goes into React state first and is written afterwards, and a failed write is swallowed, so the
 * screen keeps the choice even if the store doesn't. Columns are read again when their key
 * changes, while the arrangement is held in a module variable from which later mounts start.
 */
import { useEffect, useState } from 'react';
import { keyValueStore } from '@/platform/storage/key-value';
import type { Arrangement } from './layout';
import {
  parseReportFrameArrangement,
  parseStoredColumnKeys,
  REPORT_FRAME_ARRANGEMENT_STORAGE_KEY,
  reportFrameColumnsStorageKey,
  resolveVisibleColumnKeys,
  toggleVisibleColumnKey,
} from './preferences';

const ignore = () => {};

/** A table's columns, kept on the device. Without a key, and until the stored choice is read, the defaults stand fixed. */
export function useStoredColumnKeys(
  storageKey: string | null,
  availableKeys: readonly string[],
  defaultKeys?: readonly string[],
  allKeys = availableKeys,
) {
  const [choice, setChoice] = useState<{ storageKey: string; keys: readonly string[] | null } | null>(null);
  useEffect(() => {
    if (!storageKey) return;
    let isStale = false;
    // A failed read counts as nothing stored, so the columns can still be switched. A read that
    // ends after the key changed or the screen closed is dropped, or it would overwrite the choice
    // for the new key.
    void keyValueStore
      .getItem(storageKey)
      .catch(() => null)
      .then((text) => isStale || setChoice({ storageKey, keys: parseStoredColumnKeys(text) }));
    return () => {
      isStale = true;
    };
  }, [storageKey]);

  // On the first render with a new key the state still holds the former key's choice, as the
  // effect hasn't run yet. Comparing keys keeps that choice from showing, or being toggled, under
  // the wrong key.
  const ready = choice?.storageKey === storageKey ? choice : null;
  const visibleKeys = resolveVisibleColumnKeys({ availableKeys, defaultKeys, stored: ready?.keys });
  const toggle = (key: string) => {
    if (!ready) return;
    // What isn't there at the moment is hidden only if it was before.
    const absent = allKeys.filter((other) => !availableKeys.includes(other) && (ready.keys?.includes(other) ?? true));
    // With a and b available, a, b and c in `allKeys`, and a and c stored, c is carried over; had
    // a alone been stored, c would stay out. With nothing stored, c counts as shown.
    const keys = [...toggleVisibleColumnKey({ current: visibleKeys, key, availableKeys }), ...absent];
    setChoice({ ...ready, keys });
    keyValueStore.setItem(ready.storageKey, JSON.stringify(keys)).catch(ignore);
  };
  return { visibleKeys, toggle };
}

interface ColumnPrefs {
  reportId?: string;
  storeId?: string;
  userId?: string;
  availableKeys: readonly string[];
  defaultKeys?: readonly string[];
  allKeys?: readonly string[];
}

export function useReportFrameColumnPrefs({ reportId, storeId, userId, ...keys }: ColumnPrefs) {
  const storageKey = reportId && storeId && userId ? reportFrameColumnsStorageKey({ reportId, storeId, userId }) : null;
  return useStoredColumnKeys(storageKey, keys.availableKeys, keys.defaultKeys, keys.allKeys);
}

/** Read once a start, so that later reports don't open in one arrangement and jump to the other. */
let remembered: Arrangement | null = null;

async function readArrangement(): Promise<Arrangement> {
  if (remembered) return remembered;
  const stored = await keyValueStore.getItem(REPORT_FRAME_ARRANGEMENT_STORAGE_KEY);
  // Asks again after the wait: a choice made while the read was under way is already in
  // `remembered` and wins over the older stored one.
  remembered ??= parseReportFrameArrangement(stored);
  return remembered;
}

function keepArrangement(arrangement: Arrangement): void {
  remembered = arrangement;
  keyValueStore.setItem(REPORT_FRAME_ARRANGEMENT_STORAGE_KEY, arrangement).catch(ignore);
}

export function useReportFrameArrangement() {
  const [arrangement, show] = useState<Arrangement>(() => remembered ?? 'split');
  useEffect(() => {
    // A failed read leaves `remembered` empty, so the next mount tries again.
    readArrangement().then(show, ignore);
  }, []);
  const setArrangement = (next: Arrangement) => {
    keepArrangement(next);
    show(next);
  };
  return [arrangement, setArrangement] as const;
}
