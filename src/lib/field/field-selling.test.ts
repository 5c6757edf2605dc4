/*
 * Checks what a rep may do with a given van, when the register opens, and where customer rows and
 * stock transfers lead, by calling pure functions that need no setup and no order.
 */
import { expect, it } from 'vitest';
import {
  canOpenFieldRegister,
  evaluateFieldSellGate,
  fieldStockTransferHref,
  resolveFieldCustomerRowHref,
} from './field-selling';

it.each([
  [' ', 5, { canSell: false, canBook: false, canCollect: true, reason: 'unassigned' }],
  ['van', 0, { canSell: false, canBook: true, canFulfill: false, reason: 'empty' }],
  ['van', 0.5, { canSell: true, canFulfill: true, reason: null }],
])('a rep with the van "%s" that holds %d', (assignedLocationId, unitCount, verdict) => {
  // toMatchObject compares just the fields a row lists, so a verdict may carry more, such as its
  // message.
  expect(evaluateFieldSellGate({ assignedLocationId, unitCount })).toMatchObject(verdict);
});

// In the third row a visit is open, yet the register stays shut because its customer is the
// default one.
it.each([
  [{ memberRole: 'cashier' }, true],
  [{ memberRole: 'agent' }, false],
  [{ isFieldWorkspace: true, visitId: 'v', customerId: 'c', isDefaultCustomer: true }, false],
  [{ memberRole: 'agent', visitId: 'v', customerId: 'c' }, true],
])('the register opens for %o: %s', (facts, opens) => {
  expect(canOpenFieldRegister(facts)).toBe(opens);
});

it('leads to the visit under way, to a new one, and to the van’s transfers', () => {
  // The customer id with an ampersand must come out as %26, or the query would be cut there.
  const visit = { visitId: 'v', visitCustomerId: 'a', action: 'take order' };
  expect([
    resolveFieldCustomerRowHref({ ...visit, pressedCustomerId: 'a' }),
    resolveFieldCustomerRowHref({ ...visit, pressedCustomerId: 'b&c' }),
    fieldStockTransferHref({ kind: 'stock-up', fieldStockLocationId: 'van' }),
    fieldStockTransferHref({ kind: 'return', fieldStockLocationId: 'van', floorLocationId: 'floor' }),
  ]).toEqual([
    '/(tabs)/stop-hub?action=take%20order',
    '/(tabs)/agents?startSale=1&customerId=b%26c&action=take%20order',
    '/(tabs)/stockloom/transfer?toPlaceId=van',
    '/(tabs)/stockloom/transfer?fromPlaceId=van&toPlaceId=floor',
  ]);
});
