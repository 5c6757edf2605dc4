/*
 * Follows a recovery state from the first demand through deferral to the next attempt, with fixed
 * times in place of the clock. The last test also sends a state through the test database and
 * back.
 */
import { describe, expect, test } from 'vitest';
import { writeAppState } from '../app-state';
import { withDbTransaction } from '../db-queue';
import { useTestDb } from '../testing';
import {
  createBootstrapRequiredState,
  createDeferredRecoveryState,
  createUpgradeRefreshPendingState,
  getSyncRecoveryBackoffMs,
  getSyncRecoveryState,
  isCursorRecoveryResolvedByServer,
  setSyncRecoveryState,
  shouldAttemptSyncRecovery,
  syncRecoveryStateKeyForStore,
} from './sync-recovery-state';

describe('the recovery state', () => {
  useTestDb();

  const NOW = new Date('2026-03-05T10:00:00.000Z');
  const LATER = new Date('2026-03-05T12:00:00.000Z');

  test('the wait doubles up to an hour', () => {
    // The wait is five minutes times 2 to the power of attempts less one: 3 attempts give 20
    // minutes, 5 would give 80 and are cut to 60. Zero counts as one.
    expect([0, 1, 3, 5, 9].map(getSyncRecoveryBackoffMs)).toEqual([300_000, 300_000, 1_200_000, 3_600_000, 3_600_000]);
  });

  test('only a new demand counts as an attempt; putting off waits what belongs to it', () => {
    const first = createBootstrapRequiredState({ code: 'X', blockedCursor: '7', now: NOW });
    // Each demand adds one to the attempts of its `previous`. Neither of the later two names a
    // cursor, so '7' is carried over from the first.
    const third = createUpgradeRefreshPendingState(createBootstrapRequiredState({ previous: first, now: NOW }), LATER);
    // Deferring keeps the 3 attempts, which put the next one 20 minutes after 12:00. The negative
    // count is raised to 0.
    const deferred = createDeferredRecoveryState({ previous: third, criticalPending: -2, error: 'e', now: LATER });
    expect(third).toMatchObject({ attempts: 3, firstSeenAt: NOW.toISOString(), blockedCursor: '7' });
    expect(deferred).toMatchObject({
      mode: 'bootstrap_deferred',
      attempts: 3,
      criticalPending: 0,
      nextAttemptAt: '2026-03-05T12:20:00.000Z',
    });
    expect(shouldAttemptSyncRecovery(deferred, LATER.getTime())).toBe(false);
    // The clock went back by two hours: the appointed time is further off than any wait.
    expect(shouldAttemptSyncRecovery(deferred, NOW.getTime())).toBe(true);
    expect(shouldAttemptSyncRecovery(null)).toBe(false);
  });

  test('a feed that works again settles a refused cursor, not an upgrade', () => {
    const working = { incremental_ok: true };
    expect(isCursorRecoveryResolvedByServer(createBootstrapRequiredState({}), working)).toBe(true);
    // What decides is the state's code, which marks an upgrade even after its download was
    // deferred.
    expect(isCursorRecoveryResolvedByServer(createUpgradeRefreshPendingState(), working)).toBe(false);
  });

  test('a stored state comes back; a foreign one reads as none', async () => {
    const state = createBootstrapRequiredState({ code: 'X', now: NOW });
    await setSyncRecoveryState('a', state);
    expect(await getSyncRecoveryState('a')).toEqual(state);
    // Everything but the version stays valid, so the version alone makes the state unreadable.
    const foreign = JSON.stringify({ ...state, version: 2 });
    await withDbTransaction((db) => writeAppState(db, syncRecoveryStateKeyForStore('a'), foreign));
    expect(await getSyncRecoveryState('a')).toBeNull();
  });
});
