import { expect, test } from 'vitest';
import type { BulkRowPackaging } from './packaging';
import { type BulkProductRow, createEmptyBulkRow } from './row';
import { inferNamePackaging, levelSellPriceSummary } from './row-packaging';
import { bulkRowHasWarning, isBulkRowValid, packagingRowError, preparePackagingPublish } from './row-problems';

const OF_CARTON = { priceUnitKey: 'level-0', costUnitKey: 'level-0' };

const row = (changes: Partial<BulkProductRow>, pack?: Partial<BulkRowPackaging>): BulkProductRow => ({
  ...createEmptyBulkRow(),
  name: 'Juice',
  price: '120',
  ...changes,
  ...(pack && { packaging: { text: '3 PIECES', outerUnit: 'Carton', confirmed: true, ...OF_CARTON, ...pack } }),
});

test.each<[string, BulkProductRow, string | null]>([
  ['stock up to the limit', row({ stockQty: '999999.9999', uom: 'kg' }), null],
  [
    'one and a half pieces',
    row({ stockQty: '1.5' }),
    'Opening stock for Piece must be a whole number. Sold by weight? Type kg as its unit.',
  ],
  ['half a bag of rice', row({ stockQty: '0.5', uom: 'Bag' }), null],
  ['2.2 cartons of 25', row({ stockQty: '2.2' }, { text: '25 PIECES', stockUnitKey: 'level-0' }), null],
  ['more stock than that', row({ stockQty: '1000000' }), 'Opening stock supports up to 999999.9999 smallest units.'],
  [
    'a price of nothing once it is rounded',
    row({ price: '0.004' }),
    'Each selling unit needs a price greater than zero.',
  ],
  ['a price beyond all bounds', row({ price: '21474836.48' }), 'A price exceeds the supported amount.'],
  ['one and a half cartons of 2', row({ stockQty: '1.5' }, { text: '2 PIECES', stockUnitKey: 'level-0' }), null],
  [
    'half a carton of 3',
    row({ stockQty: '0.5' }, { stockUnitKey: 'level-0' }),
    'Opening stock for Piece must be a whole number.',
  ],
  ['half a bag of 3 kg', row({ stockQty: '0.5' }, { names: { 'level-1': 'kg' }, stockUnitKey: 'level-0' }), null],
  ['stock without its unit', row({ stockQty: '2' }, {}), 'Choose the unit for opening stock.'],
  ['a price without its unit', row({}, { priceUnitKey: undefined }), 'Say which unit the price is for.'],
  ['a cost without its unit', row({ cost: '90' }, { costUnitKey: undefined }), 'Say which unit the cost is for.'],
  [
    'a price for each unit',
    row({}, { priceUnitKey: undefined, sellOverrides: { 'level-0': '120', 'level-1': '45' } }),
    null,
  ],
  [
    'a carton that nobody counted',
    row({}, { text: '', singleUnit: 'Tin', confirmed: false, uncounted: { unit: 'Carton', price: '120', each: '45' } }),
    'How many tins are in one carton? Type it as the pack size.',
  ],
  [
    'a pack that nobody confirmed',
    row({}, { confirmed: false, confidence: 'medium' }),
    'Review and apply the generated units.',
  ],
  [
    'a doubtful pack',
    row({}, { confirmed: false, confidence: 'conflict' }),
    'Check the pack size, then apply the units.',
  ],
  [
    'two units of one name',
    row({}, { names: { 'level-0': 'piece' } }),
    'Each packaging level needs a distinct unit name.',
  ],
  ['a level without a name', row({}, { text: '12x1l' }), 'Name the unit called "Level 2" (e.g. Packet or Bag).'],
  [
    'a price for a level that is gone',
    row({}, { costUnitKey: 'level-4' }),
    'Choose the price unit again after changing packaging.',
  ],
  [
    'a level with an emptied price',
    row({}, { sellOverrides: { 'level-1': '' } }),
    'Each selling unit needs a price greater than zero.',
  ],
])('%s', (_, checked, message) => {
  expect(packagingRowError(checked)).toBe(message);
});

test('publishes the smallest unit’s price and stock, and asks for no stock where none is added', () => {
  const cartons = row({ cost: '90', stockQty: '2' }, { stockUnitKey: 'level-0' });
  expect(preparePackagingPublish(cartons)).toMatchObject({
    baseName: 'Piece',
    priceCents: 4000,
    costCents: 3000,
    stockQuantity: 6,
    levels: [{ name: 'Carton', factor: 3, sell: 120 }, { sell: 40 }],
  });
  const typed = row({ price: '9,50', cost: '1,250', stockQty: '1,250' });
  expect(preparePackagingPublish(typed)).toMatchObject({ priceCents: 950, costCents: 125_000, stockQuantity: 1250 });
  expect(preparePackagingPublish(row({ stockQty: '5000000' }, {}), { openingStockOff: true }).stockQuantity).toBe(0);
  expect(() => preparePackagingPublish(row({ stockQty: 'abc' }), { openingStockOff: true })).toThrow('Opening stock');
  expect(levelSellPriceSummary(cartons)).toBe('Carton ₵120.00 · Piece ₵40.00');
});

test('warns of a cost above the price only when both are for the same level', () => {
  const carton = { costUnitKey: 'level-0', priceUnitKey: 'level-1', text: '12 BOTTLES' };
  expect(bulkRowHasWarning(row({ cost: '180', price: '20' }, carton))).toBe(false);
  expect(bulkRowHasWarning(row({ cost: '250', price: '20' }, carton))).toBe(true);
  expect(bulkRowHasWarning(row({ cost: '12', price: '' }))).toBe(false);
});

test('a row is ready once it has a name and a price, and its photos are read', () => {
  expect(isBulkRowValid(createEmptyBulkRow())).toBe(false);
  expect(isBulkRowValid(row({}))).toBe(true);
  expect(isBulkRowValid(row({ extraction: { requestId: 'a', state: 'staged', editedFields: [] } }))).toBe(false);
  expect(isBulkRowValid(row({ lowStockThreshold: '2147483648' }))).toBe(false);
});

test('the pack follows the name until somebody shapes it', () => {
  const read = inferNamePackaging(row({ name: 'Juice 12x1L' }));
  expect(read.packaging).toMatchObject({ text: '12x1l', outerUnit: 'Pack', confirmed: false });
  expect(inferNamePackaging(read)).toBe(read);
  expect(inferNamePackaging({ ...read, name: 'Juice 6x1L' }).packaging?.text).toBe('6x1l');
  expect(inferNamePackaging({ ...read, name: 'Juice' }).packaging?.text).toBe('');
  const styled = { ...read, name: 'Juice', originalName: 'Juice 12x1L' };
  expect(inferNamePackaging(styled)).toBe(styled);
  const shaped = row({ name: 'Juice 6x1L' }, { text: '12x1l' });
  expect(inferNamePackaging(shaped)).toBe(shaped);
});
