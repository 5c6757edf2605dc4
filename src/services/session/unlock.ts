import { createDbBusyError, isSqliteBusyError, waitForDbTurnSlot, waitForLocalWriteIdle } from '@/db/db-turn';
import { exclusiveHeldMs, forceReleaseExclusiveWriter, isExclusiveDbAccessActive } from '@/db/exclusive-writer';
import type { SyncControl } from '@/db/faults/unbrick-local-sqlite';
import { isSlowServer, withinServerWait } from '@/lib/async/server-or-device';
import { isInEngineWords } from '@/lib/diagnostics/report-failure';
import { messageOr } from '@/lib/values/error-message';
import { authService } from '@/services/access/auth';
import { OfflinePasscodeError } from '@/services/access/offline-passcode';
import { pauseSync, resumeSync } from '@/services/sync/background-sync';
import { recordMeaningfulActivity } from '@/stores/last-activity';
import { useSessionLockStore } from '@/stores/session-lock-store';
import {
  isOutdatedRefusal,
  isOwnPasscodeAtServer,
  reconnectOnlineWithPasscode,
  verifyOwnPasscode,
  WRONG_PASSCODE,
} from './sign-in';

// The passcode screen over a session that goes on. The passcode is checked against this device, so the till opens again
// without a network, and an access token that ran out meanwhile ends nothing.

export const SESSION_UNLOCK_BUSY_HINT =
  'This device is still finishing a save. We reset the local connection — tap Unlock again.';

export interface SessionUnlockFailure {
  message: string;
  /** False when the passcode wasn't checked: the digits may be right and stay. */
  countsAsWrongPin: boolean;
  /** How long nobody may try again; 0 without a lock-out. */
  lockedForMs: number;
}

export function sessionUnlockFailure(error: unknown): SessionUnlockFailure {
  if (isSqliteBusyError(error)) return { message: SESSION_UNLOCK_BUSY_HINT, countsAsWrongPin: false, lockedForMs: 0 };
  // Nobody is shut out of their till by a fault of the program.
  if (isInEngineWords(error)) {
    const message = messageOr(error, 'Your passcode could not be checked. Try again.');
    return { message, countsAsWrongPin: false, lockedForMs: 0 };
  }
  const isLocked = error instanceof OfflinePasscodeError && error.code === 'locked';
  return {
    message: error instanceof Error ? error.message : WRONG_PASSCODE,
    countsAsWrongPin: true,
    lockedForMs: isLocked ? (error.retryAfterMs ?? 0) : 0,
  };
}

/** Rejects when the passcode isn't the signed-in person's, or when this device can't check it now. */
export async function unlockSession(passcode: string): Promise<void> {
  const sync = { pause: pauseSync, resume: resumeSync };
  let isNewHere = false;
  await runUnlockAgainstLocalDb(() => verifyOwnPasscode(passcode), sync).catch(async (error) => {
    // Changed on another device; or a browser ran out of space, cleared the database and left the session.
    if (!isOutdatedRefusal(error)) throw error;
    const isOwn = await withinServerWait(isOwnPasscodeAtServer(passcode)).catch((failure) => {
      throw isSlowServer(failure) ? error : failure;
    });
    if (!isOwn) throw error;
    isNewHere = true;
  });
  useSessionLockStore.getState().unlock();
  // Who unlocks in the morning would be signed out a minute later.
  void recordMeaningfulActivity();
  recoverSessionAfterVerifiedUnlock(passcode, isNewHere).catch((error) => {
    console.warn('[SessionUnlock] The server session could not be renewed', error);
  });
}

/** The session may have ended before the reset, or with it: the till gets a new one before anything asks for it. */
export async function unlockAfterReset(passcode: string): Promise<void> {
  await reconnectOnlineWithPasscode(passcode).catch((error) => {
    console.warn('[SessionUnlock] No new server session after the passcode was reset', error);
  });
  await unlockSession(passcode);
}

/** Nobody is asked twice. A passcode that was changed on another device has ended this session, whose token doesn't tell. */
async function recoverSessionAfterVerifiedUnlock(passcode: string, isNewHere: boolean): Promise<void> {
  const session = isNewHere ? 'missing' : await authService.ensureActiveServerSession();
  if (session === 'missing') await reconnectOnlineWithPasscode(passcode);
}

/**
 * The cashier waits in front of the lock: sync stays away from the database, a hung exclusive access is broken, and
 * only a sale that is still being saved goes first.
 */
export async function runUnlockAgainstLocalDb<T>(
  work: () => Promise<T>,
  sync: SyncControl,
  { waitMs = 4000, writeWaitMs = 8000 }: { waitMs?: number; writeWaitMs?: number } = {},
): Promise<T> {
  sync.pause();
  try {
    await waitForDbTurnSlot('ui', waitMs);
    if (isExclusiveDbAccessActive()) forceReleaseExclusiveWriter(`session-unlock-hung:${exclusiveHeldMs()}ms`);
    // One quiet moment is enough: after a start, small writes follow one another for a while, and none of them hangs.
    if (!(await waitForLocalWriteIdle(writeWaitMs))) throw createDbBusyError('database is locked');
    return await work();
  } finally {
    sync.resume();
  }
}
