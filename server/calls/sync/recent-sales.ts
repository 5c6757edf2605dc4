import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';

/** Months of a busy shop, and about 160 MB of text: the longest that a text may be is three times that. */
export const MOST_SALES = 20_000;

/** What a snapshot holds of an outlet's history. */
export interface RecentSales {
  /** From this moment on it has every sale. Null when it has all there are. */
  since: string | null;
  transactions: Row[];
  sales: Row[];
  /** Lines of these sales, from a table whose rows name theirs in that column. */
  linesOf(table: string, column: string): Row[];
  movements: Row[];
}

const live = (row: Row) => !row.deleted_at;
const placedAt = (sale: Row) => String(sale.placed_at ?? sale.created_at);

/** Somebody still has to deliver it, to be paid for it, or to pay it out. */
const isOpen = (sale: Row): boolean =>
  sale.lifecycle_status === 'open' ||
  (sale.store_funds_status !== 'received' && !['voided', 'cancelled'].includes(String(sale.lifecycle_status)));

/** Old sales that are done stay behind: a history has no end, and a download must have one. */
export function recentSalesOf(store: Store, outlet: StoreRow, mostSales: number): RecentSales {
  const ofOutlet = (table: string) => store.ofOutlet(table, outlet.id).filter(live);
  const [transactions, sales] = [ofOutlet('transactions'), ofOutlet('sales')];
  const since = beginOf(sales, mostSales);
  if (!since) {
    const linesOf = (table: string) => ofOutlet(table);
    return { since, transactions, sales, linesOf, movements: ofOutlet('inventory_adjustments') };
  }

  const old = new Set(sales.filter((sale) => placedAt(sale) < since && !isOpen(sale)).map(({ id }) => id));
  const isKept = (id: unknown) => !old.has(id as string);
  return {
    since,
    transactions: transactions.filter(({ id }) => isKept(id)),
    sales: sales.filter(({ id }) => isKept(id)),
    linesOf: (table, column) => ofOutlet(table).filter((line) => isKept(line[column])),
    movements: recentMovements(ofOutlet('inventory_adjustments'), since, isKept),
  };
}

function beginOf(sales: Row[], mostSales: number): string | null {
  if (sales.length <= mostSales) return null;
  return String(sales.map(placedAt).sort().at(-mostSales));
}

/** Those of old sales go with them, but for the last one of each product at each place: it says what lies there. */
function recentMovements(movements: Row[], since: string, isKept: (saleId: unknown) => boolean): Row[] {
  const last = new Map<string, Row>();
  for (const movement of movements) last.set(`${movement.product_id}:${movement.location_id}`, movement);
  const newest = new Set(last.values());
  return movements.filter(
    (movement) => newest.has(movement) || String(movement.created_at) >= since || isKept(movement.reference_id),
  );
}
