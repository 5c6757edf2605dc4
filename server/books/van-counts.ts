/*
 * Records a sales rep's count of goods and cash as a settlement row, with one line for each
 * product counted. `recordVanCount` works out the expected cash and stock as of the cut-off,
 * stores them beside the counted figures with the difference, and leaves the row pending review.
 * The expected figures come from the store's present state, with whatever happened after the
 * cut-off left out. A repeat under the same id overwrites the row and its lines.
 */
import { sellerCashCents } from '../../src/lib/cash-up/summary';
import type { Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { moneyOf, standingOf } from './cash-ups';
import { balanceAt, roundQuantity } from './stock';

export interface VanCount {
  id: string;
  storeId: string;
  locationId: string;
  repUserId: string;
  /** The moment at which goods and cash were counted. */
  cutoff: string;
  cashCountedCents: number;
  counted: ReadonlyMap<string, number>;
  notes: string | null;
}

export const isClosedCount = (count: Row): boolean => ['confirmed', 'superseded'].includes(String(count.status));

/** A rep's weekly count waits for its review. One that comes again under its id takes the place of the earlier figures. */
export function recordVanCount(write: Writer, store: Store, count: VanCount): Row {
  const { id, storeId, cutoff } = count;
  const cashExpected = cashUpTo(store, count);
  // The spread sits between the two date fields on purpose: a first count gets `period_start` from
  // its cut-off, while a repeat keeps the start already stored. Everything after the spread
  // replaces the stored value, so a returned count goes back to pending.
  const row = write.put('van_settlements', {
    period_start: cutoff,
    ...store.get('van_settlements', id),
    id,
    store_id: storeId,
    location_id: count.locationId,
    rep_user_id: count.repUserId,
    mode: 'keep',
    status: 'pending_review',
    period_end: cutoff,
    count_cutoff: cutoff,
    cash_expected_cents: cashExpected,
    cash_counted_cents: count.cashCountedCents,
    cash_variance_cents: count.cashCountedCents - cashExpected,
    notes: count.notes,
    return_reason: null,
    returned_at: null,
  });
  // Products that the repeat no longer names would otherwise keep their old lines. They get
  // `deleted_at`, which `linesOfCount` filters out; a product that is counted again later gets
  // null there.
  const earlier = linesOfCount(store, storeId, id).filter((line) => !count.counted.has(String(line.product_id)));
  for (const line of earlier) write.put('van_settlement_lines', { ...line, deleted_at: store.now().toISOString() });
  for (const [productId, counted] of count.counted) {
    const expected = stockAt(store, count, productId);
    write.put('van_settlement_lines', {
      id: `${id}:${productId}`,
      settlement_id: id,
      store_id: storeId,
      product_id: productId,
      expected,
      counted,
      variance: roundQuantity(counted - expected),
      deleted_at: null,
    });
  }
  return row;
}

export const linesOfCount = (store: Store, storeId: string, countId: string): Row[] =>
  store.ofOutlet('van_settlement_lines', storeId).filter((line) => line.settlement_id === countId && !line.deleted_at);

/**
 * Strictly after: a movement stamped exactly at the cut-off belongs to the count.
 */
const isAfter = (time: unknown, cutoff: string) => Date.parse(String(time)) > Date.parse(cutoff);

/** What lay in the van at the cut-off, as far as the server has heard. */
function stockAt(store: Store, { storeId, locationId, cutoff }: VanCount, productId: string): number {
  // Works backwards from today's balance. With 10 units now and a sale of 3 after the cut-off (a
  // change of -3), the van held 10 - (-3) = 13.
  const later = store
    .ofOutlet('inventory_adjustments', storeId)
    .filter((row) => row.location_id === locationId && row.product_id === productId && isAfter(row.created_at, cutoff))
    .reduce((total, row) => total + Number(row.quantity_change), 0);
  return roundQuantity(balanceAt(store, storeId, productId, locationId) - later);
}

/**
 * The window excludes `since` and includes the cut-off, so cash at a boundary isn't taken into two
 * adjoining windows.
 */
function cashUpTo(store: Store, { storeId, repUserId, cutoff }: VanCount): number {
  const money = moneyOf(store, storeId);
  const { since } = standingOf(store, storeId, repUserId, money);
  return sellerCashCents(money, repUserId, (at) => isAfter(at, since) && !isAfter(at, cutoff));
}
