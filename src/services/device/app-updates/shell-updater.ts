import type { ElectronUpdateStatus } from '@/platform/app/electron-api';
import { getElectronApi } from '@/platform/app/runtime';
import { DownloadWaiters } from './download-waiters';
import type { ApplyUpdateOptions, UpdatePhase } from './types';

const CHECKING_LIMIT_SECONDS = 40;
const PROGRESS_SPACING_MS = 250;
const NEARLY_DONE_PERCENT = 99.5;

const NO_INSTALLER = 'No installer update was found. Try again or reinstall from the download page.';
const CHECK_TIMED_OUT = 'Update check timed out. Check your connection and tap Update now again.';
const CANNOT_INSTALL = 'Could not install the update. Restart the app and try again.';

/** The desktop shell's own updater, as far as its reports tell. It finds, downloads and runs the installer. */
export class ShellUpdater {
  /** A failure leaves it "idle": the update can be asked for again. */
  phase: Exclude<UpdatePhase, 'error'> = 'idle';
  version?: string;
  releaseNotes?: string;
  downloadPercent = 0;

  /** Stays true while later checks come and go. */
  #isDownloaded = false;
  #lastError: string | null = null;
  #lastProgressAt = 0;
  #checkingGuard?: ReturnType<typeof setTimeout>;
  readonly #waiters = new DownloadWaiters();

  /** Calls back whenever there is something new to show, until the returned function runs. */
  follow(onChange: () => void): () => void {
    const unsubscribe = getElectronApi()?.onUpdateStatus?.((report) => {
      const isNews = this.#takeReport(report);
      clearTimeout(this.#checkingGuard);
      if (this.phase === 'checking') this.#guardChecking(onChange);
      if (isNews) onChange();
    });
    return () => {
      clearTimeout(this.#checkingGuard);
      unsubscribe?.();
    };
  }

  /** What comes of it arrives as reports. */
  startCheck(): void {
    getElectronApi()
      ?.checkForUpdates?.()
      .catch(() => {});
  }

  /** True once an installer is ready; false when the shell has none and finds none. */
  async getInstaller({ onProgress }: ApplyUpdateOptions): Promise<boolean> {
    if (!this.#isDownloaded && !this.#isAtWork() && !(await this.#findInstaller(onProgress))) return false;
    await this.#waitForDownloaded(onProgress);
    return true;
  }

  async install(onRestart = () => {}): Promise<void> {
    const bridge = getElectronApi();
    if (!bridge?.installUpdate) throw new Error(CANNOT_INSTALL);
    onRestart();
    await bridge.installUpdate();
  }

  #isAtWork(): boolean {
    return this.phase === 'checking' || this.phase === 'available' || this.phase === 'downloading';
  }

  async #findInstaller(onProgress: ApplyUpdateOptions['onProgress']): Promise<boolean> {
    const bridge = getElectronApi();
    if (!bridge?.checkForUpdates) return false;
    onProgress?.({ progress: 0 });
    const { ok } = await bridge.checkForUpdates();
    if (this.#isDownloaded) return true;
    if (!ok && this.#lastError) throw new Error(this.#lastError);
    return ok && this.#isAtWork();
  }

  async #waitForDownloaded(onProgress: ApplyUpdateOptions['onProgress']): Promise<void> {
    if (this.#isDownloaded) return onProgress?.({ progress: 1 });
    onProgress?.({ progress: this.phase === 'downloading' ? this.downloadPercent / 100 : 0 });
    await this.#waiters.wait(onProgress);
  }

  /** True when the report is worth showing. */
  #takeReport({ status, version, releaseNotes, percent, error }: ElectronUpdateStatus): boolean {
    if (version) this.version = version;
    if (releaseNotes) this.releaseNotes = String(releaseNotes);
    switch (status) {
      case 'checking':
      case 'available':
        this.phase = status;
        return true;
      case 'downloading':
        this.phase = status;
        return percent === undefined || !Number.isFinite(percent) || this.#takeProgress(percent);
      case 'downloaded':
        this.phase = status;
        this.#isDownloaded = true;
        this.#lastError = null;
        this.downloadPercent = 100;
        this.#waiters.resolveAll();
        return true;
      case 'error':
        this.#lastError = typeof error === 'string' && error.trim() ? error : 'Update download failed';
        this.#giveUp(this.#lastError);
        return true;
      case 'not-available':
        this.#giveUp(NO_INSTALLER);
        return true;
      default:
        // A shell that is newer than this page.
        return false;
    }
  }

  /** Whoever waits hears of every step; the screens are spared most of them. */
  #takeProgress(percent: number): boolean {
    this.downloadPercent = Math.min(100, Math.max(0, percent));
    this.#waiters.report(this.downloadPercent / 100);
    const now = Date.now();
    if (now - this.#lastProgressAt < PROGRESS_SPACING_MS && percent < NEARLY_DONE_PERCENT) return false;
    this.#lastProgressAt = now;
    return true;
  }

  /** On a bad line the shell may never say how its check ended. */
  #guardChecking(onChange: () => void): void {
    this.#checkingGuard = setTimeout(() => {
      console.warn(`[ElectronUpdate] Check timed out after ${CHECKING_LIMIT_SECONDS}s; continuing without update info`);
      this.#giveUp(CHECK_TIMED_OUT);
      onChange();
    }, CHECKING_LIMIT_SECONDS * 1000);
  }

  #giveUp(failure: string): void {
    this.phase = 'idle';
    this.#waiters.rejectAll(failure);
  }
}
