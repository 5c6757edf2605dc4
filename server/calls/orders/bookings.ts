/*
 * Lets staff change the lines of a booked order and shows them what they need for it. Both routes
 * pass the same gate, which settles who may edit and whether the order is still open, and hands on
 * its lines and the counter that prices them. Reading gives out a token of the current lines, and
 * saving compares it to notice that somebody else was quicker. Saving prices the lines on the
 * server, writes them, settles order and customer, and then holds the new debt against the credit
 * limit.
 */
import { createHash } from 'node:crypto';
import { findProducts, searchTextOf } from '../../../src/lib/catalog/product-search';
import {
  BOOKING_CHANGED,
  bookingPriceCents,
  type TillPrices,
  tillPriceCents,
} from '../../../src/lib/orders/booking-edit';
import { atNamedOutlet, findOwnRow, ownRow } from '../../auth/access';
import { listedAt } from '../../books/catalog/listings';
import { productsAtOutlet } from '../../books/catalog/products';
import { bookOfCustomer, pricesUnder } from '../../books/customers/member-prices';
import { owedAtCheckout } from '../../books/money/allocations';
import { limitHeldTo } from '../../books/money/credit';
import { changeLines, discountOf, lineOf, taxesOf } from '../../books/orders/edit';
import { linesOfOrder } from '../../books/orders/goods';
import { settleCustomer, settleOrder } from '../../books/orders/settle-order';
import { DECISIONS } from '../../books/orders/short-supply';
import { isFigure, type Row, type StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { asInput, type Input, inputList, optionalText, requiredNumber, requiredText } from '../../http/input';
import { byName } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { sellOptionsOf } from '../catalog/units';

/**
 * The quantity in the unit that was sold comes first, the plain one stands in for it. The token
 * below is built from this and the line ids, so a changed price does not alter it, nor does the
 * order of the lines.
 */
const quantityOf = (line: Row) => Number(line.selected_quantity ?? line.quantity);

/** Stands for what is ordered now. */
const tokenOf = (lines: readonly Row[]): string =>
  createHash('sha256')
    .update(JSON.stringify(lines.map((line) => [line.id, quantityOf(line)]).sort()))
    .digest('base64url');

/** Changing the lines of an order that is booked and not yet taken up. Its stock hasn't left, so only money moves. */
export function bookingCalls(routes: Router, services: Services): void {
  const { store } = services;

  // Checks everything that can forbid an edit, for reading as well as saving, so that nobody is
  // shown a form that would be refused at once.
  function atBooking(call: Call) {
    const { outlet, user, member } = atNamedOutlet(services, call, 'orders:update');
    const sale = findOwnRow(store, outlet, 'sales', call.params.orderId);
    const customer = store.get('customers', String(sale?.customer_id));
    // A till's sale may arrive before the customer who was added for it.
    if (!sale || !customer) throw notFound('Booked order not found.');
    // The walk-in customer is shared by many sales, so a difference cannot be put on its balance.
    if (customer.is_default) throw conflict(NO_ACCOUNT);
    // For an agent, the sale must be their own and come from a visit. For anybody else it must not
    // come from a visit.
    if (member.role === 'agent' ? sale.cashier_id !== user.id || !sale.visit_id : sale.visit_id) {
      throw forbidden('An order that was booked on a visit is edited by the rep who booked it, and no other by a rep.');
    }
    // What it gets has been decided for these lines.
    const isDecided = store.get(DECISIONS, String(sale.id)) !== undefined;
    if (isDecided || !['pending', 'placed'].includes(String(sale.fulfillment_status))) {
      throw conflict('This order has gone into fulfilment and can no longer be edited.');
    }
    const book = bookOfCustomer(store, outlet, customer, sale.partner_id);
    return { outlet, user, sale, lines: linesOfOrder(store, sale), counter: { store, outlet, book } };
  }

  // The snapshot token is meant to come back as expected_token when the edit is saved.
  routes.get('/orders/:orderId/booking-edit-context', (call) => {
    const { sale, lines, counter } = atBooking(call);
    return {
      items: lines.map((line) => itemOf(counter, line)),
      products: productsToAdd(counter, call.query.get('search')),
      totals: totalsOf(sale),
      discount: discountOf(store, sale),
      customer_id: sale.customer_id,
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
    const { outlet, user, sale, lines, counter } = atBooking(call);
    // Nothing but a literal true will do; a text such as "true" is refused.
    if (call.body.customer_confirmed !== true) throw badRequest('The customer has to agree to the change.');
    // The list replaces the lines of the order. Each item is priced here from its id, quantity and
    // unit, and a price sent along is not read.
    const items = inputList(call.body, 'items').map((item) => editedLine(counter, lines, item));
    if (items.length === 0) throw badRequest('An order needs at least one item.');
    // Three items with the ids a, a and b make a set of two, which is less than three.
    if (new Set(items.map(({ id }) => id)).size < items.length) throw badRequest('A line is named twice.');
    const now = tokenOf(lines);
    // A request without a token counts as current. With an old token it still passes if the items
    // it asks for are what the order holds by now, which is the case when a saved edit is sent
    // again.
    const isStale = (optionalText(call.body, 'expected_token') ?? now) !== now;
    // After a lost answer the order is as it was asked for.
    if (isStale && tokenOf(items) !== now)
      throw conflict('Somebody else has changed this order meanwhile.', { code: BOOKING_CHANGED });
    return store.change({ userId: user.id }, (write) => {
      // Reads the balance afresh at each call, because it moves while the change runs. Above zero
      // the customer owes, below zero the store does.
      const dueOf = () => Number(store.get('customers', String(sale.customer_id))?.credit_balance_cents ?? 0);
      const before = dueOf();
      const changed = changeLines(write, store, sale, items);
      // Both have to be settled before the due is read again, or the limit would be held against
      // the old balance.
      settleOrder(write, store, String(sale.id));
      settleCustomer(write, store, String(sale.customer_id));
      const limit = limitHeldTo(store, outlet.id, String(sale.customer_id));
      // A customer who is over the limit already may still edit, as long as the debt does not
      // grow. With a limit of 5000 and 9000 owed before, 8000 passes and 9500 is refused.
      if (dueOf() > Math.max(before, limit)) throw conflict(OVER_LIMIT, { code: 'CREDIT_LIMIT', limit_cents: limit });
      // From 300 owed to 200 in credit, nothing goes to debt and 200 to store credit. From 500 in
      // credit to 100 owed, 600 goes to debt and none to store credit.
      const creditCents = Math.max(0, -dueOf()) - Math.max(0, -before);
      const moved = { to_debt_cents: Math.max(0, dueOf() - before), to_store_credit_cents: Math.max(0, creditCents) };
      return { ...moved, ...changed, items };
    });
  });
}

const OVER_LIMIT = 'This change would put this customer over the credit limit.';
const NO_ACCOUNT = 'A walk-in customer has no account for what an edit would change. Undo the sale instead.';

/**
 * Takes just these three fields, so the rest of the sale stays out of the answer.
 */
const totalsOf = ({ subtotal_cents, tax_cents, total_cents }: Row) => ({ subtotal_cents, tax_cents, total_cents });

/** Where an order is edited: its outlet, and the price book by which its customer buys there. */
interface Counter {
  store: Store;
  outlet: StoreRow;
  book: Row | undefined;
}

/** A product as its outlet sells it to the customer. */
function optionsOf({ store, outlet, book }: Counter, listed: Row): (Row & TillPrices)[] {
  // Falls back to the listed row when the outlet has no version of its own to give.
  const [product = listed] = productsAtOutlet(store, outlet.id, [listed]);
  // No options means that it is not for sale here. It is then left out of the products to add, and
  // refused as a new line.
  if (!product.is_active || product.deleted_at) return [];
  // A product without a base unit is sold by the piece, as a single option with a factor of 1.
  const units = product.base_uom_id
    ? sellOptionsOf(store, outlet.id, product).sell_options
    : [{ conversion_factor: 1 }];
  // The unit id is null where there is no unit, and not undefined, because lines are matched to
  // options by strict comparison.
  return units.map((unit: Row) => ({
    product_id: product.id,
    product_name: product.name,
    selected_uom_id: unit.uom_id ?? null,
    selected_uom_name: unit.uom_name ?? null,
    selected_uom_abbreviation: unit.uom_abbreviation ?? null,
    ...pricesUnder(store, outlet, book, listed, unit.uom_id),
    conversion_factor: unit.conversion_factor,
    min_sell_quantity: unit.min_sell_quantity ?? null,
    max_sell_quantity: unit.max_sell_quantity ?? null,
    is_fractional: Boolean(unit.is_fractional),
  }));
}

/**
 * Limits the products found by a search, not the list given without one.
 */
const MOST_FOUND = 30;

/** Without a search, all that the outlet sells. */
function productsToAdd(counter: Counter, search: string | null) {
  const { store, outlet } = counter;
  // A listing can name a product that the store does not hold; those are dropped.
  const listed = listedAt(store, outlet.id)
    .map((id) => store.get('products', id))
    .filter((product) => product !== undefined);
  const found = [];
  for (const product of findProducts(listed, search ?? '', searchTextOf, byName)) {
    // Counts what was kept and not what was looked at, so products without options do not use up
    // places. Stopping here also saves working out prices for the rest.
    if (search !== null && found.length === MOST_FOUND) break;
    const options = optionsOf(counter, product);
    const { id: productId, name, sku = null } = product;
    if (options.length > 0) found.push({ productId, productName: String(name), sku, options });
  }
  return found;
}

/** A line of the order beside what the till would ask for it now. What is no longer sold stays as it was sold. */
function itemOf(counter: Counter, line: Row) {
  const product = counter.store.get('products', String(line.product_id));
  // Matches by unit, since the same product can have one price by the piece and another by the
  // box. It is undefined when product or unit is no longer sold.
  const option = product && optionsOf(counter, product).find((unit) => unit.selected_uom_id === line.selected_uom_id);
  const { is_fractional, agreed_quantity } = asInput(line.metadata);
  const quantity = quantityOf(line);
  // The line is spread after the option, so what was sold wins over what is offered now. Present
  // prices go under "ordered" instead, for comparison. Its quantity is the one first agreed on, if
  // an earlier edit noted it, and the current one otherwise.
  return {
    ...option,
    ...line,
    is_fractional: option?.is_fractional ?? (Boolean(is_fractional) || !Number.isInteger(quantity)),
    quantity,
    unit_price_cents: Number(line.unit_price_cents),
    price_tiers: [],
    ordered: {
      quantity: isFigure(agreed_quantity) ? agreed_quantity : quantity,
      is_agreed: line.price_source === 'agreed',
      now: {
        unit_price_cents: option?.unit_price_cents ?? Number(line.prior_unit_price_cents ?? line.unit_price_cents),
        price_tiers: option?.price_tiers ?? [],
        price_source: option?.price_source ?? 'public',
      },
    },
  };
}

/**
 * Put over a line that loses its agreed price, so that no approver or earlier price is left beside
 * a price nobody approved.
 */
const NOT_AGREED = {
  prior_unit_price_cents: null,
  unit_cost_cents: null,
  agreed_approver_user_id: null,
  agreed_approved_at: null,
};

function editedLine(counter: Counter, lines: readonly Row[], item: Input): Row {
  const id = requiredText(item, 'id');
  const quantity = requiredNumber(item, 'quantity', { min: 0.01, max: 1_000_000 });
  // An id that the order has is an edit of that line; any other id is a new line.
  const known = lines.find((line) => line.id === id);
  const { currency_code } = counter.outlet;
  if (known) return lineOf(pricedAnew(counter, known, quantity), quantity, currency_code);
  const line = newLine(counter, id, item, quantity);
  // A new line has no tax of its own to go by, so its share is worked out here and passed along.
  return lineOf(line, quantity, currency_code, taxShareAt(counter, line));
}

/**
 * Gives the part of a price that is tax when the price includes it. At a rate of 0.25 that is 0.25
 * / 1.25 = 0.2, so 200 of 1000. It is zero when tax is off or the product is exempt.
 */
function taxShareAt({ store, outlet }: Counter, { product_id }: Row): number {
  const { taxEnabled, taxRate } = taxesOf(store, outlet.id);
  return taxEnabled && !store.get('products', String(product_id))?.tax_exempt ? taxRate / (1 + taxRate) : 0;
}

function pricedAnew(counter: Counter, line: Row, quantity: number): Row {
  const { ordered, ...item } = itemOf(counter, line);
  // Remembers the quantity that the price was agreed for. Cut from 10 to 6, the line can go back
  // up to 9 at the agreed price, because 9 is held against 10 and not against 6.
  const metadata = { ...asInput(line.metadata), agreed_quantity: ordered.quantity };
  // An agreed price holds up to the agreed quantity. Beyond that the whole line is priced anew,
  // and the code below clears the approval.
  if (ordered.is_agreed && quantity <= ordered.quantity) return { ...line, metadata };
  const unit_price_cents = bookingPriceCents({ ordered, ...item }, quantity);
  // Where the price comes out the same, the line keeps its price source as well.
  if (!ordered.is_agreed && unit_price_cents === line.unit_price_cents) return line;
  return { ...line, ...NOT_AGREED, unit_price_cents, price_source: ordered.now.price_source };
}

function newLine(counter: Counter, id: string, item: Input, quantity: number): Row {
  const { store, outlet } = counter;
  // The id comes from the caller. One that is stored already, but is not among this order's
  // current lines, would overwrite a line that belongs elsewhere or was taken off.
  if (store.get('sale_items', id) || store.get('transaction_items', id))
    throw conflict('This order has changed. Open it again.');
  const own = ownRow(store, outlet, 'products', item.product_id, 'product');
  // Without a unit in the request the product's base unit is meant, and null for a product that
  // has none.
  const option = optionsOf(counter, own).find(
    (unit) => unit.selected_uom_id === (item.selected_uom_id ?? own.base_uom_id ?? null),
  );
  if (!option) throw badRequest(`${String(own.name)} is not sold in that unit here.`);
  // Takes the limits and tiers off, as they describe the offer and not the line. What the line
  // needs of them later goes into its metadata.
  const { min_sell_quantity, max_sell_quantity, is_fractional, price_tiers, ...line } = option;
  const metadata = { sku: own.sku, is_fractional, min_sell_quantity };
  // Uses the whole option, whose price tiers are no longer on the line, so the quantity can decide
  // the price.
  const unit_price_cents = tillPriceCents(option, quantity);
  return { ...line, id, unit_price_cents, metadata, created_at: store.now().toISOString() };
}
