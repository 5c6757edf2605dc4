/*
 * Checks the path of a stock count from typed or scanned packs to base units, then to a variance
 * against the books, and on to the printed sheet and variance page. The cases are mostly tables of
 * inputs with the result they must give, so a new edge case is usually one more row. Shared
 * builders make products with a single piece and a pack of 12, and count lines that hold a
 * quantity of that pack. Warehouse adjustments and the choice of stock action are covered here
 * too.
 */
import { expect, it } from 'vitest';
import { countedInSmallestUnit, stackToStockCountUnits, totalBaseFromStockLines } from '../count-units';
import { resolveActorStockCta } from '../stock-cta';
import { planWarehouseAdjustment } from '../warehouse-adjustment';
import type { StockloomProduct } from '../workspace';
import { heldWhenCounted } from './held';
import { beforeScan, firstCountError, resolveCountPostQuantities } from './lines';
import { buildCountSheetRows, countSheetNumber, countSheetPackColumns, DEFAULT_COUNT_SHEET_OPTIONS } from './sheet';
import { unitDoubts } from './units';
import { buildCountVarianceDoc } from './variance';
import { buildCountVarianceHtml } from './variance-page';

/**
 * The pack holds 12 pieces and neither unit is marked fractional, so counts of these products must
 * be whole in each unit.
 */
const product = (id: string, unitCostGhs = 0, pack = 'Crate'): StockloomProduct => ({
  ...{ id, name: id, sku: '', barcode: '', unitCostGhs, unitPriceGhs: 0, reorderFloor: 10 },
  ...{ imageUrl: null, imageThumbnailUrl: null, imagePath: null },
  uoms: [
    { id: 'pc', label: 'pc', factor: 1 },
    { id: 'pack', label: pack, factor: 12 },
  ],
});
/**
 * Each product has its part in the variance test: the first has markup in its name and a cost of
 * 1.005, which must come to 2.01 for two, and the last has no cost.
 */
const products = new Map([product('<a>', 1.005), product('b', 9), product('free')].map((one) => [one.id, one]));
/**
 * The quantity is part of the key, so line('b') and line('b', 1) are two separate lines of one
 * product, as the check for repeats needs.
 */
const line = (productId: string, pack = 0) => ({ key: productId + pack, productId, qtyByUom: { pack } });

// A line without a product is skipped, which is why the first case ends as an empty count. In the
// third, 1.5 crates would be 18 whole pieces, yet it is refused: the number must be whole in the
// unit in which it was typed.
it.each([
  [[line('')], /at least one/],
  [[line('b'), line('b', 1)], /appear once/],
  [[line('b', 1.5)], /whole units/],
  [[line('b', Number.NaN)], /valid quantity/],
  // The owner has taken cartons off the product meanwhile.
  [[{ ...line('b'), qtyByUom: { carton: 5, pc: 2 } }], /units have changed/],
])('holds back the count %j', (lines, reason) => expect(firstCountError(lines, products)).toMatch(reason));

// Against a scan at 00:02 on 3 March the first count is 4 minutes old and the second 32 hours and
// 2 minutes. The limit is 6 hours, so the change of date by itself resets nothing.
it.each([
  ['2026-03-02T23:58:00Z', 1],
  ['2026-03-01T16:00:00Z', undefined],
])('a scan after midnight adds to what was counted at %s, or begins anew', (at, pack) => {
  const counted = { ...line('b', 1), books: { at, systemQty: 12 } };
  // beforeScan only clears an old line and doesn't add the scanned pack, so a fresh line still
  // shows 1 and a cleared one has no pack entry at all.
  const [scanned] = beforeScan([counted], 'b', Date.parse('2026-03-03T00:02:00Z'));
  expect(scanned?.qtyByUom.pack).toBe(pack);
});

it('values a variance at cost, the largest loss first, and only for those who may see costs', () => {
  // 'gone' isn't among the products, as if it had been deleted since the count. Its line still has
  // to be counted in the totals.
  const lines = Object.entries({ '<a>': -2, b: -1, free: 6, gone: 0 }).map(([productId, varianceQty]) => ({
    ...{ productId, varianceQty, systemQty: 10, countedQty: 10 + varianceQty },
  }));
  const header = { placeName: 'Floor', countedBy: '', postedBy: '', at: new Date(), status: 'posted' as const };
  const doc = buildCountVarianceDoc({ ...header, lines, products });
  // One 'b' short costs 9 and two '<a>' cost 2.01, so the order follows the value lost and not the
  // number of pieces.
  expect(doc.short.map(({ valueGhs }) => valueGhs)).toEqual([-9, -2.01]);
  // The net quantity is -2 - 1 + 6 + 0 = 3. The six found of 'free' have no cost, so the value
  // over stays 0 and the net value equals the value short.
  expect(doc.totals).toEqual({
    netQty: 3,
    netValueGhs: -11.01,
    shortValueGhs: -11.01,
    overValueGhs: 0,
    countedLines: 4,
    uncostedLines: 1,
  });
  // The second argument writes the amounts, and null stands for a reader who may not see costs.
  // The page must then hold neither the total nor a line's value. It also has no DRAFT mark, as
  // the status is posted, and no raw '<a>', as names are escaped.
  expect(buildCountVarianceHtml(doc, String)).toContain('-11.01');
  expect(buildCountVarianceHtml(doc, null)).not.toMatch(/11\.01|2\.01|DRAFT|<a>/);
});

it('finds no difference in what rounding leaves of a carton that is counted by the packet', () => {
  const [carton, packet] = [
    { id: 'ctn', label: 'Carton', factor: 1 },
    { id: 'pkt', label: 'Packet', factor: 1 / 24 },
  ];
  const biscuits = { ...product('biscuits'), uoms: [carton, packet] as const };
  // A packet is 1/24 of a carton, kept as 0.0417. Seven make 0.2919 against 0.2917 in the books,
  // and that 0.0002 is no difference. Six make 0.2502, which is a real shortage of 0.0415.
  const variances = [7, 6].map((counted) => resolveCountPostQuantities(biscuits, counted * 0.0417, 0.2917).varianceQty);
  expect(variances).toEqual([0, -0.0415]);
});

const soap = { pc: 1, carton: 30 };
// Each row has the factors of the units, what was typed, what the books hold in base units, and
// what was probably meant, or null where nothing should be asked. In the first, 35 cartons of 30
// would be 1050 pieces against 36 in the books, while 35 pieces fit. With 1050 in the books the
// same entry passes without a question.
it.each([
  ['pieces typed as cartons', soap, { carton: 35 }, 36, { pc: 35 }],
  ['pieces of which the books had far fewer', soap, { carton: 35 }, 6, { pc: 35 }],
  ['pieces of which the books had far more', { pc: 1, carton: 48 }, { carton: 50 }, 182, { pc: 50 }],
  ['packs of which the books had far more', { pc: 1, pack: 2, carton: 96 }, { carton: 30 }, 224, { pack: 30 }],
  ['ten cartons that came beside the last one', { pc: 1, carton: 48 }, { carton: 11 }, 48, null],
  ['twenty cartons that came beside the last two', { pc: 1, carton: 48 }, { carton: 22 }, 96, null],
  ['sixty cartons where eight were left', { pc: 1, carton: 24 }, { carton: 60 }, 200, null],
  ['a shelf that was all but empty, and filled', { pc: 1, carton: 48 }, { carton: 5 }, 20, null],
  ['a few large cartons where some pieces were left', { pc: 1, carton: 240 }, { carton: 4 }, 30, null],
  ['boxes of screws', { pc: 1, box: 500 }, { box: 24 }, 1000, null],
  ['pieces after one that was scanned three times', soap, { carton: 32, pc: 3 }, 36, { pc: 35 }],
  ['ten cartons that came beside the pieces that were left', soap, { carton: 10, pc: 20 }, 20, null],
  ['ten cartons that came beside what was left but for some broken ones', soap, { carton: 10, pc: 14 }, 20, null],
  ['pieces after two that were scanned', soap, { carton: 18, pc: 2 }, 20, { pc: 20 }],
  ['pieces that were typed as cartons, too', soap, { carton: 20, pc: 20 }, 20, { pc: 40 }],
  ['cartons that are there', soap, { carton: 35 }, 1050, null],
  ['cartons beside a delivery that nobody has booked', soap, { carton: 35 }, 300, null],
  ['a shelf of which the books know nothing', soap, { carton: 35 }, 0, null],
  ['pieces typed as pieces', soap, { pc: 350 }, 36, null],
  ['packs typed as cartons', { pc: 1, pack: 12, carton: 144 }, { carton: 35 }, 432, { pack: 35 }],
  ['packets of a carton that is broken down', { carton: 1, pkt: 1 / 24 }, { carton: 35 }, 1.5, { pkt: 35 }],
  ['kilograms typed as sacks', { kg: 1, sack: 50 }, { sack: 35 }, 40.5, { kg: 35 }],
  ['two and a half sacks, where half a piece isn’t sold', { pc: 1, sack: 50 }, { sack: 2.5 }, 3, null],
])('asks which unit was counted: %s', (_, units, qtyByUom, systemQty, meant) => {
  // The first unit of a row becomes the base, so it has to be written first, also where it is a
  // carton that is broken down into packets. Only a sack may be counted in parts, which lets 2.5
  // sacks through as an entry but leaves 2.5 pieces impossible.
  const [base, ...packs] = Object.entries(units).map(([id, factor]) => ({
    id,
    label: id,
    factor,
    isFractional: id === 'sack',
  }));
  // Products are typed with at least one unit, and this check proves to the compiler that there is
  // one.
  if (!base) throw new Error('no unit');
  const goods = new Map([['a', { ...product('a'), uoms: [base, ...packs] as const }]]);
  // The counted quantity and the variance stay 0 in every case, so what differs between the rows
  // comes from the typed packs, the units and the books alone.
  const rows = [{ productId: 'a', systemQty, countedQty: 0, varianceQty: 0 }];
  const [doubt] = unitDoubts([{ key: '1', productId: 'a', qtyByUom }], goods, rows);
  // Units with 0 are dropped before comparing, and no doubt at all becomes an empty list, just as
  // null does in the expectation.
  const counted = Object.entries(doubt?.meant.qtyByUom ?? {}).filter(([, qty]) => qty !== 0);
  expect(counted).toEqual(Object.entries(meant ?? {}));
});

it('gives a sheet a column for each pack while there are four at most', () => {
  const columnsFor = (packs: string[]) => {
    // Each product is named after its own pack and also has 'pc', so three products need four
    // columns and four need five.
    const source = { products: packs.map((pack) => product(pack, 0, pack)), balances: new Map(), placeId: '' };
    return countSheetPackColumns(buildCountSheetRows({ ...source, options: DEFAULT_COUNT_SHEET_OPTIONS }));
  };
  // The three packs all have the factor 12, so they stay in the order of the rows, which are
  // sorted by name. 'pc' with its factor of 1 comes last.
  expect(columnsFor(['Bag', 'Box', 'Crate'])).toEqual(['Bag', 'Box', 'Crate', 'pc']);
  expect(columnsFor(['Bag', 'Box', 'Crate', 'Tray'])).toBeNull();
  // Spaces are dropped before the name is cut to six characters. Month 2 is March, and the date is
  // built in local time, so the result is the same in any time zone.
  expect(countSheetNumber('Main Warehouse', new Date(2026, 2, 3, 9, 5))).toBe('CS-MAINWA-20260303-0905');
});

// 2.5 kg and two sacks of 50 are 102.5. Half a sack is refused although 2.5 sacks would be a whole
// 125 kg, because a sack isn't marked fractional. An unreadable field fails the whole sum and
// isn't skipped.
it.each([
  [
    { kg: '2.5', sack: '2' },
    { ok: true, base: 102.5 },
  ],
  [{ sack: '1,200' }, { ok: true, base: 60_000 }],
  [
    { sack: '0', kg: '' },
    { ok: true, base: 0 },
  ],
  [{ sack: '2.5' }, { error: 'whole_only' }],
  [{ kg: '3', sack: '1.2.3' }, { ok: false }],
])('adds up what was typed, and never takes what it can’t read for none: %#', (typed, total) => {
  // Given largest first on purpose: stackToStockCountUnits sorts them, and lines find their unit
  // by id, not by position.
  const units = stackToStockCountUnits([
    { uom_id: 'sack', conversion_factor: 50 },
    { uom_id: 'kg', conversion_factor: 1, is_fractional: true },
  ]);
  const lines = Object.entries(typed).map(([id, qty]) => ({ id, uomId: id, qty }));
  expect(totalBaseFromStockLines(lines, units)).toMatchObject(total);
});

// 31 crates of 24 and 5 pieces are 749. A field that its unit doesn't allow comes back as typed,
// with isWholeUnit set. Where a piece is 0.0417 of a carton, 1 / 0.0417 is rounded to 24, so two
// cartons and 23 pieces are 71. A bag of 2.5 lets the kilogram take parts though nothing marks it
// fractional.
it.each([
  [{ pc: 1, crate: 24 }, { crate: '31', pc: '5' }, '749'],
  [{ pc: 1, crate: 24 }, { crate: '', pc: '1,250' }, '1250'],
  [{ pc: 1, crate: 24 }, { crate: '', pc: '' }, ''],
  [{ pc: 1, crate: 24 }, { crate: '2.5', pc: '5' }, '2.5', true],
  // Four places can't hold one of 24.
  [{ pc: 0.0417, carton: 1 }, { pc: '23', carton: '2' }, '71'],
  [{ kg: 1, bag: 2.5 }, { kg: '0.125', bag: '2' }, '5.125'],
])('counts a warehouse in packs: %j, %j', (sizes, counted, typed, isWholeUnit = false) => {
  const units = stackToStockCountUnits(
    Object.entries(sizes).map(([uom_id, conversion_factor]) => ({ uom_id, conversion_factor })),
  );
  const lines = Object.entries(counted).map(([id, qty]) => ({ id, uomId: id, qty }));
  expect(countedInSmallestUnit(lines, units)).toEqual({ typed, isWholeUnit });
});

// "set" gives the new figure in base units, "change" a number of cartons: -3 is -36 pieces. From
// 12.4, setting 10 takes off 2.4, or 2 where only whole units count, and so setting 12 changes
// nothing there. Only a recount sends along the base quantity that it started from.
it.each([
  ['set', '10', 'recount', false, { quantity_change: -2, count_base_quantity: 12.4 }],
  ['set', '10', 'recount', true, { quantity_change: -2.4, count_base_quantity: 12.4 }],
  ['set', '', 'recount', false, { title: 'Invalid Quantity' }],
  ['set', '12', 'recount', false, { title: 'No change' }],
  ['change', '-3', 'damage', false, { quantity_change: -36 }],
  ['change', '1', 'recount', false, { quantity_change: 12, count_base_quantity: 12.4 }],
  ['change', 'abc', 'restock', false, { title: 'Invalid Quantity' }],
  ['change', '1.5', 'restock', false, { title: 'Invalid Quantity' }],
  ['set', '9.5', 'recount', false, { title: 'Invalid Quantity' }],
] as const)(
  'plans the warehouse adjustment %s "%s" (%s, fractions: %s)',
  (mode, typed, adjustmentType, allowsFractions, plan) => {
    const holding = { countBase: 12.4, units: [{ uomId: 'carton', conversionFactor: 12 }], allowsFractions };
    const isWholeUnit = !allowsFractions;
    // The message is taken out, so its wording can change without breaking a row. The empty one in
    // front gives every plan the field.
    const { message: _, ...planned } = {
      message: '',
      ...planWarehouseAdjustment({ mode, typed, adjustmentType, isWholeUnit }, holding),
    };
    expect(planned).toEqual(plan);
  },
);

// A transfer falls back to an adjustment for someone who may only adjust, but the right to
// transfer never opens stock.
it.each([
  ['opening', false, true, null],
  ['opening', true, false, 'opening'],
  ['transfer', true, true, 'transfer'],
  ['transfer', true, false, 'adjust'],
  ['transfer', false, false, null],
] as const)('offers %s (adjust: %s, transfer: %s) as %s', (call, canAdjust, canTransfer, offered) =>
  expect(resolveActorStockCta(call, { canAdjust, canTransfer })).toBe(offered),
);

// The figure is today's less what has moved since, kept within bounds: 61 + 3 = 64 is allowed
// because 24 unheard pieces had arrived on top of 40. In the last row 39 + 20 = 59 is cut back to
// 40, since nothing unheard explains more.
it.each([
  ['a device that knew it all, whatever the clocks say', { known: 40, now: 40, since: -9 }, 40],
  ['a sale that came after the count', { known: 40, now: 38, since: -2 }, 40],
  [
    'a delivery of which the device hadn’t heard, and sales since',
    { known: 40, now: 61, since: -3, unheard: [24] },
    64,
  ],
  ['a clock that puts heard sales after the count', { known: 40, now: 39, since: -20 }, 40],
])('tells what lay there when it was counted: %s', (_, books, held) => {
  expect(heldWhenCounted(books)).toBe(held);
});
