/*
 * Checks which steps of the outlet wizard can be opened, which return addresses are followed, and
 * how its short texts read. The step cases begin with a complete selection and spoil one choice.
 */
import { expect, it } from 'vitest';
import {
  canOpenWizardStep,
  namesOtherThanOutlet,
  productSampleLine,
  safeOutletWizardReturn,
  shippingSummary,
  wizardContinueBlock,
} from './outlet-wizard';

const catalogs = [{ id: 'main' }];
const warehouses = [{ id: 'tema' }];
const ready = { catalogId: 'main', catalogs, warehouseIds: ['tema'], warehouses };

it('lets nobody past a required step that isn’t done, and everybody back', () => {
  expect(canOpenWizardStep('outlet', 'review', ready)).toBe(true);
  const without = { ...ready, catalogId: '' };
  expect(canOpenWizardStep('outlet', 'products', without)).toBe(false);
  expect(canOpenWizardStep('review', 'warehouse', without)).toBe(true);
  expect(wizardContinueBlock('catalog', { ...ready, catalogId: 'gone' })).toMatch(/not available/);
  // An empty list can't show that an id is wrong, so here it passes, unlike the unknown id above.
  expect(wizardContinueBlock('catalog', { ...ready, catalogId: 'new', catalogs: [] })).toBeNull();
  expect(wizardContinueBlock('warehouse', { ...ready, warehouseIds: ['gone'] })).toMatch(/^Choose a warehouse/);
});

const PAGE = '/merchant/merchant-hub/outlets';

// An accepted address is built anew: 'next' is dropped and storeId comes first. Of an array only
// the first entry counts.
it.each([
  [`${PAGE}?storeId=a-1&wizard=1&next=x`, `${PAGE}?storeId=a-1&wizard=1`],
  [[encodeURIComponent(`${PAGE}?wizard=1&storeId=a_1`), 'other'], `${PAGE}?storeId=a_1&wizard=1`],
  [`${PAGE}?storeId=a&wizard=1&to=//evil.example`, null],
  [`${PAGE}?storeId=a\\b&wizard=1`, null],
  [`${PAGE}?storeId=a.b&wizard=1`, null],
  [`${PAGE}?storeId=a`, null],
  ['/merchant/team?storeId=a&wizard=1', null],
  ['%E0%A4%A', null],
])('goes back from %s to %s', (given, address) => {
  expect(safeOutletWizardReturn(given)).toBe(address);
});

it('says what there is in few words', () => {
  // Blank names go before the cut to three. With 2 products the three samples cover the count, so
  // a colon follows; with 10 it says 'including'.
  expect(productSampleLine(2, ['A', ' ', 'B', 'C', 'D'])).toBe('2 products: A, B, C');
  expect(productSampleLine(10, ['A', 'B', 'C'])).toBe('10 products, including A, B, C');
  expect(namesOtherThanOutlet(['osu kiosk ', 'Corner', ''], 'Osu Kiosk')).toEqual(['Corner']);
  const delivery = { deliveryFlatFee: '', freeDeliveryThreshold: '200', currencyCode: 'GHS' };
  expect(shippingSummary({ ...delivery, deliveryMode: 'free_over_threshold' })).toBe('Free over ₵200 · fee ₵0.00');
});
