/*
 * Quotes what becomes of an order that can only be supplied in part, and records that decision
 * once per order. The preview and the decision go through the same access check and the same
 * quoteFor, so both refuse the same orders; only the decision writes.
 */
import { ALREADY_DECIDED_MESSAGE } from '../../../src/lib/orders/short-pick';
import { ORDER_CANCELLED_MESSAGE } from '../../../src/lib/orders/stage-change';
import { atNamedOutlet, ownRow } from '../../auth/access';
import { standingOfOrder } from '../../books/orders/orders';
import { settleOrder } from '../../books/orders/settle-order';
import {
  DECISIONS,
  mayDecideSupply,
  quoteSupply,
  recordSupply,
  requireOwnLines,
  supplyLinesIn,
} from '../../books/orders/short-supply';
import type { Row } from '../../data/rows';
import { conflict, forbidden } from '../../http/errors';
import { requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/** What an order gets when not all of it is there. */
export function shortSupplyCalls(routes: Router, services: Services): void {
  const { store } = services;

  function ownOrder(call: Call): Row {
    const { outlet, member } = atNamedOutlet(services, call, 'orders:read');
    const sale = ownRow(store, outlet, 'sales', call.params.orderId, 'order');
    if (!mayDecideSupply(store, member, sale)) throw forbidden('Your role does not allow fulfilling orders.');
    return sale;
  }

  function quoteFor(sale: Row, { body }: Call) {
    const standing = standingOfOrder(store, String(sale.id));
    if (standing === 'cancelled') throw conflict(ORDER_CANCELLED_MESSAGE, { code: 'ORDER_CANCELLED' });
    // A sale marked not_required has no fulfilment left to adjust, so it is refused just like a
    // delivered one.
    if (standing === 'delivered' || sale.fulfillment_status === 'not_required')
      throw conflict('This order was handed over already.', { code: 'STAGE_PASSED' });
    const supply = supplyLinesIn(body);
    requireOwnLines(store, sale, supply);
    return quoteSupply(store, sale, supply);
  }

  routes.post('/orders/:orderId/fulfillment-adjustments/preview', (call) => ({
    quote: quoteFor(ownOrder(call), call),
  }));

  routes.post('/orders/:orderId/fulfillment-adjustments', (call) => {
    const sale = ownOrder(call);
    const key = requiredText(call.body, 'idempotency_key');
    const earlier = store.get(DECISIONS, String(sale.id));
    // The same key gets the stored quote back and writes nothing; another key gets a conflict that
    // carries the stored quote. This comes before quoteFor, so that a repeated request is still
    // answered once the order has been delivered.
    if (earlier?.idempotency_key === key) return { quote: earlier.quote };
    if (earlier) throw conflict(ALREADY_DECIDED_MESSAGE, { code: 'ALREADY_DECIDED', quote: earlier.quote });
    const quote = quoteFor(sale, call);
    store.change({}, (write) => {
      // The decision is recorded first, so that settleOrder runs with it in place, within the same
      // change.
      recordSupply(write, store, sale, quote, key);
      settleOrder(write, store, String(sale.id));
    });
    // A colleague may have packed the order meanwhile: then it gets what has left.
    return { quote: store.get(DECISIONS, String(sale.id))?.quote };
  });
}
