import { countingSince, readCashUpRow } from '../../../src/lib/cash-up/summary';
import { resolveStoreTimezone } from '../../../src/lib/dates/store-timezone';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { cashHeldAt, countsOf, recordCashUp, type SentBy } from '../money/cash-ups';
import { balanceAt, moveStock, roundQuantity } from '../stock/stock';
import { goodsCutoffOf } from './late-arrivals';

export interface VanCount {
  id: string;
  storeId: string;
  locationId: string;
  repUserId: string;
  /** The van was taken from the rep, whose phone may not have heard of that. */
  isVanLost?: boolean;
  /** The moment at which goods and cash were counted, as the phone has it. The rep's cash goes by that too. */
  cutoff: string;
  /** The same on the server's clock, by which goods are told that moved before. */
  queuedAt?: string;
  cashCountedCents: number;
  counted: ReadonlyMap<string, number>;
  notes: string | null;
}

export const isClosedCount = (count: Row): boolean => ['confirmed', 'superseded'].includes(String(count.status));

const isAfter = (time: unknown, cutoff: string) => Date.parse(String(time)) > Date.parse(cutoff);

const countsOfVan = (store: Store, locationId: string): Row[] =>
  store.having('van_settlements', 'location_id', locationId).filter((count) => !count.deleted_at);

/** The confirmed count from `cutoff` or later, if any: a count as of `cutoff` comes too late then, and moves nothing. */
const closingSince = (store: Store, locationId: string, cutoff: string): Row | undefined =>
  countsOfVan(store, locationId).find(
    (count) => count.status === 'confirmed' && !isAfter(cutoff, String(count.count_cutoff)),
  );

/** The newest count or settlement that holds. */
export const lastCountOf = (store: Store, locationId: string): Row | undefined =>
  countsOfVan(store, locationId)
    .filter((count) => count.status === 'confirmed')
    .sort((a, b) => String(b.count_cutoff).localeCompare(String(a.count_cutoff)))[0];

/**
 * A rep's weekly count waits for its review. One that comes again under its id takes the place of the earlier figures. One
 * that came too late, or of a van that is somebody else's by now, is kept as closed and moves nothing.
 */
export function recordVanCount(write: Writer, store: Store, count: VanCount): Row {
  const { id, storeId, locationId, cutoff } = count;
  const closing = closingSince(store, locationId, cutoff);
  const isClosed = closing !== undefined || count.isVanLost === true;
  const row = write.put('van_settlements', {
    period_start: cutoff,
    ...store.get('van_settlements', id),
    id,
    store_id: storeId,
    location_id: locationId,
    rep_user_id: count.repUserId,
    mode: 'keep',
    status: isClosed ? 'superseded' : 'pending_review',
    period_end: cutoff,
    count_cutoff: cutoff,
    queued_at: count.queuedAt ?? null,
    cash_counted_cents: count.cashCountedCents,
    notes: count.notes,
    return_reason: null,
    returned_at: null,
    superseded_at: isClosed ? store.now().toISOString() : null,
    superseded_by: closing?.id ?? null,
  });
  const earlier = linesOfCount(store, row).filter((line) => !count.counted.has(String(line.product_id)));
  for (const line of earlier) write.put('van_settlement_lines', { ...line, deleted_at: store.now().toISOString() });
  if (!isClosed) supersedeOpenCounts(write, store, row);
  return writeFigures(write, row, figuresOf(store, row, count.counted));
}

export const linesOfCount = (store: Store, count: Row): Row[] =>
  store.having('van_settlement_lines', 'settlement_id', String(count.id)).filter((line) => !line.deleted_at);

export interface VanFigures {
  cashExpectedCents: number;
  lines: { productId: string; expected: number; counted: number }[];
}

/** What a count found, beside what there should have been as far as the server has heard by now. */
export function figuresOf(store: Store, count: Row, counted = countedOf(store, count)): VanFigures {
  const [storeId, locationId] = [String(count.store_id), String(count.location_id)];
  const cutoff = goodsCutoffOf(count);
  return {
    cashExpectedCents: cashHeldAt(store, storeId, String(count.rep_user_id), String(count.count_cutoff)),
    lines: [...counted].map(([productId, quantity]) => ({
      productId,
      expected: stockAt(store, { storeId, locationId, cutoff }, productId),
      counted: quantity,
    })),
  };
}

const countedOf = (store: Store, count: Row): ReadonlyMap<string, number> =>
  new Map(linesOfCount(store, count).map((line) => [String(line.product_id), Number(line.counted)]));

export function writeFigures(write: Writer, count: Row, { cashExpectedCents, lines }: VanFigures): Row {
  for (const { productId, expected, counted } of lines) {
    write.put('van_settlement_lines', {
      id: `${count.id}:${productId}`,
      settlement_id: count.id,
      store_id: count.store_id,
      product_id: productId,
      expected,
      counted,
      variance: roundQuantity(counted - expected),
      deleted_at: null,
    });
  }
  return write.put('van_settlements', {
    id: count.id,
    cash_expected_cents: cashExpectedCents,
    cash_variance_cents: Number(count.cash_counted_cents) - cashExpectedCents,
  });
}

/** What lay in the van at the cut-off, as far as the server has heard. */
function stockAt(
  store: Store,
  { storeId, locationId, cutoff }: Pick<VanCount, 'storeId' | 'locationId' | 'cutoff'>,
  productId: string,
): number {
  const later = store
    .having('inventory_adjustments', 'location_id', locationId)
    .filter((row) => row.product_id === productId && isAfter(row.queued_at ?? row.created_at, cutoff))
    .reduce((total, row) => total + Number(row.quantity_change), 0);
  return roundQuantity(balanceAt(store, storeId, productId, locationId) - later);
}

/**
 * Closes a count: the van then holds what was counted, and the rep's cash until then is handed in. The differences are
 * booked at the moment of the count, so that whatever was sold since still holds.
 */
export function closeCount(write: Writer, store: Store, count: Row, by: string): Row {
  const figures = figuresOf(store, count);
  const repUserId = String(count.rep_user_id);
  for (const { productId, expected, counted } of figures.lines) {
    if (counted === expected) continue;
    moveStock(write, store, {
      id: `${count.id}:${productId}`,
      storeId: String(count.store_id),
      productId,
      locationId: String(count.location_id),
      change: roundQuantity(counted - expected),
      type: 'count',
      reason: count.mode === 'return' ? 'Van settled' : 'Van counted',
      reference: { type: 'count', id: String(count.id) },
      by,
      countedBy: count.mode === 'return' ? by : repUserId,
      at: String(count.count_cutoff),
      queuedAt: goodsCutoffOf(count),
    });
  }
  const row = writeFigures(write, count, figures);
  handInCash(write, store, row, by);
  supersedeOpenCounts(write, store, row);
  return write.put('van_settlements', {
    id: row.id,
    status: 'confirmed',
    settled_by: by,
    confirmed_at: store.now().toISOString(),
  });
}

/** The cash of a count also ends the rep's shift, unless they have counted it a second time since. */
function handInCash(write: Writer, store: Store, count: Row, by: string): void {
  const [id, storeId, sellerId] = [String(count.id), String(count.store_id), String(count.rep_user_id)];
  const cutoff = String(count.count_cutoff);
  const counts = countsOf(store, storeId, sellerId);
  if (counts.some((other) => !isAfter(cutoff, String(other.period_end)))) return;
  const timezone = resolveStoreTimezone(store.get('store_settings', storeId)?.timezone);
  recordCashUp(write, store, {
    id,
    storeId,
    sellerId,
    said: {
      period_start: countingSince(counts.map(readCashUpRow), timezone, new Date(cutoff)),
      period_end: cutoff,
      cash_expected_cents: count.cash_expected_cents,
      cash_counted_cents: count.cash_counted_cents,
      include_older_cash: true,
    },
    more: {
      source: 'van_settlement',
      van_settlement_id: id,
      location_id: count.location_id,
      confirmed_by: by,
      confirmed_at: store.now().toISOString(),
    },
  });
}

/**
 * A phone that was offline brings cash that lay in a van's settlement: it was counted, and nobody had heard of it. As with
 * the goods, the count is then held against what it should have been. Begin before the phone's change is carried out, and end with it.
 */
export function watchLateCash(store: Store, storeId: string, sent: readonly SentBy[]): (write: Writer) => void {
  const counts = store
    .ofOutlet('van_settlements', storeId)
    .filter(({ status, rep_user_id: repId, count_cutoff: cutoff }) => {
      const isLate = ({ sellerId, at }: (typeof sent)[number]) => sellerId === repId && isAfter(cutoff, at);
      return status === 'confirmed' && sent.some(isLate);
    });
  const held = () =>
    counts.map((count) => cashHeldAt(store, storeId, String(count.rep_user_id), String(count.count_cutoff)));
  const before = held();
  return (write) => {
    for (const [index, cents] of held().entries()) {
      const [count, late] = [counts[index], cents - (before[index] ?? 0)];
      if (!count || late === 0) continue;
      for (const table of ['van_settlements', 'cash_ups']) {
        const row = store.get(table, String(count.id));
        if (!row) continue;
        const grown = Object.fromEntries(
          ['cash_expected_cents', 'server_expected_cents'].flatMap((column) =>
            typeof row[column] === 'number' ? [[column, row[column] + late]] : [],
          ),
        );
        write.put(table, {
          ...grown,
          id: String(count.id),
          cash_variance_cents: Number(row.cash_variance_cents) - late,
        });
      }
    }
  };
}

/** A later count of the same van takes the place of those that nobody has closed. */
function supersedeOpenCounts(write: Writer, store: Store, count: Row): void {
  const older = countsOfVan(store, String(count.location_id)).filter(
    (other) =>
      other.id !== count.id && !isClosedCount(other) && !isAfter(other.count_cutoff, String(count.count_cutoff)),
  );
  const superseded_at = store.now().toISOString();
  for (const { id } of older)
    write.put('van_settlements', { id, status: 'superseded', superseded_at, superseded_by: count.id });
}
