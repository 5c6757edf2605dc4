import { withTimeoutOr } from '@/db/with-timeout';
import { delayWithAbort } from '@/lib/async/abort';
import { getVersionInfo } from '@/lib/diagnostics/version-info';
import { messageOr } from '@/lib/values/error-message';
import { type AndroidPackages, androidPackages, type Intent } from '@/platform/app/android-package';
import { currentAppState, subscribeToAppState } from '@/platform/app/app-state';
import { readInstalledApp } from '@/platform/app/installed-app';
import { compareVersions } from '../release-policy';
import { CORRUPT_APK_USER_MESSAGE, type Failure, failure } from './failures';
import { showInstallPermissionHelp } from './install-permission';
import { getCacheApkPath, isUsableApk, STAGING_NAME } from './package-files';

export type InstallResult = { success: true; installerOpened: true } | Failure;

const NEW_TASK = 0x1000_0000;
const GRANT_READ_URI = 0x1;
const GRANT_WRITE_URI = 0x2;
const APK_INSTALL_INTENT_FLAGS = NEW_TASK | GRANT_READ_URI | GRANT_WRITE_URI;

/** Some makers' systems answer only the second. */
const INSTALL_ACTIONS = ['android.intent.action.VIEW', 'android.intent.action.INSTALL_PACKAGE'];

/** A refusal comes at once. The answer to a start that went well can get lost, so nobody waits for it any longer. */
const REFUSED_WITHIN_MS = 2000;
/** An activity that was just started takes a moment to cover the application. */
const COVERED_WITHIN_MS = 400;
const LONGEST_ABSENCE_MS = 120_000;

const OPENED: InstallResult = { success: true, installerOpened: true };

/** Whoever calls, and whatever has become of the file since its download: the installer gets only a checked one. */
export async function installApk(path: string): Promise<InstallResult> {
  const device = androidPackages;
  if (!device) return failure('APK installation only supported on Android');
  if (!(await isUsableApk(device, path))) return failure(CORRUPT_APK_USER_MESSAGE);
  try {
    const staged = await stageApkForInstaller(device, path);
    // Android ignores, without a word, what an application opens while nobody sees it.
    if (currentAppState() !== 'active') await waitForAppActive();
    const data = device.contentUri(staged);
    console.info('[ApkUpdateService] Opening APK installer:', data);
    return await openInstaller(device, data);
  } catch (error) {
    console.error('[ApkUpdateService] Install error:', error);
    showInstallPermissionHelp();
    return failure(messageOr(error, 'Failed to open installer'));
  }
}

/** The installer reads a copy of its own, which no later download writes into. The path to install from. */
async function stageApkForInstaller(device: AndroidPackages, path: string): Promise<string> {
  const staged = getCacheApkPath(device, STAGING_NAME);
  if (!staged || staged === path) return path;
  try {
    await device.remove(staged);
    await device.copy(path, staged);
    if (!(await isUsableApk(device, staged))) throw new Error('The copy is not whole.');
    return staged;
  } catch (error) {
    console.warn('[ApkUpdateService] Could not stage APK in cache; installing from download path', error);
    // Half a copy holds the very space that the installer needs.
    await device.remove(staged).catch(() => {});
    return path;
  }
}

async function openInstaller(device: AndroidPackages, data: string): Promise<InstallResult> {
  const intent: Intent = {
    data,
    flags: APK_INSTALL_INTENT_FLAGS,
    type: 'application/vnd.android.package-archive',
    extra: { 'android.intent.extra.RETURN_RESULT': true },
  };
  let refusal: unknown;
  for (const action of INSTALL_ACTIONS) {
    try {
      await withTimeoutOr(device.startActivity(action, intent), REFUSED_WITHIN_MS, undefined);
      return OPENED;
    } catch (error) {
      console.warn(`[ApkUpdateService] Install intent ${action} failed`, error);
      refusal = error;
    }
  }
  showInstallPermissionHelp();
  return failure(messageOr(refusal, 'Could not open the Android installer. Allow installs from this app in Settings.'));
}

/** An install ends this process. A person who is back in it, on the old version, has left the installer without one. */
export async function verifyInstallApplied(targetVersion: string): Promise<InstallResult> {
  // The answer to the start takes the application out of the foreground and back, before the installer covers it.
  await delayWithAbort(COVERED_WITHIN_MS);
  await waitForAppActive();
  // On a slow phone the installer has shown only now.
  if (currentAppState() !== 'active') await waitForAppActive();
  if (currentAppState() !== 'active') return OPENED;
  const installed = readInstalledApp().nativeVersion ?? getVersionInfo().version;
  if (compareVersions(installed, targetVersion) >= 0) return OPENED;
  return failure('The update is not installed yet. Tap Update now, and confirm when Android asks.');
}

export function waitForAppActive(): Promise<void> {
  if (currentAppState() === 'active') return delayWithAbort(COVERED_WITHIN_MS);
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      unsubscribe();
      resolve();
    };
    const timer = setTimeout(finish, LONGEST_ABSENCE_MS);
    const unsubscribe = subscribeToAppState((state) => {
      if (state === 'active') finish();
    });
  });
}
