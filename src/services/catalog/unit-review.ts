import { ApiError } from '@/lib/api/api-error';
import { capSelection, SESSION_PRODUCT_CAP } from '@/lib/catalog/unit-review/choices';
import { fetchRulesAdaptive, type LoadedRules } from '@/lib/catalog/unit-review/load';
import {
  mergeResults,
  overlayOutcomes,
  planRetry,
  settleUnsentRetries,
  toPatchBatches,
  type UnitBatchResult,
  type UnitOutcomeRow,
} from '@/lib/catalog/unit-review/outcomes';
import type { PlanOptions, UnitRule, UnitRulePlan } from '@/lib/catalog/unit-review/plan';
import type { CatalogUnitRule } from '@/lib/catalog/workspace/data';
import { listCatalogProducts } from './business-api-service/catalog-products';
import { getCatalogUnitRules, patchCatalogUnitRules } from './business-api-service/product-units';
import { isForbiddenError } from './workspace/unit-switches';

// Switches of many units of one catalog, read, changed and tried once more.

const PRODUCTS_PER_PAGE = 100;

export interface CatalogAt {
  merchantId: string;
  catalogId: string;
}

export interface UnitsUnderReview extends LoadedRules {
  productIds: string[];
  /** Products that one review has no room for. */
  leftOut: number;
}

const readRules =
  ({ merchantId, catalogId }: CatalogAt) =>
  async (ids: readonly string[]): Promise<CatalogUnitRule[]> =>
    (await getCatalogUnitRules(merchantId, catalogId, ids)).rows;

/** The first products of the catalog, as many as a review holds. */
async function firstProducts({ merchantId, catalogId }: CatalogAt): Promise<{ kept: string[]; leftOut: number }> {
  const ids = new Set<string>();
  for (let offset = 0; offset < SESSION_PRODUCT_CAP; offset += PRODUCTS_PER_PAGE) {
    const page = await listCatalogProducts(merchantId, catalogId, { limit: PRODUCTS_PER_PAGE, offset });
    for (const { id } of page.products) ids.add(id);
    if (page.products.length === 0 || offset + PRODUCTS_PER_PAGE >= page.total) break;
    if (offset + PRODUCTS_PER_PAGE >= SESSION_PRODUCT_CAP) return { kept: [...ids], leftOut: page.total - ids.size };
  }
  return { kept: [...ids], leftOut: 0 };
}

/** Without chosen products the whole catalog is looked at. */
export async function loadUnitsUnderReview(at: CatalogAt, chosen: readonly string[] | null): Promise<UnitsUnderReview> {
  const { kept, leftOut } = chosen ? capSelection(chosen) : await firstProducts(at);
  return { productIds: kept, leftOut, ...(await fetchRulesAdaptive(kept, readRules(at))) };
}

export interface AppliedUnits {
  outcomes: UnitOutcomeRow[];
  /** The server let this person change nothing. */
  isForbidden: boolean;
}

/** One batch after the other. One that is refused leaves the others as they are; without an answer no more are sent. */
export async function applyUnitPlan(
  { merchantId, catalogId }: CatalogAt,
  plan: UnitRulePlan,
  onProgress: (done: number, total: number) => void = () => {},
): Promise<AppliedUnits> {
  const results: UnitBatchResult[] = [];
  let isForbidden = false;
  let isSilent = false;
  let done = 0;
  for (const batch of toPatchBatches(plan)) {
    if (isSilent) {
      results.push(null);
      continue;
    }
    onProgress(done, plan.summary.change);
    const answer = await patchCatalogUnitRules(merchantId, catalogId, batch).catch((error) => {
      console.warn('[UnitReview] A batch was not saved', error);
      isForbidden ||= isForbiddenError(error);
      isSilent = error instanceof ApiError && error.statusCode === undefined;
      return null;
    });
    results.push(answer);
    done += batch.length;
  }
  return { outcomes: mergeResults(plan, results), isForbidden };
}

/** Reads the units that may still be changed, and sends again what the rules ask of them now. */
export async function retryUnits(
  at: CatalogAt,
  previous: readonly UnitOutcomeRow[],
  rules: readonly UnitRule[],
  options: PlanOptions,
): Promise<AppliedUnits> {
  const retried = previous.filter(({ retryable }) => retryable);
  const fresh = await fetchRulesAdaptive(
    retried.map(({ product_id }) => product_id),
    readRules(at),
  );
  const plan = planRetry(fresh.rows, retried, rules, options);
  const settled = settleUnsentRetries(retried, plan, fresh.rows, fresh.errors);
  const { outcomes, isForbidden } = await applyUnitPlan(at, plan);
  return { outcomes: overlayOutcomes(previous, [...settled, ...outcomes]), isForbidden };
}
