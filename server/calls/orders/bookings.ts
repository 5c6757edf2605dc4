import { createHash } from 'node:crypto';
import { BOOKING_CHANGED } from '../../../src/lib/orders/booking-edit';
import { atNamedOutlet, findOwnRow, ownRow } from '../../auth/access';
import { productsAtOutlet } from '../../books/catalog/products';
import { owedAtCheckout } from '../../books/money/allocations';
import { changeLines, lineOf } from '../../books/orders/edit';
import { linesOfOrder } from '../../books/orders/goods';
import { settleCustomer, settleOrder } from '../../books/orders/settle-order';
import { DECISIONS } from '../../books/orders/short-supply';
import type { Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { type Input, inputList, optionalText, requiredNumber, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { sellOptionsOf } from '../catalog/units';

const quantityOf = (line: Row) => Number(line.selected_quantity ?? line.quantity);

/** Stands for what is ordered now. */
const tokenOf = (lines: readonly Row[]): string =>
  createHash('sha256')
    .update(JSON.stringify(lines.map((line) => [line.id, quantityOf(line)]).sort()))
    .digest('base64url');

/** Changing the lines of an order that is booked and not yet taken up. Its stock hasn't left, so only money moves. */
export function bookingCalls(routes: Router, services: Services): void {
  const { store } = services;

  function atBooking(call: Call) {
    const { store: outlet, user, member } = atNamedOutlet(services, call, 'orders:update');
    const sale = findOwnRow(store, outlet, 'sales', call.params.orderId);
    if (!sale?.customer_id) throw notFound('Booked order not found.');
    if (member.role === 'agent' ? sale.cashier_id !== user.id || !sale.visit_id : sale.visit_id) {
      throw forbidden('An order that was booked on a visit is edited by the rep who booked it, and no other by a rep.');
    }
    // What it gets has been decided for these lines.
    const isDecided = store.get(DECISIONS, String(sale.id)) !== undefined;
    if (isDecided || !['pending', 'placed'].includes(String(sale.fulfillment_status))) {
      throw conflict('This order has gone into fulfilment and can no longer be edited.');
    }
    return { outlet, user, sale, lines: linesOfOrder(store, sale) };
  }

  routes.get('/orders/:orderId/booking-edit-context', (call) => {
    const { outlet, sale, lines } = atBooking(call);
    const listed = store
      .ofOutlet('store_products', outlet.id)
      .map(({ product_id }) => store.get('products', String(product_id)))
      .filter((product) => product !== undefined);
    const products = productsAtOutlet(store, outlet.id, listed)
      .map((product) => ({
        productId: product.id,
        productName: String(product.name),
        sku: product.sku ?? null,
        options: optionsOf(store, outlet, product),
      }))
      .filter(({ options }) => options.length > 0)
      .sort((a, b) => a.productName.localeCompare(b.productName));
    const rulesOf = (line: Row) =>
      products
        .find(({ productId }) => productId === line.product_id)
        ?.options.find((unit) => unit.selected_uom_id === line.selected_uom_id);
    return {
      items: lines.map((line) => ({ ...rulesOf(line), ...line, quantity: line.selected_quantity ?? line.quantity })),
      products,
      totals: totalsOf(sale),
      snapshot_token: tokenOf(lines),
      payment: {
        payment_method: sale.payment_method,
        buyer_payment_status: sale.buyer_payment_status,
        amount_paid_cents: sale.amount_paid_cents,
        charged_ledger_cents: owedAtCheckout(store, sale),
      },
    };
  });

  routes.patch('/orders/:orderId/booking', (call) => {
    const { outlet, user, sale, lines } = atBooking(call);
    if (call.body.customer_confirmed !== true) throw badRequest('The customer has to agree to the change.');
    const items = inputList(call.body, 'items').map((item) => editedLine(store, outlet, lines, item));
    if (items.length === 0) throw badRequest('An order needs at least one item.');
    if (new Set(items.map(({ id }) => id)).size < items.length) throw badRequest('A line is named twice.');
    const now = tokenOf(lines);
    const isStale = (optionalText(call.body, 'expected_token') ?? now) !== now;
    // After a lost answer the order is as it was asked for.
    if (isStale && tokenOf(items) !== now)
      throw conflict('Somebody else has changed this order meanwhile.', { code: BOOKING_CHANGED });
    return store.change({ userId: user.id }, (write) => {
      const dueOf = () => Number(store.get('customers', String(sale.customer_id))?.credit_balance_cents ?? 0);
      const before = dueOf();
      const changed = changeLines(write, store, sale, items);
      settleOrder(write, store, String(sale.id));
      settleCustomer(write, store, String(sale.customer_id));
      const creditCents = Math.max(0, -dueOf()) - Math.max(0, -before);
      const moved = { to_debt_cents: Math.max(0, dueOf() - before), to_store_credit_cents: Math.max(0, creditCents) };
      return { ...moved, ...changed, items };
    });
  });
}

const totalsOf = ({ subtotal_cents, tax_cents, total_cents }: Row) => ({ subtotal_cents, tax_cents, total_cents });

/** Of a product as its outlet sells it. */
function optionsOf(store: Store, outlet: StoreRow, product: Row): Row[] {
  if (!product.is_active || product.deleted_at) return [];
  const units = product.base_uom_id
    ? sellOptionsOf(store, outlet.id, product).sell_options
    : [{ conversion_factor: 1 }];
  return units.map((unit: Row) => ({
    product_id: product.id,
    product_name: product.name,
    selected_uom_id: unit.uom_id ?? null,
    selected_uom_name: unit.uom_name ?? null,
    selected_uom_abbreviation: unit.uom_abbreviation ?? null,
    unit_price_cents: unit.sell_price_cents ?? Math.round(Number(product.price_cents) * Number(unit.conversion_factor)),
    conversion_factor: unit.conversion_factor,
    min_sell_quantity: unit.min_sell_quantity ?? null,
    max_sell_quantity: unit.max_sell_quantity ?? null,
    is_fractional: Boolean(unit.is_fractional),
  }));
}

/** A line of the order keeps its price; a new one has today's. */
function editedLine(store: Store, outlet: StoreRow, lines: readonly Row[], item: Input): Row {
  const id = requiredText(item, 'id');
  const quantity = requiredNumber(item, 'quantity', { min: 0.01, max: 1_000_000 });
  const known = lines.find((line) => line.id === id);
  if (known) return lineOf(known, quantity);
  const line = newLine(store, outlet, id, item);
  const rate = store.get('products', String(line.product_id))?.tax_exempt ? 0 : Number(outlet.tax_rate ?? 0) / 100;
  return lineOf(line, quantity, rate / (1 + rate));
}

function newLine(store: Store, outlet: StoreRow, id: string, item: Input): Row {
  if (store.get('sale_items', id) || store.get('transaction_items', id))
    throw conflict('This order has changed. Open it again.');
  const own = ownRow(store, outlet, 'products', item.product_id, 'product');
  const option = productsAtOutlet(store, outlet.id, [own])
    .flatMap((product) => optionsOf(store, outlet, product))
    .find((unit) => unit.selected_uom_id === (item.selected_uom_id ?? own.base_uom_id ?? null));
  if (!option) throw badRequest(`${String(own.name)} is not sold in that unit here.`);
  const { min_sell_quantity, max_sell_quantity, is_fractional, ...line } = option;
  const metadata = { sku: own.sku, is_fractional, min_sell_quantity };
  return { ...line, id, price_source: 'public', metadata, created_at: store.now().toISOString() };
}
