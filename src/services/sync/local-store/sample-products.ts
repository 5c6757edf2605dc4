import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';

const PRODUCTS = mapRows('products', { defaults: { stock_quantity: 0, low_stock_threshold: 10 } });
const INVENTORY = mapRows('inventory');

/** Fills a new outlet with something to sell. Samples of one category share a shelf label. */
export async function upsertSampleProducts(
  db: LocalDb,
  storeId: string,
  samples: readonly ServerRow[],
  now: string,
): Promise<void> {
  console.info('[LocalStoreService] Writing sample products', samples.length);
  await db.runRowsAsync(
    'INSERT OR IGNORE INTO product_categories (id, store_id, name, created_at, updated_at) VALUES (?, ?, ?, ?, ?)',
    samples.flatMap(({ category }) => {
      const id = shelfLabelId(category);
      return id ? [[id, storeId, filledText(category), now, now]] : [];
    }),
  );
  await applyMappedRows(db, PRODUCTS, samples, now, (sample) => ({
    ...sample,
    store_id: storeId,
    shelf_label_id: shelfLabelId(sample.category),
    is_active: 1,
    metadata: null,
  }));
  await applyMappedRows(db, INVENTORY, samples, now, (sample) => ({
    product_id: sample.id,
    store_id: storeId,
    quantity: numberOr(sample.stock_quantity, 0),
    created_at: sample.created_at,
    updated_at: sample.updated_at,
  }));
}

function shelfLabelId(category: unknown): string | null {
  const name = filledText(category);
  return (
    name &&
    `cat-${name
      .trim()
      .toLowerCase()
      .replaceAll(/[^\p{L}\p{N}]+/gu, '-')}`
  );
}
