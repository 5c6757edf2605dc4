/** Animations and gestures last a few frames; after this the work is done in any case. */
const LONGEST_WAIT_MS = 300;

/** Runs the work once the thread has a free moment: after the animation under way. Safari has no such call. */
export function whenIdle(work: () => void): void {
  if (typeof requestIdleCallback === 'function') requestIdleCallback(work, { timeout: LONGEST_WAIT_MS });
  else setTimeout(work, 0);
}
