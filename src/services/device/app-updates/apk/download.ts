import { throwIfAborted } from '@/lib/async/abort';
import { messageOr } from '@/lib/values/error-message';
import type { AndroidPackages } from '@/platform/app/android-package';
import { type AppVisibility, currentAppState, subscribeToAppState } from '@/platform/app/app-state';
import type { ApkDownloadProgress, ApkDownloadStatus } from '@/stores/apk-download-store';
import { resolveDirectApkUrl } from './direct-url';
import { CORRUPT_APK_USER_MESSAGE, DOWNLOAD_CANCELLED, type Failure, failure, refusalStatus } from './failures';
import { discardDownloadedApk, isUsableApk, prepareDownloadFile } from './package-files';
import type { ActiveDownload } from './resume-rules';
import { clearResumeSnapshot, queueResumeSnapshot } from './resume-snapshots';

export type DownloadResult = { success: true; filePath: string } | Failure;
export type ProgressListener = (progress: ApkDownloadProgress) => void;

const SNAPSHOT_INTERVAL_MS = 2000;
const RANGE_NOT_SATISFIABLE = 416;

interface Surroundings {
  device: AndroidPackages;
  /** Settles when the download before this one has let go of the files. */
  filesAreFree: Promise<unknown>;
  onStatus(news: Partial<ApkDownloadStatus>): void;
  onProgress?: ProgressListener;
}

/**
 * One download of a package, from its link to a checked file. It runs in stretches: leaving the foreground ends one,
 * and coming back begins the next where the file ends. Once cancelled it reports and stores nothing more.
 */
export class ApkDownload {
  /** Never rejects. */
  readonly outcome: Promise<DownloadResult>;
  /** From the first request for the package's bytes to the last of them, pauses included. */
  isTransferring = false;

  readonly #active: ActiveDownload;
  readonly #around: Surroundings;
  readonly #cancellation = new AbortController();
  #stretch: AbortController | null = null;
  #isPaused = false;
  #wake = () => {};
  #expectedSize = 0;
  #lastResumeSnapshotWriteAt = 0;

  constructor(active: ActiveDownload, around: Surroundings) {
    this.#active = { ...active };
    this.#around = around;
    this.outcome = this.#run();
  }

  resume(): void {
    if (!this.#isPaused) return;
    this.#isPaused = false;
    this.#wake();
  }

  /** Resolves when nothing of the download is left on the device. */
  async cancel(): Promise<void> {
    this.#cancellation.abort();
    this.#stretch?.abort();
    this.#wake();
    await this.outcome;
    await discardDownloadedApk(this.#around.device, this.#active.channel, 'Failed to remove cancelled APK file');
  }

  async #run(): Promise<DownloadResult> {
    const { signal } = this.#cancellation;
    try {
      await this.#around.filesAreFree;
      this.#active.url = await resolveDirectApkUrl(this.#active.url, undefined, signal);
      throwIfAborted(signal);
      await this.#transferFrom(await prepareDownloadFile(this.#around.device, this.#active));
      const result = await this.#assertUsableDownloadedApk();
      throwIfAborted(signal);
      return result;
    } catch (error) {
      if (signal.aborted) return failure(DOWNLOAD_CANCELLED);
      console.error('[ApkUpdateService] Download error:', error);
      return failure(messageOr(error, 'Download failed'));
    }
  }

  async #transferFrom(keptBytes: number): Promise<void> {
    const unsubscribe = subscribeToAppState((state) => this.#handleAppStateChange(state));
    this.isTransferring = true;
    try {
      if (currentAppState() !== 'active') this.#startPauseForInterruption();
      let offset = keptBytes;
      while (true) {
        await this.#waitWhilePaused();
        if (await this.#transferStretch(offset)) return;
        offset = await this.#bytesInFile();
      }
    } finally {
      this.isTransferring = false;
      unsubscribe();
    }
  }

  async #waitWhilePaused(): Promise<void> {
    const { signal } = this.#cancellation;
    while (this.#isPaused && !signal.aborted) {
      await new Promise<void>((resolve) => {
        this.#wake = resolve;
      });
    }
    throwIfAborted(signal);
  }

  /** True when the file is whole, false when the download is to go on later. */
  async #transferStretch(offset: number): Promise<boolean> {
    // A pause or a cancel may have come while this call waited for its turn.
    if (this.#isPaused || this.#cancellation.signal.aborted) return false;
    this.#stretch = new AbortController();
    const { signal } = this.#stretch;
    const { url, filePath: path } = this.#active;
    this.#report({ phase: 'downloading' });
    try {
      const onProgress = (total: number, written: number) => this.#emitDownloadProgress(total, written);
      const isWhole = await this.#around.device.transfer({ url, path, offset, signal, onProgress });
      if (!isWhole && !signal.aborted) throw new Error('Download failed - no file returned');
      return isWhole;
    } catch (error) {
      // Stopped after its last byte: the server has nothing beyond that, now or at any later try.
      if (offset > 0 && refusalStatus(error) === RANGE_NOT_SATISFIABLE) return true;
      // Android cuts the connections of an application that nobody sees, sometimes before it says so.
      if (currentAppState() !== 'active') this.#startPauseForInterruption();
      if (signal.aborted) return false;
      throw error;
    } finally {
      this.#stretch = null;
      await this.#saveSnapshot(await this.#bytesInFile());
    }
  }

  #handleAppStateChange(state: AppVisibility): void {
    if (state === 'active') this.resume();
    else this.#startPauseForInterruption();
  }

  #startPauseForInterruption(): void {
    this.#isPaused = true;
    this.#stretch?.abort();
    this.#report({ phase: 'paused' });
  }

  #emitDownloadProgress(totalBytes: number, downloadedBytes: number): void {
    if (this.#cancellation.signal.aborted) return;
    const fraction = totalBytes > 0 ? Math.min(1, Math.max(0, downloadedBytes / totalBytes)) : 0;
    const progress = { totalBytes, downloadedBytes, progress: fraction };
    this.#expectedSize = totalBytes;
    this.#report({ progress });
    try {
      this.#around.onProgress?.(progress);
    } catch (error) {
      console.warn('[ApkUpdateService] Download progress listener failed', error);
    }
    if (downloadedBytes > 0 && Date.now() - this.#lastResumeSnapshotWriteAt >= SNAPSHOT_INTERVAL_MS) {
      this.#lastResumeSnapshotWriteAt = Date.now();
      void this.#saveSnapshot(downloadedBytes);
    }
  }

  async #assertUsableDownloadedApk(): Promise<DownloadResult> {
    const { device } = this.#around;
    const { filePath, channel } = this.#active;
    if ((await device.size(filePath)) === null) return failure('Downloaded file not found');
    if (!(await isUsableApk(device, filePath, this.#expectedSize))) {
      await discardDownloadedApk(device, channel, 'Failed to discard corrupt APK');
      return failure(CORRUPT_APK_USER_MESSAGE);
    }
    await clearResumeSnapshot(channel);
    console.info('[ApkUpdateService] APK downloaded successfully:', filePath);
    return { success: true, filePath };
  }

  async #bytesInFile(): Promise<number> {
    return (await this.#around.device.size(this.#active.filePath).catch(() => null)) ?? 0;
  }

  async #saveSnapshot(bytes: number): Promise<void> {
    if (!this.#cancellation.signal.aborted) await queueResumeSnapshot(this.#active, bytes);
  }

  #report(news: Partial<ApkDownloadStatus>): void {
    if (!this.#cancellation.signal.aborted) this.#around.onStatus(news);
  }
}
