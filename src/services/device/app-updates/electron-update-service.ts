/*
 * Joins two sources into one update result: the shell's updater, which finds and fetches the
 * installer, and the server's release policy, which says what is current and what is required.
 * Shell reports, timers and a return to the window lead to #emitMerged, which refreshes the policy
 * if due, caches the merged result and tells the listeners. applyUpdate waits for the installer
 * and falls back on the download page. initialize must run for the shell's reports to reach
 * listeners, and the function it returns ends that.
 */
import { withTimeoutOr } from '@/db/with-timeout';
import { getClientAppVersion, primeClientAppVersion } from '@/lib/diagnostics/version-label';
import { subscribeToAppState } from '@/platform/app/app-state';
import { isPendingSaleGuardActive } from '@/platform/app/electron-lifecycle';
import { isElectron } from '@/platform/app/runtime';
import { links } from '@/platform/links';
import { backupBeforeApplyUpdate } from './before-update';
import { OPEN_SALE_TEXT } from './open-sale';
import { getDownloadPageUrl } from './release-addresses';
import { type AppReleasePolicy, fetchAppReleasePolicy } from './release-policy';
import { ShellUpdater } from './shell-updater';
import type { ApplyUpdateOptions, UpdateCheckResult } from './types';

const POLICY_CHECK_INTERVAL_MS = 300_000;
const POLICY_LIMIT_SECONDS = 40;
const FIRST_CHECK_DELAY_MS = 3000;

const OPENED_DOWNLOAD_PAGE = 'Opened the download page in your browser. Install the new version, then reopen the app.';

/** Updates inside the desktop shell: what its updater reports, joined with what the server's release policy demands. */
export class ElectronUpdateService {
  readonly #shell = new ShellUpdater();
  readonly #listeners = new Set<(result: UpdateCheckResult) => void>();
  #cachedResult: UpdateCheckResult | null = null;
  #lastPolicy: AppReleasePolicy | null = null;
  /**
   * Zero makes the first check due at once.
   */
  #lastPolicyCheckAt = 0;
  /**
   * Set only while a request is under way; it serves both as the shared answer and as the sign
   * that one is coming.
   */
  #policyFetch: Promise<void> | null = null;

  initialize(): () => void {
    const check = () => void this.checkForUpdate();
    void primeClientAppVersion();
    // Unforced, because a download reports often and must not cause a policy request each time.
    const stopFollowing = this.#shell.follow(() => void this.#emitMerged(false));
    this.#shell.startCheck();
    const stopWatchingPage = subscribeToAppState((state) => state === 'active' && check());
    window.addEventListener('focus', check);
    const regularChecks = setInterval(check, POLICY_CHECK_INTERVAL_MS);
    const firstCheck = setTimeout(() => void this.checkForUpdate(true), FIRST_CHECK_DELAY_MS);
    return () => {
      stopFollowing();
      stopWatchingPage();
      window.removeEventListener('focus', check);
      clearInterval(regularChecks);
      clearTimeout(firstCheck);
    };
  }

  async checkForUpdate(force = false): Promise<UpdateCheckResult> {
    // Focus and return to the foreground may both fire for one switch of windows; within five
    // minutes of the last request they get the cached result.
    if (!force && this.#cachedResult && !this.#isPolicyDue()) return this.#cachedResult;
    this.#shell.startCheck();
    return this.#emitMerged(force);
  }

  /** Whoever comes late is told at once of what is going on. */
  onUpdateAvailable(listener: (result: UpdateCheckResult) => void): () => void {
    this.#listeners.add(listener);
    const result = this.#cachedResult;
    // An idle result without an update is no news, so a new listener isn't called for it.
    if (result && (result.updateAvailable || result.phase !== 'idle')) listener(result);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  getCachedResult(): UpdateCheckResult | null {
    return this.#cachedResult;
  }

  /** Only a required update may end an open sale. */
  assertNoOpenSale(): void {
    // Before the first result nothing is known to be required, so an open sale blocks the update.
    const isBlocked = isElectron() && isPendingSaleGuardActive() && !this.#cachedResult?.forceUpdate;
    if (isBlocked) throw new Error(OPEN_SALE_TEXT);
  }

  async applyUpdate(options: ApplyUpdateOptions = {}): Promise<void> {
    this.assertNoOpenSale();
    if (await this.#shell.getInstaller(options)) {
      // A download takes minutes: somebody may have signed in again and begun to sell.
      this.assertNoOpenSale();
      return this.#shell.install(options.onRestart);
    }
    // Looks at the policy alone, since the merged result may say "available" just because the
    // shell offered something.
    if (this.#lastPolicy?.updateAvailable) {
      await links.open(getDownloadPageUrl(true));
      // Thrown although the page did open: the update isn't done, and the caller gets words to
      // show.
      throw new Error(OPENED_DOWNLOAD_PAGE);
    }
    await this.#emitMerged(true);
  }

  async #emitMerged(force: boolean): Promise<UpdateCheckResult> {
    const currentVersion = await getClientAppVersion();
    // The shell's reports don't queue up behind a server that is slow to answer.
    if (force || (!this.#policyFetch && (!this.#lastPolicy || this.#isPolicyDue()))) {
      // A forced call waits here even if a request is already running, and shares its answer. A
      // shell report in that time goes on with the last policy.
      await this.#refreshPolicy(currentVersion);
    }
    // Read after the awaits, because another report may have replaced the cached result meanwhile.
    const previous = this.#cachedResult;
    const result = mergeResults(this.#lastPolicy, this.#shell, currentVersion);
    this.#cachedResult = result;
    // Loops over a copy: a listener added during the loop is told by onUpdateAvailable already and
    // would otherwise hear the same result twice.
    for (const listener of [...this.#listeners]) listener(result);

    // The shell may install when it quits, unasked. Not for each step of a download: every backup calls the server.
    const isMereProgress = result.phase === 'downloading' && previous?.phase === 'downloading';
    if (result.updateAvailable && !isMereProgress) void backupBeforeApplyUpdate();
    return result;
  }

  #isPolicyDue(): boolean {
    // Counted from when the request was sent, not from its answer: one sent at 0 s that times out
    // at 40 s leaves the next due at 300 s.
    return Date.now() - this.#lastPolicyCheckAt >= POLICY_CHECK_INTERVAL_MS;
  }

  /** The gate, the chip and the drawer ask when they appear: one answer serves them. Without one the last holds. */
  #refreshPolicy(version: string): Promise<void> {
    if (this.#policyFetch) return this.#policyFetch;
    this.#lastPolicyCheckAt = Date.now();
    this.#policyFetch = fetchPolicyWithTimeout(version).then((policy) => {
      // No answer gives null, which leaves a known requirement in force.
      this.#lastPolicy = policy ?? this.#lastPolicy;
      this.#policyFetch = null;
    });
    return this.#policyFetch;
  }
}

async function fetchPolicyWithTimeout(version: string): Promise<AppReleasePolicy | null> {
  // undefined marks the timeout and null an answer without a policy; only the first is logged, and
  // both go out as null.
  const policy = await withTimeoutOr(fetchAppReleasePolicy(version), POLICY_LIMIT_SECONDS * 1000, undefined);
  if (policy === undefined) console.warn(`[ElectronUpdate] Policy fetch timed out after ${POLICY_LIMIT_SECONDS}s`);
  return policy ?? null;
}

/**
 * The policy speaks first and the shell fills the gaps. With no policy, a shell that offers 2.1.0
 * to an app at 2.0.0 gives latestVersion 2.1.0 and updateAvailable true, but forceUpdate false:
 * only the server can require an update.
 */
function mergeResults(policy: AppReleasePolicy | null, shell: ShellUpdater, currentVersion: string): UpdateCheckResult {
  const { phase } = shell;
  const hasInstaller = phase === 'available' || phase === 'downloading' || phase === 'downloaded';
  return {
    currentVersion,
    latestVersion: policy?.latestVersion || shell.version || currentVersion,
    updateAvailable: policy?.updateAvailable || hasInstaller,
    forceUpdate: policy?.forceUpdate ?? false,
    releaseNotes: policy?.releaseNotes || shell.releaseNotes,
    phase,
    downloadPercent: phase === 'downloading' ? shell.downloadPercent : undefined,
  };
}

export const electronUpdateService = new ElectronUpdateService();
