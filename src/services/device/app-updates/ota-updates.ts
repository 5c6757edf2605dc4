/*
 * Checks for over-the-air bundles, downloads them and reloads into them. Every check ends up in
 * `checkForUpdates`, which lets one run at a time and tells the listeners when a bundle is found;
 * the throttled and the background check are wrapped around it. A download makes the app ready
 * first, checks again and only then fetches. Failed checks and downloads come back as an `error`
 * in the result, whereas `reloadApp` throws.
 */
import { getVersionInfo } from '@/lib/diagnostics/version-info';
import { messageOr } from '@/lib/values/error-message';
import { subscribeToAppState } from '@/platform/app/app-state';
import { overTheAir } from '@/platform/app/ota';
import { keyValueStore } from '@/platform/storage/key-value';
import { backupBeforeApplyUpdate, readyForUpdate } from './before-update';
import { reloadOverTheAir } from './reload';

export interface OtaCheckResult {
  updateAvailable: boolean;
  currentVersion: string;
  /** The update server's own answer. */
  updateInfo?: { isAvailable: boolean };
  /** Why the check didn't run, or failed. */
  error?: string;
}

export interface OtaDownloadResult {
  success: boolean;
  error?: string;
}

export interface CheckAndDownloadResult {
  updateAvailable: boolean;
  downloaded: boolean;
  readyToReload: boolean;
  error?: string;
}

const LAST_CHECK_KEY = 'last_update_check';
const NOT_ENABLED = 'Updates not available in development mode';
const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;

/**
 * Being a set, it keeps a function that is added twice only once, and the first unsubscribe
 * removes it.
 */
const listeners = new Set<(result: OtaCheckResult) => void>();
let isChecking = false;

const noUpdate = (error?: string): OtaCheckResult => ({
  updateAvailable: false,
  currentVersion: getVersionInfo().version,
  error,
});

export function isUpdatesEnabled(): boolean {
  return overTheAir.isEnabled;
}

export function getCurrentUpdateInfo(): { isEmergencyLaunch: boolean; currentVersion: string } {
  return { isEmergencyLaunch: overTheAir.isEmergencyLaunch, currentVersion: getVersionInfo().version };
}

export function getUpdateStatusMessage(): string {
  if (!isUpdatesEnabled()) return 'Running in development mode';
  const { isEmergencyLaunch, currentVersion } = getCurrentUpdateInfo();
  return isEmergencyLaunch ? 'Emergency launch mode - Updates unavailable' : `Version ${currentVersion} - Up to date`;
}

/** Hears of every check that finds a new bundle. */
export function onUpdateAvailable(listener: (result: OtaCheckResult) => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export async function checkForUpdates(): Promise<OtaCheckResult> {
  // A second caller doesn't wait for the first one's answer. It gets a result with an error, so
  // `checkWithThrottle` doesn't note the time for it.
  if (isChecking) return noUpdate('Update check already in progress');
  if (!isUpdatesEnabled()) return noUpdate(NOT_ENABLED);
  // Set before the first await, so no other call can get past the test above in the meantime.
  isChecking = true;
  try {
    const updateInfo = await overTheAir.check();
    const result = { updateAvailable: updateInfo.isAvailable, currentVersion: getVersionInfo().version, updateInfo };
    // Walks a copy, so a listener that subscribes or unsubscribes while it is called doesn't
    // change this round.
    if (result.updateAvailable) for (const listener of [...listeners]) listener(result);
    return result;
  } catch (error) {
    console.warn('Error checking for updates:', error);
    return noUpdate(messageOr(error, 'Failed to check for updates'));
  } finally {
    isChecking = false;
  }
}

/** A check that failed doesn't count, so the next call checks again. */
export async function checkWithThrottle(minimumMinutes = 60): Promise<OtaCheckResult> {
  try {
    // Null becomes 0, which lies decades back, and text that isn't a number becomes NaN, which
    // fails both comparisons below. Either way the check goes ahead.
    const lastCheckAt = Number(await keyValueStore.getItem(LAST_CHECK_KEY));
    // Taken before the check, so the interval counts from its start, however long the server
    // takes.
    const now = Date.now();
    const minutes = (now - lastCheckAt) / MINUTE_MS;
    // A time in the future was noted while the clock was wrong; it would put off every check until then.
    if (minutes >= 0 && minutes < minimumMinutes) {
      console.info(`[UpdateService] Skipping check, last check was ${minutes.toFixed(1)} mins ago`);
      // Carries no error, so a skipped check looks the same as one that found nothing.
      return noUpdate();
    }
    const result = await checkForUpdates();
    if (!result.error) await keyValueStore.setItem(LAST_CHECK_KEY, String(now));
    return result;
  } catch (error) {
    console.warn('Error in checkWithThrottle:', error);
    return noUpdate(messageOr(error, 'Failed to check with throttle'));
  }
}

/** Checks now and on each return to the foreground, at most once in the interval. */
export function startBackgroundUpdateCheck(intervalMs = DAY_MS): () => void {
  // A day comes to 1440 minutes. The promise can be dropped because `checkWithThrottle` turns
  // failures into results.
  const check = () => void checkWithThrottle(intervalMs / MINUTE_MS);
  check();
  return subscribeToAppState((state) => {
    if (state === 'active') check();
  });
}

/** Signs out and fetches the new bundle, which runs from the next `reloadApp`. */
export async function downloadAndInstallUpdate({
  isRequired,
}: {
  isRequired?: boolean;
} = {}): Promise<OtaDownloadResult> {
  if (!isUpdatesEnabled()) return { success: false, error: NOT_ENABLED };
  try {
    // The sign-out closes the outlet, and without one the backup before the reload can't be written.
    await readyForUpdate({ isRequired });
    const { updateAvailable, error } = await checkForUpdates();
    // The check leaves `error` unset when the server simply has nothing new, and the general text
    // steps in.
    if (!updateAvailable) return { success: false, error: error ?? 'No updates available' };
    const { isNew } = await overTheAir.fetch();
    return isNew ? { success: true } : { success: false, error: 'Update already installed' };
  } catch (error) {
    console.warn('Error downloading update:', error);
    return { success: false, error: messageOr(error, 'Failed to download update') };
  }
}

export async function checkAndDownloadUpdate(): Promise<CheckAndDownloadResult> {
  const check = await checkForUpdates();
  if (!check.updateAvailable) {
    return { updateAvailable: false, downloaded: false, readyToReload: false, error: check.error };
  }
  // This checks once more by itself, so listeners can hear of the same bundle twice.
  const { success, error } = await downloadAndInstallUpdate();
  return { updateAvailable: true, downloaded: success, readyToReload: success, error };
}

export async function reloadApp(): Promise<void> {
  // Stands outside the try: when the backup fails, the error goes to the caller and no reload
  // happens.
  await backupBeforeApplyUpdate();
  try {
    await reloadOverTheAir();
  } catch (error) {
    console.warn('Error reloading app:', error);
    throw error;
  }
}
