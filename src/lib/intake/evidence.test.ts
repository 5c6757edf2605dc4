import { expect, test } from 'vitest';
import {
  describePackaging,
  fitsPrices,
  packagingEvidence,
  priceRatio,
  structuredPackagingPlan,
  suggestPackaging,
  typedPackagingPlan,
} from './evidence';
import { parsePackaging } from './packaging';
import { createEmptyBulkRow } from './row';

test.each([
  [{ text: '2x12x500ml' }, '2 × 12 × 500ml'],
  [{ text: '6 PACKETS X 10 PIECES' }, '6 × 10 pieces'],
  [{ text: '24 BOXES' }, '24 boxes'],
  [{ singleUnit: 'Bottle', singleContent: '500ml' }, '1 bottle · 500ml'],
  [{ text: 'by hand' }, 'by hand'],
])('describes a pack as people say it', (packaging, description) => {
  expect(describePackaging(packaging)).toBe(description);
});

test('prices tell how many are in a pack, and whether a reading can be right', () => {
  const ratios = [
    ['100', '8.33'],
    ['100', '8'],
    ['10.02', '10'],
    ['5', '10'],
    ['', '10'],
  ] as const;
  expect(ratios.map(([price, each]) => priceRatio(price, each))).toEqual([12, null, 1, null, null]);
  const plan = parsePackaging({ text: '6 PACKETS X 10 PIECES', outerUnit: 'Carton' });
  expect(['10', '1', '12', ''].map((each) => fitsPrices(plan, '60', each))).toEqual([true, true, false, undefined]);
});

test('offers a reading only where the packaging can’t be read', () => {
  const row = { ...createEmptyBulkRow(), uom: 'bottles' };
  const unread = { text: '', singleUnit: '500g', outerUnit: 'Carton', confirmed: false };
  expect(suggestPackaging({ ...row, packaging: unread })).toMatchObject([
    { singleUnit: 'Bottle', singleContent: '500g', label: '1 bottle · 500g' },
  ]);
  expect(suggestPackaging({ ...row, packaging: { ...unread, confirmed: true } })).toEqual([]);
  expect(suggestPackaging({ ...row, packaging: { text: '12x1l', outerUnit: 'Carton', confirmed: false } })).toEqual([]);
});

test('says where a reading comes from and whether to check it', () => {
  const packaging = { text: '12x1l', outerUnit: 'Carton', source: 'photo', matchesPrices: true } as const;
  expect(packagingEvidence({ ...packaging, confirmed: true, autoConfirmed: true, confidence: 'high' })).toBe(
    '✓ photo + prices',
  );
  expect(packagingEvidence({ ...packaging, confirmed: false, confidence: 'none' })).toBe('from photo · ⚠ check');
  expect(packagingEvidence({ ...packaging, confirmed: false, confidence: 'medium' })).toBe(
    'from photo · ✓ matches prices',
  );
});

test('plans a pack for the new-product wizard', () => {
  expect(typedPackagingPlan('6 pkts x 10 pcs')).toMatchObject({
    label: '6 × 10 pieces',
    levels: [{ factor: 60 }, { factor: 10 }, { factor: 1 }],
  });
  expect(typedPackagingPlan('12 x 1L', 'bottle')).toMatchObject({
    label: '12 × 1L',
    content: '1L',
    levels: [{}, { name: 'Bottle' }],
  });
  expect(typedPackagingPlan('1.5L')).toBeNull();
  expect(structuredPackagingPlan([{ name: 'Carton', contains: 24 }, { name: 'Tin' }], '400 g')).toMatchObject({
    label: '24 × 400g',
  });
});
