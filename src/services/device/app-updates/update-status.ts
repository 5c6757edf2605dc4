/*
 * Asks the release policy, the package check, the browser's own updater and the bundle updater,
 * and folds their answers into one result with a title and message ready to show. A whole release
 * wins over a bundle, and a bundle over being up to date. Whatever is thrown or takes too long on
 * the way becomes the error result, so callers tell the cases apart by status and kind.
 */
import { APP_VERSION } from '@/constants/version';
import { withinTime } from '@/lib/async/time-limit';
import { messageOr } from '@/lib/values/error-message';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { pwaUpdateService } from './pwa-update-service';
import { fetchAppReleasePolicy } from './release-policy';
import { type ReinstallInfo, updateService } from './update-service';

export type AppUpdateStatusResult = { currentVersion: string; title: string; message: string } & (
  | { status: 'up_to_date'; latestVersion: string; matchedQuarvel: boolean }
  | { status: 'update_available'; latestVersion: string; kind: 'ota'; reinstall: null }
  | { status: 'update_available'; latestVersion: string; kind: 'apk'; reinstall: ReinstallInfo; releaseNotes: string }
  | { status: 'error' }
);

/** Each source has a limit of its own, and they add up. */
const MOST_WAIT_MS = 40_000;

/**
 * Notes of nothing but blanks add no empty paragraph to the message.
 */
const formatNotes = (notes: string) => (notes.trim() ? `\n\n${notes.trim()}` : '');

/** The release policy, the package and the bundle over the air, in one answer for a person. Never fails. */
export async function checkAppUpdateStatus(currentVersion = APP_VERSION): Promise<AppUpdateStatusResult> {
  try {
    return await withinTime(askEverySource(currentVersion), MOST_WAIT_MS, 'The server is slow. Try again in a moment.');
  } catch (error) {
    const message = messageOr(error, 'Could not check for updates.');
    return { status: 'error', currentVersion, title: 'Update Check Failed', message };
  }
}

async function askEverySource(running: string): Promise<AppUpdateStatusResult> {
  const [policy, reinstall] = await Promise.all([fetchAppReleasePolicy(running), updateService.checkForReinstall()]);
  // A browser has a new release whole before it offers it, whatever the version says.
  const release = getRuntimeTarget() === 'web-browser' ? await pwaUpdateService.checkForUpdate() : null;
  // Skipped where the build has no updater, since the check would only give an error there.
  const bundle = updateService.isUpdatesEnabled() ? await updateService.checkForUpdates() : null;
  const currentVersion = policy?.currentVersion || running;
  // An empty version falls through as well as a missing one, so the running version is the last
  // resort and both may end up equal.
  const latestVersion = policy?.latestVersion || reinstall.latestVersion || running;

  const offer = { status: 'update_available', title: 'Update Available', currentVersion, latestVersion } as const;
  const available = `A new version of Vesk POS is available.\n\nCurrent: v${currentVersion}`;
  if (policy?.updateAvailable || reinstall.reinstallRequired || release?.updateAvailable) {
    const releaseNotes = policy?.releaseNotes || reinstall.releaseNotes;
    // Left out when the versions are equal, as with a browser's release: "Current: v1.35.4"
    // followed by "New: v1.35.4" would only confuse.
    const named = latestVersion === currentVersion ? '' : `\nNew: v${latestVersion}`;
    const message = `${available}${named}${formatNotes(releaseNotes)}`;
    return { ...offer, kind: 'apk', reinstall, releaseNotes, message };
  }
  if (bundle?.updateAvailable && !bundle.error) return { ...offer, kind: 'ota', reinstall: null, message: available };

  // Without a policy nothing was compared, so the message claims no match and matchedQuarvel is
  // false.
  const message = policy
    ? `You're running the latest version (v${currentVersion}).\n\nThis matches Quarvel (v${latestVersion}).`
    : `You're running v${currentVersion}.\n\nNo update is available right now.`;
  const matchedQuarvel = policy !== null;
  return { status: 'up_to_date', title: 'Up to date', currentVersion, latestVersion, matchedQuarvel, message };
}
