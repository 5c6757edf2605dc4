/*
 * The cases here fix how quantities are read, counted and worded: what typed text becomes, how a
 * stock splits into packs, which unit is offered and when stock runs out. Stock is held in base
 * units, and a conversionFactor is the number of base units in one unit. It is 12 for a carton
 * counted in pieces and 1/24 for a piece where the carton is the base. PIECE, CARTON and UNITS
 * serve the label cases, and a case with another base spreads them and replaces the factor.
 */
import { expect, it } from 'vitest';
import { getMaxQuantityFromStock, getPosSellOptionUnsupportedReason } from '@/lib/cart/sell-quantity';
import { exceedsAvailable, partTolerance, roundBaseQuantity, stockAfter } from './base';
import {
  addBaseQuantities,
  confirmEntryQuantity,
  decomposeStock,
  enteredQuantity,
  entryBaseQuantity,
  formatFocusQty,
  formatMovementQuantityLabel,
  formatQuantityInPacks,
  formatStockBaseSecondary,
  formatStockLong,
  formatTillStockLabel,
  fractionPreview,
  fromBaseQuantityForEdit,
  pickDefaultSellableUom,
  roundEntryQuantity,
  sellableUomList,
  unitsPart,
} from './index';

// Wholeness is judged before rounding: 9.995 is refused as whole_only although it rounds to 10.
// With fractions allowed, 1/201 is about 0.00498, rounds to 0 and is too_small.
it.each([
  ['.', 'empty', 'empty'],
  ['0', 'invalid', 'too_small'],
  ['-2', 'invalid', 'too_small'],
  ['2.5', 'whole_only', 2.5],
  ['1,250', 1250, 1250],
  ['1.005', 'whole_only', 1.01],
  ['9.995', 'whole_only', 10],
  ['0.004', 'whole_only', 'too_small'],
  ['8/4', 2, 2],
  ['1/8', 'whole_only', 0.13],
  ['1/201', 'too_small', 'too_small'],
  ['4/0', 'fraction', 'fraction'],
  ['1.5/2', 'fraction', 'fraction'],
  ['0x10', 'invalid', 'invalid'],
  ['1e3', 1000, 'invalid'],
])('reads "%s" as %s in whole units and %s with fractions', (typed, whole, fractional) => {
  // The whole-only reading comes first, in the order of the two expected columns.
  const read = [false, true].map((allowFraction) => confirmEntryQuantity(typed, { allowFraction }));
  expect(read.map((entry) => (entry.ok ? entry.quantity : entry.error))).toEqual([whole, fractional]);
});

it.each([
  ['-1/2', -0.5],
  ['1/3', 0.33],
  ['-1 1/2', -1.5],
  ['1 250', 1250],
  ['1,8/4', null],
  ['4/', null],
  ['1,255.125', 1255.125],
  ['1.255', 1.255],
  ['', null],
])('a field that says "%s" holds %s', (typed, quantity) => {
  // A typed decimal keeps its digits, so 1.255 stays 1.255, while the fraction 1/3 comes out as
  // 0.33. Unfinished text such as "4/" gives null and not 0.
  expect(enteredQuantity(typed)).toBe(quantity);
});

it('rounds on decimal digits and gathers no dust', () => {
  // In binary, 1.005 * 100 is just under 100.5, so plain Math.round would give 1 and not 1.01.
  expect([1.005, -1.005, 1e-7].map(roundEntryQuantity)).toEqual([1.01, -1.01, 0]);
  // Plain addition gives 0.30000000000000004, and the null counts as nothing.
  expect(addBaseQuantities([0.1, null, 0.2])).toBe(0.3);
  expect(entryBaseQuantity('3', false, 1.1)).toEqual({ ok: true, selected: 3, base: 3.3 });
  // 0.01 is large enough as typed, but 0.01 × 0.001 is 0.00001 in base units, which is too little
  // to record.
  expect(entryBaseQuantity('0.01', true, 0.001)).toMatchObject({ error: 'too_small' });
  expect([fractionPreview('1/3', 'kg'), fractionPreview('1 04/10')]).toEqual(['1/3 ≈ 0.33 kg', '1 4/10 = 1.4']);
});

const PIECE = { uomId: 'pc', conversionFactor: 1, name: 'Piece', abbr: 'Pc' };
const CARTON = { uomId: 'ctn', conversionFactor: 12, name: 'Carton', abbr: 'Ctn' };
const UNITS = [PIECE, CARTON];

it.each([
  [30.5, '2 Cartons · 6.5 Pieces', '2 ctns 6.5 pcs', '30.5 Pieces total'],
  [13, '1 Carton · 1 Piece', '1 ctn 1 pc', '13 Pieces total'],
  [24, '2 Cartons', '2 ctns', '24 Pieces total'],
  [-3, '0 Pieces', '0 pcs', null],
])('labels a stock of %s', (quantity, long, till, total) => {
  // 30.5 is 2 × 12 with 6.5 left over. At 24 nothing is left, so the piece part drops out, and a
  // stock below zero reads as zero without a total.
  const split = decomposeStock(quantity, UNITS, 'pc');
  expect([split.long, formatTillStockLabel(quantity, UNITS, 'pc'), formatStockBaseSecondary(split)]).toEqual([
    long,
    till,
    total,
  ]);
});

it('counts in packs wherever a quantity fills them', () => {
  // 3.3 / 1.1 is 2.9999999999999996 in floating point, and it still has to count as 3 packs.
  expect(decomposeStock(3.3, [PIECE, { ...CARTON, conversionFactor: 1.1 }]).short).toBe('3 ctn');
  // The minus stands once, before the whole label, and covers the 6 pieces as well.
  expect(formatMovementQuantityLabel(-30, UNITS, 'pc')).toBe('-2 ctn · 6 pc');
  expect(formatMovementQuantityLabel(5, [PIECE], 'pc', { signed: true })).toBe('+5');
  // What rounding leaves of a carton that was sold by the packet.
  expect(formatMovementQuantityLabel(-0.0001, [PIECE, { ...CARTON, conversionFactor: 1 / 24 }])).toBe('0 ctn');
  expect([30, 8].map((quantity) => formatQuantityInPacks(quantity, UNITS, 'pc', 'pc'))).toEqual([
    '2 ctn · 6 pc',
    '8 pc',
  ]);
  // 24 fills exactly 2 cartons. 30 would be 2.5, so it is edited as 30 pieces.
  expect([24, 30].map((quantity) => fromBaseQuantityForEdit(quantity, CARTON, PIECE).qty)).toEqual([2, 30]);
  expect([formatFocusQty(10, 12, 'Carton'), formatFocusQty(1, 1, 'Piece')]).toEqual(['0.83 Cartons', '1 unit']);
});

it('offers the base unit for a target even when it is not sold', () => {
  const rows = [
    { uom_id: 'pc', conversion_factor: 1, allow_selling: false, is_default_pos: true },
    { uom_id: 'pk', conversion_factor: 6, is_default_sell: true },
    { uom_id: 'ctn', conversion_factor: 12, allow_selling: false },
  ];
  // Neither pc nor ctn is sold, but pc stays because it is the base unit. It comes last as the
  // smallest.
  expect(sellableUomList(rows, 'pc').map(({ uom_id }) => uom_id)).toEqual(['pk', 'pc']);
  // pc has the POS mark but isn't sold, so the default goes to pk, which has the sell mark.
  expect(pickDefaultSellableUom(rows, 'pc').uom_id).toBe('pk');
});

it.each([24, 28, 144])('sells a carton of %i piece by piece to the last one, and says how many are left', (size) => {
  const piece = { conversion_factor: 1 / size, is_fractional: false };
  const units = [
    { ...CARTON, conversionFactor: 1 },
    { ...PIECE, conversionFactor: 1 / size },
  ];
  let [stock, sold] = [2, 0];
  // A maximum of null counts as 0 and ends the loop.
  while ((getMaxQuantityFromStock(piece, stock) ?? 0) >= 1) {
    // Each sale takes off a rounded part of a carton, so errors could add up over 2 × size sales.
    // The parts given to stockAfter let the last piece leave exactly 0.
    stock = stockAfter(stock, -roundBaseQuantity(1 / size), unitsPart(units));
    sold += 1;
    if (sold === 1) expect(formatStockLong(stock, units, 'ctn')).toBe(`1 Carton · ${size - 1} Pieces`);
  }
  expect([sold, stock]).toEqual([2 * size, 0]);
  expect(formatStockLong(stock, units, 'ctn')).toBe('0 Pieces');
});

it('names the unit of what a whole carton needs, where pieces are left of one', () => {
  const carton = { ...CARTON, conversionFactor: 1 };
  // 0.7083 × 24 is 16.9992, which has to be told as 17 pieces.
  const stock = { availableBaseQuantity: 0.7083, packaging: [carton, { ...PIECE, conversionFactor: 1 / 24 }] };
  const reason = getPosSellOptionUnsupportedReason({ conversion_factor: 1 }, { ...stock, unitDisplayName: 'Carton' });
  expect(reason).toBe('Only 17 pc in stock, need 1 ctn for Carton');
});

it('never takes half a kilogram for there', () => {
  const sack = { conversion_factor: 0.5, is_fractional: true };
  expect(getMaxQuantityFromStock(sack, 0.45)).toBe(0.9);
  // 0.45 is short of 0.5 by a real amount in a weighed unit, so the tolerance must not cover it.
  expect(exceedsAvailable(0.5, 0.45, partTolerance([{ factor: 0.5, isFractional: true }]))).toBe(true);
  // Cheese, which is weighed and also goes in packs.
  const pack = { ...PIECE, conversionFactor: 0.25 };
  expect(decomposeStock(0.1, [{ ...CARTON, conversionFactor: 1, isFractional: true }, pack]).baseTotal).toBe(0.1);
  const kilogram = { uomId: 'kg', name: 'Kilogram', abbr: 'kg', conversionFactor: 0.04, isFractional: true };
  // The 0.95 carton would be 23.75 kilograms, so the stock stays a decimal number of cartons.
  expect(formatStockLong(7.95, [{ ...CARTON, conversionFactor: 1 }, kilogram], 'ctn')).toBe('7.95 Cartons');
});
