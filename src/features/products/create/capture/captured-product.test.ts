/*
 * Checks how the texts read from photos enter a new product's form, and how the packs they name
 * join its units. The first two tests feed one sample row, varied per case, to the capture
 * functions. The last works on a units draft with `withPacks` alone.
 */
import { expect, it } from 'vitest';
import { draftFromStored, withPacks } from '@/lib/catalog/unit-editing/units-draft';
import type { BulkRowPackaging } from '@/lib/intake/packaging';
import { type BulkProductRow, createEmptyBulkRow, type ExtractionState } from '@/lib/intake/row';
import { captureAboutPrefill, capturedPackaging } from './captured-product';

const packaging: BulkRowPackaging = { text: '12 bottles', outerUnit: 'Carton', confirmed: false };
const captured = (state: ExtractionState = 'completed', more: Partial<BulkProductRow> = {}): BulkProductRow => ({
  ...createEmptyBulkRow(),
  name: 'Orange juice',
  barcode: '6031234567890',
  packaging,
  extraction: { requestId: 'r', state, editedFields: [], description: 'Without sugar' },
  ...more,
});

// A barcode of one space counts as not typed and is replaced, while the typed name stays.
it('fills only what nobody typed', () => {
  expect(captureAboutPrefill(captured(), { name: 'Our juice', barcode: ' ', description: '' })).toEqual({
    name: 'Our juice',
    barcode: '6031234567890',
    description: 'Without sugar',
  });
});

// Only the first case yields packs: the base unit matches the smallest level regardless of letter
// case. The others fail on a different unit, an unfinished reading and a packaging text that names
// two units at once. Their null turns into undefined through the optional call below.
it.each([
  ['bottle', captured(), ['Carton 12', 'Bottle 1']],
  ['Piece', captured(), undefined],
  ['Bottle', captured('processing'), undefined],
  ['Bottle', captured('completed', { packaging: { ...packaging, text: '12 packets/bags' } }), undefined],
])('packs counted in %s', (unit, row, levels) => {
  expect(capturedPackaging(row, unit)?.map(({ name, factor }) => `${name} ${factor}`)).toEqual(levels);
});

it('packs join the units that the product has, each once', () => {
  const stored = {
    productName: '',
    baseUomId: 'b',
    priceCents: 2000,
    costCents: null,
    tiers: [],
    outletPrices: new Map(),
  };
  const draft = draftFromStored({ ...stored, stack: [] }, [{ id: 'b', name: 'Bottle', abbr: '' }]);
  const packs = [
    { name: 'Carton', factor: 12 },
    { name: 'Bottle', factor: 1 },
  ];
  const once = withPacks(draft, packs, []);
  expect(once.packs.map(({ name, qty, sellPrice }) => [name, qty, sellPrice])).toEqual([['Carton', '12', '']]);
  // `toBe` demands the same object, so adding known packs again must not create a changed draft.
  expect(withPacks(once, packs, [])).toBe(once);

  const inBottles = [
    { name: 'Crate', factor: 72 },
    { name: 'Bottle', factor: 12 },
    { name: 'Glass', factor: 1 },
  ];
  // Quantities are counted in the base unit, Bottle: 72 / 12 = 6. Glass is smaller than the base
  // and is left out.
  expect(withPacks(draft, inBottles, []).packs.map(({ name, qty }) => [name, qty])).toEqual([['Crate', '6']]);

  const inCrates = draftFromStored({ ...stored, stack: [] }, [{ id: 'b', name: 'Crate', abbr: '' }]);
  // Crate isn't among the packs read, so there is nothing to convert by and none is added.
  expect(withPacks(inCrates, packs, []).packs).toEqual([]);
});
