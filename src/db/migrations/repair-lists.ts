import {
  INSTITUTION_COLUMN_ENSURES,
  LOCAL_SCHEMA_GAP_COLUMN_ENSURES,
  ORDER_COMMERCE_COLUMN_ENSURES,
} from './column-ensures';

export interface TableRename {
  from: string;
  to: string;
}

export interface ColumnRename extends TableRename {
  table: string;
}

/** A column whose arrival needs more than the column itself. */
export interface ColumnSpec {
  table: string;
  column: string;
  sql: string;
  id?: string;
  description?: string;
  /** An older name of the column: a table that still has it is left alone. */
  skipIfColumn?: string;
  afterSql?: readonly string[];
}

/** A repair of data, run once for each file. */
export interface OneOffRepair {
  id: string;
  description: string;
  sql: readonly string[];
}

// No release has renamed anything yet. Renames run before the schema text, which would
// otherwise create the new table empty beside the old one.
export const INSTITUTION_TABLE_RENAMES: readonly TableRename[] = [];
export const INSTITUTION_COLUMN_RENAMES: readonly ColumnRename[] = [];
export const ONE_OFF_REPAIRS: readonly OneOffRepair[] = [
  {
    id: 'outbox.kinds',
    description: 'Dropped the indexes of older orders of sending',
    sql: [
      'DROP INDEX IF EXISTS idx_sync_queue_sendable_outlet',
      'DROP INDEX IF EXISTS idx_sync_queue_sendable_by_outlet',
      'DROP INDEX IF EXISTS idx_sync_queue_next_of_outlet',
    ],
  },
  {
    // Older releases kept only their own outlet's part of a warehouse's stock, and the change feed won't bring the rest.
    id: 'stock.shared_warehouses',
    description: 'Asked for the whole stock of the warehouses',
    sql: [
      "INSERT OR REPLACE INTO app_state (key, value) SELECT 'stock_reload_owed:' || id, 'shared_warehouses' FROM stores",
    ],
  },
  {
    // They kept only their own outlet's shelves, and products name those of the outlet that made them.
    id: 'catalog.shared_shelves',
    description: 'Asked for the shelves that shared products name',
    sql: [
      `INSERT OR REPLACE INTO app_state (key, value)
       SELECT 'catalog_reload_owed:' || id || ':product_categories', 'shared_shelves' FROM stores
       WHERE EXISTS (SELECT 1 FROM products WHERE shelf_label_id NOT IN (SELECT id FROM product_categories))`,
    ],
  },
  {
    // The server put a sale on its own clock, and said nothing of its money: a count before that asked for it again.
    id: 'sales.paid_at_checkout',
    description: 'Dated what was paid at the checkout as its sale',
    sql: [
      `UPDATE sales SET store_funds_received_at = placed_at WHERE store_funds_received_at > placed_at
         AND store_funds_received_at = (SELECT created_at FROM transactions WHERE id = sales.id)`,
    ],
  },
];

export const CRITICAL_COLUMN_REPAIRS: readonly ColumnSpec[] = [
  {
    // SQLite refuses CURRENT_TIMESTAMP as the default of a column added to a table with rows, so they are filled after.
    table: 'global_units',
    column: 'updated_at',
    sql: 'ALTER TABLE global_units ADD COLUMN updated_at TEXT',
    afterSql: [
      'UPDATE global_units SET updated_at = COALESCE(updated_at, created_at, CURRENT_TIMESTAMP) WHERE updated_at IS NULL',
    ],
  },
  {
    table: 'product_price_tiers',
    column: 'store_id',
    sql: 'ALTER TABLE product_price_tiers ADD COLUMN store_id TEXT',
    afterSql: [
      'CREATE INDEX IF NOT EXISTS idx_product_price_tiers_store_product ON product_price_tiers(store_id, product_id)',
    ],
  },
  {
    table: 'product_images',
    column: 'media_asset_id',
    sql: 'ALTER TABLE product_images ADD COLUMN media_asset_id TEXT',
    afterSql: [
      'DROP INDEX IF EXISTS idx_local_product_images_file_id',
      'CREATE INDEX IF NOT EXISTS idx_local_product_images_file_id ON product_images(imagekit_file_id)',
    ],
  },
];

/** All of it counts for the schema revision: a new entry makes the next start of every device run the migrations. */
export const REPAIR_LISTS = {
  INSTITUTION_TABLE_RENAMES,
  INSTITUTION_COLUMN_RENAMES,
  INSTITUTION_COLUMN_ENSURES,
  ORDER_COMMERCE_COLUMN_ENSURES,
  LOCAL_SCHEMA_GAP_COLUMN_ENSURES,
  CRITICAL_COLUMN_REPAIRS,
  ONE_OFF_REPAIRS,
};
