/*
 * Finds what keeps an old price or cost when a unit's price changes, and which price books go on
 * with their own amounts. pricesAfter and booksBeside look at a finished save, matching changes,
 * results and rows by rowKey, while stayingUnder previews a single reviewed row. Rows are
 * converted by pricedUnit into the shape that whatStays takes.
 */
import { type ChangedUnits, type KeptPrice, type PricedUnit, whatStays } from '@/lib/catalog/what-stays';
import { groupBy } from '@/lib/values/group-by';
import { latestResults, type PriceSaveResult } from './batches';
import type { PriceReviewRow } from './review';
import { rowKey } from './rows';
import type { PriceChange, PriceRow } from './saving';

/** What of one product keeps an old price or cost. */
export interface KeptOfProduct {
  productId: string;
  name: string;
  kept: readonly KeptPrice[];
}

/**
 * Only a unit's last result counts. An unchanged answer is as good as a saved one, and a unit
 * without an answer is not saved.
 */
function savedIn(results: readonly PriceSaveResult[]): (key: string) => boolean {
  const answers = latestResults(results);
  return (key) => ['saved', 'unchanged'].includes(answers.get(key)?.status ?? '');
}

/** After a save, by product. Units that somebody left out, or that failed, are known to be old. */
export function pricesAfter(
  rows: readonly PriceRow[],
  { changes, results }: { changes: readonly PriceChange[]; results: readonly PriceSaveResult[] },
  excluded: ReadonlySet<string>,
): { productId: string; units: PricedUnit[]; changed: ChangedUnits }[] {
  const isSaved = savedIn(results);
  const sent = new Map(changes.map((change) => [rowKey(change), change]));
  const touched = new Set(changes.filter((change) => isSaved(rowKey(change))).map(({ product_id }) => product_id));
  // Only products with at least one saved change matter. If unit A was saved, B failed and C was
  // never sent or excluded, A and C go on: C may still hold an old price, while B is already known
  // to.
  const known = rows.filter(({ product_id, key }) => {
    return touched.has(product_id) && !excluded.has(key) && (!sent.has(key) || isSaved(key));
  });
  return [...groupBy(known, ({ product_id }) => product_id)].map(([productId, units]) => {
    // Compares with undefined because null is a value that was sent; a field that was left out
    // didn't change.
    const changed = (field: 'sell_price_cents' | 'buy_cost_cents') =>
      new Set(units.filter(({ key }) => sent.get(key)?.[field] !== undefined).map(({ uom_id }) => uom_id));
    return {
      productId,
      units: units.map(pricedUnit),
      changed: { prices: changed('sell_price_cents'), costs: changed('buy_cost_cents') },
    };
  });
}

/** The price books that go on with their own amounts for units whose price was saved. */
export function booksBeside(
  rows: readonly PriceRow[],
  { changes, results }: { changes: readonly PriceChange[]; results: readonly PriceSaveResult[] },
): { id: string; name: string }[] {
  const isSaved = savedIn(results);
  const priced = new Set(changes.filter((change) => change.sell_price_cents !== undefined).map(rowKey));
  const books = rows.flatMap(({ key, price_books = [] }) => (priced.has(key) && isSaved(key) ? price_books : []));
  // Several units can share a book, so the map keeps one entry for each id.
  return [...new Map(books.map((book) => [book.id, book])).values()];
}

const NONE: ReadonlySet<string> = new Set();

/** Before a save: what of the unit itself stays under its new price. */
export function stayingUnder({ row, state, proposed_cents }: PriceReviewRow): KeptPrice[] {
  if (state !== 'changed') return [];
  // Sets the proposed price before converting, so that the catalogCents of each outlet price
  // carries it too.
  const repriced = pricedUnit({ ...row, current_cents: proposed_cents });
  return whatStays([repriced], { prices: new Set([row.uom_id]), costs: NONE });
}

/**
 * Each outlet price repeats the unit's own price as catalogCents, so the two can be compared
 * without the row. Rows without tiers or outlet prices leave those fields undefined.
 */
const pricedUnit = (row: PriceRow): PricedUnit => ({
  uomId: row.uom_id,
  name: row.unit_label,
  factor: row.conversion_factor,
  priceCents: row.current_cents,
  costCents: row.own_cost_cents,
  volumePrices: row.volume_prices?.map((tier) => ({
    minQuantity: tier.min_quantity,
    maxQuantity: tier.max_quantity,
    unitPriceCents: tier.unit_price_cents,
    channel: tier.channel,
  })),
  outletPrices: row.outlet_prices?.map((price) => ({
    storeId: price.store_id,
    storeName: price.store_name,
    cents: price.sell_price_cents,
    catalogCents: row.current_cents,
  })),
});
