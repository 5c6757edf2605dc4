/*
 * Puts each sample text through two forms of one rule: the check on a fresh answer and the SQL
 * condition over a stored error. Both draw on the same lists but treat bare codes differently, so
 * every case names both results. The database is opened once and serves only to evaluate the
 * condition.
 */
import { beforeAll, expect, it } from 'vitest';
import { createPhoneDriver } from '../../../test/phone/driver';
import type { LocalDb } from '../driver/types';
import { isServerFaultPushError, sqlLastErrorLooksLikeServerFault } from './server-fault';

let db: LocalDb;
beforeAll(async () => {
  db = await createPhoneDriver().open('faults.db');
});

it.each([
  ['column "x" of relation "sales" does not exist', true, true],
  ['DEADLOCK detected', true, true],
  ['canceling statement due to user request', true, true],
  ['duplicate key value violates unique constraint', false, false],
  ['Amount 53300 is too high', false, false],
  // Only a stored text has to carry the code; a fresh answer has a field for it.
  ['53300', false, true],
  ['failed with SQLSTATE 53300', false, true],
  ['error (40001)', false, true],
  ['x 40P01 y', false, true],
])('%s: a fault in an answer %s, in a stored error %s', async (text, inAnswer, stored) => {
  expect(isServerFaultPushError({ error: text })).toBe(inAnswer);
  // The subquery names its column last_error, the fragment's default, so no table is needed.
  const row = await db.getFirstAsync(
    `SELECT ${sqlLastErrorLooksLikeServerFault()} AS fault FROM (SELECT ? AS last_error)`,
    [text],
  );
  // SQLite answers a condition with 1 or 0, hence the conversion.
  expect(row?.fault).toBe(Number(stored));
});

it('knows the code of an answer in any spelling', () => {
  expect(isServerFaultPushError({ code: ' 40p01 ' })).toBe(true);
  expect(isServerFaultPushError({ code: '23505', error: 'duplicate key' })).toBe(false);
  expect(isServerFaultPushError({})).toBe(false);
});
