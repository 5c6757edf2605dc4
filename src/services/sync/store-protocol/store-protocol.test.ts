/*
 * Takes an outlet from protocol 0 to 2 against a test server, and checks what the device holds
 * when a step fails. The order matters: pending work is sent first, then the server upgrades, then
 * the device downloads its data anew. Between the last two steps a recovery state remembers that
 * the download is still due, and a later sync cycle works it off.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import {
  createDeferredRecoveryState,
  getSyncRecoveryState,
  setSyncRecoveryState,
} from '@/db/marks/sync-recovery-state';
import { withSignedInCashier } from '@/services/session/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { queueRow } from '@/services/sync/outbox/testing';
import { storeService } from '@/services/sync/store';
import { TINY } from '../../../../server/testing';
import {
  getLocalStoreProtocolVersion,
  isLocalProtocolStale,
  refreshOutletAfterProtocolChange,
  upgradeOutletProtocol,
} from './index';

const { storeId, cashier } = TINY;
const UPGRADE = `/stores/${storeId}/protocol/upgrade`;
const server = withSignedInCashier();

/** The outlet still follows the old protocol, and who is signed in here may change that. */
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  server().store.change({}, (write) => {
    write.put('store_settings', { store_id: storeId, store_protocol_version: 0 });
    write.put('store_members', { id: cashier.memberId, role: 'owner' });
  });
  // Downloaded after the server was set back, so the device holds version 0 as well.
  await storeService.downloadAndBootstrapStore(storeId, { skipCatchUp: true });
});
// A fault that no request has used up would otherwise hit the next test.
afterEach(() => server().faults.clear());

const protocolAtServer = () => server().store.get('store_settings', storeId)?.store_protocol_version;

it('moves an outlet to the new protocol once this device’s work is there, and downloads it anew', async () => {
  const name = 'Adwoa S.';
  await queueRow({
    entity_id: TINY.customerId,
    payload: { id: TINY.customerId, store_id: storeId, name, changed_fields: ['name'], version: 1 },
  });
  const steps: string[] = [];
  expect(await isLocalProtocolStale(storeId, 2)).toBe(true);
  expect(await upgradeOutletProtocol(storeId, (message) => steps.push(message))).toEqual({ ok: true });

  // The queued name has reached the server, so the upload came before the download that would have
  // overwritten it.
  expect(server().store.get('customers', TINY.customerId)?.name).toBe(name);
  expect([protocolAtServer(), await getLocalStoreProtocolVersion(storeId)]).toEqual([2, 2]);
  expect(await getSyncRecoveryState(storeId)).toBeNull();
  expect(steps).toEqual([
    'Checking pending uploads…',
    'Upgrading this outlet…',
    'Refreshing outlet data on this device…',
  ]);
});

it('touches nothing while a sale could get lost', async () => {
  await queueRow({ payload: { store_id: storeId } });
  // The push gets no answer, so nobody knows whether the row arrived. The upgrade must stop before
  // it asks the server for anything, which is why the version stays 0 and nothing is left to
  // recover.
  server().faults.next('/sync/push', { kind: 'no-answer' });
  expect(await upgradeOutletProtocol(storeId)).toMatchObject({ ok: false, error: expect.stringMatching(/Sync first/) });
  expect(protocolAtServer()).toBe(0);
  expect(await getSyncRecoveryState(storeId)).toBeNull();
});

it('believes only a clear answer', async () => {
  // The text 'true' is not the boolean, so even with status 200 this doesn't count as a finished
  // upgrade.
  server().faults.next(UPGRADE, { kind: 'status', status: 200, body: { upgrade_committed: 'true' } });
  const error = 'The outlet upgrade did not return a committed completion status. Try again.';
  expect(await upgradeOutletProtocol(storeId)).toEqual({ ok: false, error });
  server().faults.next(UPGRADE, { kind: 'status', status: 409, body: { error: 'Not now.' } });
  expect(await upgradeOutletProtocol(storeId)).toEqual({ ok: false, error: 'Not now.' });
  expect(await getSyncRecoveryState(storeId)).toBeNull();
});

it.each(['at once', 'after it was put off'])(
  'makes up for a download that failed after the upgrade, %s',
  async (when) => {
    // Only the download is refused. The server is at 2 by then and can't be taken for unchanged,
    // so the device must remember the open download and stop calling its data fresh.
    const refusal = { kind: 'status', status: 403, body: { error: 'Come back later.', reason: 'suspended' } } as const;
    server().faults.next(/bootstrap$/, refusal);
    expect(await upgradeOutletProtocol(storeId)).toEqual({ ok: false, error: 'Come back later.' });
    expect(protocolAtServer()).toBe(2);
    expect(await getSyncRecoveryState(storeId)).toMatchObject({ mode: 'upgrade_committed_refresh_pending' });
    expect(await storeService.isBootstrapFresh(storeId)).toBe(false);

    if (when !== 'at once') {
      const previous = await getSyncRecoveryState(storeId);
      // Put off as of 1970, so the delay is long over when the next cycle runs.
      await setSyncRecoveryState(storeId, createDeferredRecoveryState({ previous, now: new Date(0) }));
    }
    await runSyncCycle('manual');
    expect(await getSyncRecoveryState(storeId)).toBeNull();
    expect(await storeService.isBootstrapFresh(storeId)).toBe(true);
  },
);

// The pull does apply the row, as the new timezone shows, but it must not take over the version
// with it. The version says under which protocol the local data was built, and only a full
// download changes that. Had the pull written 2, the outlet would no longer look stale and its old
// data would stay.
it('doesn’t take its data for new because the pull tells of an upgrade made elsewhere', async () => {
  await runSyncCycle('manual');
  server().store.change({}, (write) => {
    write.put('store_settings', { store_id: storeId, store_protocol_version: 2, timezone: 'Africa/Lagos' });
  });
  await runSyncCycle('manual');
  const db = await getLocalDb();
  expect(await db.getFirstAsync('SELECT timezone FROM store_settings')).toEqual({ timezone: 'Africa/Lagos' });
  expect(await isLocalProtocolStale(storeId, 2)).toBe(true);
  expect(await storeService.isBootstrapFresh(storeId)).toBe(false);

  expect(await refreshOutletAfterProtocolChange(storeId)).toEqual({ ok: true });
  expect(await isLocalProtocolStale(storeId, 2)).toBe(false);
  expect(await storeService.isBootstrapFresh(storeId)).toBe(true);
});

it('reads what is no number as the oldest protocol', async () => {
  const db = await getLocalDb();
  // One value is empty and the other is text. Both read as 0, which is below any real version, so
  // in doubt the outlet is downloaded again.
  for (const value of [null, 'two']) {
    await db.runAsync('UPDATE store_settings SET store_protocol_version = ?', [value]);
    expect(await getLocalStoreProtocolVersion(storeId)).toBe(0);
  }
});
