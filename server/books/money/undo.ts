import { randomUUID } from 'node:crypto';
import { cancelRestIdForSale, creditReversalIdForSale, stableUuidFromSeed } from '../../../src/lib/ids/stable-ids';
import { roundBaseQuantity } from '../../../src/lib/quantities/base';
import { voidLedgerIdSeed, voidReversalNote } from '../../../src/lib/sales/void-rules';
import type { Json, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput, type Input } from '../../http/input';
import { balanceEffect, CANCEL_RESTS, postCredit } from './credit';
import { CLOSED, countPurchase, isReturn, moveSaleStock, returnedSaleOf } from './sales';

export const standingReturnsOf = (store: Store, sale: Row): Row[] =>
  store
    .ofOutlet('transactions', String(sale.store_id))
    .filter((row) => isReturn(row) && returnedSaleOf(row) === sale.id && !CLOSED.includes(String(row.payment_status)));

export const returnedCentsOf = (returns: readonly Row[]): number =>
  returns.reduce((sum, back) => sum + Math.abs(Number(back.total_cents)), 0);

/** What follows from a recorded return: its sale says how much has come back, and the customer has bought that much less. */
export function bookReturn(write: Writer, store: Store, back: Row): void {
  const sale = store.get('sales', returnedSaleOf(back));
  if (!sale) return;
  const isWhole = returnedCentsOf(standingReturnsOf(store, sale)) >= Number(sale.total_cents);
  const status = isWhole ? 'refunded' : 'partially_refunded';
  if (store.get('transactions', String(sale.id))) write.put('transactions', { id: sale.id, payment_status: status });
  write.put('sales', { id: sale.id, buyer_payment_status: status, ...(isWhole && { lifecycle_status: 'returned' }) });
  write.put('sale_returns', {
    id: back.id,
    sale_id: sale.id,
    store_id: sale.store_id,
    total_refund_cents: returnedCentsOf([back]),
    status: 'completed',
    refund_status: 'completed',
    created_at: back.created_at,
  });
  const customer = store.get('customers', String(sale.customer_id));
  if (!customer) return;
  const purchases = Math.max(0, Number(customer.total_purchases_cents ?? 0) - returnedCentsOf([back]));
  write.derive('customers', { id: customer.id, total_purchases_cents: purchases });
}

/** The movements that bring back all that has left for an order, for a till that called it off unaware of the packing. */
export function unpackingOf(store: Store, sale: Row): Input[] {
  const moves = store
    .ofOutlet('inventory_adjustments', String(sale.store_id))
    .filter((row) => row.reference_id === sale.id && (row.reference_type === 'sale' || row.reference_type === 'void'));
  return [...new Set(moves.map((row) => row.product_id))].flatMap((product_id) => {
    const ofProduct = moves.filter((row) => row.product_id === product_id);
    const quantity_change = roundBaseQuantity(ofProduct.reduce((sum, row) => sum - Number(row.quantity_change), 0));
    const movement = { adjustment_id: randomUUID(), product_id, location_id: ofProduct[0]?.location_id };
    return quantity_change > 0 ? [{ ...movement, quantity_change }] : [];
  });
}

/** What a till puts back, but no more than is still out: a colleague may have put back what came short. */
export function broughtBack(store: Store, sale: Row, movements: readonly Input[]): Input[] {
  const out = new Map(unpackingOf(store, sale).map((one) => [one.product_id, Number(one.quantity_change)]));
  return movements.flatMap((movement) => {
    const left = out.get(movement.product_id) ?? 0;
    const quantity_change = Math.min(Number(movement.quantity_change), left);
    out.set(movement.product_id, roundBaseQuantity(left - quantity_change));
    return quantity_change > 0 ? [{ ...movement, quantity_change }] : [];
  });
}

const chargesOf = (store: Store, sale: Row): Row[] =>
  store
    .having('credit_transactions', 'transaction_id', String(sale.id))
    .filter((row: Row) => !row.deleted_at && (row.type === 'debit' || row.type === 'adjustment'));

function takeBack(write: Writer, store: Store, charge: Row | undefined, reversal: Row): void {
  if (!charge || reversal.amount_cents === 0) return;
  const { store_id, customer_id, transaction_id } = charge;
  postCredit(write, store, { store_id, customer_id, transaction_id, type: 'adjustment', ...reversal });
}

// Whoever undoes a sale may not have heard of a short pick or an edit that has changed what it charged. So all of it is
// taken back here, under the ids that the till gives its own rows for it.

export function reverseCancelled(write: Writer, store: Store, sale: Row, reason: string | null, by: Json = null): void {
  const charges = chargesOf(store, sale);
  takeBack(write, store, charges[0], {
    id: creditReversalIdForSale(String(sale.id)),
    amount_cents: 0 - charges.reduce((sum, row) => sum + balanceEffect(row), 0),
    notes: `Order cancelled: ${reason ?? ''}`,
    recorded_by: by,
  });
}

export function reverseVoided(write: Writer, store: Store, sale: Row, by: Json): void {
  noteRest(write, sale, 0);
  for (const charge of chargesOf(store, sale)) {
    const id = String(charge.id);
    takeBack(write, store, charge, {
      id: stableUuidFromSeed(voidLedgerIdSeed(id)),
      amount_cents: 0 - balanceEffect(charge),
      notes: voidReversalNote(id),
      recorded_by: by,
    });
  }
}

export interface Cancellation {
  at: string;
  reason: string | null;
  /** Who did it and where the money went; it is kept with the order. */
  record: Input;
  movements: readonly Input[];
  /** What it leaves on the customer's account. */
  restCents?: number;
}

/** Two tills may undo one sale and settle its money differently. The first one's holds on the customer's account. */
const noteRest = (write: Writer, sale: Row, amount_cents: number) =>
  write.put(CANCEL_RESTS, { id: cancelRestIdForSale(String(sale.id)), store_id: sale.store_id, amount_cents });

export function cancelSale(
  write: Writer,
  store: Store,
  sale: Row,
  { at, reason, record, movements, restCents = 0 }: Cancellation,
): void {
  noteRest(write, sale, restCents);
  const id = String(sale.id);
  const till = store.get('transactions', id);
  const states = { fulfillmentStatus: 'cancelled', fulfillment_status: 'cancelled' };
  if (till) {
    write.put('transactions', {
      id,
      payment_status: 'cancelled',
      metadata: { ...asInput(till.metadata), ...record, ...states },
    });
  }
  if (store.get('orders', id)) write.put('orders', { id, status: 'cancelled', fulfillment_status: 'cancelled' });
  write.put('sales', {
    id,
    lifecycle_status: 'cancelled',
    fulfillment_status: 'cancelled',
    buyer_payment_status: 'cancelled',
    cancelled_at: at,
    cancel_reason: reason,
    source: { ...asInput(sale.source), ...record },
  });
  const refunds = standingReturnsOf(store, sale);
  countPurchase(write, store, { ...sale, total_cents: Number(sale.total_cents) - returnedCentsOf(refunds) }, -1);
  for (const refund of refunds) {
    const source = { ...asInput(store.get('sales', String(refund.id))?.source), cancelledWithSale: true };
    write.put('transactions', { id: refund.id, payment_status: 'cancelled' });
    write.put('sales', { id: refund.id, lifecycle_status: 'cancelled', source });
  }
  moveSaleStock(write, store, sale, movements, 'void');
}
