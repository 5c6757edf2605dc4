/*
 * Checks how database work takes turns, which failures count as busy, and how long id lists are
 * split. The turn tests mix `withDbTurn` with a transaction from `db-queue`, since both must be
 * seen by the same waiting functions. Promises that the tests settle by hand hold a write open, so
 * order and time limits can be observed. The rest are tables of inputs and expected answers that
 * need no running write.
 */
import { describe, expect, it } from 'vitest';
import { SqliteError } from '@/lib/diagnostics/sqlite-error';
import { withDbTransaction } from './db-queue';
import {
  createDbBusyError,
  isLocalWriteInFlight,
  isSqliteBusyError,
  waitForDbTurnSlot,
  waitForLocalWriteIdle,
  withDbTurn,
  withTimeoutOr,
} from './db-turn';
import { chunkList, queryInChunks, sqliteInChunkSizeForRepeatedBinds, sqliteInPlaceholders } from './sql-helpers';
import { useTestDb } from './testing';

useTestDb();

describe('database turns', () => {
  it('let maintenance wait until nobody else does', async () => {
    const order: string[] = [];
    const turn = (lane: 'ui' | 'maintenance', name: string) => withDbTurn(lane, name, async () => order.push(name));
    // All four ask in one go. The maintenance turn asks second, yet runs last because two `ui`
    // turns are still to come.
    await Promise.all([turn('ui', 'first'), turn('maintenance', 'schema'), turn('ui', 'second'), turn('ui', 'third')]);
    expect(order).toEqual(['first', 'second', 'third', 'schema']);
  });

  it('tell whether a write is under way, and wait for it no longer than asked', async () => {
    // Both get their real function only when a promise is built. `finish` is set inside the
    // transaction, so calling it before `isRunning` resolves would do nothing and leave `sale`
    // hanging.
    let finish = () => {};
    let started = () => {};
    const isRunning = new Promise<void>((resolve) => {
      started = resolve;
    });
    const sale = withDbTransaction(() => {
      started();
      return new Promise<void>((resolve) => {
        finish = resolve;
      });
    });
    await isRunning;
    expect(isLocalWriteInFlight()).toBe(true);
    expect(await waitForLocalWriteIdle(1)).toBe(false);
    // Comes back without an error even if the limit passes first.
    await waitForDbTurnSlot('ui', 1);
    // The wait begins while the write still runs, so `true` comes from its end and not from an
    // idle start.
    const idle = waitForLocalWriteIdle(10_000);
    finish();
    expect(await idle).toBe(true);
    await sale;
    expect(isLocalWriteInFlight()).toBe(false);
  });
});

it.each([
  [createDbBusyError('database is locked'), true],
  [new SqliteError('snapshot is stale', 5 | (2 << 8)), true],
  [new SqliteError('database table is locked', 6), true],
  [new Error('Error code 5: database is locked'), true],
  [new Error('Invalid VFS state'), true],
  [{ message: 'NO MODIFICATION ALLOWED' }, true],
  [new SqliteError('UNIQUE constraint failed', 2067), false],
  [new Error('The till drawer is locked'), false],
  [null, false],
])('%s is worth another try: %s', (error, busy) => {
  // Only the low byte of a code counts: 5 | (2 << 8) is 517, and 517 & 0xff is 5, busy. 2067 &
  // 0xff is 19, which is not.
  expect(isSqliteBusyError(error)).toBe(busy);
});

it('withTimeoutOr passes values and failures on, and answers for what never ends', async () => {
  expect(await withTimeoutOr(Promise.resolve('value'), 1000, 'late')).toBe('value');
  expect(await withTimeoutOr(new Promise(() => {}), 1, 'late')).toBe('late');
  await expect(withTimeoutOr(Promise.reject(new Error('failed')), 1000, 'late')).rejects.toThrow('failed');
});

describe('long id lists', () => {
  it('are asked for in parts, in order', async () => {
    const ids = Array.from({ length: 1000 }, (_, id) => id);
    const sizes: number[] = [];
    const rows = await queryInChunks(ids, async (chunk, placeholders) => {
      sizes.push(placeholders.split(', ').length);
      return chunk;
    });
    expect(sizes).toEqual([400, 400, 200]);
    expect(rows).toEqual(ids);
    // A size of 2.7 acts as 2, and 0 acts as 1.
    expect([chunkList([], 5), chunkList([1, 2, 3], 2.7), chunkList([1, 2], 0)]).toEqual([
      [],
      [[1, 2], [3]],
      [[1], [2]],
    ]);
    expect([sqliteInPlaceholders(3), sqliteInPlaceholders(0)]).toEqual(['?, ?, ?', '']);
  });

  it.each([
    [2, 0, 200],
    [3, 10, 130],
    [1, 500, 1],
  ])('bound %d times beside %d values leave room for %d ids', (repeats, fixed, size) => {
    // The binds add up to 400: 3 × 130 + 10. With 500 fixed values no room is left, and the answer
    // is still 1.
    expect(sqliteInChunkSizeForRepeatedBinds(repeats, fixed)).toBe(size);
  });
});
