/*
 * Walks one badge through its life with answers given by hand, so that changes can fall in the
 * middle of a count.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { localDataEvents } from '@/stores/local-data-events';
import { defineBadge, inTables } from './loader';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

const change = (table: string) => localDataEvents.emit({ source: 'local-write', reason: 'test', tables: [table] });

it('counts once for all followers, once more for what changed during a count, and never for another outlet', async () => {
  const asked: { outlet: string; answer(count: number): void }[] = [];
  const badge = defineBadge({
    name: 'orders',
    isChangedBy: inTables('sales'),
    count: (outlet: string) => new Promise<number>((answer) => asked.push({ outlet, answer })),
  });
  const followers = [badge.follow('a', () => {}), badge.follow('a', () => {})];
  await vi.advanceTimersByTimeAsync(0);
  // The first count is still unanswered, so both sales only mark it stale and bring one more count
  // between them; customers is not in the rule.
  for (const table of ['sales', 'sales', 'customers']) change(table);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toHaveLength(1);

  asked[0]?.answer(1);
  await vi.advanceTimersByTimeAsync(1000);
  expect([badge.read('a'), asked.length]).toEqual([1, 2]);

  // Outlet a is stale again, but its counter is stopped 300 ms after its last follower left, which
  // cancels the third count.
  change('sales');
  for (const stop of followers) stop();
  const stop = badge.follow('b', () => {});
  asked[1]?.answer(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect([badge.read('b'), asked.map(({ outlet }) => outlet)]).toEqual([undefined, ['a', 'a', 'b']]);
  stop();
});
