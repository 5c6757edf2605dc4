/*
 * Rules for a report's stored preferences: the storage keys, the reading of stored values and the
 * choice of visible columns. Stored data is checked on the way in, and a bad value gives way to a
 * default.
 */
import type { Arrangement } from './layout';

export const REPORT_FRAME_COLUMNS_STORAGE_PREFIX = 'report-frame-columns-v1';
export const REPORT_FRAME_ARRANGEMENT_STORAGE_KEY = 'report-frame-arrangement-v1';

type Keys = readonly string[];

export const reportFrameColumnsStorageKey = ({
  reportId,
  storeId,
  userId,
}: Record<'reportId' | 'storeId' | 'userId', string>) =>
  [REPORT_FRAME_COLUMNS_STORAGE_PREFIX, reportId, storeId, userId].join(':');

/**
 * Keeps the order of the chosen keys, not that of the available ones.
 */
export const sanitizeVisibleColumnKeys = (keys: Keys, availableKeys: Keys) =>
  [...new Set(keys)].filter((key) => availableKeys.includes(key));

/**
 * Null means no usable choice. Text that isn't JSON ends there through the catch, a value that
 * isn't a list through the length check.
 */
export function parseStoredColumnKeys(stored: string | null): string[] | null {
  try {
    const parsed: unknown = JSON.parse(stored ?? '');
    const keys = Array.isArray(parsed) ? parsed.filter((key) => typeof key === 'string' && key !== '') : [];
    return keys.length > 0 ? keys : null;
  } catch {
    return null;
  }
}

/** What the person chose, else the report's own choice, else all. */
export function resolveVisibleColumnKeys({
  availableKeys,
  defaultKeys,
  stored,
}: {
  availableKeys: Keys;
  defaultKeys?: Keys;
  stored?: Keys | null;
}): Keys {
  // Each choice is cleaned before it is judged, so a list of vanished columns counts as none.
  const choices = [stored, defaultKeys].map((keys) => sanitizeVisibleColumnKeys(keys ?? [], availableKeys));
  return choices.find((keys) => keys.length > 0) ?? availableKeys;
}

/** The last column stays. */
export function toggleVisibleColumnKey({
  current,
  key,
  availableKeys,
}: {
  current: Keys;
  key: string;
  availableKeys: Keys;
}): Keys {
  // A column shown again goes to the end of the keys.
  const toggled = current.includes(key) ? current.filter((other) => other !== key) : [...current, key];
  const next = sanitizeVisibleColumnKeys(toggled, availableKeys);
  return next.length > 0 ? next : current;
}

/**
 * Unknown values read as split.
 */
export const parseReportFrameArrangement = (value: unknown): Arrangement => (value === 'stacked' ? 'stacked' : 'split');
