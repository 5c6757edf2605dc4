import { expect, test } from 'vitest';
import { readPack } from './books/catalog/pack-reading';
import { labelOf } from './photo-reading';

test('a label’s tallest words are its name, and the line that describes a pack is its pack', () => {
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
    packaging_text: 'Contents: 12 x 1L',
    levels: [{ name: 'Carton', contains: 12 }, { contains: null }],
  });
  expect(labelOf([{ text: '12', height: 90 }], null)).toMatchObject({ name: null, packaging_text: null, levels: [] });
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
