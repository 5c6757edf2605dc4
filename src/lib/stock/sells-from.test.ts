/*
 * Checks which places each role may choose to sell from at one outlet, and what the register says
 * about a member's place.
 */
import { expect, it } from 'vitest';
import { buildSellsFromChoices, storefrontSellingFromLabel } from './sells-from';

/**
 * Only the first two are offered at "here": Shed is inactive and Annex serves another outlet. The
 * 0.6 rounds to "1 unit", while Depot has no count to show and reads "Shared" because it serves
 * two outlets, although it is sellable.
 */
const warehouses = [
  { id: 'own', name: 'Back store', isSellable: true, unitCount: 0.6, assignedStoreIds: ['here'] },
  { id: 'shared', name: 'Depot', isSellable: true, assignedStoreIds: ['here', 'there'] },
  { id: 'closed', name: 'Shed', isActive: false, assignedStoreIds: ['here'] },
  { id: 'theirs', name: 'Annex', assignedStoreIds: ['there'] },
];

it.each([
  ['manager', ['Floor', '1 unit · Can sell', 'Shared']],
  ['storekeeper', ['1 unit · Can sell', 'Shared']],
  ['cashier', []],
])('a %s chooses among %o', (roleKey, subtitles) => {
  const choices = buildSellsFromChoices({ roleKey, outletId: 'here', floor: { id: 'floor' }, warehouses });
  expect(choices.map(({ subtitle }) => subtitle)).toEqual(subtitles);
});

it.each([
  [{ role: 'cashier' }, 'Selling from Shop floor'],
  [{ role: 'admin' }, null],
  [{ role: 'storekeeper' }, null],
  [{ role: 'agent', locationId: 'v', locationType: 'agent_bag', locationName: ' Van 2 ' }, 'Selling from Van 2'],
  [{ role: 'manager', locationId: 'i', locationType: 'isolation' }, null],
])('the register tells %o: %s', (member, label) => {
  expect(storefrontSellingFromLabel(member)).toBe(label);
});
