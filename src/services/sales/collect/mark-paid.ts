import type { LocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import type { CodCollectedTender } from '@/lib/orders/cod-tender';
import { trimmedText } from '@/lib/values/words';
import type { LocalWrite } from '@/services/local-write';
import { queueSaleUpdate } from '../recording/push-payload';

export const PAYMENT_TABLES = ['transactions', 'sales', 'customers', 'credit_transactions'];

interface PaidMark {
  /** Take the place of the sale's notes. */
  notes?: string | null;
  /** With what a cash-on-delivery order was paid: cash-up counts its money there. */
  codTender?: CodCollectedTender;
  /** Who has that money now. */
  collectedBy?: string | null;
  /** What of it stands in no ledger row, as the order's debt hasn't reached this device. The server books it. */
  unbookedCents?: number;
  paymentMethod?: string;
}

/** Nobody pays at the door for what is known to be missing. What turns out to be missing later was paid. */
const UNSUPPLIED_CENTS = `(SELECT COALESCE(short_supply_goods_cents, 0) + COALESCE(short_supply_shipping_cents, 0)
  FROM sales WHERE id = ?1)`;

const withTender = (column: string, path: string) =>
  `CASE WHEN ?3 IS NULL THEN ${column}
    ELSE json_set(CASE WHEN json_valid(${column}) THEN ${column} ELSE '{}' END, '${path}.cod_collected_tender', ?3,
      '${path}.cod_collected_by', ?5, '${path}.cod_unbooked_cents', ?6,
      '${path}.cod_unsupplied_cents', ${UNSUPPLIED_CENTS}) END`;

/** Both records of the sale, on this device only. */
export async function writePaidMark(db: LocalDb, saleId: string, mark: PaidMark): Promise<void> {
  const { codTender = null, paymentMethod = null, collectedBy = null, unbookedCents = 0 } = mark;
  const params = [saleId, nowIso(), codTender, paymentMethod, collectedBy, unbookedCents];
  await db.runManyAsync([
    {
      sql: `UPDATE transactions SET payment_status = 'completed', updated_at = ?2, metadata = ${withTender('metadata', '$.source')},
              payment_method = COALESCE(?4, payment_method), notes = COALESCE(?7, notes) WHERE id = ?1`,
      params: [...params, trimmedText(mark.notes)],
    },
    {
      sql: `UPDATE sales SET buyer_payment_status = 'paid', amount_paid_cents = total_cents, store_funds_status = 'received',
              buyer_paid_at = COALESCE(buyer_paid_at, ?2), store_funds_received_at = COALESCE(store_funds_received_at, ?2),
              updated_at = ?2, source = ${withTender('source', '$')}, payment_method = COALESCE(?4, payment_method) WHERE id = ?1`,
      params,
    },
  ]);
}

/** Marks a sale paid and tells the server. An order that has been delivered is complete with that. */
export async function markSalePaymentReceivedLocally(
  write: LocalWrite,
  saleId: string,
  mark: PaidMark = {},
): Promise<void> {
  await writePaidMark(write.db, saleId, mark);
  await write.db.runAsync(
    `UPDATE sales SET synced = 0,
       lifecycle_status = CASE WHEN fulfillment_status IN ('delivered', 'fulfilled') THEN 'completed' ELSE lifecycle_status END
     WHERE id = ?`,
    [saleId],
  );
  // The pull brings an order in two records, and may have written only one of them so far.
  if (!(await queueSaleUpdate(write, saleId)))
    throw new Error('This order is still on its way to this device. Try again in a moment.');
  write.touch(PAYMENT_TABLES);
}
