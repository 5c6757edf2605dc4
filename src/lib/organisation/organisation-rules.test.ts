/*
 * Checks the rules behind an outlet's settings: payout number, delivery charge, online methods,
 * credit policy, names, warehouse counts and the confirmation by name. The functions are called
 * directly with plain values, and their results are compared with literal ones. Several tables
 * spread a shared baseline and override just what the case is about.
 */
import { expect, it } from 'vitest';
import { getSuggestedDeliveryChargeCents, parseDeliveryPricingPolicy } from './delivery-policy';
import { onlineMarketplaceCheckoutMethods, onlineMarketplaceCheckoutMethodsOrDefault } from './online-methods';
import { normalizeOutletDisplayName, outletShortName, resolveCreditPolicySave } from './outlet-form';
import { buildPayoutProfileBody, canEditPayoutNumber, shouldSavePayoutProfile } from './payout-number';
import { outletNameConfirmed } from './product-reset';
import { warehouseCatalogProductCount } from './warehouse-counts';

/**
 * The masked text stands for a number on file. The untouched edit types no new number and differs
 * from it only by blanks.
 */
const onFile = { accountName: 'Ama', network: 'mtn-gh', masked: '024****001' };
const untouched = { accountNumber: ' ', accountName: ' Ama ', network: 'mtn-gh' };

// With a number on file, a change of network alone is saved. Without one, a change of name alone
// is not.
it.each([
  [false, untouched, onFile],
  [true, { ...untouched, accountNumber: '0240000001' }, { ...onFile, masked: null }],
  [true, { ...untouched, network: 'vodafone-gh' }, onFile],
  [false, { ...untouched, accountName: 'Kofi' }, { ...onFile, masked: null }],
])('saves a payout number: %s', (saves, edit, baseline) => {
  expect(shouldSavePayoutProfile(edit, baseline)).toBe(saves);
});

it('never sends an empty payout number, and lets only the owner or an administrator change it', () => {
  // toEqual fails on any further key that has a value, which proves that no account number is
  // sent.
  expect(buildPayoutProfileBody(untouched, '')).toEqual({
    provider: 'mobile_money',
    account_name: 'Ama',
    country_code: 'GH',
    mobile_network: 'mtn-gh',
  });
  // The role counts in either field and whatever its case and blanks; no role at all is refused.
  expect([{ role: ' Owner ' }, { orgRole: 'admin' }, { role: 'manager' }, {}].map(canEditPayoutNumber)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

// A broken text and an unknown mode charge 0 and don't throw. A flat fee of 12.6 rounds to 13 and
// ignores the threshold. An order of exactly 10,000 is already free, one of 9,999 still pays 900.
it.each([
  ['{broken', 5000, 0],
  [{ mode: 'express', flat_fee_cents: 900 }, 5000, 0],
  ['{"mode":"flat_rate","flat_fee_cents":12.6,"free_delivery_threshold_cents":1}', 5000, 13],
  [{ mode: 'free_over_threshold', flat_fee_cents: 900, free_delivery_threshold_cents: 10_000 }, 10_000, 0],
  [{ mode: 'free_over_threshold', flat_fee_cents: 900, free_delivery_threshold_cents: 10_000 }, 9_999, 900],
  [{ mode: 'free_over_threshold', flat_fee_cents: 900, free_delivery_threshold_cents: '' }, 9_999, 900],
])('with the policy %j charges for an order of %i cents %i', (stored, amount, charge) => {
  expect(getSuggestedDeliveryChargeCents(parseDeliveryPricingPolicy(stored), amount)).toBe(charge);
});

it('takes no cash online', () => {
  expect(onlineMarketplaceCheckoutMethods(['cash', 'card'])).toEqual(['card']);
  expect(onlineMarketplaceCheckoutMethodsOrDefault(['cash'])).toEqual(['mobile_money', 'card']);
});

/**
 * A form nobody touched, with the policy read from the server. That origin matters only once the
 * limit text differs, which is why the last row changes both.
 */
const limit = { limitText: '50.00', initialLimitText: '50.00', block: false, initialBlock: false, fromServer: true };
it.each([
  [{}, { action: 'skip' }],
  [{ block: true }, { action: 'save', block: 1 }],
  [{ limitText: '' }, { action: 'save', block: 0, defaultCents: null }],
  [{ limitText: '1,250.5' }, { action: 'save', block: 0, defaultCents: 125_050 }],
  [{ limitText: '12.345' }, { action: 'error', message: expect.stringContaining('0 or more') }],
  [
    { limitText: '60', fromServer: false },
    { action: 'error', message: expect.stringContaining("Couldn't load") },
  ],
])('with the credit policy %j does %j', (change, decision) => {
  expect(resolveCreditPolicySave({ ...limit, ...change })).toEqual(decision);
});

it('takes a name of 3 to 255 letters, and shortens it for a card', () => {
  // Blanks are cut before counting: 257 characters with a blank at each end are 255 and pass.
  expect([' Ab ', 'a'.repeat(256), ` ${'a'.repeat(255)} `].map((name) => normalizeOutletDisplayName(name).ok)).toEqual([
    false,
    false,
    true,
  ]);
  // Nothing stands before the dash in '- East', so the whole name is kept.
  expect(['Main Street - Branch 2', '- East'].map(outletShortName)).toEqual(['Main Street', '- East']);
});

it('counts what a warehouse may hold by the catalogs of its outlets, and says when one isn’t counted', () => {
  const catalogs = [
    { assignedStoreIds: ['a', 'b'], productCount: 300 },
    { assignedStoreIds: ['c'], productCount: null },
  ];
  // Two outlets of one catalog count its 300 products once. A single uncounted catalog makes the
  // result null, as a partial sum would look complete.
  expect([[], ['a', 'b'], ['a', 'c']].map((ids) => warehouseCatalogProductCount(ids, catalogs))).toEqual([
    0,
    300,
    null,
  ]);
});

it('takes an outlet’s name whatever its case and blanks, and never an empty one', () => {
  const typed = ['  adom  KIOSK ', 'adom', ''];
  expect(typed.map((name) => outletNameConfirmed(name, 'Adom Kiosk'))).toEqual([true, false, false]);
  // Two blank names are equal, yet they must not confirm anything.
  expect(outletNameConfirmed(' ', ' ')).toBe(false);
});
