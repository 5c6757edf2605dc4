import type { LocalDb } from '@/db';
import type { SaleRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import type { CodCollectedTender } from '@/lib/orders/cod-tender';
import { STANDINGS } from '@/lib/sales/standings';
import { trimmedText } from '@/lib/values/words';
import type { LocalWrite } from '@/services/local-write';
import { queueSaleUpdate } from '../recording/push-payload';
import { writeStanding } from '../write-standing';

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

/** Only on this device. An order that has been delivered is complete with that. */
export async function writePaidMark(db: LocalDb, saleId: string, mark: PaidMark): Promise<void> {
  const { codTender, paymentMethod, collectedBy = null, unbookedCents = 0 } = mark;
  const [at, notes] = [nowIso(), trimmedText(mark.notes)];
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [saleId]);
  const collected = codTender && {
    cod_collected_tender: codTender,
    cod_collected_by: collectedBy,
    cod_unbooked_cents: unbookedCents,
    // Nobody pays at the door for what is known to be missing. What turns out to be missing later was paid.
    cod_unsupplied_cents: (sale?.short_supply_goods_cents ?? 0) + (sale?.short_supply_shipping_cents ?? 0),
  };
  const method = paymentMethod && { payment_method: paymentMethod };
  await writeStanding(db, saleId, STANDINGS.paid, {
    at,
    till: { ...method, ...(notes && { notes }) },
    metadata: collected && { source: collected },
    sale: {
      ...method,
      ...(['delivered', 'fulfilled'].includes(sale?.fulfillment_status ?? '') && { lifecycle_status: 'completed' }),
      amount_paid_cents: sale?.total_cents ?? null,
      store_funds_status: 'received',
      buyer_paid_at: sale?.buyer_paid_at ?? at,
      store_funds_received_at: sale?.store_funds_received_at ?? at,
    },
    source: collected,
  });
}

/** Marks a sale paid and tells the server. */
export async function markSalePaymentReceivedLocally(
  write: LocalWrite,
  saleId: string,
  mark: PaidMark = {},
): Promise<void> {
  await writePaidMark(write.db, saleId, mark);
  await write.db.runAsync('UPDATE sales SET synced = 0 WHERE id = ?', [saleId]);
  // The pull brings an order in two records, and may have written only one of them so far.
  if (!(await queueSaleUpdate(write, saleId)))
    throw new Error('This order is still on its way to this device. Try again in a moment.');
  write.touch(PAYMENT_TABLES);
}
