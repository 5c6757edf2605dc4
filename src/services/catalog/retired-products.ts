/*
 * Marks products as deleted on this device and clears what hangs on them: the stock goes to zero,
 * selling is switched off and the units are marked deleted too. Rows are updated, not removed, and
 * no outbox item is made.
 */
import type { LocalDb } from '@/db/driver/types';
import { writeRows } from '@/db/write-rows';
import { nowIso } from '@/lib/dates/time';

/** Takes a product out of use, with its stock, listings and units. Each statement binds the time first, the product last. */
const RETIRE_SQL = [
  'UPDATE products SET deleted_at = ?1, is_active = 0, stock_quantity = 0, updated_at = ?1 WHERE id = ?2',
  'UPDATE inventory_balances SET quantity_base = 0, updated_at = ?1 WHERE product_id = ?2',
  'UPDATE inventory SET quantity = 0, deleted_at = COALESCE(deleted_at, ?1), updated_at = ?1 WHERE product_id = ?2',
  ...['store_products', 'store_product_sell_options'].map(
    (table) =>
      `UPDATE ${table} SET is_active = 0, marketplace_enabled = 0, version = COALESCE(version, 0) + 1, updated_at = ?1
       WHERE product_id = ?2`,
  ),
  'UPDATE product_uom_stacks SET deleted_at = ?1, updated_at = ?1 WHERE product_id = ?2 AND deleted_at IS NULL',
];

export interface RetiredProduct {
  id: string;
  at: string;
}

export async function retireProducts(db: LocalDb, products: readonly RetiredProduct[]): Promise<void> {
  // One statement is done for all products before the next begins. An error stops the rest, so a
  // caller that needs all or nothing must hold a transaction around this.
  for (const sql of RETIRE_SQL) await writeRows(db, sql, products, ({ id, at }) => [at, id]);
}

export async function writeRetiredCatalogProductLocal(db: LocalDb, id: string, at = nowIso()): Promise<void> {
  await retireProducts(db, [{ id, at }]);
}

/**
 * The tables that RETIRE_SQL writes to; a statement for another one needs its table added here.
 */
export const RETIRED_PRODUCT_TABLES = [
  'products',
  'inventory',
  'inventory_balances',
  'store_products',
  'store_product_sell_options',
  'product_uom_stacks',
];
