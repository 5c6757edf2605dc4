import { expect, it } from 'vitest';
import { productOf } from '../testing';
import { buildProductBarcodeIndex, lookupProductByScan } from './barcode-index';
import { ALL_CATEGORIES, filterProducts } from './register-product';

const products = [
  productOf('Buttermilk', { sku: 'AB1', shelf_label_name: 'Dairy' }),
  productOf('Fresh milk 1 l', { barcode: 'AB1', sku: 'FM-1', shelf_label_name: 'Dairy' }),
  productOf('Milk bread', { barcode: 'AB1' }),
  productOf('Nkatiɛ crème'),
];

it.each([
  [' MILK ', ALL_CATEGORIES, ['Milk bread', 'Fresh milk 1 l', 'Buttermilk']],
  ['milk', 'Dairy', ['Fresh milk 1 l', 'Buttermilk']],
  ['bread mi', ALL_CATEGORIES, ['Milk bread']],
  ['nkatie creme', ALL_CATEGORIES, ['Nkatiɛ crème']],
  ['fm-', ALL_CATEGORIES, ['Fresh milk 1 l']],
])('searching "%s" in "%s"', (search, category, names) => {
  expect(filterProducts(products, search, category).map(({ name }) => name)).toEqual(names);
});

it.each([
  [' AB1 ', 'Fresh milk 1 l'],
  ['ab1', 'Fresh milk 1 l'],
  ['FM-1', 'Fresh milk 1 l'],
  ['fm-1', undefined],
  ['  ', undefined],
])('scanning "%s"', (code, name) => {
  expect(lookupProductByScan(buildProductBarcodeIndex(products), code)?.name).toBe(name);
});
