/*
 * Follows the outbox through four calls of the daily purge, at set dates, to see which rows each
 * one leaves. The order matters: each call depends on whether an earlier one noted its run.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { queueRow } from '@/services/sync/outbox/testing';
import { provideTill } from '@/stores/till';
import { IDLE_TILL } from '../../../../../test/till';
import { readRows } from '../pull/testing';
import { maybePurgeSyncedQueueDaily } from './daily-purge';

useTestDb();
beforeEach(() => {
  // Only the date is faked, so database calls end as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-20T10:00:00.000Z') });
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  provideTill(null);
});

const left = async () =>
  (await readRows('SELECT entity_id FROM sync_queue ORDER BY entity_id')).map((row) => row.entity_id);
const sent = (entity_id: string, synced_at: string) => queueRow({ entity_id, sync_status: 'synced', synced_at });

it('clears sent changes away once a day, after a week, and never during a sale', async () => {
  await sent('old', '2026-03-10T10:00:00.000Z');
  await sent('recent', '2026-03-19T10:00:00.000Z');
  await queueRow({ entity_id: 'unsent' });
  provideTill({ ...IDLE_TILL, hasLines: () => true });
  // An open sale ends the call before a run is noted, so the next call may still purge.
  await maybePurgeSyncedQueueDaily();
  expect(await left()).toEqual(['old', 'recent', 'unsent']);

  provideTill(IDLE_TILL);
  // The cutoff is seven days back, 13 March 10:00: "old" lies before it, "recent" after.
  await maybePurgeSyncedQueueDaily();
  expect(await left()).toEqual(['recent', 'unsent']);
  await sent('older', '2026-03-01T10:00:00.000Z');
  await maybePurgeSyncedQueueDaily();
  // "older" is past the cutoff, too, but today's run is already noted.
  expect(await left()).toHaveLength(3);
  // 25 hours later the daily interval is over.
  vi.setSystemTime(Date.parse('2026-03-21T11:00:00.000Z'));
  await maybePurgeSyncedQueueDaily();
  expect(await left()).toEqual(['recent', 'unsent']);
});
