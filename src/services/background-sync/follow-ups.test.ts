/*
 * Runs whole sync cycles against a test session and reads the integrity report they leave: one
 * appears, a second cycle right after keeps it, and one ten minutes later replaces it.
 */
import { expect, it, vi } from 'vitest';
import { getLastLocalIntegrityReport } from '@/services/local-data-integrity';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../server/testing';
import { runSyncCycle } from './engine';

withSignedInCashier();

it('looks the local data over after a cycle, but not after every one', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  await runSyncCycle('manual');
  const first = await vi.waitUntil(getLastLocalIntegrityReport);
  expect(first).toMatchObject({ trigger: 'post_sync', storeId: TINY.storeId });

  await runSyncCycle('manual');
  // Gives background work a turn, so that a wrongly made second report could show.
  await new Promise(setImmediate);
  expect(await getLastLocalIntegrityReport()).toEqual(first);

  // Only Date is faked; waitFor below still needs real timers.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
  await runSyncCycle('manual');
  await vi.waitFor(async () => expect(await getLastLocalIntegrityReport()).not.toEqual(first));
  vi.useRealTimers();
});
