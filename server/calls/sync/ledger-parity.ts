/*
 * Answers one read-only call that compares two records of the same trade. For sales it gathers ids
 * from three tables, sets the rows under each id side by side and names the fields that differ;
 * for stock it sets the counted quantity of a product against its balance on the outlet's floor.
 * Just the rows with a mismatch are returned, along with how many were looked at. Sales are worked
 * through in portions with pauses, while stock is read without one.
 */
import {
  type LedgerParity,
  MISSING_ON_NEW,
  MISSING_ON_OLD,
  type ParityDetail,
  type SaleParityRow,
  type StockParityRow,
} from '../../../src/lib/sync/drift/ledger-parity';
import { atNamedOutlet } from '../../auth/access';
import { paymentsOfSale, sumOfPayments } from '../../books/money/escrow';
import { CLOSED } from '../../books/money/sales';
import { floorOf } from '../../books/stock/stock';
import { isFigure, type Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { inPortions, takeTurns } from '../../data/turns';
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { dayIn } from '../money/sale-controls';

/**
 * Whatever is not a figure is reported as null, so a bad value shows as absent and not as zero.
 */
const figure = (value: unknown) => (isFigure(value) ? value : null);
const text = (value: unknown) => (typeof value === 'string' ? value : null);

/** Holds the two books of sales, and those of stock, against each other. */
export function ledgerParityCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/stores/:storeId/ledger-parity', async (call): Promise<LedgerParity> => {
    const { outlet } = atNamedOutlet(services, call, 'settings:update');
    const [from, to] = [dayIn(call, 'from'), dayIn(call, 'to')];
    // Days are compared as text on the first ten characters of `created_at`, which works because
    // year, month and day stand in that order. Both ends count: a sale of 2024-03-05 is within
    // from=2024-03-05 and to=2024-03-05. An end that was not given sets no limit.
    const isAsked = (row: Row) => {
      const day = String(row.created_at).slice(0, 10);
      return !row.deleted_at && (!from || day >= from) && (!to || day <= to);
    };
    const pause = takeTurns();
    await store.prepare('sale_items', 'sale_id', pause);
    // The books share one id per sale, so the set holds a sale once although up to three tables
    // name it. A sale that just one table has still gets in, which is how a missing side is found.
    const ids = new Set<string>();
    for (const table of ['transactions', 'orders', 'sales']) {
      await store.prepare(table, 'store_id', pause);
      await inPortions(store.ofOutlet(table, outlet.id), pause, (portion) => {
        for (const row of portion) if (isAsked(row)) ids.add(String(row.id));
      });
    }
    const sales: SaleParityRow[] = [];
    // `saleParity` waits for nothing, so the rows of one sale are read at the same moment even
    // though there are pauses between portions.
    await inPortions([...ids], pause, (portion) =>
      sales.push(...portion.map((id) => saleParity(store, id)).filter((row) => row.mismatches.length > 0)),
    );
    // In one go: a sale between the two books would be a difference.
    const live = (table: string): Row[] => store.ofOutlet(table, outlet.id).filter((row) => !row.deleted_at);
    const stock = stockParity(store, outlet.id, live('inventory'), live('inventory_balances'));
    return {
      sales,
      stock: stock.filter((row) => row.mismatches.length > 0),
      checked: { sales: ids.size, products: stock.length },
    };
  });
}

/** This server keeps no book of a sale's payments apart from the sale: that line stays empty. */
function saleParity(store: Store, id: string): SaleParityRow {
  const [till, order, sale] = ['transactions', 'orders', 'sales'].map((table): Row | undefined => store.get(table, id));
  const held = paymentsOfSale(store, id);
  // The details may name a field twice, once for each book, while `mismatches` lists it once. With
  // 500 in the transaction and the order but 1 in the sale, there are two details and one 'total'.
  const details = saleDifferences(till, order, sale);
  return {
    id,
    mismatches: [...new Set(details.map(({ field }) => field))],
    old: {
      transaction: till && { total_cents: figure(till.total_cents), payment_status: text(till.payment_status) },
      order: order && { total_cents: figure(order.total_cents), status: text(order.status) },
    },
    new: sale && {
      sale: {
        total_cents: figure(sale.total_cents),
        buyer_payment_status: text(sale.buyer_payment_status),
        lifecycle_status: text(sale.lifecycle_status),
      },
      items: { count: store.having('sale_items', 'sale_id', id).filter((line) => !line.deleted_at).length },
      ...(held.length > 0 && {
        escrow: { gross_cents: sumOfPayments(held), escrow_status: text(sale.escrow_status) },
      }),
    },
    details,
  };
}

/**
 * `sale` is the new book, `till` and `order` are the old one. A missing side ends the comparison,
 * since there are no figures to hold against each other. One of the two old rows is enough to go
 * on with, and checks on the absent one are skipped.
 */
function saleDifferences(till?: Row, order?: Row, sale?: Row): ParityDetail[] {
  if (!sale) return [{ field: 'missing_side', message: MISSING_ON_NEW }];
  if (!till && !order) return [{ field: 'missing_side', message: MISSING_ON_OLD }];
  const isClosed = (state: unknown) => CLOSED.includes(String(state));
  const isTakenBack = isClosed(sale.lifecycle_status);
  // The payment check looks one way: a closed transaction needs a closed sale, but not the
  // reverse. The order must match in both directions.
  const found = [
    till && till.total_cents !== sale.total_cents && { field: 'total', book: 'transaction' },
    order && order.total_cents !== sale.total_cents && { field: 'total', book: 'order' },
    till && isClosed(till.payment_status) && !isTakenBack && { field: 'payment', book: 'transaction' },
    order && isClosed(order.status) !== isTakenBack && { field: 'lifecycle', book: 'order' },
  ];
  // A check that found nothing left false or undefined in the list, and the empty array drops it.
  return found.flatMap((detail) => detail || []);
}

function stockParity(store: Store, storeId: string, inventory: Row[], balances: Row[]): StockParityRow[] {
  const floor = floorOf(store, storeId);
  const counted = new Map(inventory.map((row) => [String(row.product_id), figure(row.quantity)]));
  // Balances at other places, such as a van, are left out, because the counted quantity is
  // compared with the floor alone.
  const onFloor = new Map(
    balances
      .filter((row) => row.location_id === floor)
      .map((row) => [String(row.product_id), figure(row.quantity_base)]),
  );
  // Products from either side are taken, so one that has only a balance is compared as well.
  return [...new Set([...counted.keys(), ...onFloor.keys()])].map((id) => {
    const product: Row | undefined = store.get('products', id);
    const [quantity = null, balance = null] = [counted.get(id), onFloor.get(id)];
    // A count of 5 without a balance gives 'missing_side' with the detail 'floor_balance'. A count
    // of 0 without a balance has that detail too but no mismatch, so the call leaves it out of its
    // answer and still counts the product as checked.
    const missing = quantity === null ? 'inventory' : balance === null ? 'floor_balance' : null;
    return {
      product_id: id,
      name: text(product?.name),
      sku: text(product?.sku),
      // No record says the same as a record of nothing.
      mismatches: (quantity ?? 0) === (balance ?? 0) ? [] : [missing ? 'missing_side' : 'stock'],
      old: { inventory_quantity: quantity, stock_quantity: figure(product?.stock_quantity) },
      new: { floor_balance_quantity: balance },
      details: missing ? [{ field: missing }] : [],
    };
  });
}
