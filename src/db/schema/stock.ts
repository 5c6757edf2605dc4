import { sqliteExactTimestampSql } from '../timestamps';

/** Stock places, what lies there, and every movement. */
export const STOCK_SCHEMA = `
CREATE TABLE IF NOT EXISTS inventory (
  product_id TEXT,
  store_id TEXT,
  tenant_id TEXT,
  quantity REAL DEFAULT 0,
  version INTEGER,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT,
  PRIMARY KEY (product_id, store_id)
);
CREATE INDEX IF NOT EXISTS idx_inventory_store ON inventory(store_id);

CREATE TABLE IF NOT EXISTS inventory_locations (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  merchant_id TEXT,
  code TEXT,
  name TEXT,
  location_type TEXT,
  is_active INTEGER DEFAULT 1,
  is_default INTEGER DEFAULT 0,
  is_default_floor INTEGER DEFAULT 0,
  is_sellable INTEGER,
  assigned_user_id TEXT,
  served_store_ids TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_inventory_locations_store_code ON inventory_locations(store_id, code);
CREATE INDEX IF NOT EXISTS idx_inventory_locations_merchant_type ON inventory_locations(merchant_id, location_type);

CREATE TABLE IF NOT EXISTS inventory_balances (
  id TEXT,
  product_id TEXT,
  store_id TEXT,
  location_id TEXT,
  quantity_base REAL DEFAULT 0,
  version INTEGER,
  updated_at TEXT,
  PRIMARY KEY (product_id, store_id, location_id)
);
CREATE INDEX IF NOT EXISTS idx_inventory_balances_location_product ON inventory_balances(location_id, product_id);

CREATE TABLE IF NOT EXISTS inventory_adjustments (
  id TEXT PRIMARY KEY,
  product_id TEXT,
  store_id TEXT,
  location_id TEXT,
  quantity_before REAL,
  quantity_change REAL,
  quantity_after REAL,
  applies_balance INTEGER,
  adjustment_type TEXT,
  reason TEXT,
  adjusted_by TEXT,
  counted_by TEXT,
  reference_id TEXT,
  reference_type TEXT,
  metadata TEXT,
  created_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_inventory_adjustments_ledger ON inventory_adjustments(
  store_id, location_id, product_id, ${sqliteExactTimestampSql('created_at')}
) WHERE COALESCE(applies_balance, 1) = 1;
CREATE INDEX IF NOT EXISTS idx_inventory_adjustments_reference ON inventory_adjustments(reference_id) WHERE reference_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_inventory_adjustments_store_time ON inventory_adjustments(store_id, created_at);

CREATE TABLE IF NOT EXISTS inventory_audit (
  id TEXT PRIMARY KEY,
  product_id TEXT,
  store_id TEXT,
  change_amount REAL,
  reason TEXT,
  metadata TEXT,
  created_at TEXT
);

CREATE TABLE IF NOT EXISTS location_assignments (
  id TEXT PRIMARY KEY,
  location_id TEXT,
  user_id TEXT,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_location_assignments_user ON location_assignments(user_id);
`;
