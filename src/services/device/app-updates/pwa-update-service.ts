import { APP_VERSION } from '@/constants/version';
import { fetchNewRelease, followReleases, keepForOffline } from '@/platform/app/service-worker';
import { type AuthStore, useAuthStore } from '@/stores/auth-store';
import { blocksUpdate, FINISH_SALE_TITLE, OPEN_SALE_TEXT } from './open-sale';
import { fetchAppReleasePolicy } from './release-policy';
import type { UpdateCheckResult } from './types';

const NOT_THERE_YET = 'The new version has not reached this device yet. Check your connection and try again.';

/** Somebody who has just signed in gets an outlet's data within this time, or none is to come. */
const LONGEST_DOWNLOAD_MS = 120_000;

/** Once an outlet is open, its data is here. Or nobody has signed in for a while. */
function firstDownloadIsOver(): Promise<void> {
  const isOutletOpen = ({ isAuthenticated, selectedStore }: AuthStore) => isAuthenticated && selectedStore !== null;
  return new Promise((resolve) => {
    let timer = setTimeout(resolve, LONGEST_DOWNLOAD_MS);
    const look = (now: AuthStore, before: AuthStore) => {
      if (isOutletOpen(now)) resolve();
      if (now.isAuthenticated === before.isAuthenticated) return;
      clearTimeout(timer);
      timer = setTimeout(resolve, LONGEST_DOWNLOAD_MS);
    };
    useAuthStore.subscribe(look);
    look(useAuthStore.getState(), useAuthStore.getState());
  });
}

/**
 * Updates of the application in a browser. A new release comes by itself and whole; pages that are open go on with the
 * one they have until they are loaded anew.
 */
export class PWAUpdateService {
  readonly #listeners = new Set<(info: UpdateCheckResult) => void>();
  #check: Promise<UpdateCheckResult> | null = null;
  #isReady = false;
  #info: UpdateCheckResult = {
    currentVersion: APP_VERSION,
    latestVersion: APP_VERSION,
    updateAvailable: false,
    forceUpdate: false,
  };

  initialize(): void {
    void firstDownloadIsOver().then(keepForOffline);
    followReleases(() => {
      this.#isReady = true;
      this.#publish({ updateAvailable: true });
    });
  }

  /** The gate, the notice and the drawer ask when they appear: one answer serves them. */
  checkForUpdate(): Promise<UpdateCheckResult> {
    this.#check ??= this.#askServer().finally(() => {
      this.#check = null;
    });
    return this.#check;
  }

  async #askServer(): Promise<UpdateCheckResult> {
    // Not awaited: the release tells when it has arrived.
    void fetchNewRelease();
    const policy = await fetchAppReleasePolicy();
    // Without an answer nothing new is known: whoever was told of an update keeps it.
    if (!policy) return this.#info;
    const { forceUpdate, latestVersion, releaseNotes } = policy;
    return this.#publish({
      latestVersion,
      forceUpdate,
      releaseNotes,
      // A version that no browser can fetch yet is no offer; a required one must be told all the same.
      updateAvailable: this.#isReady || forceUpdate,
    });
  }

  /** Rejects with words for the person when the new version can't be had yet. Before the session is given up for it. */
  async prepareUpdate(): Promise<void> {
    // Only a required update may end an open sale.
    if (blocksUpdate() && !this.#info.forceUpdate) throw new Error(`${FINISH_SALE_TITLE}. ${OPEN_SALE_TEXT}`);
    if (this.#isReady || !this.isUpdateAvailable()) return;
    if (!(await fetchNewRelease())) throw new Error(NOT_THERE_YET);
  }

  async applyUpdate(): Promise<void> {
    if (this.isUpdateAvailable()) globalThis.location.reload();
  }

  onUpdateAvailable(listener: (info: UpdateCheckResult) => void): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  isUpdateAvailable(): boolean {
    return this.#info.updateAvailable;
  }

  getLatestVersion(): string {
    return this.#info.latestVersion;
  }

  #publish(news: Partial<UpdateCheckResult>): UpdateCheckResult {
    this.#info = { ...this.#info, ...news };
    for (const listener of [...this.#listeners]) listener(this.#info);
    return this.#info;
  }
}

export const pwaUpdateService = new PWAUpdateService();
