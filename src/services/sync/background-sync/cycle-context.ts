import type { SyncTrigger } from '@/lib/sync/cycle/cycle-result';
import type { CycleToken } from '@/lib/sync/cycle/cycle-watchdog';

/** Who is signed in and which outlet syncs. Ids are in the form in which they are compared. */
export interface ActiveSessionContext {
  readonly userId: string | null;
  /** Null while no outlet is open, or while the session's token names another one than the till. */
  readonly storeId: string | null;
  /** When the session's token was issued, in milliseconds. */
  readonly tokenIat: number | null;
}

/** What every step of one sync cycle is given. It never changes during the cycle. */
export interface SyncCycleContext {
  readonly trigger: SyncTrigger;
  /** A person asked for this cycle and waits for it. */
  readonly userRequested: boolean;
  /** The session as the cycle began. Only the rows of its outlet are sent, and only while it stays open. */
  readonly session: ActiveSessionContext;
  /**
   * Fires when the cycle was given up. The next one may run by then: after every wait a step looks here before it writes
   * or sends anything more.
   */
  readonly signal: AbortSignal;
  /** Tells this cycle from one that was given up and still winds down. */
  readonly token: CycleToken;
}

/** For steps that also run outside a cycle. */
export type CycleGuard = Partial<Pick<SyncCycleContext, 'signal' | 'token'>>;

export const CYCLE_ABORTED_MESSAGE = 'Sync cycle aborted';
