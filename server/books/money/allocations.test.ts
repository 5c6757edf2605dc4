/*
 * Checks on a test server's store that releasePlaced frees a share of a cancelled order, unless
 * its money was paid back.
 */
import { expect, it } from 'vitest';
import { startTestServer, TINY } from '../../testing';
import { releasePlaced } from './allocations';

it.each([
  ['left with the customer', [], ['order']],
  ['paid back in cash', [{ kind: 'refund', method: 'cash', amountCents: 4500 }], []],
])('of an order that was called off, money that was %s is free again or not', async (_, money, released) => {
  const { store, stop } = await startTestServer();
  // Both is_placed and the applied status are needed: releasePlaced skips a share that lacks
  // either.
  const share = { id: 'share', credit_transaction_id: 'payment', sale_id: 'order', status: 'applied', is_placed: true };
  store.change({}, (write) => {
    // With the refund of 4500 the order counts as paid back, so its share stays.
    const source = { undo: { undoLegs: { money } } };
    write.put('sales', { id: 'order', store_id: TINY.storeId, lifecycle_status: 'cancelled', source });
    write.put('payment_allocations', { ...share, store_id: TINY.storeId, amount_cents: 4500 });
    expect(releasePlaced(write, store, 'payment')).toEqual(released);
  });
  await stop();
});
