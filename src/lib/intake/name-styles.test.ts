import { expect, test } from 'vitest';
import {
  applyNameStyle,
  applyNameStyleToRows,
  formatProductName,
  storedNameStyle,
  suggestNameForStyle,
} from './name-styles';
import { createEmptyBulkRow } from './row';

const juice = { base: 'Orange Juice', size: '1l', unit: 'Bottle', counts: [12], outerUnit: 'Carton' };
const cocoa = { base: 'Cocoa drink', unit: 'Piece', counts: [6, 10], outerUnit: 'Carton' };

test.each([
  [juice, ['Orange Juice 1L', 'Orange Juice Bottle 1L', 'Orange Juice 1L (Carton of 12)', 'Orange Juice 12x1L']],
  [cocoa, ['Cocoa drink', 'Cocoa drink', 'Cocoa drink (Carton of 6 × 10)', 'Cocoa drink 6x10 pieces']],
  [{ base: 'Delta orange juices', brand: 'Delta' }, Array(4).fill('Delta orange juices')],
])('writes a name in each style', (parts, names) => {
  expect(
    (['size', 'unit-size', 'size-pack', 'pack-size'] as const).map((style) => formatProductName(parts, style)),
  ).toEqual(names);
});

const row = (name: string, text?: string, outerUnit = 'Carton') => ({
  ...createEmptyBulkRow(),
  name,
  originalName: name,
  ...(text && { packaging: { text, outerUnit, confirmed: true } }),
});

test('restyles only names that nobody changed, and gives the old one back', () => {
  const listed = row('Orange Juice 1L (12x1L)', '12x1l');
  const styled = applyNameStyle(listed, 'pack-size');
  expect(styled.name).toBe('Orange Juice 12x1L');
  expect(applyNameStyle(styled, 'original').name).toBe('Orange Juice 1L (12x1L)');
  expect(applyNameStyle(row('Candles 6 pieces', '24 pcs'), 'size').name).toBe('Candles 6 pieces');
  expect(applyNameStyle(row('Soap 12 bars', '12 BARS'), 'size').name).toBe('Soap');
  const whole = row('Stock cubes 12x10g', '');
  const packaging = { text: '', outerUnit: 'Piece', singleUnit: 'Box', confirmed: true };
  expect(applyNameStyle({ ...whole, packaging }, 'size').name).toBe('Stock cubes 12x10g');
  const edited = { ...styled, name: 'Juice' };
  expect(applyNameStyle(edited, 'size')).toBe(edited);
});

test('two packs of one name are told apart', () => {
  const rows = [row('Sugar 1kg'), row('Sugar 1kg', '10x1kg', 'Bag')];
  const { rows: styled, collisions } = applyNameStyleToRows(rows, 'size');
  expect([styled.map(({ name }) => name), collisions]).toEqual([['Sugar 1kg', 'Sugar 1kg (Bag of 10)'], 1]);
});

test('two sizes that come by the dozen keep them in their names', () => {
  const rows = [row('Cola 500ml (12)', '12 pcs'), row('Cola 1.5L (12)', '12 pcs')];
  expect(applyNameStyleToRows(rows, 'unit-size').rows.map(({ name }) => name)).toEqual(['Cola 500ml', 'Cola 1.5L']);
});

test('suggests a name only where it would change, and knows a saved style', () => {
  expect(suggestNameForStyle('Orange Juice 1L (12x1L)', 'size')).toBe('Orange Juice 1L');
  expect(suggestNameForStyle('Orange Juice 1L', 'size')).toBeNull();
  expect([{ nameStyle: 'size' }, { autoName: false }, { nameStyle: 'bold' }].map(storedNameStyle)).toEqual([
    'size',
    'original',
    'unit-size',
  ]);
});
