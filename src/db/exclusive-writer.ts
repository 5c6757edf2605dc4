import { fileHeldElsewhere, holdFileAcrossTabs } from './driver/cross-tab';

/**
 * The lock that keeps everybody else away from the database while schema work, a restore or a recovery runs.
 * Holders get it strictly in the order they asked. A hung holder can be ended by force; what it releases later
 * then changes nothing.
 */

let depth = 0;
let heldSince = 0;
let generation = 0;
let tail: Promise<void> = Promise.resolve();
let waiters = 0;
let settleHolder: (() => void) | null = null;

export async function acquireExclusiveWriter(): Promise<() => void> {
  const earlier = tail;
  const leaveQueue = joinQueue();
  await earlier;
  const giveBackFile = await holdFileAcrossTabs().catch((error) => {
    leaveQueue();
    throw error;
  });
  let isSettled = false;
  const settle = () => {
    // After a forced release the file may be somebody else's already.
    if (isSettled) return;
    isSettled = true;
    giveBackFile();
    leaveQueue();
  };

  generation += 1;
  const granted = generation;
  settleHolder = settle;
  beginExclusiveDbAccess();

  let released = false;
  return () => {
    if (released) return;
    released = true;
    if (generation === granted) {
      endExclusiveDbAccess();
      settleHolder = null;
    }
    settle();
  };
}

/** Counts as a waiter from now on, until the returned function is called, once. */
function joinQueue(): () => void {
  let complete = () => {};
  tail = new Promise<void>((resolve) => {
    complete = resolve;
  });
  waiters += 1;
  return () => {
    waiters = Math.max(0, waiters - 1);
    complete();
  };
}

export function beginExclusiveDbAccess(): void {
  if (depth === 0) heldSince = Date.now();
  depth += 1;
}

export function endExclusiveDbAccess(): void {
  depth = Math.max(0, depth - 1);
  if (depth === 0) heldSince = 0;
}

export function isExclusiveDbAccessActive(): boolean {
  return depth > 0;
}

/** True from the moment somebody asks for the lock, here or in another tab, until the last one is done with it. */
export function isExclusiveWriterWanted(): boolean {
  return waiters > 0 || fileHeldElsewhere() !== null;
}

export function exclusiveHeldMs(): number {
  return depth === 0 || heldSince === 0 ? 0 : Date.now() - heldSince;
}

export async function waitForExclusiveWriterIdle(): Promise<void> {
  while (isExclusiveWriterWanted()) await (waiters > 0 ? tail : fileHeldElsewhere());
}

/** Forgets the hold but leaves the queue as it is. */
export function forceEndExclusiveDbAccess(reason: string): void {
  if (depth === 0 && !settleHolder) return;
  clearHold(reason);
}

/** Ends the current hold and lets the next one in. */
export function forceReleaseExclusiveWriter(reason: string): void {
  generation += 1;
  if (depth > 0 || settleHolder) clearHold(reason);
  const settle = settleHolder;
  settleHolder = null;
  settle?.();
}

function clearHold(reason: string): void {
  console.warn('[DB] Force-clear exclusive access', { reason, heldMs: exclusiveHeldMs(), depth });
  depth = 0;
  heldSince = 0;
}
