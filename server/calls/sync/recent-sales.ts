import { returnedSaleOf } from '../../books/money/sales';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { inPortions, sortInTurns } from '../../data/turns';

/** Months of a busy shop, and about 160 MB of text: the longest that a text may be is three times that. */
export const MOST_SALES = 20_000;

/** Where receipts are longer, fewer sales fill as much of a device's memory. */
const LINES_A_SALE = 6;

/** What a snapshot holds of an outlet's history. */
export interface RecentSales {
  /** From this moment on it has every sale. Null when it has all there are. */
  since: string | null;
  transactions: Row[];
  sales: Row[];
  /** Lines of these sales, from a table whose rows name theirs in that column. */
  linesOf(table: string, column: string): Promise<Row[]>;
  movements: Row[];
}

const live = (row: Row) => !row.deleted_at;
const placedAt = (sale: Row) => String(sale.placed_at ?? sale.created_at);

/** Somebody still has to deliver it, to be paid for it, or to pay it out. */
const isOpen = (sale: Row): boolean =>
  sale.lifecycle_status === 'open' ||
  (sale.store_funds_status !== 'received' && !['voided', 'cancelled'].includes(String(sale.lifecycle_status)));

/** Reports count money on its own day, however old its sale is. */
const movedMoneySince = (sale: Row, since: string): boolean =>
  [sale.store_funds_received_at, sale.cancelled_at].some((at) => at != null && String(at) >= since);

/** What was paid of a sale that was undone since pays the customer's next one. */
const leavesMoney = (store: Store, sale: Row): boolean =>
  ['voided', 'cancelled', 'returned'].includes(String(sale.lifecycle_status)) &&
  store.having('payment_allocations', 'sale_id', sale.id).some((share) => live(share) && share.status === 'applied');

function isReturnOfKept(store: Store, { id, total_cents }: Row, old: ReadonlySet<unknown>): boolean {
  const saleId = Number(total_cents) < 0 ? returnedSaleOf(store.get('transactions', String(id)) ?? {}) : null;
  return Boolean(saleId) && !old.has(saleId);
}

type Pause = () => Promise<void>;

/**
 * Old sales that are done stay behind: a history has no end, and a download must have one. A new device is no reason for
 * the others to wait, so this pauses for their calls.
 */
export async function recentSalesOf(
  store: Store,
  outlet: StoreRow,
  mostSales: number,
  pause: Pause,
): Promise<RecentSales> {
  const ofOutlet = async (table: string, isWanted: (row: Row) => boolean = () => true) => {
    await store.prepare(table, 'store_id', pause);
    return kept(store.ofOutlet(table, outlet.id), (row) => live(row) && isWanted(row), pause);
  };
  const sales = await ofOutlet('sales');
  const since = await beginOf(store, sales, mostSales, pause);
  if (!since) {
    const [transactions, movements] = [await ofOutlet('transactions'), await ofOutlet('inventory_adjustments')];
    return { since, transactions, sales, linesOf: (table) => ofOutlet(table), movements };
  }

  await store.prepare('payment_allocations', 'sale_id', pause);
  const isNeeded = (sale: Row) => isOpen(sale) || movedMoneySince(sale, since) || leavesMoney(store, sale);
  const done = await kept(sales, (sale) => placedAt(sale) < since && !isNeeded(sale), pause);
  const old = new Set(done.map(({ id }) => id));
  // A return is kept as long as its sale, which else owes for goods that came back.
  for (const { id } of await kept(done, (row) => isReturnOfKept(store, row, old), pause)) old.delete(id);
  const isKept = (id: unknown) => !old.has(id as string);
  return {
    since,
    transactions: await ofOutlet('transactions', ({ id }) => isKept(id)),
    sales: await kept(sales, ({ id }) => isKept(id), pause),
    linesOf: (table, column) => ofOutlet(table, (line) => isKept(line[column])),
    movements: await recentMovements(await ofOutlet('inventory_adjustments'), since, isKept, pause),
  };
}

async function kept(rows: readonly Row[], isWanted: (row: Row) => boolean, pause: Pause): Promise<Row[]> {
  const wanted: Row[] = [];
  await inPortions(rows, pause, (portion) => wanted.push(...portion.filter(isWanted)));
  return wanted;
}

async function beginOf(store: Store, sales: Row[], mostSales: number, pause: Pause): Promise<string | null> {
  await store.prepare('sale_items', 'sale_id', pause);
  const byTime = (a: Row, b: Row) => (placedAt(a) < placedAt(b) ? 1 : -Number(placedAt(a) > placedAt(b)));
  const newestFirst = await sortInTurns(sales, byTime, pause);
  let room = mostSales * LINES_A_SALE;
  const end = newestFirst.findIndex((sale, index) => {
    room -= store.having('sale_items', 'sale_id', sale.id).length;
    return index >= mostSales || room < 0;
  });
  const oldest = newestFirst[Math.max(0, end - 1)];
  return end < 0 || !oldest ? null : placedAt(oldest);
}

/** Those of old sales go with them, but for the last one of each product at each place: it says what lies there. */
async function recentMovements(
  movements: Row[],
  since: string,
  isKept: (saleId: unknown) => boolean,
  pause: Pause,
): Promise<Row[]> {
  const last = new Map<string, Row>();
  await inPortions(movements, pause, (portion) => {
    for (const movement of portion) last.set(`${movement.product_id}:${movement.location_id}`, movement);
  });
  const newest = new Set(last.values());
  const isRecent = (movement: Row) =>
    newest.has(movement) || String(movement.created_at) >= since || isKept(movement.reference_id);
  return kept(movements, isRecent, pause);
}
