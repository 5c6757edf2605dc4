/*
 * Checks a price session from typed text to saved rows, with plain data and fake requests in place
 * of a server. The unit and ids helpers supply rows and product ids, and each test builds its own,
 * so the order of the tests doesn't matter. The first tests cover amounts and calculations, the
 * middle ones review rows and their warnings, and the last ones selecting, loading, batching and
 * the cells of a price book.
 */
import { expect, test } from 'vitest';
import { buildFallbackResults, planBatches, remaining, runBatches } from './batches';
import {
  applyBookGridSaveResults,
  buildSingleBookChanges,
  parseBookCellState,
  summarizeSingleBookDrafts,
} from './book-grid';
import { classifyMoneyCell, formatCents, parseMoneyToCents } from './money-cells';
import {
  adjustCents,
  buildReviewRows,
  countReview,
  keptPricesOf,
  type PriceOp,
  type RepricedUnit,
  toSaveChanges,
} from './review';
import { addMany, type BulkUnitRow, loadRows, mapPriceUpdateRowToBulkUnit, narrowUnits, togglePick } from './rows';

/**
 * A unit sold at 1000 that cost 800. The key follows the ids given, and the changes are spread
 * last, so an explicit null replaces a default.
 */
const unit = (changes: Partial<BulkUnitRow> = {}): BulkUnitRow => {
  const row = { product_id: 'p', uom_id: 'piece', ...changes };
  return {
    key: `${row.product_id}:${row.uom_id}`,
    name: 'Milo',
    unit_label: 'Piece',
    conversion_factor: 1,
    is_default_sell: true,
    current_cents: 1000,
    public_cents: 1000,
    cost_cents: 800,
    outlet_override_count: 0,
    snapshot_token: 'seen',
    ...row,
  };
};
const ids = (count: number, from = 0) => Array.from({ length: count }, (_, n) => `p${n + from}`);

test('reads a typed price to the cent', () => {
  // One comma can be a decimal point or a thousands mark: "9,50" is 950 cents, "1,250" is 125000.
  // Mixed marks as in "1.234,50" are refused, while trailing letters are dropped here.
  const read = ['9,50', '1,250', '1.234,50', '12abc', '1.005', '2.675', '-0', '1e400', '-5', '.'].map(
    parseMoneyToCents,
  );
  // 1.005 * 100 falls just short of 100.5 in floating point, hence 100, while 2.675 gives 268. The
  // entry for "-0" has to be a plain 0, because toEqual tells the two zeros apart.
  expect(read).toEqual([950, 125_000, null, 1200, 100, 268, 0, null, null, null]);
  expect([1250, 5, -250, null].map(formatCents)).toEqual(['12.50', '0.05', '-2.50', '']);
  // Against a saved 500, "5" is the same price and so not a change, and neither is a blank cell.
  expect(['', '5', '5.01', 'x'].map((text) => classifyMoneyCell(text, 500))).toEqual([
    'unchanged',
    'unchanged',
    'dirty',
    'invalid',
  ]);
});

// 1 cent less 150% is -0.5 and rounds to 0, but 3 cents come to -1.5 and fail. The two null starts
// with a percentage show the order of the checks: a missing value is reported before a missing
// start.
test.each<[number | null, PriceOp, number | string]>([
  [1005, { kind: 'percent', direction: 'increase', percent: 10 }, 1106],
  [1, { kind: 'percent', direction: 'decrease', percent: 150 }, 0],
  [3, { kind: 'percent', direction: 'decrease', percent: 150 }, 'negative'],
  [null, { kind: 'percent', direction: 'increase', percent: 10 }, 'no_start_price'],
  [null, { kind: 'percent', direction: 'increase', percent: Number.NaN }, 'invalid'],
  [2_147_483_647, { kind: 'amount', direction: 'add', cents: 1 }, 'overflow'],
  [null, { kind: 'exact', cents: 500 }, 500],
])('%s after %o is %s', (start, op, result) => {
  const adjusted = adjustCents(start, op);
  // toBe compares as Object.is does, so a result of -0 would fail the case that expects 0.
  expect(adjusted.ok ? adjusted.cents : adjusted.reason).toBe(result);
});

test.each<[Partial<RepricedUnit>, string[]]>([
  [{ cents: 1000 }, []],
  [{ cents: 1500 }, ['From 2 it stays at 950 each, less than it cost.', 'For 5 to 9 it stays at 1200 each.']],
  [{ cents: 1500, costCents: null }, ['From 2 it stays at 950 each.', 'For 5 to 9 it stays at 1200 each.']],
  // One that was dearer before is meant so.
  [
    { cents: 800, costCents: 700 },
    ['From 2 it stays at 950 each, more than a single one costs.', 'For 5 to 9 it stays at 1200 each.'],
  ],
  [{ cents: 1000, outletCents: 1100 }, ['This outlet has a price of its own, 1100, and keeps it.']],
])('whoever types a price reads what stays: %j', (typed, texts) => {
  // The b2c tier of 100 is below every cost used here, yet none of the expected texts names it:
  // isTillTier leaves it out.
  const tiers: RepricedUnit['tiers'] = [
    { minQuantity: 2, maxQuantity: null, unitPriceCents: 950, channel: 'both' },
    { minQuantity: 5, maxQuantity: 9, unitPriceCents: 1200, channel: 'b2b' },
    { minQuantity: 3, maxQuantity: null, unitPriceCents: 100, channel: 'b2c' },
  ];
  // The price before is 1000 throughout. At 800 the tier of 950 becomes dearer than a single unit,
  // while 1200 was so already. At 1500 neither is dearer, but 950 lies below the cost of 1000.
  // String prints the cents as they are.
  const kept = keptPricesOf({ cents: null, beforeCents: 1000, costCents: 1000, tiers, ...typed }, String);
  expect(kept.map(({ text }) => text)).toEqual(texts);
  // The flag has to agree with the wording: only texts that name a loss or a dearer price are
  // warnings.
  expect(kept.map(({ isWarning }) => isWarning)).toEqual(texts.map((text) => /less than|more than/.test(text)));
});

test('a percentage leaves whole francs', () => {
  const op: PriceOp = { kind: 'percent', direction: 'increase', percent: 7 };
  // 15000 plus 7% is 16050, or 160.5 francs, and goes up to 161. In the other currency 15050 comes
  // to 16103.5 and is rounded to the cent.
  expect([adjustCents(15_000, op, 'XOF'), adjustCents(15_050, op, 'GHS')]).toMatchObject([
    { cents: 16_100 },
    { cents: 16_104 },
  ]);
});

test('a typed price stands in for the operation, and only changed units are saved', () => {
  // The piece gets the typed 700, below its cost of 800. The box would be 1100 but is excluded,
  // and the crate becomes 1100 while two outlets keep their own price.
  const rows = [unit(), unit({ uom_id: 'box' }), unit({ uom_id: 'crate', outlet_override_count: 2 })];
  const op: PriceOp = { kind: 'percent', direction: 'increase', percent: 10 };
  const review = buildReviewRows(rows, op, {
    editor: 'catalog',
    manual: new Map([['p:piece', 700]]),
    excluded: new Set(['p:box']),
  });
  expect(review.map(({ warnings }) => warnings)).toEqual([['below_cost'], [], ['outlets_keep_own_price']]);
  expect(countReview(review)).toMatchObject({ changed: 2, unchanged: 0, excluded: 1, invalid: 0, with_warnings: 2 });
  expect(toSaveChanges(review).map((change) => change.sell_price_cents)).toEqual([700, 1100]);
});

test('names the units whose volume price is above the new one, and counts all that keep theirs', () => {
  const volume = (uom_id: string, cents: number | null) => unit({ uom_id, highest_volume_price_cents: cents });
  // Each unit goes from 1000 to 900. Only 950 lies above the new price without having been above
  // the old one; 700 is still cheaper and 1200 was dearer before.
  const rows = [volume('bag', 950), volume('box', 700), volume('crate', 1200), volume('piece', null)];
  const op: PriceOp = { kind: 'percent', direction: 'decrease', percent: 10 };
  const review = buildReviewRows(rows, op, { editor: 'catalog', manual: new Map(), excluded: new Set() });
  expect(review.map(({ warnings }) => warnings)).toEqual([['volume_price_above'], [], [], []]);
  // Bag, box and crate count whether they warn or not; the piece has no volume price.
  expect(countReview(review).keep_volume_prices).toBe(3);
});

test('a book’s price that starts from the public one is saved only while that still holds', () => {
  // Without a price of its own the book starts from the public 500, and 10% less makes 450. The
  // cost is null so that the fallback is the only warning.
  const rows = [unit({ current_cents: null, public_cents: 500, cost_cents: null, public_snapshot_token: 'public' })];
  const op: PriceOp = { kind: 'percent', direction: 'decrease', percent: 10 };
  const review = buildReviewRows(rows, op, { editor: 'book', manual: new Map(), excluded: new Set() });
  expect(review[0]?.warnings).toEqual(['used_public_fallback']);
  expect(toSaveChanges(review)).toMatchObject([{ sell_price_cents: 450, expected_public_token: 'public' }]);
});

test('a product without a price yet isn’t free in a price book', () => {
  // A public price of 0 counts as no start, so the percentage fails, while a typed 700 needs no
  // start and goes through.
  const rows = [unit({ current_cents: null, public_cents: 0 })];
  const op: PriceOp = { kind: 'percent', direction: 'decrease', percent: 10 };
  const typed = (manual: ReadonlyMap<string, number>) =>
    buildReviewRows(rows, op, { editor: 'book', manual, excluded: new Set() }).map(({ state }) => state);
  expect([typed(new Map()), typed(new Map([['p:piece', 700]]))]).toEqual([['invalid'], ['changed']]);
});

test('picks up to a thousand products, and never a part of a page', () => {
  const full = addMany([], ids(1000)).selection;
  // toBe asks for the very same array: a pick that changes nothing doesn't make a new selection.
  expect(togglePick(full, 'more')).toBe(full);
  // 999 and two new ones would be 1001, so neither is added. A product that is already picked
  // takes no room, even in a full selection.
  expect(addMany(ids(999), ['a', 'b'])).toMatchObject({ overflow: true });
  expect(addMany(full, ['p1'])).toEqual({ selection: full, overflow: false });
  // The box comes first but gives way to the piece, the default unit of p. Product q has no
  // default unit and keeps the first one found.
  const rows = [
    unit({ uom_id: 'box', is_default_sell: false }),
    unit(),
    unit({ product_id: 'q', is_default_sell: false }),
  ];
  expect(narrowUnits(rows, { kind: 'default_unit' }).map(({ key }) => key)).toEqual(['p:piece', 'q:piece']);
});

test('asks again first for what an answer put off', async () => {
  const asked: string[][] = [];
  const loaded = await loadRows(ids(450), async (page) => {
    asked.push(page);
    // The first answer puts off ten of its 200 products. These go in front of the 250 still
    // waiting, which leaves 260: a request of 200 and one of 60.
    const late = asked.length === 1 ? page.slice(0, 10) : [];
    return { rows: page.slice(late.length).map((product_id) => unit({ product_id })), deferred_product_ids: late };
  });
  expect(asked.map(({ length }) => length)).toEqual([200, 200, 60]);
  expect(asked[1]?.slice(0, 10)).toEqual(ids(10));
  // 190, 200 and 60 rows: nothing is lost and nothing is loaded twice.
  expect('rows' in loaded && loaded.rows.length).toBe(450);
  const { key: _, ...cheap } = unit();
  // With no buying cost for the unit itself, the cost comes from the base unit: 250 times 12 is
  // 3000.
  const read = {
    ...cheap,
    conversion_factor: 12,
    sell_price_cents: 100,
    buy_cost_cents: null,
    product_cost_cents: 250,
  };
  expect(mapPriceUpdateRowToBulkUnit(read).cost_cents).toBe(3000);
});

test('saves in batches that keep a product together, and goes on after one that failed', async () => {
  // Three products with 300, 300 and 100 units. The first fills a batch alone and the other two
  // share one, so no product is split.
  const changes = [300, 300, 100].flatMap((units, product) =>
    Array.from({ length: units }, (_, n) => ({ product_id: `p${product}`, uom_id: `u${n}` })),
  );
  const batches = planBatches(changes);
  expect(batches.map(({ length }) => length)).toEqual([300, 400]);
  const run = await runBatches(batches, async (batch) => {
    // Only the first batch has 300 changes, so it fails and the second still has to be sent. Its
    // 300 changes are what remains to be saved.
    if (batch.length === 300) throw new Error('offline');
    return batch.map((change) => ({ ...change, status: 'saved' as const }));
  });
  expect(run).toMatchObject({ saved: 400, failed: 300 });
  expect(remaining(changes, run.results)).toHaveLength(300);
});

test('what an answer calls failed is never taken for saved', () => {
  const changes = [
    { product_id: 'a', uom_id: 'u' },
    { product_id: 'b', uom_id: 'u' },
  ];
  const statuses = (errors: Parameters<typeof buildFallbackResults>[1]) =>
    buildFallbackResults(changes, errors).map(({ status }) => status);
  // An error with an empty text still marks its unit as failed. One that names no product can't be
  // matched to a unit, so every change counts as failed.
  expect(statuses([{ product_id: 'a', uom_id: 'u', error: '' }])).toEqual(['error', 'saved']);
  expect(statuses([{ error: 'No' }])).toEqual(['error', 'error']);
});

test('an emptied cell takes the book’s price away', () => {
  // Stricter than parseMoneyToCents, which reads "12abc" as 1200: here it is invalid. The last
  // amount is one cent above the largest price.
  expect(['', ' ', '5.', '1 250', '12abc', '21474836.48'].map((text) => parseBookCellState(text, 700).state)).toEqual([
    'clear',
    'clear',
    'set',
    'set',
    'invalid',
    'invalid',
  ]);
  // The piece loses its price of 1000 and the box, which had none, gets 1200.
  const rows = [unit(), unit({ uom_id: 'box', current_cents: null })];
  const texts = new Map([
    ['p:piece', ''],
    ['p:box', '12'],
  ]);
  const changes = buildSingleBookChanges(rows, texts);
  expect(changes.map(({ sell_price_cents }) => sell_price_cents)).toEqual([null, 1200]);
  expect(summarizeSingleBookDrafts(rows, texts)).toMatchObject({ dirty: 2, warningRowCount: 1 });
  // The answers carry a status but no price, so the new prices in the rows can only come from the
  // changes that were sent.
  const results = changes.map(({ product_id, uom_id }) => ({ product_id, uom_id, status: 'saved' as const }));
  expect(applyBookGridSaveResults(rows, changes, results).map(({ current_cents }) => current_cents)).toEqual([
    null,
    1200,
  ]);
});
