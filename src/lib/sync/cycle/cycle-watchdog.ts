/** Marks one run of a sync cycle. It has no content: two tokens are never equal. */
export type CycleToken = symbol;

/**
 * Cycles whose work has not ended yet. One that the watchdog gave up on stays in here until its last step is done, since
 * it may still be sending the outbox rows that it took.
 */
const unsettled = new Set<CycleToken>();

export function beginUnsettledCycle(): CycleToken {
  const token: CycleToken = Symbol('sync cycle');
  unsettled.add(token);
  return token;
}

export function endUnsettledCycle(token: CycleToken): void {
  unsettled.delete(token);
}

/** True while a cycle other than the given one may still be at work. */
export function hasUnsettledCycleOtherThan(token?: CycleToken | null): boolean {
  return [...unsettled].some((other) => other !== token);
}

export class CycleWatchdogError extends Error {
  override name = 'CycleWatchdogError';

  constructor(readonly timeoutMs: number) {
    super(`Sync cycle watchdog timed out after ${timeoutMs}ms`);
  }
}

/** Settles as the cycle does, or fails when that takes too long; the cycle is then told to stop. */
export async function withCycleWatchdog<T>(
  cycle: Promise<T>,
  timeoutMs: number,
  controller?: Pick<AbortController, 'abort'>,
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const watchdog = new Promise<never>((_settle, fail) => {
    timer = setTimeout(() => {
      try {
        controller?.abort();
      } catch {
        // A listener of the signal failed. The cycle counts as given up all the same.
      }
      fail(new CycleWatchdogError(timeoutMs));
    }, timeoutMs);
  });
  try {
    return await Promise.race([cycle, watchdog]);
  } finally {
    clearTimeout(timer);
  }
}
