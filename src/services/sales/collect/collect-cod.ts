/*
 * Settles a sale that was not sold on account in a single pass: money leaves the customer's ledger
 * where it was booked there, and the sale gets its paid mark. The work runs inside the caller's
 * write, and its order matters: the sale is checked, short supply is credited, the debt is read,
 * the amounts are compared, and only then are the ledger row and the mark written. A second
 * collection of the same sale finds nothing booked and the mark already set, so it adds neither.
 * The till's own entry point opens the write itself and always takes whatever is owed.
 */
import type { ReadDb } from '@/db';
import { codCollectCreditIdForSale } from '@/lib/ids/stable-ids';
import type { CodCollectedTender } from '@/lib/orders/cod-tender';
import { wholeCents } from '@/lib/sales/cents';
import { COD_BALANCE_CHANGED_MESSAGE, COD_COLLECTED_NOTE } from '@/lib/sales/cod';
import { isCodPaymentMethodName, isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { isSaleMarkedPaid } from '@/lib/sales/sale-due';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { recordCreditTransaction } from '@/services/receivables';
import { runningVisitId } from '@/stores/cart';
import { readNamedAccount } from '../tenders/checkout-sale';
import { readCollectable } from './cod-amounts';
import { markSalePaymentReceivedLocally } from './mark-paid';
import { requireCollectableSale } from './payment-row';
import { applyShortSupply } from './short-supply';

const FULL_AMOUNT_MESSAGE = 'Enter the full outstanding amount to confirm this payment.';

interface Collection {
  tender: CodCollectedTender;
  /** What the person was shown. */
  expectedOwedCents?: number | null;
  /** What they say they took. */
  requestedCents?: number;
  /** Of the ledger row. */
  notes: string;
  /** Of the sale. */
  markNotes?: string | null;
  recordedBy?: string | null;
}

/** Takes all that a sale owes, off the customer's account where it was booked there, and marks the sale paid. */
export async function collectCodAndMarkPaidLocally(write: LocalWrite, saleId: string, collection: Collection) {
  const { db } = write;
  const { tender, expectedOwedCents, requestedCents, notes, recordedBy } = collection;
  const row = await requireCollectableSale(db, saleId);
  if (isOnAccountPaymentMethod(row.payment_method))
    throw new Error('This sale is on the customer’s account. Record a payment for it.');
  // Has to come before the debt is read. With 3000 of a 10,000 order not delivered, reading first
  // would ask for the 3000 as well.
  await applyShortSupply(write, saleId);
  const { owedCents, bookedCents } = await readCollectable(db, row);
  // A caller that passes no expected amount skips this check. One that showed 8000 while 7000 is
  // owed now is refused, so nobody confirms a figure they didn't see.
  if (expectedOwedCents != null && wholeCents(expectedOwedCents) !== owedCents)
    throw new Error(COD_BALANCE_CHANGED_MESSAGE);
  if (requestedCents !== undefined && requestedCents < owedCents) throw new Error(FULL_AMOUNT_MESSAGE);

  // Without a booked amount or a named account, as for a walk-in, there is no debt to take off, so
  // no ledger row is written and the sale is just marked paid.
  const customerId = bookedCents > 0 && (await readNamedAccount(db, row.customer_id)) ? row.customer_id : null;
  const credit = customerId
    ? await recordCreditTransaction(
        write,
        customerId,
        row.store_id,
        -bookedCents,
        tender === 'cash' ? 'payment' : tender,
        {
          id: await nextCollectionId(db, saleId),
          transactionId: saleId,
          notes,
          recordedBy,
          visitId: runningVisitId(customerId),
        },
      )
    : null;
  // A sale that is marked paid already can still have had a booked debt taken off above. Its first
  // mark then stays as it is.
  if (!isSaleMarkedPaid(row)) {
    // Left undefined for other payment methods, and writePaidMark then drops the collector and the
    // unbooked cents too.
    const codTender = isCodPaymentMethodName(row.payment_method) ? tender : undefined;
    await markSalePaymentReceivedLocally(write, saleId, {
      notes: collection.markNotes,
      codTender,
      collectedBy: recordedBy,
      unbookedCents: credit ? 0 : owedCents,
    });
  }
  return { credit, outstandingCents: owedCents };
}

/** Two devices that collect the same money come to the same id, and the server takes it once. */
async function nextCollectionId(db: ReadDb, saleId: string): Promise<string> {
  // Deleted rows count as taken too, since the query doesn't filter them out. If the id of attempt
  // 0 exists, attempt 1 is tried, and so on until one is free.
  for (let attempt = 0; ; attempt += 1) {
    const id = codCollectCreditIdForSale(saleId, attempt);
    if (!(await db.getFirstAsync('SELECT 1 FROM credit_transactions WHERE id = ?', [id]))) return id;
  }
}

/** Collects an order that was made at a till. */
export async function confirmPosCodPaymentLocally(
  saleId: string,
  tender: CodCollectedTender = 'cash',
  options: Pick<Collection, 'expectedOwedCents' | 'recordedBy'> = {},
): Promise<void> {
  await writeLocally({ reason: 'sale-payment-settled', tables: [], label: `confirmPosCodPayment:${saleId}` }, (write) =>
    collectCodAndMarkPaidLocally(write, saleId, { ...options, tender, notes: COD_COLLECTED_NOTE }),
  );
}
