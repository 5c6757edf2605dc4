import { expect, test } from 'vitest';
import { applyCatalogCheck, type CatalogKey, matchCatalog } from './catalog-check';
import { type ExtractionJob, editIntakeRow, mergeExtraction, recoverIntakeRow, stageRowImages } from './editing';
import {
  INTAKE_DRAFT_LIMIT,
  landingLine,
  mergeIntoDraft,
  parseIntakeUpload,
  summarizeIntakeUpload,
  uploadAddLabel,
} from './landing';
import { articleNumber, barcodeKey, jumpToBarcode, libraryProductToRow, libraryTerm } from './library';
import { importedTombstone, intakeNameKey, planDraftMerge, tombstoneRow } from './merge';
import type { BulkRowPackaging } from './packaging';
import { sniffBulkProductsCsv } from './product-list';
import { inferWeighedSizeFromName, settleRowPackagingForProfile } from './profile';
import { reviewBulkImport } from './review';
import { type BulkProductRow, createEmptyBulkRow } from './row';
import { rowPackaging } from './row-packaging';

const row = (changes: Partial<BulkProductRow> = {}): BulkProductRow => ({
  ...createEmptyBulkRow(),
  name: 'Milo 400g',
  price: '12',
  ...changes,
});
const listed = (changes: Partial<BulkProductRow> = {}) =>
  row({ source: 'csv', originalName: changes.name ?? 'Milo 400g', sourceKey: JSON.stringify(changes), ...changes });
const pack = (text: string, more: Partial<BulkRowPackaging> = {}) => ({
  text,
  outerUnit: 'Carton',
  confirmed: true,
  ...more,
});

test('names and codes compare as people mean them', () => {
  const names = ['Rice 5 Kg', 'Tin. 400g', 'Juice 12*1L', 'Café 1.5 kg', '1..2', '—'];
  expect(names.map(intakeNameKey)).toEqual(['rice5kg', 'tin400g', 'juice12x1l', 'cafe1.5kg', '1.2', '']);
  expect(barcodeKey('600 1234-567891')).toBe(barcodeKey('06001234567891'));
  expect(['1234567', 'ABC-123', ' - '].map(barcodeKey)).toEqual(['1234567', 'abc123', null]);
});

test('a list that comes again adds nothing, and brings up to date only what nobody touched', () => {
  const old = listed({ barcode: '60012345', price: '12' });
  const dearer = listed({ barcode: '60012345', price: '14' });
  const plan = (rows: BulkProductRow[], lines: BulkProductRow[], imported?: BulkProductRow[]) => {
    const { add, update, dropped: _, ...counts } = planDraftMerge(rows, lines, { imported });
    const said = Object.entries(counts).filter(([, count]) => count > 0);
    return { add: add.length, update: update.length, ...Object.fromEntries(said) };
  };
  expect(plan([old], [old, old])).toEqual({ add: 0, update: 0, skippedSame: 1, collapsedInFile: 1 });
  expect(plan([old], [dearer])).toEqual({ add: 0, update: 1 });
  expect(plan([{ ...old, touched: true }], [dearer])).toEqual({ add: 0, update: 0, skippedOwned: 1 });
  expect(plan([{ ...old, publishAttemptAt: 1 }], [dearer])).toEqual({ add: 0, update: 0, skippedUncertain: 1 });
  const gone = tombstoneRow(importedTombstone({ ...old, publishedProductId: 'p' }));
  expect(plan([], [dearer], [gone])).toEqual({ add: 0, update: 0, alreadyImported: 1 });
});

const listOf = (...lines: string[]) => {
  const text = lines.join('\n');
  const fields = sniffBulkProductsCsv(text).columns.map(({ field }) => field);
  return parseIntakeUpload({ text, fields, options: {} }).rows;
};
const partsList = (...lines: string[]) => listOf('Part Number,Item,Brand,Price', ...lines);
const TOYOTA = '04465-02221,Brake pad,Toyota,330';
const AKEBONO = '04465-02221,Brake pad,Akebono,240';

test('another make of a part is another product, in one list and in the next, and each is known again', () => {
  expect(reviewBulkImport(partsList(TOYOTA, AKEBONO)).ready).toHaveLength(2);
  const imported = partsList(TOYOTA).map((row) => tombstoneRow(importedTombstone({ ...row, publishedProductId: 'p' })));
  const { add, alreadyImported } = planDraftMerge([], partsList(AKEBONO, TOYOTA.replace('330', '350')), { imported });
  expect([add.map(({ name }) => name), alreadyImported]).toEqual([['Akebono Brake pad'], 1]);
});

test('rows of earlier versions, with a car maker’s number alone, are known again and get their make', () => {
  const [toyota, akebono] = partsList(TOYOTA, AKEBONO).map(({ formerSku = '', sourceKey, ...row }) => ({
    ...row,
    sku: formerSku,
    sourceKey: `${sourceKey} before`,
  })) as [BulkProductRow, BulkProductRow];
  const imported = [tombstoneRow(importedTombstone({ ...toyota, publishedProductId: 'p' }))];
  const ofAnotherCar = TOYOTA.replace('02221', '12630');
  const { add, update, alreadyImported } = planDraftMerge([akebono], partsList(ofAnotherCar, TOYOTA, AKEBONO), {
    imported,
  });
  expect([add.map(({ sku }) => sku), alreadyImported]).toEqual([['04465-12630 (Toyota)'], 1]);
  expect(update).toMatchObject([{ id: akebono.id, next: { sku: '04465-02221 (Akebono)' } }]);
});

test('a part whose make an earlier version wrote without brackets is known again, also by another name', () => {
  const before = partsList(AKEBONO).map((row) => ({ ...row, sku: '04465-02221 Akebono', sourceKey: 'before' }));
  expect(planDraftMerge(before, partsList(AKEBONO))).toMatchObject({ add: [], update: [{ id: before[0]?.id }] });
  const renamed = key({ name: 'Corolla pads', sku: '04465-02221 Akebono' });
  expect([...matchCatalog(partsList(AKEBONO), [renamed], { catalogId: 'main' }).values()]).toMatchObject([
    { by: 'sku' },
  ]);
});

test.each([
  ['Make,Model', 'Hyundai,Accent', 'Kia,Rio', 1],
  ['Make,Model Year', 'Toyota,2012', 'Lexus,2014', 1],
  ['Make,Unit', 'Mando,pcs', 'Bosch,pcs', 2],
  ['Brand,Model', 'Mando,Accent', 'Bosch,Accent', 2],
])('below "%s" a number that stands there for %s and for %s comes in %s times', (headings, one, other, times) => {
  const line = (make: string) => `58101-1RA00,Brake pad,${make},12,240`;
  const rows = listOf(`Part Number,Description,${headings},Qty,Price`, line(one), line(other));
  expect(reviewBulkImport(rows).ready).toHaveLength(times);
  // Earlier versions had the make behind the number.
  const before = rows.map((row) => ({ ...row, sku: `58101-1RA00 ${row.name.split(' ')[0]}`, sourceKey: 'before' }));
  expect(planDraftMerge(before, rows).add).toEqual([]);
  const renamed = before.map(({ sku }) => key({ name: 'Pads', sku }));
  expect(matchCatalog(rows, renamed, { catalogId: 'main' }).size).toBe(2);
});

test('a row that was sent without an answer comes back under its old request', () => {
  const sent = { ...listed(), publicationId: 'request', publishAttemptAt: 5, publishStoreId: 'shop' };
  const { add, restored } = planDraftMerge([], [listed()], { imported: [tombstoneRow(importedTombstone(sent))] });
  expect(restored).toBe(1);
  expect(add).toMatchObject([{ id: sent.id, publicationId: 'request', publishStoreId: 'shop' }]);
});

const key = (changes: Partial<CatalogKey>): CatalogKey => ({
  id: 'p1',
  name: 'Milo 400g',
  sku: null,
  barcode: null,
  catalogId: 'main',
  packFactor: 1,
  ...changes,
});

test.each<[string, Partial<BulkProductRow>, Partial<CatalogKey>, object | undefined]>([
  [
    'the same barcode, written otherwise',
    { barcode: '6001-2345' },
    { barcode: '60012345' },
    { by: 'barcode', loose: true },
  ],
  ['a code of another catalog', { sku: 'k7' }, { sku: 'K7', catalogId: 'other' }, { by: 'sku', elsewhere: true }],
  ['a name of another catalog', {}, { catalogId: 'other' }, undefined],
  ['the same name and pack', {}, {}, { by: 'name' }],
  ['the same name in another pack', { packaging: pack('24 TINS') }, { packFactor: 12 }, undefined],
  [
    'the very name from which a pack was read',
    { name: 'Coils 10 pieces', packaging: pack('10 PIECES', { source: 'name' }) },
    { name: 'Coils 10 pieces', packFactor: 60 },
    { by: 'name' },
  ],
  ['a carton of which the list tells no count', { uom: 'ctn' }, { packFactor: 24 }, { by: 'name' }],
  ['a product that only the server has', { packaging: pack('24 TINS') }, { packFactor: null }, { by: 'name' }],
  ['“Oeufs de cane” as “Œufs de cane”', { name: 'Oeufs de cane' }, { name: 'Œufs de cane' }, { by: 'name' }],
  [
    '“Nkati?”, as a spreadsheet saves “Nkatiɛ”,',
    { name: 'Nkati? 10 pieces', packaging: pack('10 PIECES', { source: 'name' }) },
    { name: 'Nkatiɛ 10 pieces', packFactor: 60 },
    { by: 'name' },
  ],
])('finds %s in the catalog', (_, changes, known, match) => {
  const checked = row(changes);
  const found = matchCatalog([checked], [key(known)], { catalogId: 'main' }).get(checked.id);
  if (match) expect(found).toMatchObject(match);
  else expect(found).toBeUndefined();
});

test('“Oeufs” is itself where the catalog has “Œufs” too', () => {
  const [eggs, keys] = [row({ name: 'Oeufs' }), ['Œufs', 'Oeufs'].map((name) => key({ id: name, name }))];
  expect(matchCatalog([eggs], keys, { catalogId: 'main' }).get(eggs.id)?.productId).toBe('Oeufs');
});

test('a choice to import a matched row lasts as long as the product is the same', () => {
  const check = (id: string) => ({
    keys: [key({ id, name: 'Milo tin', sku: 'K7' })],
    localOnly: false as const,
    catalogId: 'main',
  });
  const [included] = applyCatalogCheck(
    [row({ sku: 'K7', catalogMatch: { productId: 'p1', name: 'Milo', by: 'sku', include: true } })],
    check('p1'),
  );
  expect(included?.catalogMatch).toMatchObject({ name: 'Milo tin', include: true });
  expect(applyCatalogCheck([included as BulkProductRow], check('p2'))[0]?.catalogMatch?.include).toBeUndefined();
  const rows = [included as BulkProductRow];
  expect(applyCatalogCheck(rows, check('p1'))).toBe(rows);
});

test('an edit takes back what no longer holds', () => {
  const matched = row({
    catalogMatch: { productId: 'p', name: 'Milo', by: 'name' },
    publishError: { message: 'x', kind: 'retry' },
  });
  expect(editIntakeRow(matched, { price: '13' })).toMatchObject({ touched: true, catalogMatch: { by: 'name' } });
  expect(editIntakeRow(matched, { price: '13' }).publishError).toBeUndefined();
  expect(editIntakeRow(matched, { packaging: pack('12 TINS') }).catalogMatch).toBeUndefined();
  const fromLibrary = row({ libraryEntryId: 'l', barcode: '1' });
  expect(editIntakeRow(fromLibrary, { barcode: '2' }).libraryEntryId).toBeNull();
  const published = row({ publishedProductId: 'p' });
  expect(editIntakeRow(published, { name: 'Other' })).toBe(published);
});

const photo = (id: string) => ({ id, thumbnailUrl: null, name: null });
const job = (changes: Partial<ExtractionJob> = {}): ExtractionJob => ({
  id: 'job',
  status: 'completed',
  error: null,
  next_attempt_at: null,
  media_asset_id: 'a',
  result: {
    name: 'Orange Juice',
    brand: 'Delta',
    item_content: '1L',
    barcode: '60012345',
    packaging_text: 'by the dozen',
    levels: [
      { name: 'Carton', contains: 12 },
      { name: 'Bottle', contains: null },
    ],
    description: null,
    issues: [],
  },
  ...changes,
});

test('photos fill in once what nobody typed', () => {
  const staged = stageRowImages(row({ name: '', price: '' }), [photo('a')], 'request');
  const queued = { ...staged, extraction: { ...staged.extraction, jobId: 'job' } } as BulkProductRow;
  const read = mergeExtraction(queued, job(), 'size');
  expect(read).toMatchObject({ name: 'Delta Orange Juice 1L', barcode: '60012345', uom: 'Bottle' });
  expect(rowPackaging(read).levels).toMatchObject([{ name: 'Carton', factor: 12 }, { name: 'Bottle' }]);
  expect(mergeExtraction(read, job({ status: 'failed' }), 'size')).toBe(read);
  expect(stageRowImages(read, [photo('b')], 'next')).toMatchObject({ name: '', barcode: '' });
  const typed = mergeExtraction({ ...queued, ...editIntakeRow(queued, { name: 'Juice' }) }, job(), 'size');
  expect(typed.name).toBe('Juice');
  expect(() => stageRowImages(row(), ['a', 'b', 'c', 'd'].map(photo), 'r')).toThrow('three different photos');
});

test('a draft that was closed in the middle can go on', () => {
  const extraction = { requestId: 'r', state: 'queued', editedFields: [] } as const;
  const open = row({
    mediaAssets: [photo('a')],
    extraction: { ...extraction, editedFields: [] },
    packaging: pack('12x1l', { ai: 'pending' }),
  });
  expect(recoverIntakeRow(open)).toMatchObject({ extraction: { state: 'staged' } });
  expect(recoverIntakeRow(open).packaging?.ai).toBeUndefined();
});

test.each([
  ['Rice 5 Kg', '5kg'],
  ['Oil (1.5L)', '1.5l'],
  ['Juice 12x1L', null],
  ['Yam 5kgs', null],
])('"%s" weighs %s', (name, size) => {
  expect(inferWeighedSizeFromName(name)).toBe(size);
});

test('a new row is settled as the business sells', () => {
  const juice = row({ name: 'Juice 12x1L' });
  expect(settleRowPackagingForProfile(juice, 'packs').packaging?.text).toBe('12x1l');
  expect(settleRowPackagingForProfile(juice, 'single').packaging).toMatchObject({
    singleUnit: 'Piece',
    confirmed: true,
  });
  const rice = settleRowPackagingForProfile(row({ name: 'Rice 5kg' }), 'weighed');
  expect(rice.packaging).toMatchObject({ needsSellingUnit: true, singleContent: '5kg' });
  const weighed = row({ packaging: pack('12x1l', { confidence: 'medium' }) });
  expect(settleRowPackagingForProfile(weighed, 'single')).toBe(weighed);
  const tin = row({
    name: 'Milk 170g',
    source: 'library',
    packaging: pack('', { singleUnit: 'Tin', confirmed: true }),
  });
  expect(settleRowPackagingForProfile(tin, 'weighed')).toBe(tin);

  const options = { profile: 'weighed', weighedBaseUnit: 'kg', newPublicationId: () => 'request' } as const;
  const [later] = mergeIntoDraft([], [row({ name: 'Loose beans' })], options).next;
  expect(later?.packaging).toMatchObject({ singleUnit: 'Kg', confirmed: true });
});

test('a scanned library product comes first, and waits only for its price', () => {
  const products = [
    { id: 'a', name: 'A' },
    { id: 'b', name: 'B', barcodes: ['6001 2345'], base_unit: { name: 'Tin' } },
  ];
  const { products: ordered, matchId } = jumpToBarcode(products, '60012345');
  expect([ordered.map(({ id }) => id), matchId]).toEqual([['b', 'a'], 'b']);
  expect([libraryTerm('ab'), libraryTerm('ab', true), libraryTerm('6001 2345 6')]).toEqual(['', 'ab', '600123456']);
  expect(libraryProductToRow(products[1] as never, createEmptyBulkRow())).toMatchObject({
    uom: 'Tin',
    packaging: { singleUnit: 'Tin', confirmed: true },
  });
});

test.each([
  [']d20106034000500127172612311012', '6034000500127'],
  ['(01)00000096385074(10)B12', '96385074'],
  // Somebody’s own.
  ['01234567890123', '01234567890123'],
  ['010603400050012999', '010603400050012999'],
  // Weighed: 750 g, and the next one may have 1200.
  ['(01)96034000500120(3103)000750', '(01)96034000500120(3103)000750'],
  ['01960340005001203103000750', '01960340005001203103000750'],
])('a new product that is scanned as %s gets the barcode %s', (scanned, barcode) => {
  expect(articleNumber(scanned)).toBe(barcode);
});

test('an upload replaces a lone empty row, and says beforehand what it will do', () => {
  const merged = mergeIntoDraft([createEmptyBulkRow()], [row(), row({ name: 'Tea' })], {
    newPublicationId: () => 'new',
  });
  expect(merged).toMatchObject({ pending: 2, next: [{ publicationId: 'new' }, { name: 'Tea' }] });
  const upload = { text: 'name,price\nMilo,12\nTea,\nTea,', fields: ['name' as const, 'price' as const], options: {} };
  const summary = summarizeIntakeUpload(upload, { rows: [], canAdjustStock: true });
  expect(summary).toMatchObject({ products: 3, add: 2, repeated: 1, pending: 2 });
  expect([uploadAddLabel(summary), landingLine(summary.landing)]).toEqual([
    'Add 2 new',
    '1 ready to import · 1 missing price',
  ]);
  expect(INTAKE_DRAFT_LIMIT).toBeGreaterThan(summary.pending);
});
