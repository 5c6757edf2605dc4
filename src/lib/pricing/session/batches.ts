import { REQUEST_MAX_PRODUCTS, REQUEST_MAX_ROWS } from './money-cells';
import { rowKey } from './rows';

// Changed prices are saved some at a time; each unit has its own answer.

export interface UnitKey {
  product_id: string;
  uom_id: string;
}

export interface PriceSaveResult extends UnitKey {
  status: 'saved' | 'unchanged' | 'conflict' | 'error';
  error?: string;
  /** What the server has now. */
  current_cents?: number | null;
  snapshot_token?: string;
  /** After a new cost, what each of the product's units is bought for: others may have followed. */
  unit_costs?: readonly { uom_id: string; cents: number | null }[];
}

export interface StatusCounts {
  saved: number;
  unchanged: number;
  conflicts: number;
  failed: number;
}

export interface BatchProgress extends StatusCounts {
  batchesDone: number;
  batchesTotal: number;
}

const COUNTED = { saved: 'saved', unchanged: 'unchanged', conflict: 'conflicts', error: 'failed' } as const;

/** A product is never split, however many units it has. */
export function planBatches<Change extends UnitKey>(changes: readonly Change[]): Change[][] {
  const byProduct = new Map<string, Change[]>();
  for (const change of changes) {
    const group = byProduct.get(change.product_id);
    if (group) group.push(change);
    else byProduct.set(change.product_id, [change]);
  }
  const batches: Change[][] = [];
  let products = 0;
  for (const group of byProduct.values()) {
    const last = batches.at(-1);
    if (last && products < REQUEST_MAX_PRODUCTS && last.length + group.length <= REQUEST_MAX_ROWS) {
      last.push(...group);
      products += 1;
    } else {
      batches.push([...group]);
      products = 1;
    }
  }
  return batches;
}

export function countResultStatuses(results: readonly PriceSaveResult[], skip?: ReadonlySet<string>): StatusCounts {
  const counts = { saved: 0, unchanged: 0, conflicts: 0, failed: 0 };
  for (const result of results) {
    const counted = COUNTED[result.status];
    if (counted && !skip?.has(rowKey(result))) counts[counted] += 1;
  }
  return counts;
}

/** Sends the batches one after another. One that fails as a whole doesn't stop the others. */
export async function runBatches<Change extends UnitKey>(
  batches: readonly (readonly Change[])[],
  send: (changes: Change[]) => Promise<PriceSaveResult[]>,
  onProgress?: (progress: BatchProgress) => void,
): Promise<StatusCounts & { results: PriceSaveResult[] }> {
  const results: PriceSaveResult[] = [];
  for (const [index, batch] of batches.entries()) {
    try {
      results.push(...(await send([...batch])));
    } catch (failure) {
      const error = failure instanceof Error ? failure.message : String(failure);
      results.push(...batch.map(({ product_id, uom_id }) => ({ product_id, uom_id, status: 'error' as const, error })));
    }
    onProgress?.({ batchesDone: index + 1, batchesTotal: batches.length, ...countResultStatuses(results) });
  }
  return { results, ...countResultStatuses(results) };
}

export const latestResults = (results: readonly PriceSaveResult[]): Map<string, PriceSaveResult> =>
  new Map(results.map((result) => [rowKey(result), result]));

/** What is to be sent again. */
export function remaining<Change extends UnitKey>(
  changes: readonly Change[],
  results: readonly PriceSaveResult[],
): Change[] {
  const latest = latestResults(results);
  return changes.filter((change) => ['error', 'conflict'].includes(latest.get(rowKey(change))?.status ?? ''));
}

const SAVE_FAILED = 'This price was not saved.';

/** The results of an answer that lists only what failed. An error that names no unit is everybody's. */
export function buildFallbackResults<Change extends UnitKey>(
  changes: readonly Change[],
  rowErrors: readonly (Partial<UnitKey> & { error?: string | null })[],
): PriceSaveResult[] {
  const whole = rowErrors.find(({ product_id, uom_id }) => !product_id || !uom_id);
  const errors = new Map(
    rowErrors.flatMap(({ product_id, uom_id, error }) =>
      product_id && uom_id ? [[rowKey({ product_id, uom_id }), error || SAVE_FAILED] as const] : [],
    ),
  );
  return changes.map(({ product_id, uom_id }) => {
    const error = errors.get(rowKey({ product_id, uom_id })) ?? (whole && (whole.error || SAVE_FAILED));
    return error ? { product_id, uom_id, status: 'error', error } : { product_id, uom_id, status: 'saved' };
  });
}

/** Each once: a thousand units mostly fail for one reason. */
export const failureReasons = (results: readonly PriceSaveResult[]): string[] => [
  ...new Set([...latestResults(results).values()].flatMap(({ status, error }) => (status === 'error' && error) || [])),
];
