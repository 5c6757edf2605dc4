/*
 * Brings payments that the server has already recorded onto this device, so they show at once. The
 * cash-on-delivery path adopts the server's ledger row, if one was given, then marks the sale paid
 * and asks for a sync once the write is over. The cash path just writes the paid mark with a
 * changed method. Both use writePaidMark directly, as its sibling that tells the server would
 * queue the payment again.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import type { CodCollectedTender } from '@/lib/orders/cod-tender';
import { isMoneyRow } from '@/lib/receivables/credit-balance';
import { signedCents } from '@/lib/sales/cents';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { trimmedText, wordOf } from '@/lib/values/words';
import { requestSync, writeLocally } from '@/services/local-write';
import { PAYMENT_TABLES, writePaidMark } from './mark-paid';
import { balanceChange } from './short-supply';

// The server has taken these payments already. They are shown here before the next pull brings them, and nothing is queued.

export async function mirrorMarketplaceCodCollectionLocally(
  saleId: string,
  tender: CodCollectedTender,
  serverCredit?: ServerRow | null,
): Promise<void> {
  await writeLocally(
    { reason: 'marketplace-cod-confirmed', tables: PAYMENT_TABLES, assertPolicy: false },
    async ({ db, tx }) => {
      try {
        // The adoption is a transaction of its own within the write. If it fails, the error is
        // logged and the paid mark below is written all the same.
        if (serverCredit)
          await withDbTransaction(
            (part) => adoptCollection(part, saleId, serverCredit),
            `adoptCodCollectionCredit:${saleId}`,
            tx,
          );
      } catch (error) {
        console.warn('[deliverySale] Collection credit left to the next pull:', error);
      }
      await writePaidMark(db, saleId, { codTender: tender });
    },
  );
  requestSync();
}

async function adoptCollection(db: LocalDb, saleId: string, credit: ServerRow): Promise<void> {
  const [id, customerId] = [trimmedText(credit.id), trimmedText(credit.customer_id)];
  const [cents, type, now] = [signedCents(credit.amount_cents), wordOf(credit.type), nowIso()];
  // A collection is a negative money row of this very sale, such as -6000. Anything else would
  // move the balance for the wrong reason.
  const isCollection = credit.transaction_id === saleId && cents < 0 && isMoneyRow(credit);
  if (!id || !customerId || !isCollection) return;
  // The store comes from the local sale, so nothing is inserted while that sale is missing here or
  // has no store. A row with the same id is ignored.
  const { changes } = await db.runAsync(
    `INSERT OR IGNORE INTO credit_transactions (id, customer_id, store_id, transaction_id, amount_cents, type, notes, created_at, updated_at)
     SELECT ?, ?, store_id, id, ?, ?, ?, ?, ? FROM sales WHERE id = ? AND store_id IS NOT NULL`,
    [id, customerId, cents, type, filledText(credit.notes), filledText(credit.created_at) ?? now, now, saleId],
  );
  // The balance follows the insert: when the row was here already, its cents are in the balance,
  // and adding them again would count the payment twice.
  if (changes > 0) await db.runManyAsync([balanceChange(customerId, cents, now)]);
}

/** A sale that waited for a card or a wallet was paid in cash instead. */
export function applyServerCashSettlementLocally(saleId: string, notes?: string | null): Promise<void> {
  // No tender is passed, so the mark carries no cash-on-delivery details, and the customer's
  // ledger stays untouched.
  return writeLocally(
    { reason: 'sale-payment-settled', tables: ['transactions', 'sales'], assertPolicy: false },
    ({ db }) => writePaidMark(db, saleId, { notes, paymentMethod: 'cash' }),
  );
}
