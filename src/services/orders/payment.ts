/*
 * Takes cash-on-delivery money for an order that was already placed, and brings the device's copy
 * of a payment in line with the server's. A collection goes one of two ways: a POS order is
 * confirmed on the device alone, while any other is confirmed by the server first and then
 * mirrored locally. Reconciling runs from the server's answer into the local `transactions` row
 * and turns its own failures into a plain result.
 */
import { withinServerWait } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import type { CodCollectedTender } from '@/lib/orders/cod-tender';
import { COD_BALANCE_CHANGED_MESSAGE } from '@/lib/sales/cod';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { requestSync, writeLocally } from '@/services/local-write';
import {
  confirmPosCodPaymentLocally,
  loadCodCollectQuote,
  mirrorMarketplaceCodCollectionLocally,
} from '@/services/sales/collect';

// The money of an order, after it was placed.

interface OrderRef {
  saleId: string;
  storeId: string;
}

/** A marketplace order's money is the server's to record, so that needs a connection. */
export async function collectCodPayment(
  collection: OrderRef & {
    isPos: boolean;
    tender: CodCollectedTender;
    expectedOwedCents?: number | null;
    actorId?: string | null;
  },
): Promise<void> {
  const { saleId, storeId, isPos, tender, expectedOwedCents, actorId } = collection;
  // Without an expected amount the balance isn't compared at all. With 4000 expected and a quote
  // of 2500, this throws before the server is asked, so nothing has been recorded.
  const quote = isPos || expectedOwedCents == null ? null : await loadCodCollectQuote(saleId);
  if (quote && quote.owedCents !== expectedOwedCents) throw new Error(COD_BALANCE_CHANGED_MESSAGE);
  if (isPos) return confirmPosCodPaymentLocally(saleId, tender, { expectedOwedCents, recordedBy: actorId });
  const body = { store_id: storeId, collected_tender: tender };
  // Stays outside the `try`: a failure here must reach the caller, as no money has been mirrored
  // yet.
  const { due_credit } = await apiClient.patch<{ due_credit?: ServerRow }>(`/orders/${saleId}/confirm-payment`, body);
  try {
    await mirrorMarketplaceCodCollectionLocally(saleId, tender, due_credit);
  } catch (error) {
    // The money is taken. Told that it failed, somebody would ask for it again.
    console.warn('[OrdersScreen] Confirmed CoD payment left to the next sync:', error);
    requestSync();
  }
}

/**
 * One shared object stands for both "offline" and "failed", so callers must not change it.
 */
const UNCHECKED = { workDone: false, localPatched: false };

/** Asks the server whether the order was paid meanwhile. Never fails. */
export async function reconcileOrderPaymentState({ saleId, storeId }: OrderRef): Promise<typeof UNCHECKED> {
  try {
    if (!(await isOnline())) return UNCHECKED;
    const path = `/orders/${saleId}/reconcile-payment-state`;
    const { work_done, order = {} } = await withinServerWait(
      apiClient.patch<{ work_done?: unknown; order?: ServerRow }>(path, { store_id: storeId }),
    );
    // The transaction's method wins over the order's when both are filled.
    const method = filledText(order.transaction_payment_method) ?? filledText(order.order_payment_method);
    const values = [method, filledText(order.transaction_payment_status), filledText(order.transaction_payment_ref)];
    const localPatched = values.some(Boolean);
    if (localPatched) {
      // A value the server left out keeps what the row has, through COALESCE. `IS NOT 'cancelled'`
      // also lets a row with a null status through, which `<>` would skip.
      await writeLocally(
        { reason: 'order-payment-reconciled', tables: ['transactions'], assertPolicy: false },
        ({ db }) =>
          db.runAsync(
            `UPDATE transactions SET payment_method = COALESCE(?, payment_method), payment_status = COALESCE(?, payment_status),
             payment_ref = COALESCE(?, payment_ref), updated_at = ? WHERE id = ? AND payment_status IS NOT 'cancelled'`,
            [...values, nowIso(), saleId],
          ),
      );
    }
    if (work_done) requestSync();
    return { workDone: Boolean(work_done), localPatched };
  } catch (error) {
    console.warn('[OrdersScreen] Payment reconciliation failed:', error);
    return UNCHECKED;
  }
}
