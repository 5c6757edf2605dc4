import { expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { ownerSilent, toError, toFailure } from '@/db/driver/worker/failures';
import { ApiError } from '@/lib/api/api-error';
import type { CheckoutSale } from '@/lib/checkout/checkout-sale';
import { loggingService } from '@/lib/diagnostics/logger';
import { NO_ROOM_TEXT, SQLITE_BUSY, SQLITE_FULL, SqliteError } from '@/lib/diagnostics/sqlite-error';
import { messageOr } from '@/lib/values/error-message';
import { takeTender } from '@/services/sales/checkout';
import { paymentService } from '@/services/sales/tenders';
import { cocoaFor, withOpenTill } from '@/services/sales/testing';

// What a person reads when something fails: a refusal's words, never those of the engine or of SQLite.

withOpenTill();

it('a fault of the program at the checkout speaks to support, not to the cashier', async () => {
  const sale = { cartMark: null } as CheckoutSale;
  expect(await takeTender(sale, { method: 'on_account' }, async () => true)).toMatchObject({
    kind: 'refused',
    message: 'Failed to charge Customer account.',
  });
  await vi.waitFor(async () => expect(await loggingService.getLogs()).toContain('Cannot read'));
});

it('a sale that SQLite refuses', async () => {
  await (await getLocalDb()).execAsync(
    `CREATE TRIGGER broken BEFORE INSERT ON transactions BEGIN SELECT RAISE(ABORT, 'UNIQUE constraint failed: x.y'); END`,
  );
  expect((await paymentService.processPayment(cocoaFor(9000, 'cash'))).message).toBe('Cash payment failed');
});

const OTHERWISE = 'Could not save.';
const fromWorker = (error: unknown) => toError(toFailure(error));

it.each([
  ['a fault in the database’s worker', fromWorker(new TypeError('x is not a function')), OTHERWISE],
  ['a database that somebody else holds', new SqliteError('database is locked', SQLITE_BUSY), OTHERWISE],
  ['a download without a line, on Android', new Error('fetch failed: java.net.UnknownHostException'), OTHERWISE],
  ['a window that keeps the data', fromWorker(ownerSilent()), ownerSilent().message],
  ['a full device', new SqliteError(NO_ROOM_TEXT, SQLITE_FULL), NO_ROOM_TEXT],
  ['a refusal', new Error('Not enough stock.'), 'Not enough stock.'],
  ['the server’s words', new ApiError('Too many tries.', 500), 'Too many tries.'],
])('%s', (_what, error, shown) => {
  expect(messageOr(error, OTHERWISE)).toBe(shown);
});

it('a long time without a line leaves three entries in the log', async () => {
  for (let tries = 0; tries < 9; tries += 1) messageOr(new TypeError('Failed to fetch'), `Could not load ${tries}`);
  await vi.waitFor(async () =>
    expect((await loggingService.getLogs()).match(/\[Screen\] Failed to fetch/g)).toHaveLength(3),
  );
});
