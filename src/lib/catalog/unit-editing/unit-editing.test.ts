/*
 * Checks the units editor from stored rows to saved rows, along with the amount parsing, unit
 * choices and summaries around it. Most editor cases start from one stored product, overlay
 * changes on its crate or bottle through `edited`, and inspect the rebuilt stack, the problem
 * found or the prices that changed. The later tables call the smaller helpers directly with typed
 * text. Amounts in fields are major units as text, while stored amounts are cents.
 */
import { describe, expect, it } from 'vitest';
import { parseOptionalCostCents, parseRequiredPriceCents } from '@/lib/money/typed-amount';
import type { TierRecord } from '../tier-save';
import { findDraftProblem } from './draft-problems';
import { computeEconomics, computeSavingsPercent } from './economics';
import { buildStackFromPayload, withOthersUnits } from './payload';
import { orderLimitSummary, stepNumericInputValue } from './summaries';
import { buildQuickUnitPills, filterGlobalUnitCatalog, pickDefaultBaseUnit, unitChoiceNamed } from './unit-choices';
import { summarizeUnits } from './unit-rows';
import {
  addedUnitCard,
  dearerTiers,
  draftFromStored,
  hasNewPrices,
  newUnitCard,
  payloadFromDraft,
  type StoredUnits,
  tiersFromDraft,
  type UnitCardDraft,
  type UnitsDraft,
  unpricedPacksOf,
} from './units-draft';

/**
 * The bottle and the crate spread these switches. The layer and the pallet set their own, which
 * leaves them out of what is sold.
 */
const sold = { allow_selling: true, allow_buying: true, pos_enabled: true, marketplace_enabled: true };
const tier: TierRecord = {
  id: 't',
  uomId: 'crate',
  minQuantity: 5,
  maxQuantity: 9,
  unitPriceCents: 9900,
  channel: 'b2c',
  displayOrder: 0,
};
/**
 * Each row covers a case of its own: the bottle has its price on the product, the crate has none
 * at all, the layer is neither bought nor sold, and the pallet is only bought and has a stored
 * price of 0.
 */
const STORED: StoredUnits = {
  productName: 'Soda',
  baseUomId: 'bottle',
  priceCents: 450,
  costCents: 300,
  stack: [
    { ...sold, uom_id: 'bottle', uom_name: 'Bottle', conversion_factor: 1, sell_price_cents: null },
    {
      ...sold,
      uom_id: 'crate',
      uom_name: 'Crate',
      display_name: 'Big crate',
      conversion_factor: 24,
      is_default_pos: true,
      max_sell_quantity: 24,
      warehouse_enabled: false,
    },
    { uom_id: 'layer', uom_name: 'Layer', conversion_factor: 240, allow_buying: false, allow_selling: false },
    { uom_id: 'pallet', uom_name: 'Pallet', conversion_factor: 960, allow_buying: true, sell_price_cents: 0 },
  ],
  tiers: [tier],
  outletPrices: new Map(),
};

/**
 * Each call opens the stored product again, so card ids differ between two drafts. Comparisons
 * across drafts have to go by the unit's id.
 */
function edited(crate: Partial<UnitCardDraft> = {}, base: Partial<UnitCardDraft> = {}): UnitsDraft {
  const draft = draftFromStored(STORED, []);
  const packs = draft.packs.map((pack) => (pack.unit.id === 'crate' ? { ...pack, ...crate } : pack));
  return { ...draft, base: { ...draft.base, ...base }, packs };
}
/**
 * Runs the whole way to the saved rows, with unit ids left as they are. The base comes first, so
 * the crate is at index 1.
 */
const stackOf = (draft: UnitsDraft) => buildStackFromPayload(payloadFromDraft(draft, (card) => card.unit.id));

describe('the units editor', () => {
  it('opened and saved, makes nothing free and forgets nothing', () => {
    const draft = edited();
    // The pallet's stored 0 must open as an empty field. Kept as "0" it would count as a typed
    // price, and the pallet would be free once somebody allowed selling it.
    expect(draft.packs.map((pack) => pack.sellPrice)).toEqual(['', '', '']);
    // The crate's figures follow from the 24 bottles in it: 24 × 450 = 10800 and 24 × 300 = 7200.
    // The layer is not bought, so it gets no cost worked out.
    expect(stackOf(draft)).toMatchObject([
      { uom_id: 'bottle', sell_price_cents: 450, buy_cost_cents: 300, is_default_sell: true, is_default_pos: false },
      {
        display_name: 'Big crate',
        sell_price_cents: 10800,
        is_default_pos: true,
        max_sell_quantity: 24,
        warehouse_enabled: false,
        buy_cost_cents: 7200,
      },
      { uom_id: 'layer', allow_selling: false, allow_buying: false, buy_cost_cents: null },
      { uom_id: 'pallet', allow_selling: false, sell_price_cents: null, is_default_buy: true },
    ]);
    // Strict equality also shows that the `clientRowId` added on opening does not reach the stored
    // tier.
    expect(tiersFromDraft(draft, (card) => card.unit.id)).toEqual([tier]);
  });

  // The crate is the one pack that is sold without a price. It is charged like one bottle, at the
  // outlet's bottle price if there is one, and drops out once the outlet has a price for the crate
  // itself.
  it.each<[Record<string, number>, number[]]>([
    [{}, [450]],
    [{ bottle: 500 }, [500]],
    [{ crate: 9000 }, []],
  ])('knows what the till charges for a pack without a price, with outlet prices %j', (own, charged) => {
    expect(unpricedPacksOf(edited(), new Map(Object.entries(own))).map((pack) => pack.chargedCents)).toEqual(charged);
  });

  // A typed 0 is kept as a free crate, while unreadable or negative amounts fall back to the
  // bottles' figures as an empty field does. A crate taken off the till can no longer be its
  // default.
  it.each<[Partial<UnitCardDraft>, object]>([
    [{ sellPrice: '1,250.50' }, { sell_price_cents: 125050 }],
    [{ sellPrice: '0' }, { sell_price_cents: 0 }],
    [
      { sellPrice: 'abc', buyCost: '-3' },
      { sell_price_cents: 10800, buy_cost_cents: 7200 },
    ],
    [{ posEnabled: false }, { is_default_pos: false }],
    [
      { minSell: '1/2', maxSell: '1 1/2' },
      { min_sell_quantity: 0.5, max_sell_quantity: 1.5 },
    ],
  ])('saves a crate with %j as %j', (typed, row) => expect(stackOf(edited(typed))[1]).toMatchObject(row));

  // The default is chosen by the placeholder's id, but the saved row has the new one. The payload
  // must therefore translate the default with the same function as the cards, or no row would
  // match it.
  it('lets a scan sell a pack whose unit is made with the save', () => {
    const draft = edited();
    const keg = newUnitCard(unitChoiceNamed([], 'Keg'), { qty: '50' });
    const chosen = { ...draft, packs: [...draft.packs, keg], defaults: { posUomId: keg.unit.id } };
    const stack = buildStackFromPayload(payloadFromDraft(chosen, ({ name }) => `new ${name}`));
    expect(stack.flatMap((row) => (row.is_default_pos ? row.uom_id : []))).toEqual(['new Keg']);
  });

  // 24 × 4.55 is 109.20, which is rounded to 109 whole francs, or 10900. The cost of 24 × 3.02 =
  // 72.48 is not paid at a till and keeps its decimals.
  it('prices a pack in whole francs, but no cost', () => {
    const francs = { ...edited({}, { sellPrice: '4.55', buyCost: '3.02' }), currency: 'XOF' };
    expect(stackOf(francs)[1]).toMatchObject({ sell_price_cents: 10_900, buy_cost_cents: 7248 });
  });

  // The crate already sells for 24 × 4.50 = 108, so typing 108 changes nothing, and neither do
  // limits or costs. A price on a crate that is no longer sold does not count either.
  it.each<[boolean, Partial<UnitCardDraft>, Partial<UnitCardDraft>]>([
    [false, { sellPrice: '108', maxSell: '12' }, { buyCost: '1' }],
    [true, { sellPrice: '107' }, {}],
    // The crate takes its price from the bottle.
    [true, {}, { sellPrice: '5' }],
    [false, { sellPrice: '107', allowSelling: false }, {}],
  ])('tells new prices: %s for a crate with %j and a bottle with %j', (isNew, crate, bottle) =>
    expect(hasNewPrices(edited(), edited(crate, bottle))).toBe(isNew),
  );

  // Makes open-ended tiers that start at the given quantities, to test where they begin without
  // their upper ends interfering.
  const from = (...mins: number[]) =>
    mins.map((minQuantity) => ({ ...tier, displayOrder: 0, minQuantity, maxQuantity: null }));
  // The crate's stored maximum of 24 is what makes a minimum or tier of 30 too high, and its
  // missing minimum counts as 1, so a tier from 1 is refused. The size check compares a pack of 2
  // at 2.50 with one bottle at 4.50. It lets through a pack smaller than a bottle, a free one, and
  // bottles that are not sold or not at the till.
  it.each<[Partial<UnitCardDraft>, Partial<UnitCardDraft>, string | undefined]>([
    [{ qty: '' }, {}, 'Type the size of Big crate: a number above 0.'],
    [{ qty: '-2' }, {}, 'Type the size of Big crate: a number above 0.'],
    [{}, { sellPrice: '' }, 'Enter the retail price for one base unit.'],
    [{ allowSelling: false }, { allowSelling: false }, 'Choose at least one unit to sell.'],
    [{ minSell: '30' }, {}, 'The minimum order of Big crate is above its maximum.'],
    [
      { name: 'Half bottle', qty: '2', sellPrice: '2.50' },
      {},
      'One Half bottle can’t hold 2 Bottles and cost less than one. Check its size and both prices.',
    ],
    [{ qty: '0.5', sellPrice: '2.50' }, {}, undefined],
    [{ qty: '2', sellPrice: '0' }, {}, undefined],
    [{ qty: '2', sellPrice: '2.50' }, { allowSelling: false }, undefined],
    [{ sellPrice: '440' }, { sellPrice: '450', posEnabled: false }, undefined],
    [{ tiers: from(1) }, {}, 'A volume tier must begin above its unit minimum order.'],
    [{ tiers: from(30) }, {}, 'A volume tier cannot begin above its unit maximum order.'],
    [{ tiers: from(4, 4) }, {}, 'Big crate: two prices start at 4+'],
    [
      { tiers: [{ ...tier, displayOrder: 0, unitPriceInputDraft: '' }] },
      {},
      'Big crate: enter the price from 5, such as 12.50.',
    ],
    [{ tiers: from(2), minSell: '0.25' }, {}, undefined],
  ])('with %j and base %j says %s', (crate, base, message) =>
    expect(findDraftProblem(edited(crate, base))?.message).toBe(message),
  );

  // A single crate costs 10800 cents, so 9900 passes and 99000 is reported. When the earlier draft
  // gave the same message, it is not repeated.
  it('names a bulk price with a digit too many, once', () => {
    const crate = (unitPriceCents: number) => edited({ tiers: from(5).map((tier) => ({ ...tier, unitPriceCents })) });
    expect(dearerTiers(edited(), crate(9900))).toEqual([]);
    const dearer = [expect.stringMatching(/^Big crate from 5: .*990\.00 each, more than a single one costs\.$/)];
    expect(dearerTiers(crate(9900), crate(99_000))).toEqual(dearer);
    expect(dearerTiers(crate(99_000), crate(99_000))).toEqual([]);
  });

  // A price of 4 for 24 bottles is below the catalog's 4.50 for one, but above the outlet's 0.50,
  // and the outlet's price is the one that counts here.
  it('lets a pack cost less than one does in the catalog, where the outlet charges less for one', () => {
    const draft = draftFromStored({ ...STORED, outletPrices: new Map([['bottle', 50]]) }, []);
    const packs = draft.packs.map((pack) => ({ ...pack, sellPrice: '4' }));
    expect(findDraftProblem({ ...draft, packs })).toBeNull();
  });
});

// The unit was "box" on opening. In the first row both sides moved the default and this editor's
// choice wins. In the second only the other side did, so that change is kept.
it.each([
  ['here', 'crate', 'bottle', 'crate'],
  ['there', 'box', 'bottle', 'bottle'],
])('a product has one default unit, also when it was changed %s', (_, here, there, kept) => {
  const withDefault = (chosen: string) =>
    ['box', 'crate', 'bottle'].map((uom_id) => ({ ...sold, uom_id, is_default_pos: uom_id === chosen }));
  const units = withOthersUnits({ opened: withDefault('box'), rows: withDefault(here) }, withDefault(there));
  expect(units.flatMap((unit) => (unit.is_default_pos ? unit.uom_id : []))).toEqual([kept]);
});

// One comma is read by what follows it: two digits make "9,50" a decimal, three make "1,250" a
// thousand. Zero, and what rounds to it, is no price but is a cost. A blank cost is merely absent,
// while a negative or infinite one is invalid.
it.each([
  ['9,50', 950, 950, false],
  ['1,250', 125_000, 125_000, false],
  [' 19.99 ', 1999, 1999, false],
  ['0', null, 0, false],
  ['0.001', null, 0, false],
  ['', null, null, false],
  ['-3', null, null, true],
  ['Infinity', null, null, true],
])('"%s" is the price %s and the cost %s', (text, price, cents, invalid) => {
  expect(parseRequiredPriceCents(text)).toBe(price);
  expect(parseOptionalCostCents(text)).toEqual({ cents, invalid });
});

// 1000 / 30 rounds to 33, which leaves 50 − 33 = 17. For the saving, 30 single ones cost 1500, and
// 1200 is 300 less, or 20%.
it('works out a bag of sachets', () => {
  expect(
    computeEconomics({ purchaseUnit: { buyCostCents: 1000, conversionFactor: 30 }, basePriceCents: 50 }),
  ).toMatchObject({ costPerBaseCents: 33, profitPerBaseCents: 17 });
  expect(
    computeEconomics({ purchaseUnit: { buyCostCents: 1000, conversionFactor: 0 }, basePriceCents: 50 }),
  ).toBeNull();
  expect(computeSavingsPercent(50, 30, 1200)).toBe(20);
});

// The minimum of 2.5 is floored because the unit has no fractions.
it.each([
  ['2.5', '', false, 'Min 2'],
  ['0.5', '1.5', true, 'Min 1/2 · Max 1 1/2'],
  ['1/2', '3/2', true, 'Min 1/2 · Max 1 1/2'],
  ['2.667', 'abc', true, 'Min 2 2/3 · Max abc'],
])('sums up the limits %s to %s', (min, max, isFractional, text) =>
  expect(orderLimitSummary(min, max, isFractional)).toBe(text),
);

it.each([
  ['Bottle', '12'],
  ['Carton', ''],
])('a dozen that joins a %s holds "%s"', (name, qty) => {
  // The id doubles as the name, so that `baseUomId` finds the unit in the pool and its name
  // decides about the dozen.
  const unit = (id: string) => ({ id, name: id, abbr: '' });
  const draft = draftFromStored({ ...STORED, stack: [], baseUomId: name }, [unit(name)]);
  expect(addedUnitCard(unit('Dozen'), draft).qty).toBe(qty);
});

// The placeholder gets its type from its name, and the new card gets its fraction setting from
// that type.
it('a unit that nobody has yet sells in fractions if it weighs or measures', () => {
  const isFractional = (name: string) => newUnitCard(unitChoiceNamed([], name)).isFractional;
  expect(['Kilogramme', 'Yard', 'Sac'].map(isFractional)).toEqual([true, true, false]);
});

// The second check starts at the minimum: 0.25 − 0.25 is 0, which is raised to 0.25 again.
it('steps typed numbers', () => {
  expect(['', '1,000', '2.7'].map((text) => stepNumericInputValue(text, 1))).toEqual(['2', '1001', '3']);
  expect(stepNumericInputValue('0.25', -1, { min: 0.25, step: 0.25, integer: false })).toBe('0.25');
});

// The pool's two names share one key and count once. As the pool is not empty, a search that finds
// nothing in it stays empty and brings back no fallback names.
it('offers placeholders only while no unit is known, and each name once', () => {
  expect(filterGlobalUnitCatalog([], 'bo').map(({ id }) => id)).toEqual(['fallback-bottle', 'fallback-box']);
  const pool = ['Piece', 'piece '].map((name) => ({ id: name, name, abbr: 'pcs' }));
  expect(filterGlobalUnitCatalog(pool, 'bo')).toEqual([]);
  expect(filterGlobalUnitCatalog(pool, 'PCS')).toHaveLength(1);
  expect(buildQuickUnitPills({ excludeKeys: ['carton'], recent: [' Tray '] })).toEqual(['Tray', 'Box', 'Case']);
  expect(pickDefaultBaseUnit(pool, 'Tomato Paste Tin 400g')).toMatchObject({ name: 'Tin', isFallback: true });
});

// The layer and the tray are left out, being neither bought nor sold. The bottle takes the
// product's 450, the pallet keeps its stored 0, and the crate stays null and does not borrow the
// bottle's price.
it('lists the base unit first, then the largest pack', () => {
  const unused = { uom_id: 'tray', conversion_factor: 6 };
  expect(
    summarizeUnits([...STORED.stack, unused], 'bottle', 450).map(({ detail, priceCents }) => [detail, priceCents]),
  ).toEqual([
    ['Base', 450],
    ['1 = 960 Bottles', 0],
    ['1 = 24 Bottles', null],
  ]);
});
