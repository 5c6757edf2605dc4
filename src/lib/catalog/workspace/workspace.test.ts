/*
 * Checks the workspace's rules from route and permissions through prices and switches to the price
 * form. Most price and switch cases start from one fixture, a product with three units at one
 * outlet, and vary the outlet's option row or the listing around it. The results are compared as
 * short strings or partial objects, so a failing case shows which price, label or reason was
 * wrong. The form's cases feed typed text in and check the entry or the refusal that comes out.
 */
import { describe, expect, it } from 'vitest';
import { resolvePosUnitPriceCents } from '@/lib/pricing/unit-price';
import { parseProductContext } from '../product-context';
import { mapDetailPermissions, outletProductPermissions } from '../product-permissions';
import { workspaceTabHref } from '../product-routes';
import type { ProductWorkspaceData } from './data';
import { buildOverviewModel, type OverviewOptions } from './overview-model';
import { NO_DISCOUNT, openPriceForm, type PriceForm, readPriceForm, typeInto } from './price-form';
import { buildPriceHeadline } from './price-headline';
import { buildPriceSources, buildPricingOverviewGroups } from './price-sources';
import { buildLocalListing, type OutletOptionRow, readWorkspaceProduct } from './readers';
import { buildStoreSwitchPayload } from './switch-payloads';
import { REASON } from './switches';

/**
 * The base unit. It carries no selling flags, so the code under test has to treat missing flags as
 * on.
 */
const piece = { uom_id: 'pc', uom_name: 'Piece', conversion_factor: 1, sell_price_cents: 500 };
const pack = { uom_id: 'pk', uom_name: 'Pack', conversion_factor: 6, sell_price_cents: 2800 };
/**
 * Has no price on purpose, to exercise the fallback to the base unit's. Its 72 pieces make 12
 * packs of 6.
 */
const carton = { uom_id: 'ct', uom_name: 'Carton', conversion_factor: 72 };

/**
 * The first argument changes the piece's option row, the second the listing's input, such as
 * listed or protocolVersion.
 */
function dataWith(own: Partial<OutletOptionRow> = {}, outlet = {}): ProductWorkspaceData {
  const units = [piece, pack, carton];
  // Pack and carton get no row, so they stand for units that the outlet has never set.
  const options = [
    { uom_id: 'pc', is_active: 1, pos_enabled: null, marketplace_enabled: null, sell_price_cents: null, ...own },
  ];
  return {
    product: readWorkspaceProduct({ id: 'p', base_uom_id: 'pc', price_cents: 500 }),
    units,
    listings: [
      buildLocalListing({
        ...{ storeId: 's', storeName: '', currency: null, listed: true, protocolVersion: 2, units, options },
        ...outlet,
      }),
    ],
    stock: [],
    permissions: null,
    source: 'store',
  };
}

it('knows the context from the route, and keeps it in links', () => {
  const outlet = { id: 's', merchant_id: 'm' };
  // A blank merchant id doesn't count, so the context falls back to the outlet even in master
  // mode.
  expect(parseProductContext({ mode: 'master', merchantId: ' ' }, outlet)?.kind).toBe('store');
  // Of a repeated parameter the first value is used. The slash and the space check that ids are
  // encoded in the link.
  const catalog = parseProductContext({ mode: 'master', merchantId: ['m 1', 'm2'] }, outlet);
  expect(workspaceTabHref('p/1', 'units', catalog)).toBe('/product/p%2F1?mode=master&merchantId=m%201&tab=units');
});

it('shows costs only to those who may change products', () => {
  const allowing = (...actions: string[]) =>
    outletProductPermissions({ can: (_, action) => actions.includes(action), gateRole: null }, false);
  // Reading and adjusting stock must not reveal costs; the right to create does.
  expect(allowing('read', 'adjust')).toMatchObject({
    canViewInventory: true,
    canAdjustInventory: true,
    canViewCosts: false,
  });
  expect(allowing('create').canViewCosts).toBe(true);
  // The string 'true' is not the boolean, and must not open the costs.
  expect(mapDetailPermissions({ can_view_costs: 'true' }).canViewCosts).toBe(false);
});

describe('the prices of a unit', () => {
  // Fixed, so that the discounts below are running or over whatever day the tests run.
  const now = new Date('2026-06-15T12:00:00Z');
  const inForce = (data: ProductWorkspaceData) =>
    buildPriceSources(data, { now }).map((line) => `${line.source} ${line.priceCents}`);

  // A percentage leaves the outlet's price different, so the outlet count is still expected. A
  // discount given as a price is expected without it, which the $ in the last pattern enforces.
  it.each([
    ['no discount', null, null, 'catalog', /^Not at 1 outlet,/],
    ['one in percent', 475, 5, 'timed_discount', /^until 2026-06-30 · Not at 1 outlet,/],
    ['one that is a price', 475, null, 'timed_discount', /^until 2026-06-30$/],
  ])('in the catalog’s own view say how many outlets charge another: %s', (_, cents, percentage, source, detail) => {
    const data: ProductWorkspaceData = { ...dataWith({ sell_price_cents: 550 }), source: 'catalog' };
    // 5 percent off 500 is 475, so both discounted rows hold the same amount and differ just in
    // whether a percentage is stored.
    const discount = { discount_price_cents: cents, discount_percentage: percentage, discount_end_date: '2026-06-30' };
    // Comparing by identity works because dataWith puts the piece object itself in its list.
    data.units = data.units.map((unit) => (unit === piece ? { ...unit, ...discount } : unit));
    const lines = buildPriceSources(data, { now });
    expect(lines[0]).toMatchObject({ source, detail: expect.stringMatching(detail) });
  });

  it('are the outlet’s before the catalog’s, and the base unit’s for a pack without one', () => {
    // The carton gets the base unit's 500 as it stands, not multiplied by 72.
    expect(inForce(dataWith())).toEqual(['catalog 500', 'catalog 2800', 'catalog 500']);
    // The outlet's 550 reaches the carton through that fallback, while the pack keeps its own
    // 2800.
    expect(inForce(dataWith({ sell_price_cents: 550 }))).toEqual(['outlet 550', 'catalog 2800', 'outlet 550']);
  });

  // The star marks the price in force. On 15 June a discount that ended on the 14th is gone, and
  // one of 560 loses to the outlet's 550 though its dates still hold.
  it.each([
    ['2026-06-30', 400, ['Discount*', 'Catalog price', 'Quantity price']],
    ['2026-06-14', 400, ['Outlet price*', 'Catalog price', 'Quantity price']],
    ['2026-06-30, above the outlet’s price', 560, ['Outlet price*', 'Catalog price', 'Quantity price']],
  ])('with a discount until %s', (endDate, discountPriceCents, labels) => {
    // The slice cuts the case's wording off the date, so the third title can explain itself.
    const data = {
      ...dataWith({ sell_price_cents: 550 }),
      discounts: [{ uomId: 'pc', discountPriceCents, startDate: null, endDate: endDate.slice(0, 10) }],
      tiers: [{ uomId: 'pc', minQuantity: 10, maxQuantity: null, unitPriceCents: 450, channel: null }],
    };
    const [group] = buildPricingOverviewGroups(buildPriceSources(data, { now }), {
      catalogPrices: new Map([['pc', 500]]),
    });
    expect(group?.lines.map(({ label, current }) => label + (current ? '*' : ''))).toEqual(labels);
  });

  it('lead with the first unit that the till sells, and its margin', () => {
    // The piece is base and default but has posEnabled '0', so this also checks that the string
    // counts as off and the carton leads.
    const units = [
      { uomId: 'pc', label: 'Piece', isBase: true, isDefaultPos: 1, posEnabled: '0' },
      { uomId: 'ct', label: 'Carton', isBase: false, conversionFactor: 24, sellPriceCents: 1200, buyCostCents: 0 },
    ];
    // The carton's cost of 0 gives way to the base cost: 24 times 30 is 720, and (1200 - 720) /
    // 1200 is 40 percent.
    expect(buildPriceHeadline({ units, basePriceCents: 50, baseCostCents: 30 })).toMatchObject({
      unitLabel: 'Carton',
      costCents: 720,
      marginPct: 40,
    });
    // The margin follows the discounted price, (600 - 720) / 600 or -20 percent, while the
    // headline price stays 1200.
    const onOffer = units.map((unit) => ({ ...unit, discountCents: 600 }));
    expect(buildPriceHeadline({ units: onOffer, basePriceCents: 50, baseCostCents: 30 })).toMatchObject({
      priceCents: 1200,
      marginPct: -20,
    });
  });
});

describe('the switches at an outlet', () => {
  // The rule holds a token and no flags, so the switch positions come from the unit and the
  // outlet.
  const rules = new Map([['pc', { product_id: 'p', uom_id: 'pc', snapshot_token: 't' }]]);
  const modelOf = (data: ProductWorkspaceData, more: Partial<OverviewOptions> = {}) =>
    buildOverviewModel(data, { kind: 'store', rules, online: true, canEdit: true, canEditFractions: true, ...more });
  const { offline, outletOff, controlsOff, notListed, noPermissionStore: mayNot, noRules } = REASON;
  const free = 'free';

  // Expected values are in the order availability, in store, online, fractions. Fractions stay
  // free without the outlet right, because modelOf grants their right separately. In the unlisted
  // case just the in-store switch is off, so it alone is stuck.
  it.each([
    ['offline', dataWith(), { online: false }, [offline, offline, offline, offline]],
    ['without the right', dataWith(), { canEdit: false }, [mayNot, mayNot, mayNot, free]],
    ['unit off', dataWith({ is_active: 0 }), { rules: null }, [free, outletOff, outletOff, noRules]],
    ['an older outlet', dataWith({}, { protocolVersion: 1 }), {}, [free, controlsOff, free, free]],
    [
      'unlisted: what is on can go off',
      dataWith({ pos_enabled: 0 }, { listed: false }),
      {},
      [free, notListed, free, free],
    ],
  ])('%s', (_, data, options, expected) => {
    const switches = modelOf(data, options).units[0]?.switches;
    // An enabled switch may carry a reason too, so the reason is compared for disabled ones alone.
    expect(switches?.map(({ disabled, reason }) => (disabled ? reason : free))).toEqual(expected);
  });

  it('tell the packaging from the largest unit down', () => {
    // 72 / 6 gives the 12 packs in a carton.
    expect(modelOf(dataWith()).packaging).toBe('1 Carton = 12 Packs, 1 Pack = 6 Pieces');
  });

  it('keep the outlet’s price, and follow the catalog again where they agree with it', () => {
    // The price makes a round trip through text: 125005 becomes '1250.05' and must come back to
    // the cent. The outlet's in-store choice is off, and turning it on matches the catalog, hence
    // the null below.
    const listingUnit = dataWith({ sell_price_cents: 125_005, pos_enabled: 0 }).listings[0]?.units[0];
    expect(
      buildStoreSwitchPayload({ unit: piece, listingUnit, key: 'pos', next: true, channelControlsActive: true }),
    ).toEqual([
      { uom_id: 'pc', is_active: true, pos_enabled: null, marketplace_enabled: null, sell_price_cents: 125_005 },
    ]);
  });
});

describe('the price form', () => {
  const product = { price_cents: 1000, cost_cents: 700 };
  const timeZone = 'Africa/Lagos';
  // Price and cost are blank unless a case types them, and the discount cap is 20 percent.
  const read = (typed: Partial<PriceForm>) =>
    readPriceForm({ price: '', cost: '', ...NO_DISCOUNT, ...typed }, product, { timeZone, discountCapPercent: 20 });

  // Blank fields keep the product's 1000 and 700. A cost of 0 is valid, and 20.9 percent is cut to
  // 20, which just meets the cap and gives 800.
  it.each([
    [{}, { priceCents: 1000, costCents: 700, discountPriceCents: null }],
    [
      { price: '1,250', cost: '0' },
      { priceCents: 125_000, costCents: 0 },
    ],
    [{ discountPercentage: '20.9' }, { discountPriceCents: 800, discountPercentage: 20 }],
  ])('reads %o', (typed, entry) => expect(read(typed)).toMatchObject({ entry }));

  // A discount price of 10 equals the full price and is no discount. 7.90 is 21 percent off, above
  // the cap. A price of 1 with 5 percent is refused as well, so a small percentage can't hide a
  // low price.
  it.each([
    [{ price: '0' }, 'Invalid Price'],
    [{ price: 'abc' }, 'Invalid Price'],
    [{ cost: '-0.01' }, 'Invalid Cost'],
    [{ discountPrice: '10' }, 'Invalid Discount Price'],
    [{ discountPercentage: '100' }, 'Invalid Discount Percentage'],
    [{ discountPercentage: '21' }, 'Discount cap exceeded'],
    [{ discountPrice: '7.90' }, 'Discount cap exceeded'],
    [{ discountPrice: '1', discountPercentage: '5' }, 'Discount cap exceeded'],
    [{ discountPrice: '9', startDate: '2026-06-10', endDate: '2026-06-09' }, 'Invalid Discount Dates'],
  ])('refuses %o', (typed, title) => expect(read(typed)).toMatchObject({ refusal: { title } }));

  it('gives a discount that holds through its last day at the outlet, and opens with it again', () => {
    const typed = { discountPercentage: '10', startDate: '2026-06-09', endDate: '2026-06-30' };
    const result = read(typed);
    // Narrows the result to an entry for the lines below, and fails the test if the form refused.
    if (!('entry' in result)) throw new Error('refused');
    const { discountPriceCents, discountPercentage, discountStartDate, discountEndDate } = result.entry;
    const stored = {
      ...product,
      discount_price_cents: discountPriceCents,
      discount_percentage: discountPercentage,
      discount_start_date: discountStartDate,
      discount_end_date: discountEndDate,
    };
    const charged = (time: string) => resolvePosUnitPriceCents({ product: stored, now: new Date(time) }).unitPriceCents;
    // Lagos is at +01:00, so the last second of 30 June there still costs 900 and midnight brings
    // back 1000.
    expect([charged('2026-06-30T23:59:59+01:00'), charged('2026-07-01T00:00:00+01:00')]).toEqual([900, 1000]);

    const reopened = openPriceForm(stored, timeZone);
    // Opening and reading again without an edit must change nothing, dates included.
    expect(read(reopened)).toEqual(result);
    // Typing a new percentage has to replace the stored discount price: 15 percent off 1000 is
    // 850.
    expect(read(typeInto(reopened, 'discountPercentage', '15'))).toMatchObject({ entry: { discountPriceCents: 850 } });
    // Emptying the discount price removes the whole discount, its end date too.
    expect(read(typeInto(reopened, 'discountPrice', ''))).toMatchObject({
      entry: { discountPriceCents: null, discountEndDate: null },
    });
  });
});
