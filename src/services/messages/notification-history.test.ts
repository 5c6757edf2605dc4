/*
 * Runs the notification history against a test database: the cap of 50, the single retry of a
 * failed write, clearing during a write, and the separation of outlets. Events are added without
 * waiting, and `flushPending` then writes them.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { notificationHistoryService as history } from './notification-history';

useTestDb();
vi.spyOn(console, 'log').mockImplementation(() => {});
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
afterEach(() => history.clearAll());

const titles = async () => (await history.getAll()).map((item) => item.title);

it('writes the newest 50 of a burst and shows them before they are written', async () => {
  // Of e1 to e60 the newest 50 are e11 to e60, so e10 is the last one that has to go.
  for (let n = 1; n <= 60; n += 1) history.addDebugEvent({ title: `e${n}` });
  expect(await titles()).toHaveLength(50);
  await history.flushPending();
  const shown = await titles();
  expect(shown).toHaveLength(50);
  expect(shown).not.toContain('e10');
  expect(await history.getCount()).toBe(50);
});

it('tries a failed write once more, and brings back nothing that was cleared', async () => {
  const db = await getLocalDb();
  // Without its table the write fails: the first flush keeps the item, the second gives it up.
  await db.execAsync('ALTER TABLE notification_history RENAME TO away');
  history.addDebugEvent({ title: 'first' });
  await history.flushPending();
  await history.flushPending();
  // The spy collects calls across the tests, so a warning from an earlier one would fail this
  // comparison.
  expect(warn.mock.calls.map(([text]) => String(text).split('; ')[1])).toEqual([
    '1 kept for retry, 0 dropped',
    '0 kept for retry, 1 dropped',
  ]);
  await db.execAsync('ALTER TABLE away RENAME TO notification_history');

  history.addDebugEvent({ title: 'second' });
  // Not awaited yet, so that the clearing comes while the write may still be under way.
  const writing = history.flushPending();
  await history.clearAll();
  await writing;
  expect(await titles()).toEqual([]);
});

it('keeps the items of an outlet apart, with what was done to them', async () => {
  const item = await history.add({ type: 'order', title: 'New order', data: { id: 7 }, storeId: 'a' });
  // Belongs to no outlet, and so must be missing from the list of "a".
  history.addDebugEvent({ title: 'push:start' });
  await history.updateAction(item.id, 'tapped');
  expect(await history.getByStore('a')).toMatchObject([{ title: 'New order', action: 'tapped', data: { id: 7 } }]);
  expect(await history.getByStore('b')).toEqual([]);
});
