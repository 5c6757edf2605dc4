/*
 * Puts one fixed cash sale through the payment service and throws if it is refused.
 */
import { paymentService } from '@/services/sales/tenders';
import { OUTLET_ID, snapshotId } from './snapshot-data';

export const RICE = {
  product_id: snapshotId('00000001', 7),
  product_name: 'Rice',
  quantity: 2,
  unit_price_cents: 1250,
};

/** A cash sale of one line at the large outlet. */
export async function sell(): Promise<void> {
  // The totals are written out, not derived: 2 × 1,250 = 2,500. A change to `RICE` has to be made
  // here too.
  const metadata = { store_id: OUTLET_ID, subtotal_cents: 2500, tax_cents: 0, total_cents: 2500, cartItems: [RICE] };
  const { success, message } = await paymentService.processPayment({
    method: 'cash',
    amount: 2500,
    currency: 'GHS',
    metadata,
  });
  if (!success) throw new Error(message);
}
