/*
 * Checks the caption, the e-mail chips and the search on three suppliers: one with an address, one
 * with "N/A" and one with only spaces.
 */
import { expect, it } from 'vitest';
import { filterSuppliersByKpi, filterSuppliersBySearch, supplierRowSubtitle } from './suppliers';

const SUPPLIERS = [
  { name: 'Densu Beverages', contactName: 'Yaw Darko', email: ' sales@densu.example ' },
  { name: 'Harbour Foods', contactName: 'Efua', email: 'N/A' },
  { name: 'Volta Grains', contactName: 'Dzifa', email: '  ' },
];

it('takes "N/A" and spaces for no e-mail, and searches names only', () => {
  expect(SUPPLIERS.map(supplierRowSubtitle)).toEqual([' sales@densu.example ', 'Efua', 'Dzifa']);
  const count = (chip: string) => filterSuppliersByKpi(SUPPLIERS, chip).length;
  expect(['all', 'email', 'no_email'].map(count)).toEqual([3, 1, 2]);
  // Blank text keeps all three; "yaw" stands only in a contact name and finds none.
  const found = (text: string) => filterSuppliersBySearch(SUPPLIERS, text).length;
  expect([' ', ' VOLTA', 'yaw'].map(found)).toEqual([3, 1, 0]);
});
