import { expect, it } from 'vitest';
import type { StockloomPlace, StockloomProduct } from '@/lib/stock/workspace';
import { buildStockListRows, buildStocksCsv, stockBreakdown, stockListRow, stocksCsvFileName } from './stock-rows';

const place = (name: string): StockloomPlace => ({ id: name, name, code: '', locationType: 'floor', isSellable: true });
const [floor, van, hidden] = [place('Main Floor'), place('Van'), place('—')];
const cola: StockloomProduct = {
  ...{ id: 'cola', name: 'Cola "big"', sku: '', barcode: '', unitCostGhs: 1.15, unitPriceGhs: 2, reorderFloor: 20 },
  ...{ imageUrl: null, imageThumbnailUrl: null, imagePath: null },
  uoms: [
    { id: 'pc', label: 'pc', factor: 1 },
    { id: 'crate', label: 'Crate', factor: 12 },
  ],
};
const balances = new Map([['cola', { [floor.id]: 18, [van.id]: 18, [hidden.id]: 500 }]]);

it('counts only the visible places, and adds their packs without splitting them again', () => {
  const row = stockListRow(cola, [floor, van], balances);
  expect(row).toMatchObject({ total: 36, valueCents: 4140, status: 'ok' });
  expect(stockBreakdown(row).lines.at(-1)).toMatchObject({ name: 'Total', counts: [2, 12], qty: 36 });
  const oversold = stockListRow(cola, [floor, van], new Map([['cola', { [floor.id]: 18, [van.id]: -6 }]]));
  expect(stockBreakdown(oversold).lines.at(-1)).toMatchObject({ counts: [1, 0], qty: 12 });
  expect(buildStockListRows({ products: [cola], visiblePlaces: [], balances, stockQtyFilter: 'hide-zeros' })).toEqual(
    [],
  );
});

it('exports the list as it stands', () => {
  expect(buildStocksCsv([stockListRow(cola, [floor], balances)], [floor]).split('\n')[1]).toBe(
    '"Cola ""big""","","","Main Floor","Low","1 Crate · 6 pc","18","pc"',
  );
  const names = [[], [floor], [hidden], [floor, van]].map((places) => stocksCsvFileName(places, 'all', new Date(0)));
  expect(names).toEqual(
    ['no-place', 'main-floor', 'place', '2-places'].map((part) => `stocks_${part}_all_1970-01-01.csv`),
  );
});
