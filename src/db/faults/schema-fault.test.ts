/*
 * Runs the generated SQL conditions in a test database, because only SQLite can show what they
 * evaluate to. Error texts go through the JavaScript check and its SQL twin, heal times are set
 * against a failed outbox row, and timestamp spellings must all come out as one text.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '../index';
import { useTestDb } from '../testing';
import { sqliteOrderableTimestamp } from '../timestamps';
import {
  isLocalSchemaFaultError,
  SCHEMA_LAST_HEAL_AT_KEY,
  sqlHealAppliedSinceRowFailed,
  sqlLastErrorLooksLikeLocalSchemaFault,
} from './schema-fault';

useTestDb();

// Upper case must match too: the function lowers the text first, while LIKE ignores ASCII case by
// itself.
it.each([
  { error: 'table orders has no column named version', fault: true },
  { error: 'NO SUCH TABLE: partners', fault: true },
  { error: new Error('no such column: p.town'), fault: true },
  { error: 'UNIQUE constraint failed', fault: false },
  { error: null, fault: false },
])('the test and its SQL agree on $error', async ({ error, fault }) => {
  expect(isLocalSchemaFaultError(error)).toBe(fault);
  const db = await getLocalDb();
  // For a null error each LIKE gives NULL, and so does their OR; COALESCE turns that into 0, to
  // agree with the function's false.
  const row = await db.getFirstAsync<{ fault: number }>(
    `SELECT COALESCE(${sqlLastErrorLooksLikeLocalSchemaFault('text')}, 0) AS fault FROM (SELECT ? AS text)`,
    [error === null ? null : String(error)],
  );
  expect(row?.fault).toBe(fault ? 1 : 0);
});

it.each([
  { heal: '2026-03-01T09:59:59.900Z', later: false },
  { heal: '2026-03-01T10:00:01.000Z', later: true },
  { heal: '   ', later: false },
])('a heal at "$heal" came after the row failed: $later', async ({ heal, later }) => {
  const db = await getLocalDb();
  await db.runAsync('INSERT INTO app_state (key, value) VALUES (?, ?)', [SCHEMA_LAST_HEAL_AT_KEY, heal]);
  // The two times differ on purpose: `last_conflict_at` must win over `created_at`. Measured from
  // January, the heal at 09:59:59.900 would wrongly count as later.
  await db.execAsync(`INSERT INTO sync_queue (id, entity_type, entity_id, operation, last_conflict_at, created_at)
    VALUES ('q', 'orders', 'o', 'create', '2026-03-01T10:00:00.000Z', '2026-01-01T00:00:00Z')`);
  expect(await db.getAllAsync(`SELECT id FROM sync_queue WHERE ${sqlHealAppliedSinceRowFailed()}`)).toHaveLength(
    later ? 1 : 0,
  );
});

it('compares times however they were written, and takes no SQL for a column', async () => {
  const db = await getLocalDb();
  const spellings = [
    'T10:00:00.123Z',
    'T10:00:00z',
    'T10:00:00.5+00:00',
    'T10:00:00+0000',
    'T10:00:00+00',
    ' 10:00:00',
  ];
  // DISTINCT leaves a single row only if all six spellings become the same text, with fractions
  // such as .123 and .5 dropped.
  const rows = await db.getAllAsync<{ at: string }>(
    `SELECT DISTINCT ${sqliteOrderableTimestamp('s.placed_at')} AS at FROM
     (${spellings.map(() => 'SELECT ? AS placed_at').join(' UNION ALL ')}) s`,
    spellings.map((time) => `2026-03-01${time}`),
  );
  expect(rows).toEqual([{ at: '2026-03-01 10:00:00' }]);
  // A column name can't be bound as a parameter, so anything else in its place has to throw before
  // it gets into a query.
  expect(() => sqliteOrderableTimestamp('a; DROP TABLE sales')).toThrow('Unsafe timestamp column: a; DROP TABLE sales');
});
