/*
 * Moves an order through its fulfilment stages, takes the money of an order paid on delivery, and
 * exports an outlet's sales as CSV. An order and its sale share one id: the access check loads the
 * sale, while the fulfilment details go to an orders row where there is one. The status, dispatch
 * and confirm-payment routes first refuse a cancelled order or a step backwards, then write inside
 * a single store.change, and answer with the order read again afterwards.
 */
import { businessDateInTimezone } from '../../../src/lib/dates/store-timezone';
import { csvMoney, csvText } from '../../../src/lib/documents/csv';
import { codCollectCreditIdForSale } from '../../../src/lib/ids/stable-ids';
import { isAtOrPast, STAGE_ORDER } from '../../../src/lib/orders/fulfillment-stages';
import { formatShortOrderReference } from '../../../src/lib/orders/order-texts';
import { ORDER_CANCELLED_MESSAGE } from '../../../src/lib/orders/stage-change';
import { isVoided } from '../../../src/lib/reports/sale-rules';
import { COD_COLLECTED_NOTE, COD_UNPAID_DELIVERY_CODE, COD_UNPAID_DELIVERY_MESSAGE } from '../../../src/lib/sales/cod';
import { isCodPaymentMethodName } from '../../../src/lib/sales/payment-methods';
import { shortSupplyCentsOf } from '../../../src/lib/sales/sale-due';
import { isCustomerPaymentRecord } from '../../../src/lib/sales/transaction-metadata';
import { atNamedOutlet, ownRow, type Right, requireRight } from '../../auth/access';
import { isOnAccount } from '../../books/money/allocations';
import { postCredit } from '../../books/money/credit';
import { markPaid } from '../../books/orders/collect';
import { advanceOrder, standingOfOrder, stepOf } from '../../books/orders/orders';
import { mayDecideSupply } from '../../books/orders/short-supply';
import type { Row } from '../../data/rows';
import type { Writer } from '../../data/store';
import { TextAnswer } from '../../http/api';
import { badRequest, conflict } from '../../http/errors';
import { asInput, oneOf, optionalTime } from '../../http/input';
import type { Call, Router } from '../../http/router';
import { asItStands, PAYMENTS, stillOwed } from '../../payments/settle';
import type { Services } from '../../services';

/**
 * Seven days, or 604,800,000 ms. The dispatch route counts them from the moment of dispatch, not
 * from the expected delivery.
 */
const CONFIRMATION_LASTS_MS = 7 * 24 * 60 * 60_000;

/** An order on its way to the customer, and its money. */
export function orderCalls(routes: Router, services: Services): void {
  const { store } = services;

  // The id in the path is looked up among the sales, so an order without an orders row is found
  // too. The routes use the returned id, already a string, for their later store lookups.
  function atOrder(call: Call, right: Right) {
    const at = atNamedOutlet(services, call, right);
    const sale = ownRow(store, at.outlet, 'sales', call.params.orderId, 'order');
    return { ...at, sale, id: String(sale.id) };
  }

  /** For whoever fulfils orders, or was given this one's batch. */
  function atOrderToMove(call: Call) {
    // Reading rights only get the caller as far as the sale, which mayDecideSupply needs for its
    // answer. Whoever it turns down must hold orders:fulfill.
    const at = atOrder(call, 'orders:read');
    if (!mayDecideSupply(store, at.member, at.sale)) requireRight(at.member, 'orders:fulfill');
    return at;
  }

  // The asked stage has to be the present one or a later one, so sending the same stage twice
  // passes: an order that stands at shipped still accepts shipped. Cancellation is tested first
  // because it has its own error code.
  function requireNotPast(id: string, stage: string): void {
    const standing = standingOfOrder(store, id);
    if (standing === 'cancelled') throw conflict(ORDER_CANCELLED_MESSAGE, { code: 'ORDER_CANCELLED' });
    if (!isAtOrPast(stage, standing)) throw conflict('This order is further on already.', { code: 'STAGE_PASSED' });
  }

  /** Under the id that a till would give the row, so that the same money is never taken twice. An order may owe again. */
  function takeOffAccount(write: Writer, sale: Row, tender: string, userId: string): Row | undefined {
    // Nothing is posted for a sale that is not on account or owes nothing. The caller then gets
    // undefined instead of a credit row.
    if (!isOnAccount(store, sale) || stillOwed(store, sale) === 0) return undefined;
    const idOf = (attempt: number) => codCollectCreditIdForSale(String(sale.id), attempt);
    // Counts up to the first id not yet in use: with rows for attempts 0 and 1 in the store, this
    // collection becomes attempt 2.
    let attempt = 0;
    while (store.get('credit_transactions', idOf(attempt))) attempt += 1;
    // The amount is negative because it lowers the debt: 5,000 cents still owed are posted as
    // -5,000. Cash is recorded as type payment, while mobile_money keeps its own name.
    return postCredit(write, store, {
      id: idOf(attempt),
      store_id: sale.store_id,
      customer_id: sale.customer_id,
      transaction_id: sale.id,
      amount_cents: -stillOwed(store, sale),
      type: tender === 'cash' ? 'payment' : tender,
      notes: COD_COLLECTED_NOTE,
      recorded_by: userId,
    });
  }

  // Sends nothing when the customer's row holds no phone number.
  const tellBuyer = (sale: Row) => {
    const phone = store.get('customers', String(sale.customer_id))?.phone;
    const outlet = store.get('stores', String(sale.store_id))?.name;
    const text = `Your order ${formatShortOrderReference(String(sale.id))} is ready. Collect it at ${outlet}.`;
    if (phone) services.deliver({ to: String(phone), text });
  };

  // Reads the store at each call, so it has to run after the change whose result it should show. A
  // sale without an orders row is answered with just its id and fulfilment status.
  const orderOf = (id: string) =>
    store.get('orders', id) ?? { id, fulfillment_status: store.get('sales', id)?.fulfillment_status };

  routes.patch('/orders/:orderId/status', (call) => {
    const { sale, id } = atOrderToMove(call);
    const stage = oneOf(call.body, 'fulfillment_status', STAGE_ORDER);
    requireNotPast(id, stage);
    // An order paid on delivery can't become delivered while money is still due on it; the
    // collection has to be recorded first. Sales with another payment method pass even if they owe
    // something.
    if (stage === 'delivered' && isCodPaymentMethodName(String(sale.payment_method)) && stillOwed(store, sale) > 0) {
      throw conflict(COD_UNPAID_DELIVERY_MESSAGE, { code: COD_UNPAID_DELIVERY_CODE });
    }
    // Without a delivered_at in the body, the server's present time is taken. For a stage other
    // than delivered, a delivered_at that was sent is ignored.
    const step = stepOf({
      fulfillment_status: stage,
      expected_delivery_at: optionalTime(call.body, 'expected_delivery_at'),
      delivered_at:
        stage === 'delivered' ? (optionalTime(call.body, 'delivered_at') ?? store.now().toISOString()) : undefined,
    });
    store.change({}, (write) => advanceOrder(write, store, id, step));
    // This comes after the change, so that a step which fails to be written doesn't send the buyer
    // to the outlet. Only a literal true counts, not the text "true".
    if (call.body.notify_pickup_ready === true) tellBuyer(sale);
    return { order: orderOf(id) };
  });

  routes.patch('/orders/:orderId/dispatch', (call) => {
    const { id } = atOrderToMove(call);
    const expectedDeliveryAt = optionalTime(call.body, 'expected_delivery_at');
    if (!expectedDeliveryAt) throw badRequest('expected_delivery_at is required.');
    requireNotPast(id, 'shipped');
    store.change({}, (write) => {
      advanceOrder(write, store, id, { stage: 'shipped', expectedDeliveryAt, deliveryDate: { kind: 'proposed' } });
      // The buyer's confirmation is kept on the orders row. Where there is none, the stage still
      // advances and the confirmation fields are left out.
      if (!store.get('orders', id)) return;
      write.put('orders', {
        id,
        buyer_confirmation_required: true,
        delivery_confirmation_status: 'pending',
        delivery_confirmation_expires_at: new Date(store.now().getTime() + CONFIRMATION_LASTS_MS).toISOString(),
      });
    });
    return { order: orderOf(id) };
  });

  routes.patch('/orders/:orderId/confirm-payment', (call) => {
    // Taking money needs payments:process; the right to fulfil orders plays no part here.
    const { sale, id, user } = atOrder(call, 'payments:process');
    const cod_collected_tender = oneOf(call.body, 'collected_tender', ['cash', 'mobile_money']);
    // Money can be taken before the order arrives as well as on delivery. A cancelled order is
    // refused.
    requireNotPast(id, 'delivered');
    if (!isCodPaymentMethodName(String(sale.payment_method))) throw conflict('This order is not paid on delivery.');
    // The first answer may have been lost.
    if (sale.buyer_payment_status === 'paid') return { order: orderOf(id) };
    // The credit is posted before the order is marked paid, because its amount is whatever is
    // still owed at that moment.
    const due_credit = store.change({}, (write) => {
      const credit = takeOffAccount(write, sale, cod_collected_tender, user.id);
      markPaid(write, store, id);
      const collected = {
        cod_collected_tender,
        cod_collected_by: user.id,
        cod_unsupplied_cents: shortSupplyCentsOf(sale),
      };
      // The details of the collection are spread last: other keys in source stay, and an earlier
      // value under one of these three keys is replaced.
      write.put('sales', { id, source: { ...asInput(sale.source), ...collected } });
      if (store.get('orders', id))
        write.put('orders', { id, revenue_recognized: true, payment_confirmed_at: store.now().toISOString() });
      return credit;
    });
    // due_credit stays undefined if nothing was taken off an account. The early answer for a sale
    // already paid leaves it out altogether.
    return { order: orderOf(id), due_credit };
  });

  routes.patch('/orders/:orderId/reconcile-payment-state', (call) => {
    const { sale, id, outlet } = atOrder(call, 'orders:read');
    // Goes through the outlet's payment prompts and brings those of this sale up to date.
    // work_done then compares the payment status read before this loop with the one stored after
    // it.
    for (const prompt of store.ofOutlet(PAYMENTS, outlet.id)) if (prompt.sale_id === id) asItStands(store, prompt);
    const till = store.get('transactions', id);
    return {
      work_done: store.get('sales', id)?.buyer_payment_status !== sale.buyer_payment_status,
      order: {
        transaction_payment_method: till?.payment_method,
        order_payment_method: store.get('orders', id)?.payment_method,
        transaction_payment_status: till?.payment_status,
        transaction_payment_ref: till?.payment_ref,
      },
    };
  });

  routes.get('/analytics/export/sales', (call) => {
    const { outlet } = atNamedOutlet(services, call, 'reports:export');
    // The outlet's settings come first, then the outlet's own row, then UTC. The zone decides on
    // which day a sale near midnight falls.
    const zone = String(store.get('store_settings', outlet.id)?.timezone ?? outlet.timezone ?? 'UTC');
    // Days are compared as text and both ends are included. Without a start or an end, 0000 and
    // 9999 stand in as bounds that sort before and after ordinary years.
    const [from, to] = [call.query.get('start_date') ?? '0000', call.query.get('end_date') ?? '9999'];
    const text = (value: unknown) => String(value ?? '');
    const rows = store
      .ofOutlet('sales', outlet.id)
      .filter((sale) => {
        // The day comes from placed_at, and from created_at only where that is missing. Deleted
        // sales and records of customer payments are left out.
        const day = businessDateInTimezone(new Date(String(sale.placed_at ?? sale.created_at)), zone);
        return !sale.deleted_at && !isCustomerPaymentRecord({ metadata: sale.source }) && day >= from && day <= to;
      })
      .map((sale) => {
        // Listed, but it adds nothing: whoever sums up the file comes to the day's net sales.
        const isCalledOff = isVoided({ lifecycleStatus: text(sale.lifecycle_status) });
        // A voided sale reads cancelled in both status columns, whatever its row says about
        // payment and fulfilment.
        const [paid, stage] = isCalledOff
          ? ['cancelled', 'cancelled']
          : [sale.buyer_payment_status, sale.fulfillment_status];
        // The values must keep the order of the header below: four about the sale, three about
        // payment and stage, three amounts, ten in all. A missing text becomes an empty cell and a
        // missing amount counts as 0.
        return [
          ...[sale.id, sale.created_at, store.get('customers', String(sale.customer_id))?.name, sale.channel].map(text),
          ...[sale.payment_method, paid, stage].map(text),
          ...[sale.subtotal_cents, sale.tax_cents, sale.total_cents].map((cents) =>
            csvMoney(isCalledOff ? 0 : Number(cents ?? 0)),
          ),
        ];
      });
    const header = [
      'Sale ID',
      'Date',
      'Customer',
      'Channel',
      'Payment method',
      'Payment status',
      'Fulfilment',
      'Subtotal',
      'Tax',
      'Total',
    ];
    return new TextAnswer('text/csv', csvText([header, ...rows]));
  });
}
