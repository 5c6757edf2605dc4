/*
 * Handles two moments in syncing the credit rows of such sales. When a push fails because the sale
 * is unknown, the queue row is passed on to the allocation holds, which answer with retry or
 * parked. When a row comes back from the server, it is first checked without opening a
 * transaction, then compared with the stored row inside one. Only a differing amount is written,
 * together with the customer's balance.
 */
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { normalizeId } from '@/lib/ids/normalize-id';
import { codShortSupplyCreditIdForSale, creditReversalIdForSale } from '@/lib/ids/stable-ids';
import { chequeBalanceDelta, type LedgerAmount } from '@/lib/receivables/credit-balance';
import { isCancelRestNote } from '@/lib/sales/undo/cancelled-account';
import { isVoidReversalNote } from '@/lib/sales/void-rules';
import { COD_SHORT_SUPPLY_SALE_MISSING_REVIEW_MESSAGE } from '@/lib/sync/push/push-rejection';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { hasPending } from '@/services/local-write/open-rows';
import { markAllocationParentMissing } from './allocations';

// Goods that never arrived are taken off a cash-on-delivery sale by a ledger row of its own.

/** The server doesn't know the delivery order yet: the row waits for it. */
export function deferCodShortSupplySaleMissing(
  queueId: string,
  error?: string | null,
  nowMs: number = Date.now(),
): Promise<'retry' | 'parked'> {
  // An empty error text falls back to the default message too, because of || instead of ??.
  return markAllocationParentMissing(queueId, error || 'Waiting for the order to sync', nowMs, {
    parkMessage: COD_SHORT_SUPPLY_SALE_MISSING_REVIEW_MESSAGE,
  });
}

/**
 * Mirrors the columns of the SELECT below. The type parameter of getFirstAsync checks nothing at
 * run time, so a column dropped from the query would arrive as undefined without a type error.
 */
interface LocalCredit extends LedgerAmount {
  customer_id: string | null;
  transaction_id: string | null;
  type: string | null;
  amount_cents: number | null;
}

/** For short supply and for sales that were undone: takes over the amount that the server settled on, and moves the customer's balance with it. */
export async function adoptServerCodShortSupplyRow(serverRow: unknown): Promise<'skipped' | 'unchanged' | 'adopted'> {
  if (!isRecord(serverRow) || serverRow.deleted_at) return 'skipped';
  const id = normalizeId(serverRow.id);
  const saleId = String(serverRow.transaction_id ?? '').trim();
  const ofSale = [codShortSupplyCreditIdForSale(saleId), creditReversalIdForSale(saleId)];
  const isOfUndoing = isCancelRestNote(serverRow.notes) || isVoidReversalNote(serverRow.notes);
  // A row qualifies by its note or by an id derived from its sale. Without the test for an empty
  // saleId, an id derived from no sale at all could count as a match.
  if (!id || !(isOfUndoing || (saleId !== '' && ofSale.includes(id)))) return 'skipped';
  // NaN stands in for a missing amount because Number(null) is 0, which would pass as a real
  // amount and wipe out the credit.
  const amount = Math.round(Number(serverRow.amount_cents ?? Number.NaN));
  // An unsent local change to this credit goes first: the server's amount doesn't overwrite it.
  if (!Number.isFinite(amount) || (await hasPending('credit_transactions', id))) return 'skipped';

  return withDbTransaction(async (db) => {
    const local = await db.getFirstAsync<LocalCredit>(
      `SELECT customer_id, transaction_id, amount_cents, type, cheque_details FROM credit_transactions
       WHERE id = ? AND deleted_at IS NULL`,
      [id],
    );
    if (!local || normalizeId(local.transaction_id) !== normalizeId(saleId)) return 'skipped';
    const serverCustomer = String(serverRow.customer_id ?? '').trim();
    // Customers are compared only where both sides name one. With two different customers the
    // balance of the wrong one would move.
    if (serverCustomer && local.customer_id && serverCustomer !== local.customer_id) return 'skipped';
    // Makes a repeated server row harmless: after the first adoption the amounts are equal, so the
    // balance isn't moved a second time.
    if (Math.round(local.amount_cents ?? 0) === amount) return 'unchanged';

    const updatedAt = filledText(serverRow.updated_at) ?? nowIso();
    await db.runAsync('UPDATE credit_transactions SET amount_cents = ?, updated_at = ? WHERE id = ?', [
      amount,
      updatedAt,
      id,
    ]);
    // The local object still holds the amount from before the update, so the difference is taken
    // between old and new. If it comes to -200, a balance of 1000 becomes 800 and an empty one
    // becomes -200.
    const moved = chequeBalanceDelta(local, { ...local, amount_cents: amount });
    if (moved !== 0 && local.customer_id) {
      await db.runAsync(
        `UPDATE customers SET credit_balance_cents = COALESCE(credit_balance_cents, 0) + ?, updated_at = ?
         WHERE id = ?`,
        [moved, updatedAt, local.customer_id],
      );
    }
    return 'adopted';
  }, `outbox:cod-short-supply:${id}`);
}
