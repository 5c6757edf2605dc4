import { getUpdateChannel } from '@/lib/diagnostics/version-info';
import { answerNotice, showNotice } from '@/stores/notices';
import { backupBeforeApplyUpdate, signOutBeforeAppUpdate } from '../before-update';
import type { ReinstallInfo } from '../reinstall-check';
import type { ProgressListener } from './download';
import { ApkDownloader } from './downloader';
import { DOWNLOAD_CANCELLED, failure, isPackageMissing, NO_APK_AVAILABLE, NOT_THERE_YET } from './failures';
import { type InstallResult, installApk, verifyInstallApplied } from './installer';
import { findPackageUrl } from './package-address';

export {
  DOWNLOAD_CANCELLED,
  isPackageMissing,
  isResumableUpdateError,
  isTransientDownloadInterruption,
  NOT_THERE_YET,
} from './failures';
export { findPackageUrl };

type Release = Pick<ReinstallInfo, 'latestVersion' | 'releaseNotes'> & { downloadUrl?: string };

/** Replaces the application on Android with a newer package. */
export class ApkUpdateService extends ApkDownloader {
  readonly installApk = installApk;
  #cancels = 0;
  #updatesUnderWay = 0;
  #installing: Promise<InstallResult> | null = null;

  /** From the backup to the return from the installer. It ends in a sign-out, so its screen must stay for that long. */
  isUpdating(): boolean {
    return this.#updatesUnderWay > 0;
  }

  /** The session ends only once a checked package is on the device: a download that fails leaves the till as it was. */
  async downloadAndInstall(release: Release, onProgress?: ProgressListener): Promise<InstallResult> {
    this.#updatesUnderWay += 1;
    try {
      return await this.#update(release, onProgress);
    } finally {
      this.#updatesUnderWay -= 1;
    }
  }

  async #update(release: Release, onProgress?: ProgressListener): Promise<InstallResult> {
    const cancelsBefore = this.#cancels;
    await backupBeforeApplyUpdate();
    const url = await findPackageUrl(release.downloadUrl);
    // The person may have given up before there was a download to cancel.
    if (this.#cancels !== cancelsBefore) return failure(DOWNLOAD_CANCELLED);
    if (!url) return failure(NO_APK_AVAILABLE);

    console.info('[ApkUpdateService] Downloading from:', url);
    const download = await this.downloadApk(url, getUpdateChannel(), onProgress, release.latestVersion);
    if (!download.success) return download;

    // Callers who shared the download share the installer: a second copy would be written under the one that it reads.
    this.#installing ??= signOutAndInstall(download.filePath, release.latestVersion).finally(() => {
      this.#installing = null;
    });
    return this.#installing;
  }

  override cancelDownload(): Promise<void> {
    this.#cancels += 1;
    return super.cancelDownload();
  }

  /** The whole update in alerts, for a caller that has no screen for it. Resolves when the last of them is answered. */
  async promptAndUpdate(release: Release): Promise<void> {
    if (!(await askToUpdate(release))) return;
    // Nobody begins a sale that the sign-out would take away.
    const waiting = showNotice({
      title: 'Downloading Update',
      message: 'Please wait while the update downloads...',
      buttons: [],
    });
    const result = await this.downloadAndInstall(release, ({ progress }) =>
      console.info(`Download progress: ${Math.round(progress * 100)}%`),
    ).finally(() => answerNotice(waiting));
    if (!result.success) await tellOfFailure(isPackageMissing(result.error) ? NOT_THERE_YET : result.error);
  }
}

async function signOutAndInstall(path: string, version: string): Promise<InstallResult> {
  await signOutBeforeAppUpdate();
  const install = await installApk(path);
  return install.success ? verifyInstallApplied(version) : install;
}

function askToUpdate({ latestVersion, releaseNotes }: Release): Promise<boolean> {
  return new Promise((resolve) => {
    showNotice({
      title: '📲 Update Required',
      message: `A new version (${latestVersion}) is available with important changes.\n\n${releaseNotes}`.trim(),
      buttons: [
        { text: 'Later', style: 'cancel', onPress: () => resolve(false) },
        { text: 'Update Now', onPress: () => resolve(true) },
      ],
      onDismiss: () => resolve(false),
    });
  });
}

function tellOfFailure(error: string): Promise<void> {
  return new Promise((resolve) => {
    showNotice({
      title: 'Update Failed',
      message: error || 'Could not download update. Please try again.',
      buttons: [{ text: 'OK', onPress: resolve }],
      onDismiss: resolve,
    });
  });
}

export const apkUpdateService = new ApkUpdateService();
