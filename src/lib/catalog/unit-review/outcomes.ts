/*
 * Turns a plan into request batches, joins the answers back to the planned units, and works out
 * which units a retry sends and which it settles unsent. mergeResults builds the batches again
 * with toPatchBatches and pairs each with the answer at its index, so it needs the same plan and
 * limits that the requests were made from. After a fresh read, planRetry plans the retryable
 * units, settleUnsentRetries closes those that won't be sent, and overlayOutcomes lays later rows
 * over earlier ones.
 */
import { groupBy } from '../../values/group-by';
import type { CatalogUnitRule, UnitRuleChange, UnitRuleResult } from '../workspace/data';
import { type PlanOptions, planChanges, type UnitKey, type UnitRule, type UnitRulePlan, unitKeyOf } from './plan';

// How a plan travels to the server, and what became of each unit.

const MAX_PRODUCTS_PER_REQUEST = 200;
const MAX_ROWS_PER_REQUEST = 500;
export const UNIT_GONE_MESSAGE = 'This unit is no longer in the catalog.';

export interface BatchLimits {
  maxProducts?: number;
  maxRows?: number;
}

/**
 * The last slice may be shorter, and an empty list gives no slices. The size must be above 0.
 */
export const chunk = <Item>(list: readonly Item[], size: number): Item[][] =>
  Array.from({ length: Math.ceil(list.length / size) }, (_, at) => list.slice(at * size, (at + 1) * size));

/** A product's units travel together, unless it alone has more than a request may hold. */
export function toPatchBatches(
  plan: UnitRulePlan,
  { maxProducts = MAX_PRODUCTS_PER_REQUEST, maxRows = MAX_ROWS_PER_REQUEST }: BatchLimits = {},
): UnitRuleChange[][] {
  // Blocked and unchanged rows drop out here. The token read with the unit goes along as
  // expected_token, and a switch missing from the patch is one that doesn't change.
  const items = plan.rows.flatMap((row): UnitRuleChange[] =>
    row.status === 'change'
      ? [
          {
            product_id: row.product_id,
            uom_id: row.uom_id,
            expected_token: row.snapshot_token,
            ...row.patch,
            normalize_standard_limits: row.normalized,
          },
        ]
      : [],
  );
  const batches: UnitRuleChange[][] = [];
  // Counts slices in the open batch as products. A product gives more than one slice only when it
  // has over maxRows units.
  let slices = 0;
  for (const units of groupBy(items, ({ product_id }) => product_id).values()) {
    for (const slice of chunk(units, maxRows)) {
      const open = batches.at(-1);
      // Looks at the last batch alone, so order holds and earlier gaps stay unfilled. With 10 rows
      // allowed, products of 4, 4 and 5 units make a batch of 8, then a new one, as 13 would be
      // too many.
      if (open && slices < maxProducts && open.length + slice.length <= maxRows) {
        open.push(...slice);
        slices += 1;
      } else {
        batches.push(slice);
        slices = 1;
      }
    }
  }
  return batches;
}

/** What came back for a batch; null when the request failed. */
export type UnitBatchResult = { results: readonly UnitRuleResult[] } | null;

const OUTCOMES = ['updated', 'unchanged', 'stale', 'limit_conflict', 'error', 'network_error', 'no_result'] as const;
export type UnitOutcome = (typeof OUTCOMES)[number];

export interface UnitOutcomeRow extends UnitKey {
  product_name: string;
  uom_name: string | null;
  outcome: UnitOutcome;
  /** Another try may succeed. */
  retryable: boolean;
  code?: string;
  message?: string;
  snapshot_token?: string;
}

/**
 * A null or absent batch is a failed request, while an answered batch without this unit is
 * no_result. A conflict with a code not named here ends as 'error'.
 */
function outcomeOf(batch: UnitBatchResult | undefined, result: UnitRuleResult | undefined): UnitOutcome {
  if (!batch) return 'network_error';
  if (!result) return 'no_result';
  const { status, code } = result;
  if (status === 'updated' || status === 'unchanged') return status;
  if (status === 'conflict' && code === 'STALE') return 'stale';
  return status === 'conflict' && code === 'LIMIT_CONFLICT' ? 'limit_conflict' : 'error';
}

/**
 * A plain 'error' isn't listed, because it may be tried again only with the code SAVE_FAILED,
 * which mergeResults checks.
 */
const RETRYABLE: readonly UnitOutcome[] = ['network_error', 'no_result', 'stale'];

/** The results stand in the order of the plan's batches. */
export function mergeResults(
  plan: UnitRulePlan,
  batchResults: readonly UnitBatchResult[],
  limits?: BatchLimits,
): UnitOutcomeRow[] {
  // The batches carry ids but no names, so the names come from the plan.
  const planned = new Map(plan.rows.map((row) => [unitKeyOf(row), row]));
  return toPatchBatches(plan, limits).flatMap((batch, at) => {
    const answer = batchResults[at];
    // Without an answer this is an empty map, so each unit of a failed batch still gets its row.
    const results = new Map(answer?.results.map((result) => [unitKeyOf(result), result]));
    return batch.map(({ product_id, uom_id }) => {
      const key = unitKeyOf({ product_id, uom_id });
      const result = results.get(key);
      const outcome = outcomeOf(answer, result);
      const { product_name = '', uom_name = null } = planned.get(key) ?? {};
      return {
        ...{ product_id, uom_id, product_name, uom_name, outcome },
        retryable: RETRYABLE.includes(outcome) || (outcome === 'error' && result?.code === 'SAVE_FAILED'),
        ...(result?.code && { code: result.code }),
        ...(result?.message && { message: result.message }),
        ...(result?.snapshot_token && { snapshot_token: result.snapshot_token }),
      };
    });
  });
}

/**
 * Outcomes that didn't occur are listed too, with a count of 0.
 */
export const countOutcomes = (rows: readonly UnitOutcomeRow[]) =>
  OUTCOMES.map((outcome) => ({ outcome, count: rows.filter((row) => row.outcome === outcome).length }));

/** The same rules once more, on units read anew, for those alone that another try may help. */
export const planRetry = (
  rows: readonly CatalogUnitRule[],
  retried: readonly UnitKey[],
  rules: readonly UnitRule[],
  options: PlanOptions = {},
): UnitRulePlan =>
  planChanges(
    rows,
    retried.map(({ product_id }) => product_id),
    rules,
    { ...options, onlyRows: retried },
  );

/** What became of the units that a retry doesn't send. None of them is tried again. */
export function settleUnsentRetries(
  retried: readonly UnitOutcomeRow[],
  plan: UnitRulePlan,
  freshRows: readonly UnitKey[],
  loadErrors: ReadonlyMap<string, string>,
): UnitOutcomeRow[] {
  const planned = new Map(plan.rows.map((row) => [unitKeyOf(row), row]));
  const fresh = new Set(freshRows.map(unitKeyOf));
  // Null means that the retry sends the unit, so its new outcome comes from mergeResults instead.
  const settle = (row: UnitOutcomeRow): Pick<UnitOutcomeRow, 'outcome' | 'message'> | null => {
    const now = planned.get(unitKeyOf(row));
    if (now?.status === 'change') return null;
    if (now?.status === 'no_change') return { outcome: 'unchanged' };
    if (now) return { outcome: now.blockReason === 'limits' ? 'limit_conflict' : 'error', message: now.blockMessage };
    // The load error goes first: a product whose units couldn't be loaded has no fresh rows, and
    // its units would otherwise be reported as gone.
    const message =
      loadErrors.get(row.product_id) ??
      (fresh.has(unitKeyOf(row)) ? 'This unit no longer matches the chosen rules.' : UNIT_GONE_MESSAGE);
    return { outcome: 'error', message };
  };
  return retried.flatMap((row) => {
    const settled = settle(row);
    const { product_id, uom_id, product_name, uom_name } = row;
    return settled ? [{ product_id, uom_id, product_name, uom_name, retryable: false, ...settled }] : [];
  });
}

/** A later outcome takes the place of the earlier one. */
export function overlayOutcomes(
  previous: readonly UnitOutcomeRow[],
  next: readonly UnitOutcomeRow[],
): UnitOutcomeRow[] {
  // Setting a key that a Map already holds keeps its position, so a retried unit stays where it
  // was in the list; a unit not seen before goes to the end.
  const rows = new Map(previous.map((row) => [unitKeyOf(row), row]));
  for (const row of next) rows.set(unitKeyOf(row), row);
  return [...rows.values()];
}

/**
 * 'error' and 'limit_conflict' have no entry, so that describeOutcome can prefer the message that
 * came with them.
 */
const WORDS: Partial<Record<UnitOutcome, string>> = {
  updated: 'Updated',
  unchanged: 'Already up to date',
  stale: 'Changed elsewhere since it was loaded',
  network_error: 'Request failed (network)',
  no_result: 'No result returned',
};

export function describeOutcome({ outcome, message, code }: Pick<UnitOutcomeRow, 'outcome' | 'message' | 'code'>) {
  if (outcome === 'limit_conflict') return message || 'Quantity limits do not allow this change';
  return WORDS[outcome] ?? (message || code || 'Could not be saved');
}
