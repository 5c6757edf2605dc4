/*
 * Stores, for each channel, how far a package download got, so that a later one can continue from
 * there. Saving, loading and clearing pass through one queue keyed by channel, and a failure in
 * any of them ends as a warning.
 */
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { nowIso } from '@/lib/dates/time';
import { keyValueStore } from '@/platform/storage/key-value';
import {
  type ActiveDownload,
  type ApkResumeSnapshot,
  bytesToResumeData,
  isStoredApkResumeSnapshot,
} from './resume-rules';

/** A snapshot only saves bytes: a download goes on whatever fails here. */

export const getResumeStorageKey = (channel: string) => `apk_download_resume:${channel}`;

/** In the order asked for, so that a late write never brings back what was cleared. */
const inTurn = createKeyedQueue();

export async function queueResumeSnapshot(active: ActiveDownload, bytes: number): Promise<void> {
  const { url, filePath: fileUri, channel, targetVersion } = active;
  const resumeData = bytesToResumeData(bytes);
  // Below one byte there is nothing to continue, and an earlier snapshot stays as it is. A count
  // of 1500.7 is stored as "1500".
  if (!resumeData) return;
  const snapshot = { url, fileUri, options: {}, resumeData, channel, targetVersion, updatedAt: nowIso() };
  await inTurn(channel, () => keyValueStore.setItem(getResumeStorageKey(channel), JSON.stringify(snapshot))).catch(
    (error) => console.warn('[ApkUpdateService] Failed to persist APK resume snapshot', error),
  );
}

export async function loadResumeSnapshot(channel: string): Promise<ApkResumeSnapshot | null> {
  try {
    // The read queues too, so it sees the saves and clears asked for before it.
    const text = await inTurn(channel, () => keyValueStore.getItem(getResumeStorageKey(channel)));
    // An absent entry parses to null, and text that isn't JSON throws into the catch; both load as
    // no snapshot.
    const stored: unknown = JSON.parse(text ?? 'null');
    return isStoredApkResumeSnapshot(stored) ? stored : null;
  } catch (error) {
    console.warn('[ApkUpdateService] Failed to load APK resume snapshot', error);
    return null;
  }
}

export async function clearResumeSnapshot(channel: string): Promise<void> {
  await inTurn(channel, () => keyValueStore.removeItem(getResumeStorageKey(channel))).catch((error) =>
    console.warn('[ApkUpdateService] Failed to clear APK resume snapshot', error),
  );
}
