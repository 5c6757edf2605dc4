import { nowIso } from '@/lib/dates/time';
import { getRuntimeTarget, type RuntimeTarget } from '@/platform/app/runtime';

/** Whether the browser may throw away the offline data, unsent sales among it, when space runs out. */
export type StoragePersistence = 'persisted' | 'denied' | 'unsupported' | 'not_applicable' | 'unknown';

export interface StoragePersistenceSnapshot {
  state: StoragePersistence;
  /** What the browser says this site uses and may use; null when it doesn't say. */
  usageBytes: number | null;
  quotaBytes: number | null;
  checkedAt: string;
}

let latest: StoragePersistenceSnapshot | null = null;
let request: Promise<StoragePersistenceSnapshot> | null = null;

/** Asks the browser to protect the data, unless it does so already. Callers meanwhile share the one request. */
export function ensureStoragePersistence(): Promise<StoragePersistenceSnapshot> {
  request ??= takeSnapshot({ ask: true }).finally(() => {
    request = null;
  });
  return request;
}

export function getStoragePersistenceSnapshot(): Promise<StoragePersistenceSnapshot> {
  return takeSnapshot({ ask: false });
}

export function getCachedStoragePersistence(): StoragePersistenceSnapshot | null {
  return latest;
}

async function takeSnapshot(options: { ask: boolean }): Promise<StoragePersistenceSnapshot> {
  const found = await look(options);
  latest = { ...found, checkedAt: nowIso() };
  return latest;
}

async function look({ ask }: { ask: boolean }): Promise<Omit<StoragePersistenceSnapshot, 'checkedAt'>> {
  if (getRuntimeTarget() === 'native') return { state: 'not_applicable', usageBytes: null, quotaBytes: null };
  const storage = navigator.storage;
  if (typeof storage?.persisted !== 'function') return { state: 'unsupported', usageBytes: null, quotaBytes: null };

  const { usage = null, quota = null } = (await storage.estimate?.().catch(() => undefined)) ?? {};
  const sizes = { usageBytes: usage, quotaBytes: quota };
  try {
    if (await storage.persisted()) return { state: 'persisted', ...sizes };
    return { state: ask ? await askForPersistence(storage) : 'denied', ...sizes };
  } catch (error) {
    console.warn('[storagePersistence] Persistence request failed', error);
    return { state: 'unknown', ...sizes };
  }
}

async function askForPersistence(storage: StorageManager): Promise<StoragePersistence> {
  if (typeof storage.persist !== 'function') return 'unsupported';
  if (await storage.persist()) {
    console.info('[storagePersistence] Browser granted persistent storage');
    return 'persisted';
  }
  console.warn(
    '[storagePersistence] Browser refused persistent storage — unsynced sales could be evicted under storage pressure',
  );
  return 'denied';
}

const STORED_BY_APP = 'Offline data is stored by the app itself and cannot be cleared by a browser.';

const BROWSER_TEXTS: Readonly<Record<StoragePersistence, string>> = {
  persisted: 'Protected — this browser will not clear your offline data.',
  denied:
    'Not protected — the browser may clear offline data, including sales that have not synced. Use the desktop app or Android for the orders station.',
  unsupported: 'This browser cannot protect offline data. Use the desktop app or Android for the orders station.',
  not_applicable: STORED_BY_APP,
  unknown: 'Could not check whether this browser protects offline data.',
};

const DESKTOP_TEXTS: Readonly<Record<StoragePersistence, string>> = {
  persisted: 'Protected — this desktop app keeps offline data in its app profile on this PC.',
  denied:
    'Chromium did not mark storage persistent. Offline data still lives in this desktop app profile, not a browser tab.',
  unsupported:
    'This desktop build cannot report storage protection. Offline data still lives in the app profile on this PC.',
  not_applicable: STORED_BY_APP,
  unknown: 'Could not check whether this desktop app protects offline data.',
};

export function describeStoragePersistence(
  state: StoragePersistence,
  target: RuntimeTarget = getRuntimeTarget(),
): string {
  return (target === 'web-electron' ? DESKTOP_TEXTS : BROWSER_TEXTS)[state];
}
