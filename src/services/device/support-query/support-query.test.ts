/*
 * Runs support queries against a test database and checks who may ask, what is refused, how many
 * rows come back and that a stored token never shows. The fixture is written before each test, and
 * most tests look only at the answer's error or its parsed result.
 */
import { beforeEach, expect, it } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { useTestDb } from '@/db/testing';
import { runSupportQuery } from './index';

useTestDb();

const SECRET = 'eyJsecret';
/**
 * The prefix is in lower case with a space after it, so these queries also show that neither
 * matters.
 */
const run = (sql: string) => runSupportQuery(`xhnc-gxohplf: ${sql}`, { canSettingsUpdate: true });
const notAllowed = (tables: string) => `Query blocked: table not allowed (${tables}).`;

// 150 products, to go past the cap of 100. The secret lies in three places: the token column of
// row a, and the payload and last_error of row b.
beforeEach(() =>
  withDbTransaction((db) =>
    db.execAsync(`
      WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 150)
        INSERT INTO products (id, store_id, name) SELECT i, 'shop', 'Rice' FROM n;
      INSERT INTO sync_queue (id, entity_type, entity_id, operation, outbox_author_token, payload, last_error) VALUES
        ('a', 'sales', 's', 'create', '${SECRET}', '{"total":5}', NULL),
        ('b', 'sales', 's', 'update', NULL, '{"review_decision":{"author_token":"${SECRET}"}}', 'author_token ${SECRET}')`),
  ),
);

// The first asker is refused although the account role is owner, because that role doesn't count
// there. The last one passes only because the role is trimmed and lower-cased.
it.each([
  [{ canSettingsUpdate: false, storeMemberRole: 'manager', accountUserRole: 'owner' }, false],
  [{ canSettingsUpdate: false, storeMemberRole: 'merchant_admin' }, true],
  [{ canSettingsUpdate: false, accountUserRole: ' Support ' }, true],
])('lets %j ask: %s', async (asker, isAllowed) => {
  const { error } = await runSupportQuery('XHNC-GXOHPLF:SELECT 1', asker);
  expect(error).toBe(isAllowed ? '' : 'You do not have permission to run support queries.');
});

// The first four cases fail on the form of the text, the others on what it reads or on how it
// compiles. Aliases, comments, quoting and a WITH of the same name must not hide which table is
// really read.
it.each([
  ['WITH x AS (SELECT 1) DELETE FROM products', 'Only read-only SELECT support queries are allowed.'],
  ["SELECT replace(name, 'a', 'b') FROM products", 'Query blocked: only read-only SELECT statements are allowed.'],
  ['SELECT 1; COMMIT', 'Multiple statements are not allowed.'],
  ['SELECT * FROM products LIMIT 101', 'Support queries are capped at LIMIT 100.'],
  ['SELECT * FROM products, Users JOIN sales', notAllowed('users, sales')],
  ["SELECT (SELECT passcode_hash FROM/**/'user_passcodes')", notAllowed('user_passcodes')],
  [
    "SELECT id FROM sync_queue ORDER BY '{}' -> (SELECT passcode_hash FROM user_passcodes)",
    notAllowed('user_passcodes'),
  ],
  ['SELECT 1 FROM users AS products', notAllowed('users')],
  ['SELECT sql FROM sqlite_master', notAllowed('sqlite_master')],
  ["SELECT * FROM pragma_table_info('users') products", notAllowed('virtual table')],
  ['SELECT outbox_author_token FROM "main" . sync_queue', notAllowed('sync_queue')],
  [
    'SELECT * FROM (WITH sync_queue AS (SELECT * FROM main.sync_queue) SELECT * FROM sync_queue)',
    notAllowed('sync_queue'),
  ],
  ['SELECT count(*) FROM (WITH n(i) AS (SELECT 1 UNION ALL SELECT i FROM n) SELECT i FROM n)', 'recursive'],
  ['SELECT 1) UNION SELECT id FROM (SELECT id FROM products', 'syntax error'],
])('refuses %s', async (sql, error) => {
  // Matches part of the message, since SQLite's own errors carry more words than are given here.
  expect(await run(sql)).toEqual({ error: expect.stringContaining(error), result: '' });
});

// Each has no limit of its own that would hold it to 100: none, an offset form, a sum, one in a
// comment, one in a subquery. The first also has trailing semicolons and a column name containing
// "update".
it.each([
  'SELECT updated_at FROM products;;',
  'SELECT id FROM products LIMIT 0, 150',
  'SELECT id FROM products LIMIT 1 + 149',
  'SELECT id FROM products -- LIMIT 1',
  'SELECT id, (SELECT 1 LIMIT 1) FROM products',
])('gives 100 rows of 150 for %s', async (sql) => {
  expect(JSON.parse((await run(sql)).result).rowCount).toBe(100);
});

// Tries to get at the token by the whole row, an alias, a JSON path, a cut and a condition.
// `author_token ` is 13 characters long, so substr from 14 would give the bare secret. The last
// query spells the secret itself, and would show it if its WHERE could still see the stored token.
it.each([
  'SELECT * FROM sync_queue',
  'SELECT outbox_author_token AS name FROM [SYNC_QUEUE]',
  "SELECT payload ->> '$.review_decision.author_token' FROM sync_queue WHERE json_valid(payload)",
  'SELECT substr(last_error, 14) FROM sync_queue',
  `SELECT 'eyJ' || 'secret' FROM sync_queue WHERE outbox_author_token LIKE 'e%'`,
])('shows no token for %s', async (sql) => {
  const { error, result } = await run(sql);
  // The queries must run and come back without the token; a refusal would not do.
  expect(error).toBe('');
  expect(result).not.toContain(SECRET);
});

it('shows the rest of the outbox, and the text that ran', async () => {
  const query = "SELECT payload FROM sync_queue WHERE id = 'a'";
  // An outbox payload without a token comes back unchanged, and the reported text includes the
  // added limit.
  expect(JSON.parse((await run(query)).result)).toEqual({
    rowCount: 1,
    query: `${query} LIMIT 100`,
    rows: [{ payload: '{"total":5}' }],
  });
});
