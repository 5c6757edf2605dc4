/*
 * Fills a store with a few shelves of sample products, their stock and a walk-in customer, then
 * notes the time in store_settings. Everything happens in one writeLocally call with one shared
 * timestamp for shelves, products and settings. The rows carry is_demo = 1, which is how clearing
 * finds them later. Nothing here looks for earlier samples, so a second run creates rows with new
 * ids again.
 */
import { insertOneRow } from '@/db/one-row';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { newCustomerRow } from '@/services/customers/create';
import { type LocalWrite, writeLocally } from '@/services/local-write';

type Sample = readonly [name: string, priceCents: number, stock: number];

// biome-ignore format: a table
const SHELVES: readonly { name: string; description: string; code: string; products: readonly Sample[] }[] = [
  { name: 'Drinks', description: 'Water and soft drinks', code: 'DRK', products: [['Water 500 ml', 350, 100], ['Cola 330 ml', 700, 48], ['Orange juice 1 L', 2400, 20]] },
  { name: 'Snacks', description: 'Something for on the way', code: 'SNK', products: [['Plantain chips', 600, 40], ['Biscuits', 900, 60]] },
  { name: 'Household', description: 'For washing and cleaning', code: 'HSE', products: [['Bar soap', 1200, 30], ['Washing powder 1 kg', 3200, 15]] },
];

/**
 * The tables written below. One that is added to the seeding belongs here as well.
 */
const TABLES = ['customers', 'product_categories', 'products', 'inventory', 'store_settings'];

/** Only the customer goes to the server; shelves, products and stock stay on this device. */
export function seedDemoData(storeId: string): Promise<void> {
  const now = nowIso();
  return writeLocally(
    { reason: 'sample-data-seeded', tables: TABLES, label: `demo:seed:${storeId}` },
    async (write) => {
      await addWalkIn(write, storeId);
      await addShelves(write, { store_id: storeId, created_at: now, updated_at: now });
      // Seeding after a clear sets demo_data_cleared back to 0, so the status reads as seeded and
      // not cleared. On conflict created_at keeps its first value.
      await write.db.runAsync(
        `INSERT INTO store_settings (store_id, demo_data_seeded_at, demo_data_cleared, created_at, updated_at)
       VALUES (?1, ?2, 0, ?2, ?2)
       ON CONFLICT(store_id) DO UPDATE SET demo_data_seeded_at = ?2, demo_data_cleared = 0, updated_at = ?2`,
        [storeId, now],
      );
    },
  );
}

async function addWalkIn({ db, enqueue }: LocalWrite, store_id: string): Promise<void> {
  const row = newCustomerRow({ store_id, name: 'Walk-in Customer', is_default: true });
  await insertOneRow(db, 'customers', { ...row, is_demo: 1 });
  // The local row holds is_demo as 1, while the payload for the server carries the flags as
  // booleans.
  const payload = { ...row, is_default: true, is_demo: true, is_active: true };
  await enqueue({ entityType: 'customers', entityId: row.id, operation: 'create', payload });
}

async function addShelves({ db }: LocalWrite, own: { store_id: string; created_at: string; updated_at: string }) {
  const sample = { ...own, is_demo: 1, is_active: 1 };
  // The position in SHELVES becomes sort_order, starting at 0 for Drinks. What remains in `shelf`
  // is the name and description, both columns of the category row.
  for (const [sort_order, { code, products, ...shelf }] of SHELVES.entries()) {
    // One id with two uses: it is the category's own id, and each product on the shelf points to
    // it.
    const shelf_label_id = newId();
    await insertOneRow(db, 'product_categories', { ...sample, ...shelf, id: shelf_label_id, sort_order });
    for (const [index, [name, price_cents, quantity]] of products.entries()) {
      // Numbering starts again on each shelf: Cola is at index 1 of DRK and gets DRK-002.
      const [id, sku] = [newId(), `${code}-${String(index + 1).padStart(3, '0')}`];
      const product = { id, name, shelf_label_id, sku, price_cents, stock_quantity: quantity, low_stock_threshold: 10 };
      await insertOneRow(db, 'products', { ...sample, ...product });
      // The quantity stands both here and in the product's stock_quantity, so the two must start
      // equal. This row has no is_demo mark; clearing reaches it through product_id.
      await insertOneRow(db, 'inventory', { ...own, product_id: id, quantity });
    }
  }
}
