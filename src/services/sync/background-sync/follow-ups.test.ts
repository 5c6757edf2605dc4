/*
 * Runs whole sync cycles as a signed-in cashier and checks what their follow-up steps leave
 * behind. The cycle starts the heavier of these without waiting for them, so the tests poll for
 * the outcome after `runSyncCycle` has returned.
 */
import { expect, it, vi } from 'vitest';
import { textFile } from '@/platform/files/files';
import { withSignedInCashier } from '@/services/session/testing';
import { resolveStorePosPaymentMethods } from '@/services/settings/pos-payment-policy';
import { getLastLocalIntegrityReport } from '@/services/sync/local-data-integrity';
import { queueRow } from '@/services/sync/outbox/testing';
import { TINY } from '../../../../server/testing';
import { goOffline } from '../../../../test/offline';
import { runSyncCycle } from './engine';

withSignedInCashier();

it('looks the local data over after a cycle, but not after every one', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await runSyncCycle('manual');
  const first = await vi.waitUntil(getLastLocalIntegrityReport);
  expect(first).toMatchObject({ trigger: 'post_sync', storeId: TINY.storeId });

  await runSyncCycle('manual');
  // A check that had wrongly been started would run on its own after the cycle; this lets pending
  // work have a turn before the report is compared.
  await new Promise(setImmediate);
  expect(await getLastLocalIntegrityReport()).toEqual(first);

  // Only `Date` is faked, so the polling below still has real timers. Ten minutes is the whole
  // interval: the time since the last check is no longer below 600,000 ms, and the next cycle
  // checks again.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
  await runSyncCycle('manual');
  await vi.waitFor(async () => expect(await getLastLocalIntegrityReport()).not.toEqual(first));
  vi.useRealTimers();
});

it('brings the outlet’s tenders, so that somebody whose register first opens on the road can book an order', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await runSyncCycle('manual');
  await vi.waitFor(async () => expect(await resolveStorePosPaymentMethods(TINY.storeId)).toContain('cod'));
});

it('backs up what a cycle without a network could not send', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const id = await queueRow({ payload: { store_id: TINY.storeId } });
  goOffline();
  // A skipped cycle still goes through its follow-ups, and the backup step doesn't ask for a
  // successful one.
  expect(await runSyncCycle('background')).toMatchObject({ status: 'skipped' });
  await vi.waitFor(async () => expect(await textFile('documents', 'pending-uploads-backup.json').read()).toContain(id));
});
