import { createHash, randomUUID } from 'node:crypto';
import { BOOKING_CHANGED } from '../../../src/lib/orders/booking-edit';
import { spreadCents } from '../../../src/lib/sales/undo/goods';
import { readTaxComponents } from '../../../src/lib/tax/components';
import { readRecord } from '../../../src/lib/values/server-row';
import { atNamedOutlet, findOwnRow, ownRow } from '../../auth/access';
import { productsAtOutlet } from '../../books/catalog/products';
import { appliedTo, ORDER_EDITED_NOTE, owedAtCheckout, settleSale } from '../../books/money/allocations';
import { postCredit } from '../../books/money/credit';
import { DECISIONS } from '../../books/orders/short-supply';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { asInput, type Input, inputList, optionalText, requiredNumber, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { sellOptionsOf } from '../catalog/units';

const sumOf = (lines: readonly Row[], column: string) =>
  lines.reduce((sum, line) => sum + Number(line[column] ?? 0), 0);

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
    const lines = store
      .ofOutlet('sale_items', outlet.id)
      .filter((line) => line.sale_id === sale.id && !line.deleted_at);
    return { outlet, user, sale, lines };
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
    // What the total holds beside its lines, such as a discount, stays.
    const grown = (column: string) => sumOf(items, column) - sumOf(lines, column);
    const total = Math.max(0, Number(sale.total_cents) + grown('subtotal_cents'));
    const tax = Math.min(total, Math.max(0, Number(sale.tax_cents ?? 0) + grown('tax_cents')));
    const totals = { subtotal_cents: total - tax, tax_cents: tax, total_cents: total };

    return store.change({ userId: user.id }, (write) => {
      const gone = lines.filter(({ id }) => !items.some((item) => item.id === id));
      const at = store.now().toISOString();
      for (const line of [...items, ...gone.map(({ id }) => ({ id, deleted_at: at }))]) {
        write.put('sale_items', { ...line, store_id: outlet.id, sale_id: sale.id });
        write.put('transaction_items', { ...line, store_id: outlet.id, transaction_id: sale.id });
      }
      const moved = moveAccount(write, store, sale, total, user.id);
      const tax_breakdown = breakdownOf(sale, tax);
      // The rest is collected at the door as well, and the till tells of that as it did before.
      const isOwedAgain = Boolean(sale.collected_at) && total > Number(sale.total_cents);
      const state = isOwedAgain && { payment_status: 'pending' };
      write.put('transactions', { id: sale.id, ...totals, ...state, total_amount_cents: total, tax_breakdown });
      // The drawer holds what was paid for the order as it was first.
      const before_edit = { total_cents: sale.total_cents, paid_cents: sale.paid_at_checkout_cents };
      const source = { before_edit, ...asInput(sale.source) };
      write.put('sales', { id: sale.id, ...totals, tax_breakdown, source });
      settleSale(write, store, String(sale.id));
      return { ...moved, ...state, totals, items };
    });
  });
}

const totalsOf = ({ subtotal_cents, tax_cents, total_cents }: Row) => ({ subtotal_cents, tax_cents, total_cents });

/** The taxes of the order, each grown or shrunk with their sum. */
function breakdownOf(sale: Row, taxCents: number): Row['tax_breakdown'] {
  const breakdown = readRecord(sale.tax_breakdown);
  const components = readTaxComponents(breakdown?.components);
  if (components.length === 0) return null;
  const rates = components.map(({ rate_percent }) => rate_percent);
  const shares = spreadCents(taxCents, rates);
  return {
    pricing_mode: 'inclusive_flat',
    components: components.map((one, at) => ({ ...one, cents: shares[at] ?? 0 })),
  };
}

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
  const { version, sale_id, updated_at, ...line } =
    lines.find((known) => known.id === id) ?? newLine(store, outlet, id, item);
  const subtotal = Math.round(Number(line.unit_price_cents) * quantity);
  const rate = store.get('products', String(line.product_id))?.tax_exempt ? 0 : Number(outlet.tax_rate ?? 0) / 100;
  const taxShare =
    Number(line.subtotal_cents) > 0 ? Number(line.tax_cents ?? 0) / Number(line.subtotal_cents) : rate / (1 + rate);
  const base_quantity = quantity * Number(line.conversion_factor ?? 1);
  return {
    ...line,
    quantity,
    selected_quantity: quantity,
    base_quantity,
    subtotal_cents: subtotal,
    tax_cents: Math.round(subtotal * taxShare),
  };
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

/** More is owed on the order. Less comes off what it owes, and beyond that becomes store credit. */
function moveAccount(write: Writer, store: Store, sale: Row, total: number, userId: string) {
  const change = total - Number(sale.total_cents);
  const owed = Math.max(0, owedAtCheckout(store, sale) - appliedTo(store, sale));
  const credit = Math.max(0, -change - owed);
  const post = (amount_cents: number, row: Row) => {
    const shared = { store_id: sale.store_id, customer_id: sale.customer_id, recorded_by: userId };
    if (amount_cents !== 0) postCredit(write, store, { id: randomUUID(), ...shared, amount_cents, ...row });
  };
  post(change + credit, {
    type: change > 0 ? 'debit' : 'adjustment',
    transaction_id: sale.id,
    notes: ORDER_EDITED_NOTE,
  });
  post(-credit, { type: 'adjustment', transaction_id: null, notes: 'Store credit from an edited order' });
  const paid = Math.min(total, Number(sale.paid_at_checkout_cents ?? 0));
  write.derive('sales', { id: sale.id, paid_at_checkout_cents: paid, ...(change > 0 && { collected_at: null }) });
  const customer = store.get('customers', String(sale.customer_id));
  if (customer)
    write.derive('customers', {
      id: customer.id,
      total_purchases_cents: Number(customer.total_purchases_cents ?? 0) + change,
    });
  return { to_debt_cents: Math.max(0, change), to_store_credit_cents: credit };
}
