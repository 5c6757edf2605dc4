import { noteListingExceptions } from '../books/listing-exceptions';
import { DAY, type Shop, type Trade } from './trade';

const AGREED_DAYS_AGO = [2, 3, 5, 9, 16, 23];

/** Some past lines were haggled for, and one product was turned off for a while just after it was sold. No total changes. */
export function addSalesToReview({ store, write }: Trade, { outlet }: Shop): void {
  const lines = store.ofOutlet('transaction_items', outlet.id);
  const lineOf = (daysAgo: number) =>
    lines.findLast((line) => Date.parse(String(line.created_at)) < store.now().getTime() - daysAgo * DAY);
  const approver = store.get('merchants', String(outlet.merchant_id))?.owner_user_id ?? null;
  for (const [at, line] of AGREED_DAYS_AGO.map(lineOf).entries()) {
    if (!line) continue;
    const price = Number(line.unit_price_cents);
    write.put('sale_items', { id: line.id, price_source: 'agreed' });
    write.put('transaction_items', {
      id: line.id,
      price_source: 'agreed',
      prior_unit_price_cents: Math.ceil((price * 1.15) / 50) * 50,
      unit_cost_cents: Math.round(price * (at === 1 ? 1.03 : 0.85)),
      agreed_approver_user_id: approver,
      agreed_approved_at: line.created_at,
    });
  }

  const line = lineOf(4);
  const sale = store.get('transactions', String(line?.transaction_id));
  if (!line || !sale) return;
  const listing = { store_id: outlet.id, product_id: line.product_id };
  write.put('store_products', { ...listing, is_active: false });
  noteListingExceptions(write, store, sale, [line]);
  write.put('store_products', { ...listing, is_active: true });
}
