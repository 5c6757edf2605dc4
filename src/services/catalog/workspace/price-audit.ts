import type { PriceEntry } from '@/lib/catalog/workspace/price-form';
import type { ScreenProduct } from '@/lib/catalog/workspace/screen-product';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { writeLocally } from '@/services/local-write';

/** This device's own note of a price change; it isn't synced. */
export function auditPriceChange(before: ScreenProduct, entry: PriceEntry): Promise<void> {
  const metadata = {
    type: 'price_change',
    previous_price_cents: before.price_cents,
    new_price_cents: entry.priceCents,
    previous_cost_cents: before.cost_cents,
    new_cost_cents: entry.costCents,
    discount_price_cents: entry.discountPriceCents,
    discount_percentage: entry.discountPercentage,
  };
  return writeLocally({ reason: 'price-audited', tables: ['inventory_audit'] }, async ({ db }) => {
    await db.runAsync(
      `INSERT INTO inventory_audit (id, product_id, store_id, change_amount, reason, metadata, created_at)
       VALUES (?, ?, ?, 0, 'Price update from product detail screen', ?, ?)`,
      [newId(), before.id, before.store_id, JSON.stringify(metadata), nowIso()],
    );
  });
}
