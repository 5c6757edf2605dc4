import { DOWNLOAD_PAGE_URL } from '@/constants/deployment';
import { getVersionInfo } from '@/lib/diagnostics/version-info';
import { subscribeToAppState } from '@/platform/app/app-state';
import { type ApkDownloadStatus, isDownloadUnderWay } from '@/stores/apk-download-store';
import { apkUpdateService, isPackageMissing, NOT_THERE_YET } from './apk';
import { blocksUpdate, FINISH_SALE_TITLE, OPEN_SALE_TEXT } from './open-sale';
import type { AppReleasePolicy } from './release-policy';
import type { ApplyUpdateOptions, UpdateCheckResult } from './types';
import { type ReinstallInfo, updateService } from './update-service';
import { withTimeout } from './with-timeout';

const CHECK_INTERVAL_MS = 300_000;

const TOO_SLOW = 'The update is taking too long. Check your connection and tap Update now again.';
const NO_ANSWER = 'Could not start the update. Check your connection and try again.';
const OPENED_PAGE = 'Opened the download page in your browser. Install the new version, then reopen the app.';

/** Null where no answer came. */
interface Answers {
  policy: AppReleasePolicy | null;
  reinstall: ReinstallInfo | null;
}

/**
 * Updates of the installed app. A new version needs a new package, from the app store that installed this one or else
 * by download; a bundle over the air only mends the version that runs.
 */
export class NativeUpdateCoordinator {
  readonly #listeners = new Set<(info: UpdateCheckResult) => void>();
  #asking: Promise<Answers> | null = null;
  #answeredAt = 0;
  #hasBundle = false;
  #info: UpdateCheckResult = {
    currentVersion: getVersionInfo().version,
    latestVersion: getVersionInfo().version,
    updateAvailable: false,
    forceUpdate: false,
  };

  startBackgroundChecks(): () => void {
    const timer = setInterval(() => void this.checkForUpdate(true), CHECK_INTERVAL_MS);
    const stops = [
      () => clearInterval(timer),
      subscribeToAppState((state) => {
        if (state === 'active') void this.checkForUpdate();
      }),
      apkUpdateService.subscribeDownloadStatus((status) => this.#followDownload(status)),
      updateService.onUpdateAvailable(() => {
        this.#hasBundle = true;
        this.#publish({ updateAvailable: true });
      }),
      updateService.startBackgroundUpdateCheck(),
    ];
    void this.#removeSpentPackages();
    return () => {
      for (const stop of stops) stop();
    };
  }

  /** Without `force`, a recent answer stands. */
  async checkForUpdate(force = false): Promise<UpdateCheckResult> {
    if (force || Date.now() - this.#answeredAt >= CHECK_INTERVAL_MS) await this.#ask();
    return this.#info;
  }

  onUpdateAvailable(listener: (info: UpdateCheckResult) => void): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  /** Rejects with words for the person. */
  async applyUpdate({ requiredUpdate, onProgress }: ApplyUpdateOptions = {}): Promise<void> {
    const { policy, reinstall } = await this.#ask();
    // This very answer has taken the gate away, and with it the screen that would show the update.
    if (requiredUpdate && policy && !policy.forceUpdate) return;
    // Only a required update may end an open sale.
    if (blocksUpdate() && !this.#info.forceUpdate) throw new Error(`${FINISH_SALE_TITLE}. ${OPEN_SALE_TEXT}`);
    if (!reinstall) throw new Error(TOO_SLOW);
    if (reinstall.reinstallRequired) return replacePackage(reinstall, onProgress);
    if (await isBundleWaiting()) return reloadWithBundle(this.#info.forceUpdate);
    throw new Error(policy && !policy.updateAvailable ? 'No update is available right now.' : NO_ANSWER);
  }

  /** The gate, the notice and the drawer ask when they appear: one answer serves them. */
  #ask(): Promise<Answers> {
    this.#asking ??= this.#askServer().finally(() => {
      this.#asking = null;
    });
    return this.#asking;
  }

  async #askServer(): Promise<Answers> {
    const [policy, reinstall] = await Promise.all([
      withTimeout(updateService.checkReleasePolicy(), 'Release policy'),
      withTimeout(updateService.checkForReinstall(), 'Reinstall check'),
    ]);
    // Without an answer nothing new is known: going offline is no way past a required update.
    if (policy) {
      // A download that outlived the gate would sign out a person who is selling again.
      if (this.#info.forceUpdate && !policy.forceUpdate) void apkUpdateService.cancelDownload();
      this.#answeredAt = Date.now();
      this.#publish({
        latestVersion: policy.latestVersion,
        releaseNotes: policy.releaseNotes || reinstall?.releaseNotes,
        forceUpdate: policy.forceUpdate,
        updateAvailable: policy.updateAvailable || Boolean(reinstall?.reinstallRequired) || this.#hasBundle,
      });
    }
    return { policy, reinstall };
  }

  /** An install ends the process, so its files are left for the next start. Half a package that is still due stays. */
  async #removeSpentPackages(): Promise<void> {
    const { policy, reinstall } = await this.#ask();
    if (policy && !policy.updateAvailable && reinstall?.reinstallRequired === false) {
      await apkUpdateService.cleanupCache();
    }
  }

  #followDownload(status: ApkDownloadStatus): void {
    const phase = isDownloadUnderWay(status.phase) ? 'downloading' : status.phase;
    const downloadPercent = phase === 'downloading' ? Math.round((status.progress?.progress ?? 0) * 100) : undefined;
    const isNews = phase !== this.#info.phase || downloadPercent !== this.#info.downloadPercent;
    if (isNews) this.#publish({ phase, downloadPercent });
  }

  #publish(news: Partial<UpdateCheckResult>): void {
    this.#info = { ...this.#info, ...news };
    for (const listener of [...this.#listeners]) listener(this.#info);
  }
}

async function replacePackage(release: ReinstallInfo, onProgress: ApplyUpdateOptions['onProgress']): Promise<void> {
  // A store signs its packages itself, and Android puts no other in their place.
  const { deepLink } = await updateService.getStoreUpdateUrl();
  if (deepLink && (await updateService.openStoreUpdatePage())) return;

  if (apkUpdateService.isSupported()) {
    // A caller that shows no progress would leave the person selling until the sign-out comes.
    if (!onProgress) return apkUpdateService.promptAndUpdate(release);
    const result = await apkUpdateService.downloadAndInstall(release, onProgress);
    if (result.success) return;
    if (!isPackageMissing(result.error)) throw new Error(result.error);
  }
  // Opening a page signs the person out, and only one that the build names is sure to be there.
  if (!DOWNLOAD_PAGE_URL) throw new Error(NOT_THERE_YET);
  await updateService.openDownloadPage(true);
  throw new Error(OPENED_PAGE);
}

/** Asked first, because fetching a bundle signs out whether there is one or not. */
async function isBundleWaiting(): Promise<boolean> {
  const check = await withTimeout(updateService.checkForUpdates(), 'Bundle check');
  return check?.updateAvailable ?? false;
}

async function reloadWithBundle(isRequired: boolean): Promise<void> {
  const download = await withTimeout(updateService.downloadAndInstallUpdate({ isRequired }), 'Bundle download');
  if (!download) throw new Error(TOO_SLOW);
  if (!download.success) throw new Error(download.error);
  await updateService.reloadApp();
}

export const nativeUpdateCoordinator = new NativeUpdateCoordinator();
