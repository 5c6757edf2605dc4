/*
 * Checks how version conflicts settle without a person: a stock movement is repeated on the
 * server's figure, and a visit that ended on both sides keeps the earlier end. The merge cases
 * pass the queued payload beside a conflict built from a server row, and compare only the fields
 * they list.
 */
import { describe, expect, it } from 'vitest';
import { localVisitEndWins, mergeAgentVisitConflict, mergeInventoryConflict } from './conflict-merge';

const conflict = (server: object | null) => ({ server: server && { ...server }, client: null, message: null });

it('repeats a stock movement from the server’s figure on', () => {
  const merged = mergeInventoryConflict(
    { quantity_change: -2, version: 1 },
    conflict({ quantity_base: 12, version: 4 }),
  );
  expect(merged).toMatchObject({ quantity_before: 12, quantity_after: 10, version: 4, quantity_change: -2 });
  // With no figure at the top level the nested balance is read. Its text '3' becomes a number
  // first, so the sum is 3 + 1 = 4 and not the joined text '31'.
  const nested = conflict({ server_location_balance: { quantity_base: '3' } });
  expect(mergeInventoryConflict({ delta: 1 }, nested)?.quantity_after).toBe(4);
  // Null in turn for a payload without a movement, a server row without a figure, and no server
  // row.
  for (const [payload, server] of [
    [{}, { quantity: 1 }],
    [{ delta: 1 }, {}],
    [{ delta: 1 }, null],
  ] as const) {
    expect(mergeInventoryConflict({ ...payload }, conflict(server))).toBeNull();
  }
});

describe('a visit that ended twice', () => {
  const ended = (time: string, fields: object = {}) => ({
    status: 'ended',
    ended_at: `2026-03-05T${time}:00Z`,
    ...fields,
  });

  it.each([
    ['the earlier end wins', ended('10:00'), ended('10:05'), true],
    ['the later one loses', ended('10:00'), ended('09:55'), false],
    ['any end beats none', ended('10:00'), { status: 'active' }, true],
    ['an end without a time is none', { status: 'ended' }, { status: 'active' }, false],
    ['a visit under way ends nothing', { status: 'active', ended_at: '2026-03-05T10:00:00Z' }, ended('10:05'), false],
  ])('%s', (_what, local, server, wins) => {
    expect(localVisitEndWins(local, server)).toBe(wins);
  });

  it('keeps the server’s visit with the end from here', () => {
    // The local end is five minutes earlier and wins, yet the server's later updated_at stays.
    // Blank local notes don't replace 'theirs'.
    const server = ended('10:05', { id: 'v', notes: 'theirs', version: 5, updated_at: '2026-03-05T10:05:00Z' });
    const local = ended('10:00', { notes: ' ', end_latitude: 5.6, updated_at: '2026-03-05T10:00:00Z' });
    expect(mergeAgentVisitConflict(local, conflict(server))).toMatchObject({
      id: 'v',
      ended_at: '2026-03-05T10:00:00Z',
      notes: 'theirs',
      end_latitude: 5.6,
      unproductive_reason: null,
      version: 5,
      updated_at: '2026-03-05T10:05:00Z',
      conflict_hint: { strategy: 'prefer_local_end' },
    });
  });
});
