import { isExclusiveWriterWanted, waitForExclusiveWriterIdle } from './exclusive-writer';

/**
 * The order in which work gets the one database connection to itself. A turn is not yet a transaction: while a turn
 * waits for the exclusive writer it has written nothing.
 */

/** Names a running turn, or a part of it. Handed to nested work, so that it runs on the turn and doesn't queue behind it. */
export interface QueueToken {
  readonly label: string;
  /** The token of the work this one runs inside of; null for the turn itself. */
  readonly parent: QueueToken | null;
}

/** Maintenance waits until nobody else does. */
export type DbLane = 'ui' | 'maintenance';

interface Waiting {
  token: QueueToken;
  start: () => void;
}

const SLOW_TURN_MS = 5000;

const waiting: Record<DbLane, Waiting[]> = { ui: [], maintenance: [] };
let running: QueueToken | null = null;
let writes = 0;
let wakeIdleWaiters: (() => void)[] = [];

export const dbQueue = {
  isOnQueueTurn(token: QueueToken | null | undefined): boolean {
    let turn = token ?? null;
    while (turn?.parent) turn = turn.parent;
    return turn !== null && turn === running;
  },
};

/** Runs the work when its turn comes. The next turn starts when the work has settled, whatever its outcome. */
export async function runTurn<T>(lane: DbLane, label: string, work: (token: QueueToken) => Promise<T>): Promise<T> {
  const token: QueueToken = { label, parent: null };
  if (running) await waitForTurn(lane, token, running);
  else running = token;
  try {
    return await work(token);
  } finally {
    // The next turn is marked as running at once, so that nobody slips in before it wakes.
    const next = waiting.ui.shift() ?? waiting.maintenance.shift() ?? null;
    running = next?.token ?? null;
    next?.start();
  }
}

async function waitForTurn(lane: DbLane, token: QueueToken, ahead: QueueToken): Promise<void> {
  const slow = setTimeout(() => {
    const hint = 'If it is part of that work, it needs its token.';
    console.warn(`[DB] "${token.label}" is still waiting for the turn of "${ahead.label}" to end. ${hint}`);
  }, SLOW_TURN_MS);
  await new Promise<void>((start) => waiting[lane].push({ token, start }));
  clearTimeout(slow);
}

/**
 * Marks a write as under way while the work runs. It starts only when no exclusive writer holds the database or waits
 * for it, and an exclusive writer lets a write that has started come to its end.
 */
export async function runWrite<T>(work: () => Promise<T>): Promise<T> {
  // A write under way at this point is the one this belongs to: the exclusive writer is waiting for it, not before it.
  while (writes === 0 && isExclusiveWriterWanted()) await waitForExclusiveWriterIdle();
  beginWrite();
  try {
    return await work();
  } finally {
    endWrite();
  }
}

export function beginWrite(): void {
  writes += 1;
}

export function endWrite(): void {
  writes = Math.max(0, writes - 1);
  if (writes > 0) return;
  const wake = wakeIdleWaiters;
  wakeIdleWaiters = [];
  for (const resolve of wake) resolve();
}

export function isWriteInFlight(): boolean {
  return writes > 0;
}

export async function waitForWritesToEnd(): Promise<void> {
  while (writes > 0) await new Promise<void>((resolve) => wakeIdleWaiters.push(resolve));
}
