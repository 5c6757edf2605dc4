/*
 * Checks how queued rows become requests: first sorted by time, rank and id with charges moved
 * behind their sales, then cut by row count and bytes. The cutting relies on that order to find a
 * charge right after its sale.
 */
import { expect, it } from 'vitest';
import type { OutboxEntry } from '../outbox/outbox-row';
import { chunkPushQueue, PUSH_CHUNK_MAX_BYTES, sortPushQueue } from './push-order';

/**
 * The id doubles as `entity_id`, so `chargeOf('s')` belongs to `row('s', 'transactions')`.
 */
const row = (id: string, entity_type: string, fields: Partial<OutboxEntry> = {}) =>
  ({ id, entity_type, entity_id: id, created_at: '2026-03-05T10:00:00.000Z', payload: '{}', ...fields }) as OutboxEntry;

const chargeOf = (saleId: string, id = 'charge', fields: Partial<OutboxEntry> = {}) =>
  row(id, 'credit_transactions', { payload: JSON.stringify({ type: 'debit', transaction_id: saleId }), ...fields });

const ids = (rows: readonly OutboxEntry[]) => rows.map(({ id }) => id);
const many = (count: number, prefix = 'p') => Array.from({ length: count }, (_, n) => row(`${prefix}${n}`, 'products'));

it('sends what was written first, and of one moment what others refer to', () => {
  const earlier = row('z', 'products', { created_at: '2026-03-05T09:59:59.000Z' });
  const share = row('a', 'payment_allocations');
  const sale = row('s', 'transactions', { entity_id: 'outlet:S1' });
  const customer = row('x', 'customers');
  const otherSale = row('t', 'transactions');
  // Its clock ran behind for a moment.
  const charge = chargeOf('s1', 'charge', { created_at: '2026-03-05T09:00:00.000Z' });
  // The same sale as 'outlet:S1' once the id is normalised. The charge follows the first of the
  // two and isn't sent again here.
  const later = row('later', 'transactions', { entity_id: 's1', created_at: '2026-03-05T11:00:00.000Z' });
  const sorted = sortPushQueue([share, charge, later, otherSale, sale, customer, earlier]);
  expect(ids(sorted)).toEqual(['z', 'x', 's', 'charge', 't', 'a', 'later']);
});

it('sends a changed product behind the prices of the same moment, and a new one ahead of them', () => {
  const changed = row('a', 'products', { operation: 'update' });
  // A changed product ranks behind the last rank, so it goes after both prices although its id
  // sorts first.
  const prices = [row('b', 'store_product_sell_options'), row('c', 'product_uom_stacks')];
  expect(ids(sortPushQueue([changed, ...prices, row('d', 'products', { operation: 'create' })]))).toEqual([
    'd',
    'b',
    'c',
    'a',
  ]);
});

it('closes a request that is full by rows or by size', () => {
  expect(chunkPushQueue([])).toEqual([]);
  // Each small row counts as 256 bytes, so 50 of them with the overhead make 12,864, far below the
  // size limit: here the row count closes the request.
  expect(chunkPushQueue(many(101)).map((chunk) => chunk.length)).toEqual([50, 50, 1]);
  const huge = row('huge', 'products', { payload: JSON.stringify('x'.repeat(PUSH_CHUNK_MAX_BYTES)) });
  expect(chunkPushQueue([row('a', 'products'), huge, row('b', 'products')]).map(ids)).toEqual([['a'], ['huge'], ['b']]);
});

it('never parts a sale from its charge', () => {
  const sale = row('s', 'transactions');
  // The sale is the fiftieth row and its charge would be the next. The full request therefore
  // closes with 49, and the sale is carried over to open the following one.
  const chunks = chunkPushQueue([...many(49), sale, chargeOf('s'), row('after', 'products')]).map(ids);
  expect(chunks.map((chunk) => chunk.length)).toEqual([49, 3]);
  expect(chunks[1]).toEqual(['s', 'charge', 'after']);
});
