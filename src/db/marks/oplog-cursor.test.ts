/*
 * Checks the cursor's storage against a test database, then its comparison, the recognition of
 * feed answers and the normalizing of changes through tables of cases.
 */
import { describe, expect, test } from 'vitest';
import { writeAppState } from '../app-state';
import { withDbTransaction } from '../db-queue';
import { useTestDb } from '../testing';
import {
  buildOplogPullBody,
  compareOplogCursors,
  getOplogCursor,
  isOplogPullResponse,
  normalizeOplogChange,
  oplogCursorKeyForStore,
  setOplogCursor,
} from './oplog-cursor';

describe('the change-feed cursor', () => {
  useTestDb();

  test('the cursor is kept for each outlet; a damaged one starts the feed anew', async () => {
    expect(await getOplogCursor('a')).toBe('0');
    await setOplogCursor(42, 'a');
    expect([await getOplogCursor('a'), await getOplogCursor('b')]).toEqual(['42', '0']);
    await expect(setOplogCursor('-1', 'a')).rejects.toThrow('Invalid oplog cursor: -1');
    // Written past the check in `setOplogCursor`; the trailing blank alone makes the stored text
    // invalid.
    await withDbTransaction((db) => writeAppState(db, oplogCursorKeyForStore('a'), '42 '));
    expect(await getOplogCursor('a')).toBe('0');
    expect(buildOplogPullBody('d', '').cursor).toBe('0');
  });

  // Empty and null count as 0, and blanks and leading zeros don't matter. As JavaScript numbers
  // the last pair would round to the same value, so only BigInt tells them apart.
  test.each([
    ['', null, 0],
    [' 7 ', 10, -1],
    ['0012', '12', 0],
    ['90071992547409931', '90071992547409930', 1],
  ])('%j against %j is %i', (first, second, order) => {
    expect(compareOplogCursors(first, second)).toBe(order);
  });

  // A demand for a bootstrap is accepted before the cursor is looked at, so even 'x' passes there.
  test.each([
    [{ cursor: 12 }, true],
    [{ cursor: '12a' }, false],
    [{ protocol: 'other' }, false],
    [{ error: 'oplog_unavailable' }, false],
    [{ error: 'bootstrap_required', cursor: 'x' }, true],
    [null, false],
  ])('%j is an answer of the feed: %s', (answer, expected) => {
    expect(isOplogPullResponse(answer)).toBe(expected);
  });

  // Only a strict `false` in `is_active` makes a delete; 0 leaves the operation at its default,
  // update.
  test.each([
    [
      { operation: 'INSERT', table_name: 't', data: { id: 'i' } },
      { operation: 'create', table: 't', entity_id: 'i' },
    ],
    [
      { table: 't', data: { deleted_at: 'x' } },
      { operation: 'delete', data: { deleted_at: 'x', deleted: true } },
    ],
    [{ table: 'global_units', data: { is_active: false } }, { operation: 'delete' }],
    [
      { table: 'global_units', data: { is_active: 0 } },
      { operation: 'update', entity_id: null },
    ],
  ])('%j becomes %j', (raw, expected) => {
    // `toMatchObject` compares just the fields named in the case.
    expect(normalizeOplogChange(raw)).toMatchObject(expected);
  });
});
