import { expect, it } from 'vitest';
import { parseIntakeUpload } from '@/lib/intake/landing';
import { sniffBulkProductsCsv } from '@/lib/intake/product-list';
import { productOf } from '../testing';
import { buildProductBarcodeIndex, lookupProductByScan } from './barcode-index';
import { ALL_CATEGORIES, filterProducts, similarProducts } from './register-product';

const products = [
  productOf('Buttermilk', { sku: 'AB1', shelf_label_name: 'Dairy' }),
  productOf('Fresh milk 1 l', { barcode: 'AB1', sku: 'FM-1', shelf_label_name: 'Dairy' }),
  productOf('Milk bread', { barcode: 'AB1' }),
  productOf('Nkatiɛ crème'),
  productOf('Œufs frais'),
  productOf('Anchor bolt', { sku: '12-5' }),
  productOf('Fan belt', { sku: 'AB125' }),
  productOf('Jump lead', { sku: '125-X' }),
  productOf('Grease 125 g'),
  productOf('Brake pad front', { sku: '04465-02221', barcode: '4902370001011' }),
  productOf('Wheel bearing', { sku: '5363008012' }),
  productOf('Spark plug', { sku: '0.242.235' }),
  productOf('Oil filter', { sku: 'MANN-W712' }),
  productOf('Milo Kids', { sku: 'MIL-KI-4AB' }),
  productOf('Lisinopril 25mg', { sku: 'LIS-25' }),
  productOf('Prednisolone 2.5mg', { sku: 'PRE-2.5MG-K3X' }),
];

it.each([
  [' MILK ', ALL_CATEGORIES, ['Milk bread', 'Fresh milk 1 l', 'Buttermilk']],
  ['milk', 'Dairy', ['Fresh milk 1 l', 'Buttermilk']],
  ['bread mi', ALL_CATEGORIES, ['Milk bread']],
  ['nkatie creme', ALL_CATEGORIES, ['Nkatiɛ crème']],
  ['oeufs', ALL_CATEGORIES, ['Œufs frais']],
  ['fm-', ALL_CATEGORIES, ['Fresh milk 1 l']],
  ['04465-02221', ALL_CATEGORIES, ['Brake pad front']],
  ['0446502221', ALL_CATEGORIES, ['Brake pad front']],
  ['04465/02221', ALL_CATEGORIES, ['Brake pad front']],
  ['brake 0446502', ALL_CATEGORIES, ['Brake pad front']],
  ['53630-08012', ALL_CATEGORIES, ['Wheel bearing']],
  ['0242235', ALL_CATEGORIES, ['Spark plug']],
  ['mannw712', ALL_CATEGORIES, ['Oil filter']],
  ['mann/w-712', ALL_CATEGORIES, ['Oil filter']],
  ['125', ALL_CATEGORIES, ['Grease 125 g', 'Jump lead', 'Anchor bolt', 'Fan belt']],
  ['lisin 2.5mg', ALL_CATEGORIES, []],
  ['pred 25mg', ALL_CATEGORIES, []],
])('searching "%s" in "%s"', (search, category, names) => {
  expect(filterProducts(products, search, category).map(({ name }) => name)).toEqual(names);
});

/** As the catalogue sorts them, and with barcodes in which nearly every short number occurs somewhere. */
const strengths = [
  productOf('Amoxicillin 250mg', { barcode: '6034000500127' }),
  productOf('Amoxicillin 500mg', { barcode: '6034000711233' }),
  productOf('Carton of tissues', { sku: '036000291452 CTN' }),
  productOf('Lisinopril 2.5mg'),
  productOf('Lisinopril 5mg'),
  productOf('Milk powder 400 g', { barcode: '6034000160218' }),
  productOf('Milk, evaporated 160 g'),
  productOf('Palm oil', { sku: '160' }),
  productOf('Prednisolone 50mg'),
  productOf('Prednisolone 5.5mg'),
  productOf('Prednisolone 5mg'),
  productOf('Tissues', { barcode: '036000291452' }),
  productOf('Vitamin B12'),
  productOf('Vitamin B1'),
];

it.each([
  ['amox 500', 'Amoxicillin 500mg'],
  ['amox 500 mg', 'Amoxicillin 500mg'],
  ['lisin 5', 'Lisinopril 5mg'],
  ['pred 5', 'Prednisolone 5mg'],
  ['pred 50', 'Prednisolone 50mg'],
  ['vit b1', 'Vitamin B1'],
  ['milk 160', 'Milk, evaporated 160 g'],
  ['6034000500127', 'Amoxicillin 250mg'],
  ['06034000500127', 'Amoxicillin 250mg'],
  ['(01)06034000500127(17)261231(10)B12', 'Amoxicillin 250mg'],
  ['036000291452', 'Tissues'],
  ['0036000291452', 'Tissues'],
  ['160', 'Palm oil'],
])('puts first for "%s" what is meant', (search, name) => {
  expect(filterProducts(strengths, search, ALL_CATEGORIES)[0]?.name).toBe(name);
});

const shelf = [
  productOf('Amlodipine 5mg', { sku: 'AML-5', barcode: '6034000500127' }),
  productOf('Amlodipine 10mg'),
  productOf('Battery AA'),
  productOf('Blouse XXL'),
  productOf('Coca-Cola 500 ml'),
  productOf('Coca-Cola 1.5 l'),
  productOf('Dairy milk chocolate 90 g'),
  productOf('Indomie chicken noodles 70 g'),
  productOf('Jasmine rice 5 kg'),
  productOf('Peak milk 160 g'),
];

it.each([
  ['cocacola', ['Coca-Cola 500 ml', 'Coca-Cola 1.5 l']],
  ['coka cola 500ml', ['Coca-Cola 500 ml']],
  ['choclate', ['Dairy milk chocolate 90 g']],
  ['indomee noodles', ['Indomie chicken noodles 70 g']],
  ['peek milk', ['Peak milk 160 g']],
  ['amlodipin 5', ['Amlodipine 5mg']],
  // Another strength or size is another product.
  ['amlodipin 50mg', []],
  ['amlodipin 1mg', []],
  ['cocacola 5l', []],
  ['jasmin rice 50kg', []],
  ['jasmin rice 5g', []],
  ['battery aaa', []],
  ['blouse xxxl', []],
  ['blause xxl', ['Blouse XXL']],
  ['tuna', []],
  ['aml5', []],
  ['6034000500128', []],
])('names similar to "%s"', (search, names) => {
  expect(similarProducts(shelf, search).map(({ name }) => name)).toEqual(names);
});

const soldBy = async (all: typeof products, code: string) =>
  lookupProductByScan(await buildProductBarcodeIndex(all), code)?.name;

it.each([
  [' AB1 ', 'Fresh milk 1 l'],
  ['ab1', 'Fresh milk 1 l'],
  ['FM-1', 'Fresh milk 1 l'],
  ['fm-1', undefined],
  ['  ', undefined],
])('scanning "%s"', async (code, name) => {
  expect(await soldBy(products, code)).toBe(name);
});

/** As a dealer's list brings them in. */
const partsOf = (...lines: string[]) => {
  const text = ['Part Number,Item,Brand,Price', ...lines].join('\n');
  const fields = sniffBulkProductsCsv(text).columns.map(({ field }) => field);
  return parseIntakeUpload({ text, fields, options: {} }).rows.map(({ name, sku }) => productOf(name, { sku }));
};

it.each(['04465-02221', '54490222', '1873018', 'BKR6E', '30205', '6203'])(
  'a part is sold by its whole number, however short, unless several makes have it: %s',
  async (number) => {
    const sold = (...lines: string[]) => soldBy(partsOf(...lines), number);
    expect(await sold(`${number}-2RS,Bearing seal,Koyo,30`, `${number},Bearing,Koyo,25`)).toBe('Koyo Bearing');
    expect(await sold(`${number},Bearing,Koyo,25`, `${number},Bearing,SKF,45`)).toBeUndefined();
  },
);

const parts = [
  productOf('Toyota Brake pad', { sku: '04465-02221 Toyota' }),
  productOf('Akebono Brake pad', { sku: '0446502221 Akebono' }),
  productOf('555 Tie rod', { sku: '45046-39335 555' }),
  productOf('Brake shoe Hilux', { sku: '04495-0K120 Toyota' }),
  // From before its make stood in the code.
  productOf('Toyota Oil filter', { sku: '90915-YZZD2' }),
  productOf('Oil filter Corolla', { sku: '90915-YZZD2 Bosch' }),
  productOf('Cola', { sku: '5449000000996' }),
  productOf('Cola CTN', { sku: '5449000000996 CTN' }),
  productOf('Cigarettes CTN', { sku: '54490222 CTN' }),
  productOf('Water', { sku: 'WATER-500ML-24' }),
  productOf('Water CTN', { sku: 'WATER-500ML-24 CTN' }),
  productOf('Red dress', { sku: '10025 RED' }),
  productOf('Blue dress', { sku: '10025 (BLUE)' }),
  productOf('Dress', { sku: '10025' }),
  productOf('Samsung A54 black', { sku: 'A54 BLACK' }),
  productOf('Coke crate', { sku: 'COKE (CRATE)' }),
  productOf('Malt CTN', { sku: '6034000500127 (CTN)' }),
  productOf('Oil seal', { sku: '12-5 (NOK)' }),
  productOf('Koyo Bearing', { sku: '6203 Koyo' }),
  productOf('SKF Bearing', { sku: '6203 (SKF)' }),
];

it.each([
  ['45046-39335', '555 Tie rod'],
  ['04495-0K120', 'Brake shoe Hilux'],
  ['90915-YZZD2', undefined],
  ['5449000000996', 'Cola'],
  ['54490222', undefined],
  ['WATER-500ML-24', 'Water'],
  ['04465-02221', undefined],
  ['04465-02221 Toyota', 'Toyota Brake pad'],
  ['10025', 'Dress'],
  ['A54', undefined],
  ['COKE', undefined],
  ['6034000500127', undefined],
  ['125', undefined],
  ['12-5', 'Oil seal'],
  ['6203', undefined],
])('a part’s number alone is the code of the only make that has it: "%s"', async (code, name) => {
  expect(await soldBy(parts, code)).toBe(name);
});
