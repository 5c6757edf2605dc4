/*
 * Checks how a typed delivery is priced, validated, flattened for sending and compared with the
 * costs that the catalogue holds. Small builders make units and products whose ids and labels come
 * from the unit's factor, so an expected value can be worked out from the numbers in the test
 * itself.
 */
import { expect, it } from 'vitest';
import type { StockloomProduct, StockloomUom } from '../workspace';
import {
  type DeliveryLine,
  defaultBuyingUnit,
  deliveryStatusLabel,
  firstDeliveryError,
  flattenDelivery,
  inBuyingUnits,
  keptCosts,
  resolveUnitCostCents,
} from './delivery-entry';

/**
 * A cost of null is a unit without one of its own, which makes the resolver look further: to other
 * units, then the product's cost, then its price.
 */
const unit = (factor: number, costCents: number | null = null, isUsual = false): StockloomUom => ({
  id: `u${factor}`,
  label: `u${factor}`,
  factor,
  buying: { name: `Unit of ${factor}`, isUsual, costCents },
});
const plain = { unitCostGhs: 0, unitPriceGhs: 0 };
const product = (first: StockloomUom, ...others: StockloomUom[]): StockloomProduct => ({
  ...{ id: 'p', name: 'P', sku: '', barcode: '', reorderFloor: 10, ...plain, uoms: [first, ...others] },
  ...{ imageUrl: null, imageThumbnailUrl: null, imagePath: null },
});

// The unit under test is the first of each list. In cents, the sister gives 1200 / 12 × 6 = 600,
// the product 1.25 × 100 × 6 = 750, and the price 1000 × 0.7 × 12 = 8400.
it.each([
  ['its own cost', [unit(12, 1300), unit(1, 100)], plain, 1300],
  ['the cost of a sister unit', [unit(6), unit(12, 1200)], plain, 600],
  ['the product’s cost', [unit(6), unit(1)], { unitCostGhs: 1.25, unitPriceGhs: 9 }, 750],
  ['a share of the price', [unit(12)], { unitCostGhs: 0, unitPriceGhs: 10 }, 8400],
  ['nothing', [unit(12)], plain, 0],
] as const)('a unit costs %s', (_, units, costs, cents) => {
  expect(resolveUnitCostCents(units[0], units, costs)).toBe(cents);
});

it('buys in the marked unit, and in the base unit what is bought in none', () => {
  const sold = { ...unit(6), buying: undefined };
  const bought = inBuyingUnits(product(unit(1), unit(24, 0, true), sold));
  expect(bought.uoms.map(({ label }) => label)).toEqual(['Unit of 1', 'Unit of 24']);
  expect(defaultBuyingUnit(bought).id).toBe('u24');
  // With no buying unit at all, the product's base unit stands in under a fixed label, so the list
  // is never empty.
  const none = inBuyingUnits(product({ ...unit(1), buying: undefined }, sold));
  expect(none.uoms).toMatchObject([{ id: 'u1', label: 'Base Unit' }]);
});

const products = new Map([['p', product(unit(12, 400))]]);
const line = (qty: number, cost?: string, productId = 'p'): DeliveryLine => ({
  ...{ key: `${qty}${cost}`, productId, qtyByUom: { u12: qty }, cost },
});

it('names each cost that a delivery leaves once, with its unit', () => {
  const boxed = new Map([['p', product(unit(12, 1200), unit(1, 100))]]);
  expect(keptCosts([line(1, '5')], products)).toMatchObject([{ label: 'the cost of P (Unit of 12)', cents: 400 }]);
  const at = (size: number, cost?: string) => ({ ...line(1, cost), uomId: `u${size}`, qtyByUom: { [`u${size}`]: 1 } });
  // Typed 13 and 14 both differ from the 1200 cents held, and give one entry for the box. For the
  // piece, 1.10 differs from 100 cents, the untyped line says nothing, and 1.00 is the same as
  // what is held.
  const lines = [at(12, '13'), at(12, '14'), at(1, '1.10'), at(1), at(1, '1.00')];
  expect(keptCosts(lines, boxed).map(({ label, cents }) => [label, cents])).toEqual([
    ['the cost of P (Unit of 12)', 1200],
    ['the cost of P (Unit of 1)', 100],
  ]);
  // A typed 0 is skipped before the entries are merged by unit, so it doesn't replace the 1300 of
  // the line before it.
  const withFreeOnes = [at(12, '13'), at(12, '0')];
  expect(keptCosts(withFreeOnes, boxed)).toMatchObject([{ cents: 1200, newCents: 1300 }]);
  const onlyByBox = { ...product({ ...unit(1), buying: undefined }, unit(12)), unitCostGhs: 1 };
  // In both products the box has no cost of its own and gets 12 × 100 = 1200 from the piece: once
  // from the unit's cost, once from the product's. So `held` names u1.
  for (const byPiece of [product(unit(12), unit(1, 100)), onlyByBox]) {
    const kept = keptCosts(lines.slice(0, 1), new Map([['p', byPiece]]));
    expect(kept).toMatchObject([{ cents: 1200, held: { uomId: 'u1', cents: 100 } }]);
  }
});

it('sends what is whole, with its cost only from somebody who sees costs', () => {
  // The line without a quantity and the one without a product are dropped. An emptied cost is sent
  // as null, while an untouched one takes the catalogue's 400 cents.
  const lines = [line(3, '1,250.50'), line(0, '4'), line(2, ''), line(1), line(5, '1', '')];
  const delivery = { supplierId: 's', placeId: 'w', lines };
  expect(firstDeliveryError(delivery, products)).toBeNull();
  const costs = (showsCosts: boolean) =>
    flattenDelivery(delivery, products, showsCosts).map((sent) => [sent.qty, sent.unitCostGhs, sent.lineTotalGhs]);
  expect(costs(true)).toEqual([
    [3, 1250.5, 3751.5],
    [2, null, null],
    [1, 4, 4],
  ]);
  expect(costs(false)).toEqual([
    [3, null, null],
    [2, null, null],
    [1, null, null],
  ]);
  expect(firstDeliveryError({ ...delivery, lines: [line(1, '1.2.3')] }, products)).toContain('as a number');
  expect(firstDeliveryError({ ...delivery, lines: lines.slice(1, 2) }, products)).toBe(
    'Please add at least one valid item',
  );
  // Five pieces are no five cartons once the product has no pieces any more.
  const inPieces = { ...line(5), qtyByUom: { pc: 5 } };
  expect(firstDeliveryError({ ...delivery, lines: [inPieces] }, products)).toContain('units have changed');
});

it('names the state of an entry', () => {
  const labels = ['RECEIVED', 'draft', 'ordered', '', null, 'on_hold'].map(deliveryStatusLabel);
  expect(labels).toEqual(['Received', 'Pending', 'Pending', 'Pending', 'Pending', 'ON_HOLD']);
});
