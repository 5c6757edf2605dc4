/*
 * Runs the handshake with a signed-in cashier against a test server, and checks what it leaves
 * behind: the result, the snapshot, the changefeed capability, the author token, the quick fix and
 * the local tables. Answers for single calls are injected through the server's faults, and drift
 * is made by dropping a column of a real table. The last part calls the local reconciliation
 * directly to check when it holds back. Much of this state lives in modules and outlasts a test,
 * so the hooks reset it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { withDbTurn } from '@/db/db-turn';
import { acquireExclusiveWriter } from '@/db/exclusive-writer';
import { isOplogChangefeedCapable, setOplogChangefeedCapability } from '@/db/marks/oplog-cursor';
import { getOutboxAuthorToken } from '@/lib/access/outbox-author-token-storage';
import { secureStorage } from '@/lib/access/secure-storage';
import { SQLITE_BUSY, SqliteError } from '@/lib/diagnostics/sqlite-error';
import { withSignedInCashier } from '@/services/session/testing';
import { pauseSync, resumeSync } from '@/services/sync/background-sync';
import { queueRow, readRow } from '@/services/sync/outbox/testing';
import { shouldRunSalesHealers } from '@/services/sync/sales-healer-gate';
import { useQuickFixStore } from '@/stores/quick-fix-store';
import { TINY } from '../../../../server/testing';
import { getLastSchemaHandshakeSnapshot, runLocalSchemaReconciliation, runSchemaHandshake } from './index';
import { forgetReconciliationsForTests } from './reconcile';

const { storeId, cashier } = TINY;
const server = withSignedInCashier();

const TABLE = 'customers';
const COLUMN = 'town';

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  // Earlier runs count towards the cooldown and the limit of repairs, so without this a test would
  // depend on those before it.
  forgetReconciliationsForTests();
});
// Puts back the clock, the capability and the quick fix episode, which the tests below change.
afterEach(() => {
  vi.useRealTimers();
  setOplogChangefeedCapability(false);
  useQuickFixStore.getState().resetAutoEpisode();
});

/**
 * The token is read at each call, so it is that of whoever is signed in at that moment.
 */
const shakeHands = async (options: { forceLocalSchemaReconcile?: boolean; signal?: AbortSignal } = {}) =>
  runSchemaHandshake({ token: await secureStorage.getAuthToken(), deviceId: 'till-1', storeId, ...options });

/**
 * Sets the answer for the next handshake, so it has to be called before shakeHands.
 */
const serverSays = (answer: object, status = 200) =>
  server().faults.next('/sync/schema-handshake', { kind: 'status', status, body: answer });

async function loseColumn(column = COLUMN): Promise<void> {
  await (await getLocalDb()).execAsync(`ALTER TABLE ${TABLE} DROP COLUMN ${column}`);
}

it('asks for no repair when another browser tab took the file over in the middle of a reading', async () => {
  const db = await getLocalDb();
  // Fails one reading only. A busy database says nothing about its columns, so it must not end in
  // repair_device.
  vi.spyOn(db, 'getAllAsync').mockRejectedValueOnce(new SqliteError('This change was interrupted', SQLITE_BUSY));
  expect((await shakeHands()).effectiveRecommendedAction).toBe('none');
});

async function hasColumn(column = COLUMN): Promise<boolean> {
  const columns = await (await getLocalDb()).getAllAsync<{ name: string }>(`PRAGMA table_info(${TABLE})`);
  return columns.some(({ name }) => name === column);
}

it('finds out what the server offers for the outlet', async () => {
  // Makes sure that the true further down comes from the handshake and not from an earlier test.
  expect(isOplogChangefeedCapable()).toBe(false);
  expect(await shakeHands()).toMatchObject({ ok: true, blockSync: false, effectiveRecommendedAction: 'none' });
  expect(isOplogChangefeedCapable()).toBe(true);
  expect(shouldRunSalesHealers()).toBe(false);
  expect(await getOutboxAuthorToken(storeId, cashier.id)).toBeTruthy();
  expect(getLastSchemaHandshakeSnapshot()).toMatchObject({
    ok: true,
    oplogChangefeed: true,
    stockAuthority: 'balances_v1',
    driftKind: null,
  });
});

it('keeps no proof of who works under the name of somebody who signed in meanwhile', async () => {
  const next = TINY.owner.id;
  // Not awaited yet, so the user changes while the handshake is under way.
  const asked = shakeHands();
  await secureStorage.setUserId(next);
  await asked;
  // The token was asked for by the cashier. Kept under the new user's id, it would pass that
  // user's changes off with somebody else's proof.
  expect(await getOutboxAuthorToken(storeId, next)).toBeNull();
});

describe('a server that can’t go on with this device', () => {
  const drift = { kind: 'client_schema_outdated', upgrade_message: 'Update, please.' };

  // Each row gives the server's answer and status, then the expected reason and action. A refusal
  // with 409 has its reason at the top of the body, not under client.drift. The last row
  // recommends none, since nothing done on the device would help.
  it.each([
    ['says so', { client: { drift } }, 200, 'client_schema_outdated', 'update_app'],
    [
      'refuses the call',
      { reason: 'stock_authority_update_required', message: 'Update.' },
      409,
      'stock_authority_update_required',
      'update_app',
    ],
    ['is being changed itself', { ok: false }, 200, 'remote_capability_failed', 'none'],
  ])('%s', async (_how, answer, status, reason, action) => {
    serverSays(answer, status);
    expect(await shakeHands()).toMatchObject({
      ok: false,
      blockSync: true,
      reason,
      effectiveRecommendedAction: action,
    });
  });

  // A plain failure says nothing about the contract, so ok is false but sync may go on, unlike in
  // the cases above.
  it('or doesn’t answer stops nothing', async () => {
    server().faults.next('/sync/schema-handshake', { kind: 'status', status: 500 });
    expect(await shakeHands()).toMatchObject({ ok: false, blockSync: false, effectiveRecommendedAction: 'none' });
  });
});

it('offers the quick fix that the server asks of the device', async () => {
  serverSays({ device_action: 'wait_for_owner' });
  await shakeHands();
  expect(useQuickFixStore.getState()).toMatchObject({ visible: true, kind: 'wait_for_owner' });
});

it('keeps nothing of a handshake that was called off', async () => {
  await shakeHands();
  // Taken after a complete handshake, so that toBe below can show that the called-off one didn't
  // replace the object.
  const before = getLastSchemaHandshakeSnapshot();
  // Set back by hand, because the first handshake has turned it on.
  setOplogChangefeedCapability(false);
  const abort = new AbortController();
  abort.abort();
  expect(await shakeHands({ signal: abort.signal })).toMatchObject({ ok: false });
  expect(getLastSchemaHandshakeSnapshot()).toBe(before);
  expect(isOplogChangefeedCapable()).toBe(false);
});

describe('a missing column', () => {
  // This kind of drift is one that the device may mend by itself, by running its migrations again.
  const drifted = { client: { drift: { kind: 'remote_vs_local' } } };
  const requiring = (column: string) => ({ required_shape: { [TABLE]: { required_columns: { [column]: {} } } } });

  it('is added when the server finds the drift, and what failed for it goes out again', async () => {
    // Parked as failed for the very column that is dropped next.
    const parked = await queueRow({
      sync_status: 'failed',
      retry_policy_reason: 'local_schema_fault',
      last_error: `no such column: ${COLUMN}`,
      created_at: '2026-01-01T00:00:00.000Z',
    });
    await loseColumn();
    serverSays({ ...drifted, ...requiring(COLUMN) });
    // localCapability is ok although the column was gone at the start: the result shows the state
    // after the repair.
    expect(await shakeHands()).toMatchObject({ ok: true, localCapability: { ok: true } });
    expect(await hasColumn()).toBe(true);
    expect(await readRow(parked)).toMatchObject({ sync_status: 'pending' });
  });

  it('that no migration adds asks for a repair, and leaves the way for unsent sales open', async () => {
    serverSays(requiring('invented_later'));
    // Even a forced run of the migrations can't add this column, so it is still missing
    // afterwards. blockSync stays false so that sales waiting on the device can be sent.
    expect(await shakeHands({ forceLocalSchemaReconcile: true })).toMatchObject({
      ok: false,
      blockSync: false,
      reason: 'local_capability_failed',
      effectiveRecommendedAction: 'repair_device',
      localCapability: { missing: [{ table: TABLE, column: 'invented_later', reason: 'column_missing' }] },
    });
  });

  it('that comes back again and again is mended three times, five minutes apart', async () => {
    // Fakes the date alone. Real timers keep running, so awaited work that needs them still
    // finishes.
    vi.useFakeTimers({ toFake: ['Date'] });
    const mends = async (column = COLUMN) => {
      // After a round without repair the column is still gone, and dropping it again would be an
      // SQL error.
      if (await hasColumn(column)) await loseColumn(column);
      serverSays(drifted);
      await shakeHands();
      return hasColumn(column);
    };
    expect(await mends()).toBe(true);
    // Comes right after the first repair, within the five minutes, so the column stays away.
    expect(await mends()).toBe(false);
    // The repairs at 0, 5 and 10 minutes use up the three. At 15 minutes the wait is over, but the
    // limit holds.
    for (const expected of [true, true, false]) {
      vi.setSystemTime(Date.now() + 5 * 60_000);
      expect(await mends()).toBe(expected);
    }
    // Another one missing is another drift.
    expect(await mends('address')).toBe(true);
  });
});

describe('the local migrations stay away', () => {
  it('while sync is paused, and for five minutes after a run', async () => {
    pauseSync();
    expect(await runLocalSchemaReconciliation('test')).toBe(false);
    resumeSync();
    // True straight after the refusal: a run that didn't take place starts no cooldown.
    expect(await runLocalSchemaReconciliation('test')).toBe(true);
    expect(await runLocalSchemaReconciliation('test')).toBe(false);
    expect(await runLocalSchemaReconciliation('test', { ignoreCooldown: true })).toBe(true);
  });

  it('from whoever takes the database to themselves while they wait, and come right after', async () => {
    let endTurn = () => {};
    // Holds the database until endTurn is called, so that the reconciliation below has to queue.
    const busy = withDbTurn('ui', 'somebody', () => new Promise<void>((end) => (endTurn = end)));
    const waiting = runLocalSchemaReconciliation('test');
    // Taken while the reconciliation still waits. When the turn ends, it finds the database
    // reserved and gives up with false instead of running.
    const release = await acquireExclusiveWriter();
    endTurn();
    await busy;
    expect(await waiting).toBe(false);
    release();
    // Works at once without ignoreCooldown, because the run that gave way didn't count.
    expect(await runLocalSchemaReconciliation('test')).toBe(true);
  });
});
