/*
 * Pins the campaign rules and the discount field to fixed inputs, from a campaign's status and
 * prices to what a row may send. The tests share one campaign and matching bounds of 5 to 50, and
 * change only spread copies, so their order doesn't matter. The last test follows a bulk opt-in
 * through: candidates are chosen, subscribed in batches, and their outcomes become one notice.
 */
import { expect, test } from 'vitest';
import {
  bulkOptInNotice,
  type CampaignProduct,
  computeCampaignPriceCents,
  formatCampaignMeta,
  getCampaignStatus,
  type MarketplaceCampaign,
  optInCandidates,
  promotionRowState,
  subscribeInBatches,
} from './campaigns';
import { committedDiscount, discountSteps } from './discount-entry';

const CAMPAIGN: MarketplaceCampaign = {
  id: 'c',
  title: 'Harvest',
  type: 'seasonal',
  start_date: '2026-03-01T00:00:00Z',
  end_date: '2026-03-31T00:00:00Z',
  is_active: true,
  min_discount_percentage: 5,
  max_discount_percentage: 50,
};
const BOUNDS = { min: 5, max: 50 };

const product = (id: string, more: Partial<CampaignProduct> = {}): CampaignProduct => ({
  ...{ id, name: id, sku: null, price_cents: 1000, image_url: null, image_thumbnail_url: null, subscription: null },
  ...more,
});

// Paused wins over the dates, and the end date itself still counts as active.
test.each([
  [{ is_active: false }, '2027-01-01', 'paused'],
  [{}, '2026-02-28', 'upcoming'],
  [{}, CAMPAIGN.end_date, 'active'],
  [{}, '2026-04-01', 'ended'],
])('a campaign with %j at %s is %s', (more, now, status) => {
  expect(getCampaignStatus({ ...CAMPAIGN, ...more }, Date.parse(now))).toBe(status);
});

// 166.5 becomes 167 but 31.5 becomes 31, so exact half-up arithmetic would fail here. In XOF,
// 116,250 goes to the next whole hundred.
test.each([
  [1999, 15, 1699],
  [333, 50, 167],
  [45, 30, 31],
  [125_000, 7, 116_300, 'XOF'],
])('%i less %i %% is %i', (cents, percent, price, currency = 'GHS') => {
  expect(computeCampaignPriceCents(cents, percent, currency)).toBe(price);
});

test('hot deals name no dates', () => {
  expect(formatCampaignMeta({ ...CAMPAIGN, type: 'hot_deals' })).toBe('Ongoing • Min 5% / Max 50% • Homepage ticker');
  // A start date that can't be parsed is shown as it stands.
  expect(formatCampaignMeta({ ...CAMPAIGN, start_date: 'soon' })).toMatch(/^soon – /);
});

// Empty text steps up from 5 - 1, so it lands on the minimum. "abc" parses to NaN, which fails
// every comparison: both buttons are off and it is invalid. 80 steps to 79, clamped to 50.
test.each([
  ['', { canDecrease: false, canIncrease: true, increased: 5, isInvalid: false }],
  ['5', { canDecrease: false, increased: 6 }],
  ['abc', { canDecrease: false, canIncrease: false, isInvalid: true }],
  ['80', { canDecrease: true, decreased: 50, isInvalid: true }],
])('the stepper at %j', (text, expected) => {
  expect(discountSteps(text, BOUNDS)).toMatchObject(expected);
});

test('leaving the field keeps a whole number within the bounds', () => {
  expect(['80', '12.9', ' ', 'abc'].map((draft) => committedDiscount(draft, BOUNDS))).toEqual([50, 12, null, null]);
});

test('a changed discount can be sent, one that is in force can’t', () => {
  const optedIn = product('a', { subscription: { status: 'approved', discount_percentage: 10 } });
  expect(promotionRowState(optedIn, '10', CAMPAIGN)).toMatchObject({ canUpdate: false, campaignPriceCents: 900 });
  expect(promotionRowState(optedIn, '20', CAMPAIGN).canUpdate).toBe(true);
  // 70 is above the maximum of 50, so there is no price to show.
  expect(promotionRowState(optedIn, '70', CAMPAIGN)).toMatchObject({ canUpdate: false, campaignPriceCents: null });
});

test('opts in five at a time, and says what went wrong once', async () => {
  const products = Array.from({ length: 12 }, (_, index) => product(String(index)));
  // Ticked while it was still on sale.
  products.push(product('off', { isOffSale: true }));
  // Product 11 has no discount typed and "off" is off sale, which leaves 11 of 13.
  const entryOf = ({ id }: CampaignProduct) => (id === '11' ? '' : '10');
  const chosen = optInCandidates(products, new Set(products.map(({ id }) => id)), entryOf, CAMPAIGN);
  expect(chosen).toHaveLength(11);
  let [running, most] = [0, 0];
  const outcomes = await subscribeInBatches(chosen, async ({ product: { id } }) => {
    running += 1;
    most = Math.max(most, running);
    // Yields so that the rest of the batch starts before this call ends; without it, no two would
    // overlap.
    await Promise.resolve();
    running -= 1;
    if (['3', '9'].includes(id)) throw new Error('The price has changed.');
    return id;
  });
  expect(most).toBe(5);
  // Outcomes keep the order of the chosen products, so positions equal ids here. The failure at 3
  // doesn't stop the later batches.
  expect(outcomes.map(({ status }) => status === 'rejected').flatMap((failed, at) => (failed ? [at] : []))).toEqual([
    3, 9,
  ]);
  expect(bulkOptInNotice(outcomes)).toEqual({
    title: 'Partial success',
    message: '9 added, 2 failed.\n\nThe price has changed.',
  });
});
