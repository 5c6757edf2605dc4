/** What an outlet sells: products with their units, prices, photos and listings, and the price books of partners. */
export const CATALOG_SCHEMA = `
CREATE TABLE IF NOT EXISTS products (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  tenant_id TEXT,
  merchant_id TEXT,
  catalog_id TEXT,
  name TEXT,
  description TEXT,
  shelf_label_id TEXT,
  taxonomy_leaf_id TEXT,
  spec_schema_version INTEGER DEFAULT 1,
  spec_values TEXT,
  classification_status TEXT DEFAULT 'pending',
  classification_source TEXT,
  classification_confidence REAL,
  classified_at TEXT,
  classification_manual_override INTEGER DEFAULT 0,
  classification_error TEXT,
  sku TEXT,
  barcode TEXT,
  price_cents INTEGER DEFAULT 0,
  cost_cents INTEGER,
  stock_quantity REAL DEFAULT 0,
  low_stock_threshold REAL DEFAULT 10,
  is_active INTEGER DEFAULT 1,
  image_url TEXT,
  image_thumbnail_url TEXT,
  image_path TEXT,
  imagekit_file_id TEXT,
  image_updated_at TEXT,
  base_uom_id TEXT,
  tracking_type TEXT DEFAULT 'none',
  metadata TEXT,
  discount_price_cents INTEGER,
  discount_percentage REAL,
  discount_start_date TEXT,
  discount_end_date TEXT,
  tax_exempt INTEGER DEFAULT 0,
  expires_on TEXT,
  expiry_kind TEXT,
  is_demo INTEGER DEFAULT 0,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_products_store_name ON products(store_id, name, id);
CREATE INDEX IF NOT EXISTS idx_products_name ON products(name, id);
CREATE INDEX IF NOT EXISTS idx_products_sku_key ON products(lower(trim(sku)));
CREATE INDEX IF NOT EXISTS idx_products_barcode_key ON products(lower(trim(barcode)));

CREATE TABLE IF NOT EXISTS product_categories (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  name TEXT,
  description TEXT,
  sort_order INTEGER DEFAULT 0,
  is_active INTEGER DEFAULT 1,
  is_demo INTEGER DEFAULT 0,
  version INTEGER,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_product_categories_store ON product_categories(store_id, sort_order, name);

CREATE TABLE IF NOT EXISTS product_images (
  id TEXT PRIMARY KEY,
  product_id TEXT,
  media_asset_id TEXT,
  image_path TEXT,
  image_url TEXT,
  image_thumbnail_url TEXT,
  imagekit_file_id TEXT,
  metadata TEXT,
  display_order INTEGER DEFAULT 0,
  version INTEGER DEFAULT 1,
  deleted_at TEXT,
  uploaded_at TEXT,
  created_at TEXT,
  updated_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_product_images_product ON product_images(product_id, display_order);
CREATE INDEX IF NOT EXISTS idx_local_product_images_file_id ON product_images(imagekit_file_id);

CREATE TABLE IF NOT EXISTS merchant_media_assets (
  id TEXT PRIMARY KEY,
  merchant_id TEXT,
  name TEXT,
  slug TEXT,
  image_url TEXT,
  image_path TEXT,
  imagekit_file_id TEXT,
  thumbnail_url TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS global_units (
  id TEXT PRIMARY KEY,
  name TEXT,
  abbreviation TEXT,
  type TEXT,
  is_active INTEGER DEFAULT 1,
  conversion_factor REAL DEFAULT 1,
  parent_id TEXT,
  created_at TEXT DEFAULT CURRENT_TIMESTAMP,
  updated_at TEXT DEFAULT CURRENT_TIMESTAMP
);

CREATE TABLE IF NOT EXISTS product_uom_stacks (
  id TEXT PRIMARY KEY,
  product_id TEXT,
  uom_id TEXT,
  conversion_factor REAL DEFAULT 1,
  display_name TEXT,
  display_order INTEGER DEFAULT 0,
  allow_selling INTEGER DEFAULT 1,
  allow_buying INTEGER DEFAULT 1,
  is_default_sell INTEGER DEFAULT 0,
  is_default_buy INTEGER DEFAULT 0,
  is_default_pos INTEGER DEFAULT 0,
  is_default_marketplace INTEGER DEFAULT 0,
  marketplace_enabled INTEGER DEFAULT 1,
  pos_enabled INTEGER DEFAULT 1,
  warehouse_enabled INTEGER DEFAULT 1,
  buy_cost_cents INTEGER,
  sell_price_cents INTEGER,
  min_sell_quantity REAL,
  max_sell_quantity REAL,
  is_fractional INTEGER DEFAULT 0,
  discount_price_cents INTEGER,
  discount_percentage REAL,
  discount_start_date TEXT,
  discount_end_date TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_product_uom_stacks_product_unit ON product_uom_stacks(product_id, uom_id);

CREATE TABLE IF NOT EXISTS product_price_tiers (
  id TEXT PRIMARY KEY,
  product_id TEXT,
  store_id TEXT,
  price_book_id TEXT,
  uom_id TEXT,
  channel TEXT,
  min_quantity REAL,
  max_quantity REAL,
  unit_price_cents INTEGER,
  display_order INTEGER DEFAULT 0,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_product_price_tiers_store_product ON product_price_tiers(store_id, product_id);
CREATE INDEX IF NOT EXISTS idx_product_price_tiers_product ON product_price_tiers(product_id, display_order, min_quantity);

CREATE TABLE IF NOT EXISTS store_products (
  store_id TEXT,
  product_id TEXT,
  is_active INTEGER DEFAULT 1,
  marketplace_enabled INTEGER,
  price_cents INTEGER,
  shelf_label_id TEXT,
  version INTEGER DEFAULT 1,
  updated_at TEXT,
  PRIMARY KEY (store_id, product_id)
);
CREATE INDEX IF NOT EXISTS idx_store_products_product ON store_products(product_id);

CREATE TABLE IF NOT EXISTS store_product_sell_options (
  id TEXT,
  store_id TEXT,
  product_id TEXT,
  uom_id TEXT,
  is_active INTEGER DEFAULT 1,
  sell_price_cents INTEGER,
  pos_enabled INTEGER,
  marketplace_enabled INTEGER,
  version INTEGER DEFAULT 1,
  updated_at TEXT,
  deleted_at TEXT,
  PRIMARY KEY (store_id, product_id, uom_id)
);
CREATE INDEX IF NOT EXISTS idx_store_product_sell_options_product ON store_product_sell_options(product_id);

CREATE TABLE IF NOT EXISTS price_books (
  id TEXT PRIMARY KEY,
  merchant_id TEXT,
  catalog_id TEXT,
  name TEXT,
  valid_from TEXT,
  valid_to TEXT,
  is_active INTEGER DEFAULT 1,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS price_book_sell_options (
  id TEXT PRIMARY KEY,
  price_book_id TEXT,
  product_id TEXT,
  uom_id TEXT,
  sell_price_cents INTEGER,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_price_book_sell_options_book ON price_book_sell_options(price_book_id, product_id, uom_id);

CREATE TABLE IF NOT EXISTS partners (
  id TEXT PRIMARY KEY,
  merchant_id TEXT,
  parent_partner_id TEXT,
  price_book_id TEXT,
  name TEXT,
  minimum_order_cents INTEGER,
  notices TEXT,
  is_active INTEGER DEFAULT 1,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS partner_members (
  id TEXT PRIMARY KEY,
  partner_id TEXT,
  merchant_id TEXT,
  customer_id TEXT,
  profile_id TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_partner_members_customer ON partner_members(merchant_id, customer_id);
CREATE INDEX IF NOT EXISTS idx_partner_members_profile ON partner_members(merchant_id, profile_id);

CREATE TABLE IF NOT EXISTS partner_outlets (
  id TEXT PRIMARY KEY,
  partner_id TEXT,
  store_id TEXT,
  price_book_id TEXT,
  is_active INTEGER DEFAULT 1,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_partner_outlets_partner_store ON partner_outlets(partner_id, store_id);

CREATE TABLE IF NOT EXISTS outlet_price_books (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  price_book_id TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_outlet_price_books_store_book ON outlet_price_books(store_id, price_book_id);
`;
