/*
 * Takes lists from raw text through column sniffing, parsing and `tillSamples`, and compares the
 * finished wording. A change in the parsing can therefore break these tests as well as one in the
 * samples. Neither a profile nor taxes are passed.
 */
import { expect, test } from 'vitest';
import { parseIntakeUpload } from '@/lib/intake/landing';
import { sniffBulkProductsCsv } from '@/lib/intake/product-list';
import type { AmountUnits } from '@/lib/intake/row-packaging';
import { tillSamples } from './till-samples';

/**
 * Without `options` the units of amounts stay unanswered, which is what brings out "for which
 * unit?".
 */
function shown(lines: readonly string[], options: AmountUnits = {}): string[] {
  const text = lines.join('\n');
  const fields = sniffBulkProductsCsv(text).columns.map(({ field }) => field);
  return tillSamples(parseIntakeUpload({ text, fields, options }).rows).map(
    ({ name, prices, rest }) => `${name}: ${prices}, ${rest}`,
  );
}

test('shows the first product, the dearest and one in a pack, as the till will sell them', () => {
  // Syrup comes first and Scale is dearest at 900. Of the other two, only Zinc tabs has several
  // units, so it passes over Cotton.
  const list = ['Drug,Pack Size,Stock,Price', 'Syrup,,4,12', 'Cotton,,0,3', 'Zinc tabs,10x10,30,20', 'Scale,,1,900'];
  expect(shown(list)).toEqual([
    'Syrup: ₵12.00, 4 in stock',
    'Scale: ₵900.00, 1 in stock',
    'Zinc tabs: ₵20.00, for which unit?, 30 in stock',
  ]);
  // At 20 a tablet, a strip is 10 × 20 = 200 and a box 100 × 20 = 2,000.
  expect(shown(list, { priceUnit: 'each', stockUnit: 'outer' }).at(-1)).toBe(
    'Zinc tabs: Box of 100 ₵2,000.00 · Strip of 10 ₵200.00 · Tablet ₵20.00, 30 boxes in stock',
  );
});

test('shows what a list’s own level for low stock counts', () => {
  const list = ['Item,Bottles per crate,Price per crate,Stock,Reorder level', 'Malt,24,240,4,8', 'Cola,24,120,0,3'];
  // A bottle is 240 / 24 = 10 and 120 / 24 = 5. The low levels 8 and 3 count crates, as the stock
  // does.
  expect(shown(list, { stockUnit: 'outer' })).toEqual([
    'Malt: Crate of 24 ₵240.00 · Bottle ₵10.00, 4 crates in stock · low at 8 crates',
    'Cola: Crate of 24 ₵120.00 · Bottle ₵5.00, none in stock · low at 3 crates',
  ]);
});

test('shows a carton whose count nobody has said yet', () => {
  // With no count per carton, neither price can be worked out from the other, so both stand as the
  // list gives them.
  expect(shown(['Item,Ctn price,Piece price,Ctn cost,Stock (ctn)', 'Malt,240,11,200,3'])).toEqual([
    'Malt: Carton of ? ₵240.00 · Piece ₵11.00, 3 cartons in stock · cost ₵200.00 per carton',
  ]);
  expect(shown(['Cloth,Price per yard,Cost per roll', 'Cotton,18,780'])).toEqual([
    'Cotton: Yard ₵18.00, none in stock · cost ₵780.00 per roll',
  ]);
  expect(shown(['Item,Unit,Piece price,Stock', 'Eggs,Tray,2500,4'])).toEqual([
    'Eggs: ₵2,500.00, for which unit?, 4 trays in stock',
  ]);
  expect(shown(['Item,Unit,Piece price,Stock', 'Milk,Carton,450,4'])).toEqual([
    'Milk: Piece ₵450.00, 4 cartons in stock',
  ]);
});
