/*
 * Pins small rules around products that need no server or database: codes made from names and
 * dates, wording of failed saves, the payload that is sent, expiry, saved price tiers, and which
 * name stands for a merchant or a counter. Most are tables of input and expected output, and the
 * cases share only the tier row declared further down.
 */
import { expect, it } from 'vitest';
import { customerFacingMerchantName } from '@/lib/access/merchant-identity';
import { ApiError } from '@/lib/api/api-error';
import { countLedgerActors } from '@/lib/stock/ledger-people';
import { expiryTone, formatProductExpiry, normalizeExpiryKind } from './expiry';
import { allocateUniqueBarcode, generateBarcode, generateSKU } from './product-codes';
import { buildProductSyncPayload, layOverProduct, withChangedFields } from './product-payload';
import { classifyProductSaveError, skuExistsError } from './save-errors';
import { serverTierRowsMatchExpected } from './tier-save';

it.each([
  ['Sugar', 'SUGA-'],
  ['Brown sugar', 'BRO-SU-'],
  ['Basmati Rice 5kg', 'BAS-5KG-'],
  ['Cooking oil 1.5 L', 'COO-1.5L-'],
  ['Detergent 500g', 'DETE-500G-'],
  ['Sugar 1LB', 'SUGA-1LB-'],
  ['2 goats', 'OATS-2G-'],
  ['ɛɔ!', 'PRD-'],
])('makes a SKU of "%s"', (name, start) => {
  // The last three characters are cut off, so only the part that comes from the name is compared.
  expect(generateSKU(name).slice(0, -3)).toBe(start);
});

it('makes barcodes that are never all digits, and one even when every try is taken', async () => {
  const [uuid, now] = ['12345678-3f9a-4c7b-8000-000000000000', new Date(2025, 0, 9)];
  // The second and third groups of the uuid give 3F9A4C7B, and 9 January 2025 gives 090125 as day,
  // month, year.
  expect(generateBarcode({ uuid, now })).toBe('3F9A4C7B090125');
  // No uuid is passed here, so the first eight characters can only be matched by pattern. The
  // closing X keeps the code from being all digits even if those eight are.
  expect(await allocateUniqueBarcode({ isTaken: async () => true, now })).toMatch(/^[0-9A-F]{8}090125X$/);
});

it.each([
  [skuExistsError(' Rice '), 'sku', 'This SKU is already on Rice.'],
  [
    new ApiError('No', 409, null, { code: 'barcode_exists', existingName: 'Oil' }),
    'barcode',
    'This barcode is already on Oil.',
  ],
  ['UNIQUE constraint failed: products.barcode', 'barcode', 'This barcode is already used on another product.'],
  [new Error('duplicate key on barcode and sku'), 'sku', 'This SKU is already used on another product.'],
  [new Error(' '), null, 'Not saved.'],
])('words the failed save %s', (error, kind, sentence) => {
  const found = classifyProductSaveError(error, 'Not saved.');
  // Only the text before the first blank line is compared, and a new SKU may be offered for a SKU
  // clash alone.
  expect([found.kind, found.message.split('\n\n')[0], found.canAllocateSku]).toEqual([kind, sentence, kind === 'sku']);
});

// A price in text counts only as whole cents, so '12.50' becomes 0, while the number 99.9 is cut
// to 99. Metadata stays text, but spec_values is parsed.
it.each([
  [
    { price_cents: ' 1250 ', version: '7' },
    { price_cents: 1250, version: 7, cost_cents: null, is_active: true },
  ],
  [
    { price_cents: '12.50', cost_cents: 99.9, is_active: 0 },
    { price_cents: 0, cost_cents: 99, version: 1, is_active: false },
  ],
  [
    { metadata: '{"a":1}', spec_values: '{"a":1}' },
    { metadata: '{"a":1}', spec_values: { a: 1 } },
  ],
])('sends the product %j', (row, sent) => {
  expect(buildProductSyncPayload(row)).toMatchObject(sent);
});

it.each([
  [{ price_cents: 5, stock_quantity: 9, changed_fields: [] }, undefined],
  [{ price_cents: 6, name: 'Oil', changed_fields: ['price_cents', ''] }, ['price_cents']],
  [{ price_cents: 6, name: '' }, ['price_cents']],
])('repairs the queued update %j', (queued, changed) => {
  // Against this base a price of 5 is no change, so nothing is left to send. A list that came with
  // the update limits the result: the new name Oil is not added to it, and its blank entry is
  // dropped.
  const base = buildProductSyncPayload({ id: 'p', name: 'Rice', price_cents: 5 });
  expect(withChangedFields(base, layOverProduct(base, queued))?.changed_fields).toEqual(changed);
});

it('tells how long goods keep', () => {
  // Noon on 5 March plus 30 days is noon on 4 April. 3 April ends before that and is soon; 4 April
  // ends after it and is ok. A day that ends tonight is still soon.
  const days = ['2025-03-04', '2025-03-05T00:00Z', '2025-04-03', '2025-04-04', '05/03/2025'];
  expect(days.map((day) => expiryTone(day, new Date(2025, 2, 5, 12)))).toEqual([
    'expired',
    'soon',
    'soon',
    'ok',
    'none',
  ]);
  expect([' Best-Before ', 'expires', 'exp'].map(normalizeExpiryKind)).toEqual(['best_before', 'expiry', null]);
  expect([formatProductExpiry('2025-03-05'), formatProductExpiry('', 'use_by')]).toEqual(['Expiry 05 Mar 2025', '—']);
});

/**
 * Numbers as text, an empty maximum and a channel with a stray space and capitals must still equal
 * the saved tier below.
 */
const row = {
  uom_id: 'u',
  min_quantity: '5',
  max_quantity: '',
  unit_price_cents: 90,
  channel: 'B2C ',
  display_order: 0,
};

// A further row that holds only a minimum quantity does not spoil the match, but the same full row
// twice does.
it.each([
  [[row, { min_quantity: 1 }], true],
  [[row, row], false],
  [[{ ...row, unit_price_cents: 91 }], false],
  [[{ ...row, channel: 'retail' }], false],
  [null, false],
])('compares saved tiers with %j', (rows, isSame) => {
  const saved = { uomId: 'u', minQuantity: 5, maxQuantity: null, unitPriceCents: 90, channel: 'b2c' } as const;
  expect(serverTierRowsMatchExpected([saved], rows)).toBe(isSame);
});

// A placeholder business name gives way to the legal one. A name that may be just the person's
// gives way to the first store's, or to null without a store.
it.each([
  [{ entityType: 'business', name: 'Owusu Ltd', legalName: 'Owusu Limited' }, 'Owusu Ltd'],
  [{ entityType: 'business', name: ' My Business ', legalName: 'Owusu Limited' }, 'Owusu Limited'],
  [{ name: 'Ama Owusu', legalName: 'Ama Owusu', firstStoreName: 'Corner Shop' }, 'Corner Shop'],
  [{ name: 'Ama Owusu' }, null],
])('names the merchant %j to customers', (merchant, name) => {
  expect(customerFacingMerchantName(merchant)).toBe(name);
});

it('puts nobody on a count whose name two people have', () => {
  const people = [
    { id: 'a', name: 'Ama' },
    { id: 'b', name: 'Kofi' },
    { id: 'c', name: 'kofi ' },
  ];
  // Kofi fits two people once case and spaces are ignored, so the session's user stands in; AMA
  // fits one.
  expect(countLedgerActors({ countedBy: ' AMA', postedBy: 'Kofi', sessionUserId: 'me', people })).toEqual({
    countedBy: 'a',
    postedBy: 'me',
  });
});
