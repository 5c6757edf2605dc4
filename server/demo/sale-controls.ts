import { noteJobException } from '../books/money/job-exceptions';
import { noteListingExceptions } from '../books/money/listing-exceptions';
import { DAY, type Shop, type Trade } from './trade';

const AGREED_DAYS_AGO = [2, 3, 5, 9, 16, 23];

/**
 * Some past lines were haggled for, one product was turned off for a while just after it was sold, and a cashier went on
 * selling on a day that they were to spend in the store. No total changes.
 */
export function addSalesToReview(trade: Trade, shop: Shop): void {
  const { store, write } = trade;
  const { outlet } = shop;
  sellFromTheStore(trade, shop);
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

/** Their till was offline, and heard of the other job only in the evening. */
function sellFromTheStore({ store, write }: Trade, { outlet, team }: Shop): void {
  const cashier = store.ofOutlet('store_members', outlet.id).find(({ user_id }) => user_id === team.cashiers[0]);
  const evening = store.now().getTime() - 6 * DAY;
  const sales = store
    .ofOutlet('transactions', outlet.id)
    .filter((sale) => sale.cashier_id === cashier?.user_id && Date.parse(String(sale.created_at)) < evening)
    .slice(-3);
  if (!cashier) return;
  const moved = write.put('store_members', { id: cashier.id, role: 'storekeeper' });
  for (const sale of sales) noteJobException(write, store, sale, [], moved);
  write.put('store_members', { id: cashier.id, role: cashier.role });
}
