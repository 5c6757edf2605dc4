import { latestResults, type PriceSaveResult, type UnitKey } from './batches';
import { classifyMoneyCell, MAX_PRICE_CENTS, type MoneyCellState, parseMoneyToCents } from './money-cells';
import { type PriceReviewRow, toSaveChanges } from './review';
import { type BulkUnitRow, rowKey } from './rows';

// What a session sends, and what its rows say afterwards.

/** A unit with what it is bought for itself, where only the catalog's prices are edited. */
export interface PriceRow extends BulkUnitRow {
  own_cost_cents?: number | null;
}

/** What a change doesn't name stays as it is. */
export interface PriceChange extends UnitKey {
  sell_price_cents?: number | null;
  buy_cost_cents?: number;
  expected_token?: string;
  expected_public_token?: string;
}

/** A blank cell leaves its value alone, and no price is larger than the books hold. */
export function moneyCell(text: string, savedCents?: number | null): { state: MoneyCellState; cents: number | null } {
  const state = classifyMoneyCell(text, savedCents);
  const cents = state === 'dirty' ? parseMoneyToCents(text) : null;
  return cents !== null && cents > MAX_PRICE_CENTS ? { state: 'invalid', cents: null } : { state, cents };
}

export interface BuyCostChange {
  row: PriceRow;
  originalBuyCostCents: number | null;
  proposedBuyCostCents: number;
  excluded: boolean;
}

export const buyCostChanges = (
  rows: readonly PriceRow[],
  texts: ReadonlyMap<string, string>,
  excluded: ReadonlySet<string>,
): BuyCostChange[] =>
  rows.flatMap((row) => {
    const originalBuyCostCents = row.own_cost_cents ?? null;
    const { cents } = moneyCell(texts.get(row.key) ?? '', originalBuyCostCents);
    return cents === null
      ? []
      : [{ row, originalBuyCostCents, proposedBuyCostCents: cents, excluded: excluded.has(row.key) }];
  });

const withToken = (token: string | undefined) => (token ? { expected_token: token } : {});

/** One change for each unit, whether its price, its cost or both are new. */
export function catalogChanges(review: readonly PriceReviewRow[], costs: readonly BuyCostChange[]): PriceChange[] {
  const changes = new Map<string, PriceChange>(
    toSaveChanges(review).map(({ product_id, uom_id, sell_price_cents, expected_token }) => [
      rowKey({ product_id, uom_id }),
      { product_id, uom_id, sell_price_cents, ...withToken(expected_token) },
    ]),
  );
  for (const { row, proposedBuyCostCents, excluded } of costs) {
    if (excluded) continue;
    const { product_id, uom_id, snapshot_token } = row;
    const change = changes.get(row.key) ?? { product_id, uom_id, ...withToken(snapshot_token) };
    changes.set(row.key, { ...change, buy_cost_cents: proposedBuyCostCents });
  }
  return [...changes.values()];
}

/** The rows after a save: those that were read again as they came, the others by what became of their change. */
export function applySaveResults<Row extends PriceRow>(
  rows: readonly Row[],
  changes: readonly PriceChange[],
  results: readonly PriceSaveResult[],
  { reloaded = [], isPublicPrice = false }: { reloaded?: readonly Row[]; isPublicPrice?: boolean } = {},
): Row[] {
  const fresh = new Map(reloaded.map((row) => [row.key, row]));
  const sent = new Map(changes.map((change) => [rowKey(change), change]));
  const answers = latestResults(results);
  const costs = new Map(
    results.flatMap(({ product_id, unit_costs = [] }) =>
      unit_costs.map(({ uom_id, cents }) => [rowKey({ product_id, uom_id }), cents]),
    ),
  );
  const costed = (row: Row): Row => {
    const cents = costs.get(row.key) ?? null;
    return cents === null ? row : { ...row, cost_cents: cents, own_cost_cents: cents };
  };
  return rows.map((row) => {
    const [replacement, change, answer] = [fresh.get(row.key), sent.get(row.key), answers.get(row.key)];
    // It may have been saved by a call whose answer got lost. From the new price a rise would be worked out once more.
    if (answer?.status === 'error') return row;
    if (replacement) return replacement;
    if (!answer || !change) return costed(row);
    const { current_cents = row.current_cents, snapshot_token } = answer;
    const priced = (cents: number | null) => ({ current_cents: cents, ...(isPublicPrice && { public_cents: cents }) });
    if (answer.status === 'conflict') {
      return { ...row, ...priced(current_cents), snapshot_token: snapshot_token ?? row.snapshot_token };
    }
    const { sell_price_cents: price = current_cents, buy_cost_cents: cost } = change;
    return costed({ ...row, ...priced(price), ...(cost !== undefined && { cost_cents: cost, own_cost_cents: cost }) });
  });
}
