/*
 * Fixes the decisions around a sync cycle: whether a pull cursor can be trusted, when a long
 * absence calls for a pull or a full download, when a pull may be left out, and when a device
 * takes on the server's dataset label. Nearly all cases are plain inputs and answers around one
 * fixed instant; only the current dataset label is state that outlives a call.
 */
import { expect, it } from 'vitest';
import { decideDatasetLabel, setCurrentDatasetLabel, withDatasetLabel } from '../dataset-label';
import {
  BOOTSTRAP_SKIP_PULL_REASON,
  countsAsRecentSync,
  decideCatchUpAction,
  decideManualPull,
  evaluatePullCursor,
  MAX_OFFLINE_DAYS,
  NO_STORE_PULL_REASON,
  needsPullBeforePush,
  safetyWindowCursorIso,
  shouldAttemptLongOfflineBootstrap,
  shouldFollowUpUserPull,
} from './cycle-plan';

const now = Date.parse('2026-03-15T00:00:00.000Z');
const MINUTE = 60_000;
const at = (offsetMs: number) => new Date(now + offsetMs).toISOString();

// A cursor may lie up to five minutes ahead, that limit included. The offset is added to the
// device's time first: at -10 minutes the server is ten minutes ahead, so a cursor at +12 is only
// two minutes early. An offset that is not a number doesn't widen the tolerance.
it.each([
  [undefined, undefined, 'missing'],
  ['  ', undefined, 'missing'],
  ['yesterday', undefined, 'invalid'],
  [at(5 * MINUTE), undefined, 'ok'],
  [at(5 * MINUTE + 1), undefined, 'future'],
  // The device's clock is ten minutes behind: what looks like the future is the server's present.
  [at(12 * MINUTE), -10 * MINUTE, 'ok'],
  [at(5 * MINUTE + 1), 10 * MINUTE, 'future'],
  [at(5 * MINUTE + 1), Number.NaN, 'future'],
])('judges the pull cursor %s with a clock off by %s as %s', (cursor, clockOffsetMs, verdict) => {
  const check = evaluatePullCursor(cursor, now, { clockOffsetMs });
  expect(check.ok ? 'ok' : check.reason).toBe(verdict);
});

it('moves a cursor that can’t be trusted two weeks back', () => {
  expect(safetyWindowCursorIso(now)).toBe('2026-03-01T00:00:00.000Z');
});

it('pulls first, or downloads the outlet, only after a long absence that is known', () => {
  const week = MAX_OFFLINE_DAYS * 24 * 60 * MINUTE;
  // Exactly a week is not yet too long here, one millisecond more is. A missing or unreadable time
  // counts as unknown and forces nothing.
  expect([at(-week), at(-week - 1), null, 'never'].map((last) => needsPullBeforePush(last, now))).toEqual([
    false,
    true,
    false,
    false,
  ]);
  // This check takes milliseconds and a limit in hours, and its boundary is the other way round:
  // exactly a week already qualifies.
  const lastSuccesses = [now - week, now - week + 1, null, Number.NEGATIVE_INFINITY];
  expect(lastSuccesses.map((last) => shouldAttemptLongOfflineBootstrap(last, now, 7 * 24))).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

it('leaves a pull out only where nobody is let down', () => {
  const pull = { userRequested: false, hasActiveStore: true, bootstrapRefreshed: true };
  expect(decideManualPull({ ...pull, hasActiveStore: false }).reason).toBe(NO_STORE_PULL_REASON);
  // The download has just refreshed the data, so a pull nobody asked for can be dropped; a user's
  // request still runs.
  expect(decideManualPull(pull).reason).toBe(BOOTSTRAP_SKIP_PULL_REASON);
  expect(decideManualPull({ ...pull, userRequested: true }).runPull).toBe(true);

  const skipped = { userRequested: true, inflightStatus: 'skipped' };
  // The user joined a cycle that was skipped, so a pull is still owed unless that cycle did run
  // one.
  expect(shouldFollowUpUserPull(skipped)).toBe(true);
  expect(shouldFollowUpUserPull({ ...skipped, inflightPullRan: true })).toBe(false);
  expect(shouldFollowUpUserPull({ ...skipped, userRequested: false })).toBe(false);
  expect(countsAsRecentSync({ status: 'skipped', errorMessage: NO_STORE_PULL_REASON })).toBe(false);
  expect(countsAsRecentSync({ status: 'skipped', errorMessage: 'Throttled' })).toBe(true);
  // When the server reports both flags, incremental wins.
  expect(decideCatchUpAction({ incremental_ok: true, snapshot_required: true })).toBe('incremental');
});

it('labels a device once, and only when no unsent work could belong elsewhere', () => {
  const fresh = { localLabel: null, serverLabel: 'live', queueDepth: 0 };
  expect(decideDatasetLabel(fresh)).toBe('adopt');
  expect(decideDatasetLabel({ ...fresh, queueDepth: 3 })).toBe('wait_for_queue');
  // A label once set stays, even when the server names another.
  expect(decideDatasetLabel({ ...fresh, localLabel: 'training' })).toBe('keep');
  expect(decideDatasetLabel({ ...fresh, serverLabel: null })).toBe('keep');
  // The label is held by the module, so each call to withDatasetLabel depends on the last one set.
  // Surrounding spaces are trimmed, and a blank label clears it, after which the payload goes out
  // without the field.
  setCurrentDatasetLabel(' live ');
  expect(withDatasetLabel({ cursor: '0' })).toEqual({ cursor: '0', dataset_label: 'live' });
  setCurrentDatasetLabel('  ');
  expect(withDatasetLabel({ cursor: '0' })).toEqual({ cursor: '0' });
});
