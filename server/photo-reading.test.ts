/*
 * Checks that label photos and pack wording are read as people mean them. One test gives labelOf
 * lines with made-up heights, another sends demo photos through the whole of readLabel, and the
 * rest hand wording and prices straight to readPack.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readPack } from './books/catalog/pack-reading';
import { labelOf, readLabel } from './photo-reading';

test('a label’s tallest words are its name, and the line that describes a pack is its pack', () => {
  // A line belongs to the name from 70% of the tallest height: 0.7 x 90 is 63, so 84 counts and 20
  // doesn't.
  const lines = [
    { text: 'DELTA ORANGE', height: 90 },
    { text: 'Juice', height: 84 },
    { text: 'No sugar added', height: 20 },
    { text: 'Contents: 12 x 1L', height: 24 },
  ];
  expect(labelOf(lines, '6031')).toMatchObject({
    name: 'DELTA ORANGE Juice',
    barcode: '6031',
    item_content: '1l',
    packaging_text: '12 x 1L',
    levels: [{ name: 'Carton', contains: 12 }, { contains: null }],
  });
  // Without three letters in a row a line can't be a name, however tall it is.
  expect(labelOf([{ text: '12', height: 90 }], null)).toMatchObject({ name: null, packaging_text: null, levels: [] });
});

test('reads photos of packs, with a barcode between the words and held at an angle', { timeout: 60_000 }, async () => {
  const read = (name: string) => readLabel([readFileSync(`server/demo/to-try/label-${name}.jpg`)]);
  expect(await read('juice')).toMatchObject({ name: 'Mango Juice', item_content: '1l', barcode: '6039900012343' });
  expect((await read('soap')).levels.map(({ contains }) => contains)).toEqual([6, 10, null]);
  expect((await read('biscuits')).levels[0]).toMatchObject({ contains: 24 });
  expect(await readLabel([Buffer.from('no picture')]).catch(() => 'refused')).toBe('refused');
});

test('says so where the prices bear out two readings', () => {
  const asked = { ref: 'a', name: 'Matches', packaging: '10 x 100 boxes', price: 500, unitPrice: 0.5 };
  expect(readPack(asked).issues).toHaveLength(1);
  // 12 boxes at 0.5 make exactly the price of 6, so nothing is left to ask.
  expect(readPack({ ...asked, packaging: '12 boxes', price: 6 }).issues).toEqual([]);
});

test.each([
  ['Malt pack of 24', {}, [24]],
  ["Eggs 30's", {}, [30]],
  ['Pencils 2 dozen', {}, [24]],
  ['Rice', {}, []],
])('"%s" holds what people mean', (name, more, counts) => {
  const { levels } = readPack({ ref: 'a', name, ...more });
  expect(levels.flatMap(({ contains }) => contains ?? [])).toEqual(counts);
});
