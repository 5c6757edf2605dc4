import { type AndroidPackages, androidPackages } from '@/platform/app/android-package';
import { type ApkDownloadPhase, type ApkDownloadStatus, useApkDownloadStore } from '@/stores/apk-download-store';
import { ApkDownload, type DownloadResult, type ProgressListener } from './download';
import { failure } from './failures';
import { discardDownloadedApk, getApkPath, STAGING_NAME } from './package-files';
import { type ActiveDownload, normalizeTargetVersion } from './resume-rules';

const FILE_NAMES = ['production', 'preview', 'development', STAGING_NAME];

const setStatus = (news: Partial<ApkDownloadStatus>) => useApkDownloadStore.setState(news);

/** Lets one download run at a time, and tells how it stands. */
export class ApkDownloader {
  #download: ApkDownload | null = null;
  /** A cancel or a clean-up that is still removing files. The next download begins after it. */
  #tidying: Promise<unknown> = Promise.resolve();

  isSupported(): boolean {
    return androidPackages !== null;
  }

  getDownloadPhase(): ApkDownloadPhase {
    return useApkDownloadStore.getState().phase;
  }

  subscribeDownloadStatus(listener: (status: ApkDownloadStatus) => void): () => void {
    return useApkDownloadStore.subscribe((status) => {
      try {
        listener(status);
      } catch (error) {
        console.warn('[ApkUpdateService] Download status listener failed', error);
      }
    });
  }

  /** Succeeds only with a file that has passed the check. Goes on with what an earlier try of this version left. */
  async downloadApk(
    url: string,
    channel: string,
    onProgress?: ProgressListener,
    targetVersion?: string,
  ): Promise<DownloadResult> {
    if (!androidPackages) return failure('APK updates only supported on Android');
    if (this.#download) return this.joinActiveDownload();
    const filePath = getApkPath(androidPackages, channel);
    if (!filePath) {
      setStatus({ phase: 'error', progress: null });
      return failure('APK storage is unavailable');
    }
    const active = { url, channel, targetVersion: normalizeTargetVersion(targetVersion), filePath };
    return this.#run(androidPackages, active, onProgress);
  }

  async #run(device: AndroidPackages, active: ActiveDownload, onProgress?: ProgressListener): Promise<DownloadResult> {
    const download = new ApkDownload(active, { device, filesAreFree: this.#tidying, onStatus: setStatus, onProgress });
    this.#download = download;
    setStatus({ phase: 'downloading', progress: null });
    const result = await download.outcome;
    // After a cancel the status is no longer this download's to set.
    if (this.#download === download) {
      this.#download = null;
      setStatus({ phase: result.success ? 'idle' : 'error' });
    }
    return result;
  }

  async joinActiveDownload(): Promise<DownloadResult> {
    if (!this.#download?.isTransferring) return failure('Download already in progress');
    this.#download.resume();
    return this.#download.outcome;
  }

  async cancelDownload(): Promise<void> {
    if (this.#download) this.#tidying = this.#download.cancel();
    this.#download = null;
    setStatus({ phase: 'idle', progress: null });
    await this.#tidying;
  }

  /** Removes every package, whole or not. A download under way needs its file, so then nothing is removed. */
  async cleanupCache(): Promise<void> {
    const device = androidPackages;
    if (!device || this.#download) return;
    this.#tidying = this.#tidying.then(() => Promise.all(FILE_NAMES.map((name) => discardDownloadedApk(device, name))));
    await this.#tidying;
  }
}
