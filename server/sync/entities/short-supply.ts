import { settleOrder } from '../../books/orders/settle-order';
import {
  DECISIONS,
  mayDecideSupply,
  quoteSupply,
  recordSupply,
  resendSupply,
  supplyLinesIn,
} from '../../books/orders/short-supply';
import { optionalText } from '../../http/input';
import type { Entity } from '../operation';
import { denied } from '../rights';
import { rowOf, waitFor } from '../rules';

/** A decision made without a connection. It can't be given up, so one that comes too late is answered with what holds. */
const fulfillmentAdjustments: Entity = {
  permission: () => 'orders:read',
  apply(operation, books) {
    const { payload, entityId: id, member } = operation;
    const { store, write } = books;
    const sale = rowOf('sales', id, operation, books);
    if (!sale) throw waitFor('transactions', id);
    if (!mayDecideSupply(store, member, sale)) throw denied('orders:fulfill');
    const isNoOrder = sale.fulfillment_status === 'not_required';
    // One that was called off may turn out to have been handed over.
    if (isNoOrder || store.get(DECISIONS, id)) {
      resendSupply(write, store, sale);
      return { idempotent_hit: true };
    }
    const quote = quoteSupply(store, sale, supplyLinesIn(payload));
    recordSupply(write, store, sale, quote, optionalText(payload, 'idempotency_key') ?? operation.id);
    settleOrder(write, store, id);
    return undefined;
  },
};

export const SHORT_SUPPLY: Record<string, Entity> = { fulfillment_adjustments: fulfillmentAdjustments };
