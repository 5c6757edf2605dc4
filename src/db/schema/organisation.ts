/** Outlets, the merchants that own them, their people and their devices. */
export const ORGANISATION_SCHEMA = `
CREATE TABLE IF NOT EXISTS stores (
  id TEXT PRIMARY KEY,
  store_code TEXT,
  name TEXT,
  logo_url TEXT,
  banner_image_url TEXT,
  placeholder_image_url TEXT,
  address_line1 TEXT,
  address_line2 TEXT,
  city TEXT,
  state_province TEXT,
  postal_code TEXT,
  country_code TEXT,
  phone TEXT,
  email TEXT,
  tax_rate REAL DEFAULT 0,
  tax_included INTEGER,
  tax_configuration TEXT,
  currency_code TEXT DEFAULT 'GHS',
  timezone TEXT,
  is_active INTEGER DEFAULT 1,
  accepts_new_commerce INTEGER DEFAULT 1,
  target TEXT DEFAULT '["b2c"]',
  store_type TEXT DEFAULT 'retail',
  store_category TEXT,
  store_type_scope TEXT,
  open_market_id TEXT,
  platform_channel_id TEXT,
  merchant_id TEXT,
  catalog_id TEXT,
  owner_id TEXT,
  fulfill_from_warehouse INTEGER DEFAULT 0,
  fulfillment_warehouse_location_id TEXT,
  metadata TEXT,
  created_at TEXT,
  updated_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_stores_merchant ON stores(merchant_id);

CREATE TABLE IF NOT EXISTS store_settings (
  store_id TEXT PRIMARY KEY,
  receipt_template TEXT,
  tax_configuration TEXT,
  payment_methods TEXT,
  pos_payment_methods TEXT,
  marketplace_checkout_payment_methods TEXT,
  delivery_pricing_policy TEXT,
  business_hours TEXT,
  offline_mode_enabled INTEGER DEFAULT 1,
  sync_interval_minutes INTEGER DEFAULT 15,
  bootstrap_interval_minutes INTEGER DEFAULT 60,
  auto_lock_minutes INTEGER DEFAULT 30,
  low_stock_alert_enabled INTEGER DEFAULT 1,
  low_stock_threshold REAL DEFAULT 10,
  auto_backup_enabled INTEGER DEFAULT 1,
  currency_code TEXT,
  timezone TEXT,
  max_product_discount_percent REAL,
  block_business_credit_limit INTEGER,
  default_credit_limit_cents INTEGER,
  block_partner_minimum_order INTEGER,
  cash_up_enabled_for_cashiers INTEGER,
  van_render_weekday INTEGER,
  van_settlement_frequency TEXT,
  stock_authority TEXT DEFAULT 'legacy',
  stock_migrated_at TEXT,
  stock_migration_checksum TEXT,
  store_protocol_version INTEGER DEFAULT 0,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT,
  owner_wizard_completed_at TEXT,
  first_inventory_visit_at TEXT,
  category_setup_completed_at TEXT,
  category_setup_skipped INTEGER,
  demo_data_seeded_at TEXT,
  demo_data_cleared INTEGER
);

CREATE TABLE IF NOT EXISTS merchants (
  id TEXT PRIMARY KEY,
  name TEXT DEFAULT 'Merchant',
  slug TEXT,
  owner_user_id TEXT,
  entity_type TEXT DEFAULT 'individual',
  legal_name TEXT,
  tin TEXT,
  kyc_status TEXT DEFAULT 'not_started',
  kyc_submitted_at TEXT,
  status TEXT DEFAULT 'active',
  version INTEGER DEFAULT 1,
  metadata TEXT,
  created_at TEXT,
  updated_at TEXT
);

CREATE TABLE IF NOT EXISTS users (
  id TEXT PRIMARY KEY,
  username TEXT,
  email TEXT,
  phone TEXT,
  role TEXT,
  first_name TEXT,
  last_name TEXT,
  country_code TEXT,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT
);

CREATE TABLE IF NOT EXISTS store_members (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  user_id TEXT,
  role TEXT,
  status TEXT DEFAULT 'active',
  permissions TEXT DEFAULT '{}',
  invited_by TEXT,
  invited_at TEXT,
  accepted_at TEXT,
  is_active INTEGER DEFAULT 1,
  role_version INTEGER,
  role_updated_at TEXT,
  sells_from_location_id TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT,
  revoked_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_store_members_store_user ON store_members(store_id, user_id);
CREATE INDEX IF NOT EXISTS idx_store_members_user ON store_members(user_id);

CREATE TABLE IF NOT EXISTS user_passcodes (
  user_id TEXT PRIMARY KEY,
  passcode_hash TEXT,
  passcode_salt TEXT,
  algorithm TEXT DEFAULT 'sha256',
  version INTEGER DEFAULT 1,
  requires_rotation INTEGER DEFAULT 0,
  last_rotated_at TEXT,
  updated_at TEXT,
  updated_by TEXT
);

CREATE TABLE IF NOT EXISTS store_devices (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  device_id TEXT,
  fingerprint TEXT,
  label TEXT,
  platform_id TEXT,
  device_name TEXT,
  platform TEXT,
  status TEXT DEFAULT 'pending',
  registered_at TEXT,
  last_seen_at TEXT,
  registered_by TEXT,
  metadata TEXT,
  created_at TEXT,
  updated_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_store_devices_store_device ON store_devices(store_id, device_id);

CREATE TABLE IF NOT EXISTS merchant_members (
  id TEXT PRIMARY KEY,
  merchant_id TEXT,
  user_id TEXT,
  role_id TEXT,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_merchant_members_merchant_user ON merchant_members(merchant_id, user_id);

CREATE TABLE IF NOT EXISTS role_definitions (
  id TEXT PRIMARY KEY,
  key TEXT,
  name TEXT,
  is_active INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS role_permissions (
  id TEXT PRIMARY KEY,
  created_at TEXT,
  updated_at TEXT
);

CREATE TABLE IF NOT EXISTS store_member_roles (
  id TEXT PRIMARY KEY,
  created_at TEXT,
  updated_at TEXT
);

CREATE TABLE IF NOT EXISTS store_member_role_packs (
  id TEXT PRIMARY KEY,
  created_at TEXT,
  updated_at TEXT
);

CREATE TABLE IF NOT EXISTS merchant_role_pack_items (
  id TEXT PRIMARY KEY,
  created_at TEXT,
  updated_at TEXT
);
`;
