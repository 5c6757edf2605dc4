/*
 * Checks the ticket rules on a seed ticket, the mapping functions on single values, and the whole
 * way from a recorded sale to the quantity label. The first two parts work purely in memory; the
 * last one sells through the sales service's test helpers.
 */
import { describe, expect, it } from 'vitest';
import { packNameOf } from '@/lib/orders/order-texts';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../server/testing';
import { lineQuantityLabel } from './labels';
import { formatPlacedAgo, lineUom, loadWalkUpTickets, mapFulfillmentStatus, mapTenderMethod } from './load-tickets';
import { cloneWalkUpSeed } from './seed';
import { canCloseSale, closeSale, deriveCounterPhase, markAllInHand, recordTender, toggleLineReady } from './ticket';

it('closes a ticket only when all is in hand and paid, and then never changes it', () => {
  // Takes the second seed ticket, which is unpaid and has two lines, neither in hand.
  const [, waiting] = cloneWalkUpSeed();
  if (!waiting) throw new Error('No ticket');
  const packed = markAllInHand(waiting);
  // Paid, but with the bread taken back out of hand: the status falls from "packed" to
  // "processing", so payment alone must not let the sale close.
  const undone = toggleLineReady(recordTender(packed, 'cash'), 'Butter bread');
  expect(canCloseSale(packed)).toMatchObject({ reason: 'Take payment before closing.' });
  expect([deriveCounterPhase(undone), closeSale(undone)]).toEqual(['serving', null]);

  // The fallback satisfies the type checker without hiding a failure: if closeSale gave null, the
  // phase would be "waiting" and the next expectation would fail.
  const closed = closeSale(toggleLineReady(undone, 'Butter bread')) ?? waiting;
  expect(deriveCounterPhase(closed)).toBe('closed');
  // toBe compares identity, so both actions have to return the very same closed ticket, not an
  // equal copy.
  expect(recordTender(toggleLineReady(closed, 'Butter bread'), 'momo')).toBe(closed);
});

/**
 * The sale is placed at time zero and `minutes` sets the clock, so the result doesn't depend on
 * when the test runs.
 */
const ago = (minutes: number) => formatPlacedAgo(new Date(0).toISOString(), minutes * 60_000);

it.each([
  [mapFulfillmentStatus('Out-For-Delivery'), 'shipped'],
  [mapFulfillmentStatus('cancelled'), 'placed'],
  [mapTenderMethod('cash', 'marketplace_b2c', true), 'marketplace'],
  [mapTenderMethod('mobile_money', 'in_store', false), null],
  [[-5, 59, 60, 47 * 60].map(ago).join(), 'just now,59 min ago,1h ago,1d ago'],
  [lineUom({ unit_name: ' crate ' }), 'crate'],
  [lineUom({ uom: '', unit_name: 'box' }), 'ea'],
  [lineUom(null, packNameOf({ conversionFactor: 12, selectedUomName: '', selectedUomAbbreviation: 'ctn' })), 'ctn'],
])('reads %s from a sale', (read, wanted) => expect(read).toBe(wanted));

describe('to whoever picks the goods', () => {
  withOpenTill();

  it.each([
    [{ selected_uom_name: 'Carton', conversion_factor: 12, base_quantity: 12 }, '1 Carton'],
    [{ selected_uom_name: 'Piece' }, '1 ea'],
  ])('a line sold as %j says “%s”', async (unit, label) => {
    const cocoa = { product_id: TINY.products[0].id, product_name: 'Cocoa', quantity: 1, unit_price_cents: 9600 };
    const order = { fulfillmentMode: 'deliver_later', cartItems: [{ ...cocoa, ...unit }] };
    await sell(cocoaFor(9600, 'on_account', 9600, order));
    const { tickets } = await loadWalkUpTickets(TINY.storeId);
    // Also proves that the sale itself was loaded: the demo queue would give twelve labels, not
    // one.
    expect(tickets.flatMap(({ lines }) => lines.map(lineQuantityLabel))).toEqual([label]);
  });
});
