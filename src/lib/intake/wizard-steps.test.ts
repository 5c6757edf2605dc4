/*
 * Checks to which stage of the wizard a problem leads, and what the units stage asks while other
 * things are still missing. The rows are built by hand and go through the real review, so the
 * tests also hold its codes and messages to what the stages expect.
 */
import { expect, it } from 'vitest';
import { reviewBucketActions } from './buckets';
import { reviewIntakeDraft } from './review';
import { type BulkProductRow, createEmptyBulkRow } from './row';
import { canApplyUnits, withPackText, withReading, withSellingUnit } from './unit-fixes';
import { idsNeedingSellingUnit, reviewForUnits, wizardStageForReason } from './wizard-steps';

// The second message speaks of opening stock and of "as its unit" alike and belongs to the check
// stage, so the test for the unit has to come before the one for stock.
it.each([
  ['other', 'Opening stock requires inventory adjustment access. Set it to zero to import this product.', 'stock'],
  ['other', 'Opening stock for Piece must be a whole number. Sold by weight? Type kg as its unit.', 'check'],
  ['other', 'Missing product name.', 'names'],
  ['other', 'Low-stock alert must be a whole number, zero or greater.', 'check'],
  ['photos', '', 'add'],
  ['failed', '', 'import'],
  ['catalog', '', 'check'],
] as const)('%s: %s', (code, message, stage) => {
  expect(wizardStageForReason({ code, message })).toBe(stage);
});

it('a product without a price says first what its pack needs, but confirms its units with the price', () => {
  const row = (id: string, text: string): BulkProductRow => ({
    ...createEmptyBulkRow(),
    id,
    name: id,
    packaging: { text, outerUnit: 'Carton', confirmed: false },
  });
  // None of the three has a price, so the plain review files them all under price. For the units
  // stage, the two whose pack can't be read yet get their own code, while "12 bottles" is clear
  // and keeps waiting for its price.
  const review = reviewIntakeDraft([row('unread', ''), row('unclear', 'assorted'), row('juice', '12 bottles')], true);
  expect(review.buckets).toMatchObject({ price: 3, pack: 0, units: 0 });
  expect(reviewForUnits(review).reasons.map(({ row: { id }, code }) => [id, code])).toEqual([
    ['unread', 'units'],
    ['unclear', 'pack'],
    ['juice', 'price'],
  ]);
});

it('a weighed product without a unit waits for one, and is ready with it', () => {
  const rice: BulkProductRow = {
    ...createEmptyBulkRow(),
    id: 'rice',
    name: 'Rice',
    price: '12',
    packaging: { text: '', outerUnit: 'Piece', singleUnit: '', confirmed: false, needsSellingUnit: true },
  };
  // The price is there, so the missing unit alone keeps the rice from being ready.
  const review = reviewIntakeDraft([rice], true);
  expect(review.ready).toEqual([]);
  expect(idsNeedingSellingUnit([rice])).toEqual(['rice']);
  // Confirmed as it is, it would still have no unit.
  expect(Object.values(reviewBucketActions(review)).flat()).toEqual([]);
  // Choosing the unit also confirms the row, so no second step is needed before it counts as
  // ready.
  const weighed = withSellingUnit(rice, 'kilogram');
  expect(weighed.packaging).toMatchObject({ singleUnit: 'Kilogram', confirmed: true });
  expect(reviewIntakeDraft([weighed], true).ready).toHaveLength(1);
});

it('a pack that its prices speak against says so, and what settles it', () => {
  const bag = { text: '30 sachets', outerUnit: 'Bag' };
  // A bag at 9 with sachets at 0.5 each holds 9 / 0.5 = 18, which contradicts the 30 in the text.
  const prices = { priceUnitKey: 'level-0', evidence: { unitPrice: '0.5' } };
  const water = {
    ...createEmptyBulkRow(),
    name: 'Water',
    price: '9',
    packaging: { ...bag, ...prices, confirmed: false },
  };
  // Choosing the same reading again doesn't settle the doubt.
  const chosen = withReading(water, bag);
  expect(reviewForUnits(reviewIntakeDraft([chosen], true)).reasons[0]?.message).toBe(
    'Your prices imply 18 per pack, but this reading is 30 sachets. Type the right pack size and press “Set”.',
  );
  // Typed by hand, 30 is accepted although the prices still imply 18.
  expect(canApplyUnits(withPackText(chosen, '30'))).toBe(true);
});
