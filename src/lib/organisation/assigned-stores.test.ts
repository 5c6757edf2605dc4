/*
 * Pins down how outlet names are trimmed, previewed and counted, and how product counts are
 * worded.
 */
import { expect, it } from 'vitest';
import { storeNamesFromRefs, summarizeAssignedStores } from './assigned-stores';
import { formatCatalogCountWithActive, formatCatalogProductCount } from './product-counts';

// The last row shows that a room of 0 still names one outlet.
it.each([
  [['Osu', ' '], 2, ['Osu'], 0],
  [['Osu', 'Tema'], 2, ['Osu', 'Tema'], 0],
  [[' Osu ', 'Tema', 'Kumasi'], 2, ['Osu', 'Tema'], 1],
  [['Osu', 'Tema'], 0, ['Osu'], 1],
])('of %j with room for %i names %j and counts %i more', (names, room, previewNames, hiddenCount) => {
  // toMatchObject compares only the fields given here, so the full names list goes unchecked.
  expect(summarizeAssignedStores(names, room)).toMatchObject({
    previewNames,
    hiddenCount,
    expandable: hiddenCount > 0,
  });
});

it('leaves out outlets without a name', () => {
  expect(storeNamesFromRefs([{ name: ' Osu ' }, { name: null }, {}])).toEqual(['Osu']);
});

// Fractions are cut off, not rounded, and a negative or unusable count reads as zero.
it.each([
  [1, '1 product'],
  [1.9, '1 product'],
  [-4, '0 products'],
  [Number.NaN, '0 products'],
])('counts %f as %s', (count, text) => {
  expect(formatCatalogProductCount(count)).toBe(text);
});

it('says how many of them are on sale here', () => {
  expect(formatCatalogCountWithActive(12, 3)).toBe('12 products · 3 active here');
});
