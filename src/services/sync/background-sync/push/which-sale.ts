/*
 * Builds a short sentence that names a sale by its number, with the customer and the amount as far
 * as the local database or the caller supplies them.
 */
import { withLocalDb } from '@/db';
import { formatCurrencyInFull } from '@/lib/money';
import { formatShortOrderReference } from '@/lib/orders/order-texts';

interface Named {
  name: string | null;
  currency: string | null;
  total: number | null;
}

/** For a person who has long served the next customer. Without an amount it is the sale's own. */
export async function tellWhichSale(saleId: string, amountCents?: number): Promise<string> {
  const sale = await withLocalDb((db) =>
    db.getFirstAsync<Named>(
      `SELECT customer.name, store.currency_code AS currency, sale.total_cents AS total FROM sales sale
       LEFT JOIN customers customer ON customer.id = sale.customer_id LEFT JOIN stores store ON store.id = sale.store_id
       WHERE sale.id = ?`,
      [saleId],
    ),
  );
  const of = sale?.name ? ` of ${sale.name}` : '';
  // Only a missing amount falls back to the sale's total; 0 counts as given. The sign is dropped
  // below, so -500 reads the same as 500.
  const cents = amountCents ?? sale?.total;
  const amount = cents == null ? '' : `, ${formatCurrencyInFull(Math.abs(cents), sale?.currency)}`;
  return `Sale #${formatShortOrderReference(saleId)}${of}${amount}.`;
}
