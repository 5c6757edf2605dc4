/** The last work for each name in this process. */
const tails = new Map<string, Promise<unknown>>();

/**
 * Runs the work while no other tab of this browser profile holds the same lock. Where browsers' locks don't exist
 * there are no other tabs either, and only this process waits for itself.
 */
export function withWebLock<T>(name: string, work: () => Promise<T>): Promise<T> {
  const locks = typeof navigator === 'undefined' ? undefined : navigator.locks;
  if (locks) return locks.request(name, work);

  const run = (tails.get(name) ?? Promise.resolve()).then(work, work);
  tails.set(name, run);
  return run;
}
