/*
 * Takes an outlet's price books through the states of a comparison with the server: none asked
 * for, one that the server fails, one that it answers with a list, and one answered without a
 * list. Each step starts from the rows and the mark that the step before has left, so their order
 * matters.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../../../server/testing';
import { insertRow, readRows } from '../pull/testing';
import {
  isOutletPriceBooksRepullPending,
  markOutletPriceBooksRepullPending,
  runOutletPriceBooksRepullIfNeeded,
} from './price-book-repull';

const { storeId } = TINY;
const server = withSignedInCashier();
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));

const books = () =>
  readRows('SELECT price_book_id, deleted_at IS NOT NULL AS gone, version FROM outlet_price_books ORDER BY id');

it('makes the outlet’s price books those of the server, when it is asked to', async () => {
  const own = (id: string, price_book_id: string) => ({ id, store_id: storeId, price_book_id, version: 3 });
  // A is known on both sides, C only here, and B further down only at the server. So one row is
  // kept, one taken away and one added.
  await insertRow('outlet_price_books', own('1', 'A'));
  await insertRow('outlet_price_books', own('3', 'C'));
  const requests = vi.spyOn(globalThis, 'fetch');
  // Without the mark the function ends before it asks the server, hence no request.
  expect(await runOutletPriceBooksRepullIfNeeded(storeId)).toBe(false);
  expect(requests).not.toHaveBeenCalled();

  await markOutletPriceBooksRepullPending(await getLocalDb());
  const path = /bootstrap$/;
  server().faults.next(path, { kind: 'status', status: 503 }, 9);
  expect(await runOutletPriceBooksRepullIfNeeded(storeId)).toBe(false);
  // The mark is removed only after an answer has been dealt with, so a failed request leaves it
  // for the next cycle.
  expect(await isOutletPriceBooksRepullPending()).toBe(true);

  server().faults.clear();
  const outlet_price_books = [own('1', 'A'), own('2', 'B')];
  server().faults.next(path, { kind: 'status', status: 200, body: { outlet_price_books } });
  expect(await runOutletPriceBooksRepullIfNeeded(storeId)).toBe(true);
  expect(await isOutletPriceBooksRepullPending()).toBe(false);
  // C is marked as deleted and not removed, and its version goes from 3 to 4. A and B have the
  // version that the server sent.
  expect(await books()).toEqual([
    { price_book_id: 'A', gone: 0, version: 3 },
    { price_book_id: 'B', gone: 0, version: 3 },
    { price_book_id: 'C', gone: 1, version: 4 },
  ]);

  // A server that sends no such list says nothing about the rows here.
  server().faults.next(path, { kind: 'status', status: 200, body: {} });
  await markOutletPriceBooksRepullPending(await getLocalDb());
  // The answer is true and the mark is used up although nothing was compared; A and B stay as they
  // were.
  expect(await runOutletPriceBooksRepullIfNeeded(storeId)).toBe(true);
  expect((await books()).filter(({ gone }) => gone === 0)).toHaveLength(2);
});
