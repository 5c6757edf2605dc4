/*
 * Works out the stock on hand at the start of a period, at its end and after each document in it.
 * Lines are flattened into entries, oldest first, and grouped by shelf, which is a product at a
 * place. The figures come from the before and after kept on the lines; nothing is added up here,
 * so the order of the entries decides the result.
 */
import { groupBy } from '@/lib/values/group-by';
import { documentKey, oldestFirst } from './documents';
import type { MovementDocument, StockBalancePoint, StockHistoryBalances, StockHistoryFilters } from './types';
import type { HistoryWindow } from './window';

interface Entry {
  key: string;
  at: string;
  productId: string;
  placeId: string | null;
  before: number | null;
  after: number | null;
}

export interface RunningBook {
  balances: StockHistoryBalances;
  /** The stock on hand after each document, by its key. */
  points: Map<string, StockBalancePoint[]>;
}

export interface Names {
  product(id: string | null | undefined): string | null;
  place(id: string | null | undefined): string | null;
}

/**
 * An unknown figure becomes null and not 0, because 0 is a real balance.
 */
const figure = (value: number | null | undefined) => (Number.isFinite(value) ? Number(value) : null);
const shelfOf = ({ productId, placeId }: Entry) => `${productId} ${placeId}`;

/** Null unless the filters name a product or a place. Every document counts, whoever may see it. */
export function localRunningBook(
  documents: readonly MovementDocument[],
  filters: StockHistoryFilters,
  window: HistoryWindow,
  names: Names,
): RunningBook | null {
  if (!filters.productId && !filters.placeId) return null;
  const entries = entriesOf(documents, filters);
  // Gives a list of one or none, so that an unknown balance adds no point where the result is
  // spread.
  const pointOf = ({ productId, placeId }: Entry, quantity: number | null | undefined): StockBalancePoint[] => {
    if (quantity === null || quantity === undefined) return [];
    const product = { product_id: productId, product_name: names.product(productId) };
    return [{ ...product, location_id: placeId, location_name: names.place(placeId), quantity }];
  };

  const opening: StockBalancePoint[] = [];
  const latest: StockBalancePoint[] = [];
  const lastOfDocuments = new Set<Entry>();
  for (const shelf of groupBy(entries, shelfOf).values()) {
    const inside = shelf.filter(({ at }) => window.holds(at));
    const earlier = shelf.filter(({ at }) => window.isBefore(at)).at(-1);
    const [any] = shelf;
    if (!any) continue;
    // The last entry before the window gives the opening stock; without one, the first entry
    // inside tells what it found. With 10→15 before the window and 15→12 in it, the shelf opens at
    // 15 and ends at 12. If nothing happened inside, the opening figure is the latest too.
    const atStart = earlier?.after ?? inside[0]?.before;
    opening.push(...pointOf(any, atStart));
    latest.push(...pointOf(any, inside.length > 0 ? inside.at(-1)?.after : atStart));
    for (const entry of new Map(inside.map((entry) => [entry.key, entry])).values()) lastOfDocuments.add(entry);
  }

  const byDocument = groupBy(entries, (entry) => (lastOfDocuments.has(entry) ? entry.key : null));
  // A window that ends before now can't tell the present stock, so latest is null and not an empty
  // list.
  return {
    balances: { opening, latest: window.includesNow ? latest : null },
    points: new Map([...byDocument].map(([key, own]) => [key, own.flatMap((entry) => pointOf(entry, entry.after))])),
  };
}

function entriesOf(documents: readonly MovementDocument[], filters: StockHistoryFilters): Entry[] {
  const isAskedFor = ({ productId, placeId, before, after }: Entry) =>
    (before !== null || after !== null) &&
    (!filters.productId || productId === filters.productId) &&
    (!filters.placeId || placeId === filters.placeId);
  // Sorts a copy, as the caller's list is read-only. Only product and place narrow the entries:
  // leaving out movements by type or person would put wrong balances at the start and end.
  return [...documents].sort(oldestFirst).flatMap((document) =>
    document.lines
      .map((line) => ({
        key: documentKey(document),
        at: document.at,
        productId: line.productId,
        placeId: line.placeId ?? document.placeId ?? null,
        before: figure(line.quantityBefore),
        after: figure(line.quantityAfter),
      }))
      .filter(isAskedFor),
  );
}
