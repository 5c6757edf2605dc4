/*
 * Follows units from a person's choice through plan, batches and merged results to a retry, with
 * rows built in memory and no server. `unit` makes a row that is sold, fractional and switched on
 * in store and online, and each case overrides just what it is about. planOne and planAll run
 * planChanges on such rows, after which statuses, batch sizes and outcomes are compared. The last
 * cases cover loading in smaller and smaller chunks, and the choices offered to a person.
 */
import { describe, expect, it } from 'vitest';
import { ApiError } from '../../api/api-error';
import type { CatalogUnitRule } from '../workspace/data';
import { buildRules, capSelection, KEEP_ALL, type UnitRuleTarget, unitNameChoices } from './choices';
import { fetchRulesAdaptive, TOO_MANY_UNITS_MESSAGE } from './load';
import { mergeResults, planRetry, settleUnsentRetries, toPatchBatches } from './outcomes';
import { planChanges } from './plan';

/**
 * With these defaults, switching fractions or a channel off is a real change that nothing blocks.
 * A default of false would turn many of the expected changes into no_change.
 */
const unit = (changes: Partial<CatalogUnitRule> = {}): CatalogUnitRule => ({
  product_id: 'rice',
  uom_id: 'bag',
  uom_name: 'Bag',
  uom_type: 'count',
  is_base: false,
  is_fractional: true,
  pos_enabled: true,
  marketplace_enabled: true,
  min_sell_quantity: null,
  max_sell_quantity: null,
  allow_selling: true,
  has_fractional_stock: false,
  snapshot_token: 'bag:1',
  ...changes,
});

/**
 * Differs from 'Bag' in case and spaces, so the cases built on it also depend on ruleMatches
 * trimming and ignoring case.
 */
const BAGS: UnitRuleTarget = { kind: 'name', value: ' BAG ' };
const WHOLE_ONLY = buildRules(BAGS, { ...KEEP_ALL, fractions: 'off' });
const OFF_IN_STORE = buildRules(BAGS, { ...KEEP_ALL, inStore: 'off' });
/**
 * Gives undefined when no rule matches the row, because the plan is then empty.
 */
const planOne = (row: CatalogUnitRule, rules = WHOLE_ONLY, normalizeStandardLimits = false) =>
  planChanges([row], ['rice'], rules, { normalizeStandardLimits }).rows[0];

describe('the plan', () => {
  // toMatchObject compares just the keys listed, so a case names only the fields it is about.
  // Arrays must still agree in length, which makes `warnings: []` mean none at all.
  it.each<[string, Partial<CatalogUnitRule>, boolean, object]>([
    ['whole already', { is_fractional: false }, false, { status: 'no_change' }],
    ['no limits', {}, false, { status: 'change', patch: { is_fractional: false }, warnings: [] }],
    ['the standard minimum', { min_sell_quantity: 0.25 }, false, { status: 'blocked', canNormalize: true }],
    [
      'the standard minimum, which may become 1',
      { min_sell_quantity: 0.25 },
      true,
      { status: 'change', normalized: true, after: { min_sell_quantity: 1 } },
    ],
    [
      'a minimum of its own',
      { min_sell_quantity: 0.5 },
      true,
      {
        status: 'blocked',
        canNormalize: false,
        blockMessage: 'Whole-only needs whole quantity limits (minimum 0.5, maximum none).',
      },
    ],
    ['a maximum', { min_sell_quantity: 0.25, max_sell_quantity: 10 }, true, { status: 'blocked', canNormalize: false }],
    [
      'half a bag in stock',
      { is_base: true, has_fractional_stock: true },
      false,
      { status: 'change', warnings: [{ code: 'fractional_stock' }] },
    ],
  ])('sells whole only a unit with %s', (_name, row, normalizes, planned) =>
    expect(planOne(unit(row), WHOLE_ONLY, normalizes)).toMatchObject(planned),
  );

  it('turns nothing on that the catalog doesn’t sell, but turns it off', () => {
    // pos_enabled starts off, so that 'on' is a real change and reaches the check for selling. The
    // rule also switches fractions off, and the empty patch shows that the block drops that part
    // too.
    const unsold = { allow_selling: false, pos_enabled: false };
    const on = buildRules({ kind: 'type', value: 'count' }, { fractions: 'off', inStore: 'on', online: 'keep' });
    expect(planOne(unit(unsold), on)).toMatchObject({ status: 'blocked', blockReason: 'unit_not_sold', patch: {} });
    // Here pos_enabled is still true by default, so switching it off is a change although the unit
    // isn't sold.
    expect(planOne(unit({ allow_selling: false }), OFF_IN_STORE)).toMatchObject({ status: 'change' });
  });

  it('holds only units that the rule names, and lets the later of two rules win', () => {
    // The base unit is called 'Bag' as well, so both rules match it. The later one wants
    // pos_enabled on, which it already is, hence no_change. The kilo matches neither rule and is
    // missing from the plan.
    const rules = [...OFF_IN_STORE, ...buildRules({ kind: 'base' }, { ...KEEP_ALL, inStore: 'on' })];
    const rows = [unit(), unit({ uom_id: 'kg', uom_name: 'Kilo' }), unit({ uom_id: 'base', is_base: true })];
    const plan = planChanges(rows, ['rice'], rules);
    expect(plan.rows.map(({ uom_id, status }) => [uom_id, status])).toEqual([
      ['bag', 'change'],
      ['base', 'no_change'],
    ]);
    // KEEP_ALL builds no rule, so no unit is planned.
    expect(planChanges(rows, ['rice'], buildRules(BAGS, KEEP_ALL)).rows).toEqual([]);
  });
});

/**
 * Rows run product by product: with 2 units each, row 5 is unit u1 of product p2.
 */
const many = (products: number, units: number) =>
  Array.from({ length: products * units }, (_, at) =>
    unit({ product_id: `p${Math.floor(at / units)}`, uom_id: `u${at % units}` }),
  );
/**
 * `unit` has pos_enabled on and the name 'Bag', so each row from `many` becomes a change and has
 * to be sent.
 */
const planAll = (rows: CatalogUnitRule[]) =>
  planChanges(rows, [...new Set(rows.map((row) => row.product_id))], OFF_IN_STORE);

// 201 products go over the 200 products of a request, and 501 units of one product are cut at 500
// rows. In the last case two products fill 400 rows; the third would make 600, so it goes whole
// into a second batch.
it.each([
  [201, 1, [200, 1]],
  [1, 501, [500, 1]],
  [3, 200, [400, 200]],
])('sends %i products with %i units each in batches of %j', (products, units, sizes) =>
  expect(toPatchBatches(planAll(many(products, units))).map(({ length }) => length)).toEqual(sizes),
);

it('tells what became of each unit, and what may be tried again', () => {
  const plan = planAll(many(7, 1));
  const answer = (at: number, status: 'updated' | 'conflict' | 'error', code?: string) =>
    ({ product_id: `p${at}`, uom_id: 'u0', status, code }) as const;
  const results = [
    answer(0, 'updated'),
    answer(1, 'conflict', 'STALE'),
    answer(2, 'conflict', 'OTHER'),
    answer(3, 'error', 'SAVE_FAILED'),
  ];
  // maxProducts 5 puts p0 to p4 in the first batch and p5 and p6 in the second. The first answer
  // has nothing for p4, which gives no_result; the second is null, which gives network_error
  // twice.
  const merged = mergeResults(plan, [{ results }, null], { maxProducts: 5 });
  expect(merged.map(({ outcome, retryable }) => [outcome, retryable])).toEqual([
    ['updated', false],
    ['stale', true],
    ['error', false],
    ['error', true],
    ['no_result', true],
    ['network_error', true],
    ['network_error', true],
  ]);

  // Read again: one is as asked by now, one has gone, one has another name, one is sent.
  const fresh = [unit({ product_id: 'p1', uom_id: 'u0', pos_enabled: false })];
  fresh.push(unit({ product_id: 'p4', uom_id: 'u0', uom_name: 'Sack' }), unit({ product_id: 'p5', uom_id: 'u0' }));
  // p0 and p2 drop out here: one was updated, and the other has a conflict code that isn't
  // retryable.
  const retried = merged.filter(({ retryable }) => retryable);
  const retry = planRetry(fresh, retried, OFF_IN_STORE);
  // p3 and p6 both lack a fresh row, but p6 has a load error, which is used before the message for
  // a unit that has gone. p5 isn't settled, because the retry sends it.
  const settled = settleUnsentRetries(retried, retry, fresh, new Map([['p6', TOO_MANY_UNITS_MESSAGE]]));
  expect(toPatchBatches(retry)).toMatchObject([[{ product_id: 'p5', pos_enabled: false }]]);
  expect(settled.map(({ product_id, outcome, message }) => [product_id, outcome, message])).toEqual([
    ['p1', 'unchanged', undefined],
    ['p3', 'error', 'This unit is no longer in the catalog.'],
    ['p4', 'error', 'This unit no longer matches the chosen rules.'],
    ['p6', 'error', TOO_MANY_UNITS_MESSAGE],
  ]);
});

it('asks for fewer products at a time where the server finds their units too many', async () => {
  const asked: number[] = [];
  const ids = Array.from({ length: 8 }, (_, at) => `p${at}`);
  // Plays a server that refuses more than 4 products at a time, and p5 in any company or alone.
  // Status and wording together make isRowCapError recognise the refusal.
  const read = async (chunk: readonly string[]) => {
    asked.push(chunk.length);
    const isTooMuch = chunk.includes('p5') || chunk.length > 4;
    if (isTooMuch) throw new ApiError('Ask for at most 500 unit rows per request.', 400);
    return chunk.map((product_id) => unit({ product_id }));
  };
  // The second p0 is removed before the first request, which therefore asks for 8 products and not
  // 9.
  const { rows, errors } = await fetchRulesAdaptive([...ids, 'p0'], read);
  // 8 is refused and halved. p0 to p3 load as 4; p4 to p7 are refused, and so are p4 and p5 as a
  // pair. p4 then loads alone, p5 is refused alone and noted, and p6 and p7 load as 2.
  expect(asked).toEqual([8, 4, 4, 2, 1, 1, 2]);
  // The first half is awaited before the second starts, so the rows keep the order of the ids.
  expect(rows.map(({ product_id }) => product_id)).toEqual(ids.filter((id) => id !== 'p5'));
  expect([...errors]).toEqual([['p5', TOO_MANY_UNITS_MESSAGE]]);
  // A 403 isn't a row cap, so the load rejects with it and doesn't split the chunk.
  const refused = () => Promise.reject(new ApiError('No.', 403));
  await expect(fetchRulesAdaptive(ids, refused)).rejects.toMatchObject({ statusCode: 403 });
});

it('offers a name once, and keeps as many products as a review holds', () => {
  const names = ['bag ', 'Bag', null, 'Box', ' '].map((uom_name) => unit({ uom_name }));
  // 'bag ' is met first, so its trimmed spelling stands for 'Bag' too. Null and blank names offer
  // nothing.
  expect(unitNameChoices(names)).toEqual(['bag', 'Box']);
  expect(capSelection(['a', 'b', 'a', 'c'], 2)).toEqual({ kept: ['a', 'b'], leftOut: 1 });
});
