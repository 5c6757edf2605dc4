/*
 * Keeps a promise for each caller that waits for the installer, passes progress on to them, and
 * settles them together or one by one when their time is up.
 */
import type { ApplyUpdateOptions } from './types';

const WAIT_LIMIT_MS = 900_000;
const TOO_LONG = 'The update is taking too long. Check your connection and tap Update now again.';

interface DownloadWaiter extends Pick<ApplyUpdateOptions, 'onProgress'> {
  settle(failure?: string): void;
}

/** Those who asked for an update before the desktop shell had its installer. */
export class DownloadWaiters {
  readonly #waiters = new Set<DownloadWaiter>();

  wait(onProgress: DownloadWaiter['onProgress']): Promise<void> {
    return new Promise((resolve, reject) => {
      // The timer names the waiter before its declaration, which works because the callback runs
      // only later.
      const timer = setTimeout(() => waiter.settle(TOO_LONG), WAIT_LIMIT_MS);
      const waiter: DownloadWaiter = {
        onProgress,
        settle: (failure) => {
          clearTimeout(timer);
          // A Set allows the entry being visited to be deleted, which resolveAll and rejectAll
          // rely on while they loop.
          this.#waiters.delete(waiter);
          if (failure) reject(new Error(failure));
          else resolve();
        },
      };
      this.#waiters.add(waiter);
    });
  }

  report(progress: number): void {
    for (const waiter of this.#waiters) waiter.onProgress?.({ progress });
  }

  resolveAll(): void {
    this.report(1);
    for (const waiter of this.#waiters) waiter.settle();
  }

  rejectAll(failure: string): void {
    for (const waiter of this.#waiters) waiter.settle(failure);
  }
}
