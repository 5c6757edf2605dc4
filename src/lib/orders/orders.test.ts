/*
 * Holds the order rules where a small slip would cost money or show the wrong orders: addresses,
 * who pays last, locked delivery days, list scope and cash-up tenders. Each case feeds literal
 * values to one or two functions and compares the plain result. The cases share no state, so they
 * can run in any order.
 */
import { expect, it } from 'vitest';
import { cashUpTenderMethod } from './cod-tender';
import { deliveryAddressSummary, parseOrderDeliveryAddress } from './delivery-address';
import { buildLockedDeliveryMetadata, parseInputDate } from './delivery-metadata';
import { isPaidLast } from './fulfillment-stages';
import { resolveOrderAssigneeOnCreate, scopedOrdersListFilter } from './list-scope';

// Text that fails to parse as JSON stays as the address itself. Latitude 0 is valid beside
// longitude 3, but 0 with 0 is no pin, and neither is latitude 95.
it.each<[unknown, string | null]>([
  [' 12 Ring Road ', '12 Ring Road'],
  ['{broken', '{broken'],
  ['{"line1":"House 4","city":"Accra","landmark":"the mast"}', 'House 4, Accra · near the mast'],
  [{ lat: '0', lng: 3 }, 'Pinned on map'],
  [{ lat: 0, lng: 0, name: 'Ama' }, null],
  [{ lat: 95, lng: 3 }, null],
])('reads the address %j', (value, summary) => {
  expect(deliveryAddressSummary(parseOrderDeliveryAddress(value))).toBe(summary);
});

// Stage and method count together: "on_account" is false once shipped, yet true at
// "ready_for_delivery".
it.each([
  ['not_required', 'cod', false],
  ['fulfilled', 'cod', false],
  ['shipped', 'on_account', false],
  ['Out_for_delivery', ' Account', false],
  ['shipped', 'credit', false],
  ['shipped', 'check', false],
  ['ready_for_delivery', 'on_account', true],
  ['shipped', 'cash on delivery', true],
  ['shipped', 'mobile_money', true],
  ['shipped', null, true],
])('whether an order that is %s by %s is paid after all other debts: %s', (status, method, isLast) => {
  expect(isPaidLast(status, method)).toBe(isLast);
});

it('locks a delivery day without moving an order back, and knows the calendar', () => {
  expect(
    buildLockedDeliveryMetadata({ fulfillmentStatus: 'Packed', expectedDeliveryAt: 'first' }, 'agreed'),
  ).toMatchObject({
    fulfillment_status: 'shipped',
    proposed_delivery_at: 'first',
    confirmedDeliveryAt: 'agreed',
  });
  // Locking lifts "Packed" to "shipped" but must leave "delivered" alone.
  expect(buildLockedDeliveryMetadata({ fulfillment_status: 'delivered' }, 'agreed').fulfillmentStatus).toBe(
    'delivered',
  );
  // 2023 has no 29 February, and the date must not roll over into March.
  expect([' 2024-02-29 ', '2023-02-29', '0099-01-01'].map((text) => parseInputDate(text)?.getDate())).toEqual([
    29,
    undefined,
    undefined,
  ]);
});

it('keeps a sales rep to their own orders', () => {
  expect(
    ['agent', 'cashier'].map((jobRole) => scopedOrdersListFilter({ jobRole, userId: 'u' }).includeUnassigned),
  ).toEqual([false, true]);
  expect(resolveOrderAssigneeOnCreate({ actorUserId: 'rep', actorRole: ' Agent', requestedCashierId: 'other' })).toBe(
    'rep',
  );
});

it('counts money from the door under the tender that it was collected with', () => {
  // Encoded twice, because the metadata may arrive as JSON text inside JSON text.
  const source = JSON.stringify(JSON.stringify({ source: { cod_collected_tender: 'MoMo' } }));
  expect([
    cashUpTenderMethod('COD', source),
    cashUpTenderMethod(' Card ', source),
    cashUpTenderMethod('cod', '{'),
  ]).toEqual(['mobile_money', 'Card', 'cod']);
});
