import { expect, it } from 'vitest';
import {
  type BuyingUnit,
  buyingUnitsOf,
  type DeliveryLine,
  defaultBuyingUnit,
  deliveryStatusLabel,
  firstDeliveryError,
  flattenDelivery,
  resolveUnitCostCents,
} from './delivery-entry';

const unit = (factor: number, cents?: number, more: Partial<BuyingUnit> = {}): BuyingUnit => ({
  uom_id: `u${factor}`,
  conversion_factor: factor,
  buy_cost_cents: cents,
  ...more,
});
const plain = { unitCostGhs: 0, unitPriceGhs: 0 };

it.each([
  ['its own cost', [unit(12, 1300), unit(1, 100)], plain, 1300],
  ['the cost of a sister unit', [unit(6), unit(12, 1200)], plain, 600],
  ['the product’s cost', [unit(6), unit(1)], { unitCostGhs: 1.25, unitPriceGhs: 9 }, 750],
  ['a share of the price', [unit(12)], { unitCostGhs: 0, unitPriceGhs: 10 }, 8400],
  ['nothing', [unit(12)], plain, 0],
])('a unit costs %s', (_, units, product, cents) => {
  expect(resolveUnitCostCents(units[0], units, product)).toBe(cents);
});

it('buys in the marked unit, and in the base unit what is bought in none', () => {
  const product = { uoms: [{ id: 'kg', label: 'kg', factor: 1, isFractional: true }] } as const;
  const stack = [unit(1), unit(24, 0, { is_default_buy: true }), unit(6, 0, { allow_buying: false })];
  expect(buyingUnitsOf(product, stack).map(({ uom_id }) => uom_id)).toEqual(['u1', 'u24']);
  expect(defaultBuyingUnit(stack)?.uom_id).toBe('u24');
  const none = stack.map((one) => ({ ...one, allow_buying: false }));
  expect(buyingUnitsOf(product, none)).toMatchObject([{ uom_id: 'kg', conversion_factor: 1, is_fractional: true }]);
});

const line = (qty: number, cost: string, productId = 'p'): DeliveryLine => ({
  key: `${qty}${cost}`,
  productId,
  units: [unit(12)],
  uomId: 'u12',
  qtyByUom: { u12: qty },
  cost,
});

it('sends what is whole, with its cost only from somebody who sees costs', () => {
  const lines = [line(3, '1,250.50'), line(0, '4'), line(2, ''), line(5, '1', '')];
  const delivery = { supplierId: 's', placeId: 'w', lines };
  expect(firstDeliveryError(delivery)).toBeNull();
  const costs = (showsCosts: boolean) =>
    flattenDelivery(delivery, showsCosts).map(({ qty, unitCostGhs, lineTotalGhs }) => [qty, unitCostGhs, lineTotalGhs]);
  expect(costs(true)).toEqual([
    [3, 1250.5, 3751.5],
    [2, null, null],
  ]);
  expect(costs(false)).toEqual([
    [3, null, null],
    [2, null, null],
  ]);
  expect(firstDeliveryError({ ...delivery, lines: [line(1, '1.2.3')] })).toContain('as a number');
  expect(firstDeliveryError({ ...delivery, lines: lines.slice(1, 2) })).toBe('Please add at least one valid item');
});

it('names the state of an entry', () => {
  const labels = ['RECEIVED', 'draft', 'ordered', '', null, 'on_hold'].map(deliveryStatusLabel);
  expect(labels).toEqual(['Received', 'Pending', 'Pending', 'Pending', 'Pending', 'ON_HOLD']);
});
