import { expect, test } from 'vitest';
import {
  formatSize,
  isPackagingMeasureUnit,
  nameWithoutPackaging,
  readNamePackaging,
  readPackagingText,
  resolvePackagingSizeUnit,
  unitHint,
} from './packaging-text';

const told = ({ candidates, single }: ReturnType<typeof readPackagingText>) =>
  single ? `one of ${single}` : candidates.map(({ text }) => text).join(' or ') || 'nothing';

test.each([
  ['12X1LTR', '12x1l'],
  ['12 × 1L', '12x1l'],
  ['12\ufffd1.50 L', '12x1.5l'],
  ['6 pkts x 10 pcs', '6 PACKETS X 10 PIECES'],
  ['10 pcs x 6 pkts', '6 PACKETS X 10 PIECES'],
  ['24 bottles', '24 BOTTLES'],
  ['2 x 12 x 500ml', '2x12x500ml'],
  ['12 x 40', '12x40'],
  ['12 x 500', '12 PIECES'],
  ['12 x 6 packs', '6 PACKS X 12 PIECES or 12x6'],
  ['10 x 4 pcs', '10x4 or 4x10'],
  ['.5kg', 'one of 0.5kg'],
  ['Ctn 24 x 500ml', '24x500ml'],
  ['Juice (12x1L)', '12x1l'],
  ['Contents: 12x1L', '12x1l'],
  ['12', 'nothing'],
  ['1,5L', 'one of 1.5l'],
  ['Pack of 12', 'Pack of 12'],
  ['BTL/12x500ml', 'nothing'],
])('reads the packaging "%s" as %s', (text, expected) => {
  expect(told(readPackagingText(text))).toBe(expected);
});

test('says what it left out', () => {
  expect(readPackagingText('Ctn 12 x 500').notes).toEqual([
    'Ignored leading “Ctn”.',
    '500 looks like the item size without a unit (g or ml?), so it was not counted.',
  ]);
  expect(readPackagingText('Juice (12x1L)').notes).toEqual(['Ignored “Juice”.']);
  expect(readPackagingText('12')).toMatchObject({ ignored: true, notes: ['“12” does not describe a pack size.'] });
});

test.each([
  ['Orange Juice 1L (12x1L)', '12x1l', 'Orange Juice 1L'],
  ['Juice (12x1)L', '12x1l', 'Juice'],
  ['Juice 12 x 1L', '12x1l', 'Juice'],
  ['Cocoa drink 6 pkts x 10 pcs', '6 PACKETS X 10 PIECES', 'Cocoa drink'],
  ['Soap 12 bars', '12 BARS', 'Soap'],
  ['Rice 5kg bag', 'one of 5kg', 'Rice bag'],
  ['Rice 24x12', 'nothing', 'Rice 24x12'],
  ['Sugar 1kg, 2kg', 'nothing', 'Sugar 1kg, 2kg'],
  ['7 Up', 'nothing', '7 Up'],
  ['Cocoa 400g x 24', '24x400g', 'Cocoa'],
  ['Akoma milk 170g 48x170g', '48x170g', 'Akoma milk 170g'],
  ['Tawiah milk 48/170g', '48x170g', 'Tawiah milk'],
  ['Cola 500ml 24 bottles', '24 BOTTLES', 'Cola 500ml'],
  ['Soap powder 30g 12x10', '12x10', 'Soap powder 30g'],
  ['Malt ctn/24', 'ctn/24', 'Malt'],
  ['Cocoa (1 x 48)', '48 PIECES', 'Cocoa'],
  ['Cola 500ml (12)', '12 PIECES', 'Cola 500ml'],
  ['Rice 1/2 kg', 'nothing', 'Rice 1/2 kg'],
  ['Rice bag of 5 kg', 'one of 5kg', 'Rice bag of'],
  ['Kettle 1pc', 'nothing', 'Kettle 1pc'],
  ['Soap 200g 12x150g', 'nothing', 'Soap 200g 12x150g'],
])('the name "%s" holds the pack %s, and is "%s" without it', (name, pack, rest) => {
  expect(told(readNamePackaging(name))).toBe(pack);
  expect(nameWithoutPackaging(name)).toBe(rest);
});

test('knows units by what people write', () => {
  expect(['bottles', 'crate', 'KG', ' '].map(unitHint)).toEqual(['Bottle', 'Crate', 'KG', undefined]);
  expect(['per 1 litre', '100 g', '2kilograms', 'crate'].map(resolvePackagingSizeUnit)).toEqual(['l', 'g', 'kg', null]);
  expect([isPackagingMeasureUnit('Bag', 'kg'), isPackagingMeasureUnit('Bag')]).toEqual([true, false]);
  expect(['500 ML', '0.50kg', '1 litre', '2 gal', '12x1l'].map(formatSize)).toEqual([
    '500ml',
    '0.5kg',
    '1L',
    '2gal',
    '12x1l',
  ]);
});
