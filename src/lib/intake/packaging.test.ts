/*
 * Pins down how pack texts become levels, how a pack structure is written back as text, and how a
 * row's cost and price spread over those levels. The parsing, formatting and name cases work on
 * plain values, while the last test builds a whole draft row, because amounts depend on the unit
 * keys stored in its packaging.
 */
import { expect, test } from 'vitest';
import { extractPackagingFromName, formatPackagingText, parsePackaging } from './packaging';
import { createEmptyBulkRow } from './row';
import { levelAmounts, rowPackaging } from './row-packaging';

/**
 * Folds a plan into one comparable value. Factors count smallest units, so "2 × 12 x 500 ML" gives
 * 24, 12 and 1, with "500ml" kept apart as content.
 */
const plan = (text: string, outerUnit = 'Carton') => {
  const { levels, content, error } = parsePackaging({ text, outerUnit });
  return error ? 'unreadable' : [levels.map(({ name, factor }) => `${name} ${factor}`).join(', '), content ?? ''];
};

test.each([
  ['12x1l', 'Carton 12, Level 2 1', '1l'],
  ['2 × 12 x 500 ML', 'Carton 24, Level 2 12, Level 3 1', '500ml'],
  ['24 BOTTLES', 'Carton 24, Bottle 1', ''],
  ['6 PACKETS X 10 PIECES', 'Carton 60, Packet 10, Piece 1', ''],
  ['4 boxes x 6 inner packs', 'Carton 24, Box 6, Inner pack 1', ''],
  ['24 CRATES', 'Carton 24, Crate 1', ''],
  ['24x12', 'Carton 288, Level 2 12, Level 3 1', ''],
])('reads the pack "%s"', (text, levels, content) => {
  expect(plan(text)).toEqual([levels, content]);
});

// A size counts only at the end, and counts must be whole and at least 1. In the last text each
// count is a safe integer, but the product with 2 is not.
test.each(['12', '1.5L', '1.5 x 2', '0 bottles', '500ml x 12', '9007199254740991x2x1l'])(
  'finds no pack in "%s"',
  (text) => {
    expect(plan(text)).toBe('unreadable');
  },
);

test('asks whether packets or bags are counted, once', () => {
  const packaging = { text: '6 packets/bags x 10 pcs', outerUnit: 'Carton' };
  expect(parsePackaging(packaging)).toMatchObject({ needsChoice: true });
  const answered = parsePackaging({ ...packaging, packetChoice: 'Bag' });
  expect(answered.needsChoice).toBeUndefined();
  expect(answered.levels.map(({ name }) => name)).toEqual(['Carton', 'Bag', 'Piece']);
});

// Words are used only if the middle level has a name; otherwise the text is bare numbers and the
// known names travel in `suggestedNames`, keyed by level.
test.each([
  [
    { levels: [{ name: 'ctn', contains: 12 }, { name: 'btl' }], content: '500 ml' },
    '12x500ml',
    { 'level-1': 'Bottle' },
  ],
  [{ levels: [{ contains: 6 }, { name: 'Packet', contains: 10 }, {}] }, '6 PACKETS X 10 PIECES', undefined],
  [{ levels: [{ contains: 6 }, { contains: 10 }, { name: 'pc' }] }, '6x10', { 'level-2': 'Piece' }],
])('writes a pack that reads back', (structure, text, suggestedNames) => {
  expect(formatPackagingText(structure)).toEqual({
    text,
    outerUnit: 'Carton',
    ...(suggestedNames && { suggestedNames }),
  });
});

test('takes one pack from a name, never one of two', () => {
  expect(extractPackagingFromName('Juice (12 x 1L)')).toBe('12x1l');
  expect(extractPackagingFromName('Juice 12x1L and 6x1L')).toBeNull();
  expect(extractPackagingFromName('Sugar 1kg')).toBeNull();
});

test('scales cost and price from the level that they are given for', () => {
  const row = {
    ...createEmptyBulkRow(),
    cost: '90',
    price: '120',
    packaging: {
      text: '12x1L',
      outerUnit: 'Carton',
      confirmed: true,
      priceUnitKey: 'level-0',
      costUnitKey: 'level-0',
    },
  };
  const amounts = (changed: typeof row) => rowPackaging(changed).levels.map((level) => levelAmounts(changed, level));
  // Margin is a share of the selling price: (120 − 90) / 120 is 25%. One twelfth of the carton
  // costs 7.5 and sells at 10.
  expect(amounts(row)).toMatchObject([
    { cost: 90, sell: 120, margin: 25 },
    { cost: 7.5, sell: 10 },
  ]);
  // The same 120 now belongs to the inner level, so the carton sells at 12 × 120 = 1440.
  const perBottle = { ...row, packaging: { ...row.packaging, priceUnitKey: 'level-1' } };
  expect(amounts(perBottle)).toMatchObject([{ sell: 1440 }, { sell: 120 }]);
});
