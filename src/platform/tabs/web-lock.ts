/** Set while the browser has this page frozen, and settles when it wakes up. */
let frozen: Promise<void> | null = null;
/** Aborted while it has. */
let awake = new AbortController();

globalThis.document?.addEventListener?.('freeze', () => {
  frozen = new Promise((wake) => {
    const wakeUp = () => {
      frozen = null;
      awake = new AbortController();
      wake();
    };
    document.addEventListener('resume', wakeUp, { once: true });
  });
  awake.abort();
});

/**
 * Runs the work with this lock, and asks for it only while the page is awake: a frozen one still hears of what other
 * tabs do, but would keep the lock that it is given, and all of them would wait for it.
 */
export async function withLockWhileAwake<T>(name: string, mode: LockMode, work: () => T): Promise<Awaited<T>> {
  if (frozen) await frozen;
  const { signal } = awake;
  let isGiven = false;
  const begin = () => {
    isGiven = true;
    return work();
  };
  try {
    return await navigator.locks.request(name, { mode, signal }, begin);
  } catch (error) {
    if (isGiven || !signal.aborted) throw error;
    return withLockWhileAwake(name, mode, work);
  }
}

/** Takes the lock for as long as this page lives. False when another page has it, and doesn't let go within the wait. */
export async function keepWebLock(name: string, waitMs?: number): Promise<boolean> {
  const locks = globalThis.navigator?.locks;
  if (!locks) return true;
  const options = waitMs ? { signal: AbortSignal.timeout(waitMs) } : { ifAvailable: true };
  return new Promise((resolve) => {
    const keep = (lock: Lock | null) => {
      resolve(lock !== null);
      return lock && new Promise(() => {});
    };
    locks.request(name, options, keep).catch(() => resolve(false));
  });
}

/** The last work for each name in this process. */
const tails = new Map<string, Promise<unknown>>();

/**
 * Runs the work while no other tab of this browser profile holds the same lock. Where browsers' locks don't exist
 * there are no other tabs either, and only this process waits for itself.
 */
export function withWebLock<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = typeof navigator === 'undefined' ? undefined : navigator.locks;
  if (locks) return withLockWhileAwake(name, 'exclusive', work);

  const run = (tails.get(name) ?? Promise.resolve()).then(work, work);
  tails.set(name, run);
  return run;
}
