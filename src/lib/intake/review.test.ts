import { expect, test } from 'vitest';
import { applyAiSuggestion, markAiPending, needsAiPackaging, queueAiRequest } from './ai-packaging';
import { clearRetried, reviewBucketActions } from './buckets';
import { stageCapturePhotos } from './capture-photos';
import { editIntakeRow } from './editing';
import { needsStockUnitDecision, openingStockForPublish, withFloor } from './opening-stock';
import type { BulkRowPackaging } from './packaging';
import { fillPriceFromMargin, formatPriceBasisExample } from './price-basis';
import { reviewBulkImport, reviewIntakeDraft } from './review';
import { type BulkProductRow, createEmptyBulkRow } from './row';
import { unitQuestion, withAmountUnits } from './row-packaging';
import { stackShapeGroupKey } from './stack-groups';
import { applyIntakeUnitTemplate, readingPackaging } from './unit-fixes';
import { rowUnitReviewProblem, setGroupUnitChoice, setRowUnitChoice } from './unit-review';
import { canLeave, defaultWizardState, migrateWizardState, nextStage, stagesFor, visitStage } from './wizard';

const OF_CARTON = { priceUnitKey: 'level-0', costUnitKey: 'level-0' };

const row = (changes: Partial<BulkProductRow> = {}, pack?: Partial<BulkRowPackaging>): BulkProductRow => ({
  ...createEmptyBulkRow(),
  name: 'Milo',
  price: '12',
  ...changes,
  ...(pack && { packaging: { text: '12 TINS', outerUnit: 'Carton', confirmed: true, ...OF_CARTON, ...pack } }),
});
const codesOf = (rows: BulkProductRow[], canAdjustStock = true) => {
  const { reasons } = reviewIntakeDraft(rows, canAdjustStock);
  return rows.map((checked) => reasons.find((reason) => reason.row === checked)?.code ?? 'ready');
};

test.each<[string, Partial<BulkProductRow>, string]>([
  ['a price of nothing', { price: '0', name: '' }, 'Selling price must be greater than 0.'],
  ['a cost that is no amount', { cost: 'x' }, 'Enter a valid cost, or leave it blank.'],
  ['no name', { name: ' ' }, 'Missing product name.'],
  ['half an alert', { lowStockThreshold: '2.5' }, 'Low-stock alert must be a whole number, zero or greater.'],
  ['a refusal of the server', { publishError: { message: 'No.', kind: 'rejected' } }, 'No.'],
  [
    'a product that the server knows',
    {
      catalogMatch: { productId: 'p', name: 'Milo', by: 'barcode', loose: true },
      publishError: { message: 'No.', kind: 'exists' },
    },
    'Your business already uses this barcode on “Milo”.',
  ],
])('holds back a row with %s', (_, changes, message) => {
  expect(reviewBulkImport([row(changes)]).reasons).toMatchObject([{ message }]);
});

test('of two that are one product, the one that can be imported stays', () => {
  const [dear, unpriced] = [row({ barcode: '6001 2345' }), row({ barcode: '60012345', price: '' })];
  expect(codesOf([unpriced, dear])).toEqual(['duplicate', 'ready']);
  expect(codesOf([row(), row()])).toEqual(['ready', 'duplicate']);
  expect(codesOf([row(), row({ duplicateOk: true })])).toEqual(['ready', 'ready']);
  expect(codesOf([row(), row({}, {})])).toEqual(['ready', 'ready']);
  expect(codesOf([row({}, { text: '', singleUnit: 'Piece' }), row()])).toEqual(['ready', 'duplicate']);
  const skipped = reviewBulkImport([row(), row({ reviewSkipped: true })]);
  expect([skipped.ready.length, skipped.reasons.length, skipped.skipped.length]).toEqual([1, 0, 1]);
  const before = row({ publishedProductId: 'p' });
  expect(reviewIntakeDraft([before, row({ sku: 'K7' })], true).reasons[0]?.message).toBe(
    'Already imported as “Milo” · same name and pack.',
  );
});

test('a row without a known outcome waits for "Retry", and then goes under its old request', () => {
  const sent = row({ publishAttemptAt: 5, publishStoreId: 'shop', publicationId: 'request' });
  const lost = { ...sent, id: 'lost', name: 'Tea', publishError: { message: 'Offline', kind: 'offline' as const } };
  const review = reviewIntakeDraft([sent, lost], true);
  expect(review.buckets.failed).toBe(2);
  const { retry } = reviewBucketActions(review);
  expect(new Set(retry)).toEqual(new Set([sent.id, 'lost']));
  const { ready } = reviewIntakeDraft(clearRetried([sent, lost], new Set(retry)), true);
  expect(ready).toMatchObject([{ publicationId: 'request', publishStoreId: 'shop' }, { id: 'lost' }]);
  expect(
    clearRetried([row({ publishError: { message: 'No', kind: 'rejected' } })], new Set(retry))[0]?.publishError,
  ).toBeDefined();
});

test('a product whose photo was removed again waits for none', () => {
  expect(codesOf([stageCapturePhotos(row(), [], 'request', false)])).toEqual(['ready']);
});

test('who may not add stock imports only rows without any', () => {
  expect(codesOf([row({ stockQty: '5' }), row({ name: 'Tea' })], false)).toEqual(['other', 'ready']);
});

test('offers each fix where it helps', () => {
  const unconfirmed = row({}, { confirmed: false });
  const unnamed = row({ name: 'Tea' }, { text: '12x1l' });
  const aiRead = row({ name: 'Oil' }, { confirmed: false, source: 'ai', matchesPrices: false });
  const unpriced = row({ name: 'Gin', price: '', cost: '8' });
  const actions = reviewBucketActions(reviewIntakeDraft([unconfirmed, unnamed, aiRead, unpriced], true));
  expect(actions).toMatchObject({ units: [unconfirmed.id], oneTap: [unconfirmed.id, aiRead.id], price: [unpriced.id] });
  const confirmedPack = applyIntakeUnitTemplate(
    { ...unnamed, packaging: { ...unnamed.packaging, confirmed: false } as never },
    ['Carton', 'Bottle'],
  );
  expect(confirmedPack.packaging?.names).toEqual({ 'level-0': 'Carton', 'level-1': 'Bottle' });
});

test('another reading keeps the present one at hand, and says when the prices speak against it', () => {
  const priced = row({ price: '120' }, { text: '6x2x1l', evidence: { unitPrice: '10' } });
  expect(readingPackaging(priced, { text: '24x1l', outerUnit: 'Carton', source: 'name' })).toMatchObject({
    confidence: 'conflict',
    issues: ['Your prices imply 12 per pack, but this reading is 24 × 1L.'],
    alternatives: [{ label: '6 × 2 × 1L (before)' }],
  });
});

test('prices follow their basis and a margin', () => {
  const juice = row({ name: 'Juice', price: '', cost: '180' }, { text: '12 BOTTLES' });
  expect(formatPriceBasisExample(juice, 'cost')).toBe('Juice: cost ₵180.00 per Carton → ₵15.00 per Bottle');
  expect(fillPriceFromMargin(row({ price: '', cost: '10' }), 30).price).toBe('14.29');
});

test('one answer says what the prices of packs are for, and changes nothing that was said before', () => {
  const open = row({ price: '5' }, { priceUnitKey: undefined });
  const said = row({ price: '60' }, {});
  expect(codesOf([open])).toEqual(['units']);
  const answered = withAmountUnits(open, { priceUnit: 'each' }, 'question');
  expect(answered).toMatchObject({ packaging: { confirmed: true, priceUnitKey: 'level-1' } });
  expect(answered.touched).toBeUndefined();
  expect(withAmountUnits(said, { priceUnit: 'each' }, 'question')).toBe(said);
  expect(withAmountUnits(answered, { priceUnit: 'outer' }, 'question').packaging?.priceUnitKey).toBe('level-0');
  expect(withAmountUnits(answered, { priceUnit: 'outer' }, 'another')).toBe(answered);
  expect(unitQuestion(open, 'priceUnit').title).toBe('Milo: is 5.00 the price of a tin or of a carton of 12?');
});

test('opening stock is sent in base units, to its place', () => {
  const placed = row({ stockQty: '2', openingStockLocation: 'floor' }, { stockUnitKey: 'level-0' });
  const aisle = { ...placed, openingStockLocation: 'Aisle 3' };
  const places = [
    { id: 'f', label: 'Floor' },
    { id: 'w', label: 'Warehouse' },
  ];
  const sent = (one: BulkProductRow, chosenId?: string) =>
    openingStockForPublish(one, true, 'add', { places, chosenId }).location;
  expect([sent(placed, 'w'), sent(aisle, 'w'), sent(aisle)]).toEqual(['f', 'w', undefined]);
  const neverOpened = { places: withFloor([{ id: 'w', label: 'Warehouse' }]), chosenId: 'floor' };
  expect(openingStockForPublish(aisle, true, 'add', neverOpened)).toEqual({ stock_quantity: 24 });
  const unread = (one: BulkProductRow) =>
    openingStockForPublish(one, true, 'add', { places: null, chosenId: 'w' }).location;
  expect([unread(placed), unread(aisle), unread({ ...aisle, openingStockLocation: '' })]).toEqual([
    undefined,
    'Aisle 3',
    'w',
  ]);
  expect(openingStockForPublish(placed, true, 'none')).toEqual({ stock_quantity: 0 });
  expect(needsStockUnitDecision([row({ stockQty: '2' }, {})])).toBe(true);
});

test('units that nobody sells, and a pack that changed since, are asked about', () => {
  const juice = row({}, {});
  const group = stackShapeGroupKey(juice);
  let state = setGroupUnitChoice(null, group, [juice], 'Carton', { sell: false });
  expect(rowUnitReviewProblem(juice, state)).toBeNull();
  state = setGroupUnitChoice(state, group, [juice], 'Tin', { sell: false });
  expect(rowUnitReviewProblem(juice, state)).toBe('Choose at least one unit to sell.');
  state = setRowUnitChoice(state, juice, { name: 'Tin', factor: 1 }, { sell: true });
  expect(rowUnitReviewProblem(juice, state)).toBeNull();
  const repacked = editIntakeRow(juice, { packaging: { text: '24 TINS', outerUnit: 'Carton', confirmed: true } });
  expect(rowUnitReviewProblem(repacked, state)).toContain('Packaging changed');
});

test('a suggestion of the server never confirms a pack, nor hides that the prices differ', () => {
  const doubtful = row(
    { price: '120' },
    { text: 'a dozen', confirmed: false, confidence: 'none', evidence: { unitPrice: '5' } },
  );
  expect(needsAiPackaging(doubtful)).toBe(true);
  const suggestion = {
    ref: doubtful.id,
    levels: [{ name: 'Carton', contains: 12 }, { name: 'Tin' }],
    item_content: null,
    issues: [],
    base_name: 'Milo',
    sold_as_single: false,
  };
  const answered = applyAiSuggestion(markAiPending(doubtful), suggestion);
  expect(answered.packaging).toMatchObject({ source: 'ai', ai: 'done', confirmed: false, confidence: 'none' });
  expect(answered.packaging?.issues).toEqual(['Your prices imply 24 per pack, but the AI read 12 tins.']);
  expect(queueAiRequest([{ ids: ['a'], auto: true }], { ids: ['b', 'a'], auto: true })).toEqual([
    { ids: ['a', 'b'], auto: true },
  ]);
});

test('the wizard shows the stages that a draft needs, and lets nobody past an open question', () => {
  const context = { rows: [row()], canAdjustStock: true, catalogId: 'main' };
  const start = defaultWizardState();
  expect(canLeave('profile', start, context).blocking).toEqual(['Choose how you sell most of these products.']);
  const wizard = {
    ...visitStage(start, 'prices'),
    profile: 'single' as const,
    decisions: { stockMode: 'none' as const },
  };
  expect(nextStage('prices', 'single', context, wizard)).toBe('names');
  expect(
    stagesFor('single', { ...context, canAdjustStock: false }, wizard).find(({ stage }) => stage === 'stock')?.status,
  ).toBe('blocked');
  expect(canLeave('import', wizard, { ...context, rows: [] }).blocking).toEqual([
    'At least one product must be ready before import.',
  ]);
  expect(migrateWizardState({}, [row()])).toMatchObject({ stage: 'check', profile: 'single', legacyResume: true });
});
