/*
 * Feeds small raw answers to the normalizer and checks which lists, lines and stamps come out, and
 * which answers are refused. No database or server is involved.
 */
import { expect, test } from 'vitest';
import { normalizeBootstrapPayload } from './normalize-payload';

test('sales without lines of their own take them from the flat list, in its order', () => {
  const { transactions, sales } = normalizeBootstrapPayload({
    transactions: [{ id: 'a', items: [{ id: 'own' }] }, { id: 'b' }, { id: 'c', items: [] }],
    transaction_items: [
      { id: '1', transaction_id: 'b' },
      { id: '2', transaction_id: 'a' },
      { id: '3', transaction_id: 'b' },
      { id: '4' },
    ],
  });
  // Sale 'a' keeps its own line although row '2' names it, 'b' collects '1' and '3', and 'c' has
  // no row to take. Row '4' names no sale and ends up nowhere.
  expect(transactions.map(({ items }) => items.map(({ id }) => id))).toEqual([['own'], ['1', '3'], []]);
  expect(sales).toBeUndefined();
});

test('a list that the answer lacks is empty and named as missing; an unknown family stays away', () => {
  // Null counts as missing just as an absent key does, while an empty list counts as sent.
  const payload = normalizeBootstrapPayload({ products: [], customers: null, orders: null, sales: [] });
  expect(payload.customers).toEqual([]);
  expect(payload.missingLists).toContain('customers');
  expect(payload.missingLists).not.toContain('products');
  expect(payload).toMatchObject({ orders: [], sales: [] });
  expect('cash_ups' in payload).toBe(false);
});

test.each([
  [
    { version: '', etag: 'e1' },
    { version: '', etag: 'e1' },
  ],
  [{ etag: 'e1' }, { version: 'e1', etag: 'e1' }],
  [{ business: { id: 'm' } }, { merchant: { id: 'm' }, oplog_watermark: null }],
  [
    { generated_at: 'now', oplog_watermark: 12 },
    { generatedAt: 'now', oplog_watermark: '12' },
  ],
])('%j is read as %j', (raw, expected) => {
  expect(normalizeBootstrapPayload(raw)).toMatchObject(expected);
});

// Three kinds of damage: an object in place of a list, a list with an entry that is no row, and a
// text in place of the flat lines.
test.each([{ products: {} }, { customers: ['x'] }, { transaction_items: 'none' }])('%j is refused', (raw) => {
  expect(() => normalizeBootstrapPayload(raw)).toThrow('arrived damaged');
});
