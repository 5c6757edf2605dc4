import {
  fundedAtSql,
  isAccountPaymentSql,
  isInEscrowSql,
  isInPipelineSql,
  isReturnSql,
  isUnpaidSql,
  isUnsettledOrderSql,
  isUnsurePaymentSql,
  returnedSaleIdSql,
} from '../sale-sql';

/**
 * Sales. One sale has one id in up to three tables: the till's record (transactions), the commerce record (sales) and,
 * when it is to be delivered or came from the marketplace, the order (orders).
 */
export const SALES_SCHEMA = `
CREATE TABLE IF NOT EXISTS transactions (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  cashier_id TEXT,
  customer_id TEXT,
  visit_id TEXT,
  subtotal_cents INTEGER DEFAULT 0,
  tax_cents INTEGER DEFAULT 0,
  total_cents INTEGER DEFAULT 0,
  total_amount_cents INTEGER,
  payment_method TEXT,
  payment_status TEXT DEFAULT 'completed',
  payment_ref TEXT,
  notes TEXT,
  metadata TEXT,
  partner_id TEXT,
  price_book_id TEXT,
  idempotency_key TEXT,
  lifecycle_status TEXT,
  version INTEGER,
  synced INTEGER DEFAULT 0,
  upload_intent INTEGER DEFAULT 0,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_transactions_store_time ON transactions(store_id, created_at);
CREATE INDEX IF NOT EXISTS idx_transactions_customer ON transactions(customer_id, created_at) WHERE customer_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_transactions_payment_ref ON transactions(payment_ref) WHERE payment_ref IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_transactions_visit ON transactions(visit_id) WHERE visit_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_transactions_returns ON transactions(${returnedSaleIdSql()}) WHERE ${isReturnSql()};
CREATE INDEX IF NOT EXISTS idx_transactions_account_payments ON transactions(store_id) WHERE ${isAccountPaymentSql()};
CREATE INDEX IF NOT EXISTS idx_transactions_funded ON transactions(store_id, ${fundedAtSql()}) WHERE ${fundedAtSql()} IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_transactions_unsure ON transactions(store_id) WHERE ${isUnsurePaymentSql()};
CREATE INDEX IF NOT EXISTS idx_transactions_unsynced ON transactions(created_at) WHERE COALESCE(synced, 0) = 0;

CREATE TABLE IF NOT EXISTS transaction_items (
  id TEXT PRIMARY KEY,
  transaction_id TEXT,
  product_id TEXT,
  product_name TEXT,
  quantity REAL DEFAULT 0,
  selected_quantity REAL,
  base_quantity REAL,
  conversion_factor REAL DEFAULT 1,
  selected_uom_id TEXT,
  selected_uom_name TEXT,
  selected_uom_abbreviation TEXT,
  unit_price_cents INTEGER DEFAULT 0,
  subtotal_cents INTEGER DEFAULT 0,
  tax_cents INTEGER DEFAULT 0,
  price_source TEXT,
  public_unit_price_cents INTEGER,
  prior_unit_price_cents INTEGER,
  unit_cost_cents INTEGER,
  agreed_approver_user_id TEXT,
  agreed_approved_at TEXT,
  fulfilled_selected_quantity REAL,
  unavailable_selected_quantity REAL,
  short_reason TEXT,
  metadata TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_transaction_items_transaction ON transaction_items(transaction_id, created_at, id);
CREATE INDEX IF NOT EXISTS idx_transaction_items_product ON transaction_items(product_id);

CREATE TABLE IF NOT EXISTS sales (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  merchant_id TEXT,
  channel TEXT,
  origin_platform TEXT,
  cashier_id TEXT,
  cashier_name TEXT,
  customer_id TEXT,
  shopper_account_id TEXT,
  visit_id TEXT,
  fulfillment_visit_id TEXT,
  subtotal_cents INTEGER DEFAULT 0,
  tax_cents INTEGER DEFAULT 0,
  shipping_cents INTEGER DEFAULT 0,
  discount_cents INTEGER DEFAULT 0,
  total_cents INTEGER DEFAULT 0,
  tax_breakdown TEXT,
  currency TEXT,
  payment_method TEXT,
  payment_ref TEXT,
  buyer_payment_status TEXT,
  amount_paid_cents INTEGER DEFAULT 0,
  store_funds_status TEXT,
  escrow_status TEXT,
  payout_status TEXT,
  escrow_hold_reason TEXT,
  escrow_cents INTEGER,
  fulfillment_status TEXT,
  fulfillment_batch_id TEXT,
  lifecycle_status TEXT,
  delivery_settlement TEXT,
  delivery_payment_status TEXT,
  short_supply_goods_cents INTEGER DEFAULT 0,
  short_supply_shipping_cents INTEGER DEFAULT 0,
  marketplace_credit_cents INTEGER DEFAULT 0,
  voucher_cents INTEGER DEFAULT 0,
  voucher_id TEXT,
  partner_id TEXT,
  price_book_id TEXT,
  placed_at TEXT,
  buyer_paid_at TEXT,
  store_funds_received_at TEXT,
  cancelled_at TEXT,
  cancel_reason TEXT,
  idempotency_key TEXT,
  source TEXT,
  metadata TEXT,
  notes TEXT,
  legacy_transaction_id TEXT,
  legacy_order_id TEXT,
  version INTEGER DEFAULT 1,
  synced INTEGER DEFAULT 0,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_sales_store_placed ON sales(store_id, placed_at);
CREATE INDEX IF NOT EXISTS idx_sales_store_created ON sales(store_id, created_at);
CREATE INDEX IF NOT EXISTS idx_sales_funded_later ON sales(store_id, store_funds_received_at) WHERE store_funds_received_at > placed_at;
CREATE INDEX IF NOT EXISTS idx_sales_cancelled ON sales(store_id, cancelled_at) WHERE cancelled_at IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_sales_customer ON sales(customer_id, placed_at) WHERE customer_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_sales_visit ON sales(visit_id) WHERE visit_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_sales_fulfillment_visit ON sales(fulfillment_visit_id) WHERE fulfillment_visit_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_sales_off_visits ON sales(cashier_id, placed_at)
  WHERE cashier_id IS NOT NULL AND visit_id IS NULL AND fulfillment_visit_id IS NULL;
CREATE INDEX IF NOT EXISTS idx_sales_batch ON sales(fulfillment_batch_id) WHERE fulfillment_batch_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_sales_in_escrow ON sales(store_id) WHERE ${isInEscrowSql()};
CREATE INDEX IF NOT EXISTS idx_sales_paid_out ON sales(store_id, placed_at) WHERE escrow_status = 'released';
CREATE INDEX IF NOT EXISTS idx_sales_pipeline ON sales(store_id) WHERE ${isInPipelineSql()};
CREATE INDEX IF NOT EXISTS idx_sales_unpaid ON sales(store_id) WHERE ${isUnpaidSql()};
CREATE INDEX IF NOT EXISTS idx_sales_unsettled_orders ON sales(store_id, created_at) WHERE ${isUnsettledOrderSql()};
CREATE INDEX IF NOT EXISTS idx_sales_unsynced ON sales(created_at) WHERE COALESCE(synced, 0) = 0;

CREATE TABLE IF NOT EXISTS sale_items (
  id TEXT PRIMARY KEY,
  sale_id TEXT,
  product_id TEXT,
  product_name TEXT,
  quantity REAL DEFAULT 0,
  selected_quantity REAL,
  base_quantity REAL,
  conversion_factor REAL DEFAULT 1,
  selected_uom_id TEXT,
  selected_uom_name TEXT,
  selected_uom_abbreviation TEXT,
  unit_price_cents INTEGER DEFAULT 0,
  subtotal_cents INTEGER DEFAULT 0,
  tax_cents INTEGER DEFAULT 0,
  price_source TEXT,
  public_unit_price_cents INTEGER,
  fulfilled_selected_quantity REAL,
  unavailable_selected_quantity REAL DEFAULT 0,
  short_reason TEXT,
  metadata TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_sale_items_sale ON sale_items(sale_id, created_at, id);
CREATE INDEX IF NOT EXISTS idx_sale_items_product ON sale_items(product_id);

CREATE TABLE IF NOT EXISTS sale_allocation_paid_marks (
  sale_id TEXT PRIMARY KEY,
  prior_amount_paid_cents INTEGER,
  marked_payment_method TEXT,
  marked_at TEXT
);

CREATE TABLE IF NOT EXISTS sale_returns (
  id TEXT PRIMARY KEY,
  sale_id TEXT,
  store_id TEXT,
  total_refund_cents INTEGER DEFAULT 0,
  status TEXT,
  refund_status TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_sale_returns_sale ON sale_returns(sale_id);

CREATE TABLE IF NOT EXISTS sale_price_adjustments (
  id TEXT PRIMARY KEY,
  sale_id TEXT,
  store_id TEXT,
  customer_id TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS payments (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  transaction_id TEXT,
  shipment_id TEXT,
  amount_cents INTEGER,
  amount REAL,
  currency TEXT,
  status TEXT,
  reference TEXT,
  payment_ref TEXT,
  payment_method TEXT,
  payment_gateway TEXT,
  double_payment_flagged INTEGER,
  metadata TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);

CREATE TABLE IF NOT EXISTS receipts (
  id TEXT PRIMARY KEY,
  transaction_id TEXT,
  receipt_number TEXT,
  generated_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_receipts_transaction ON receipts(transaction_id);

CREATE TABLE IF NOT EXISTS fiscal_events (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  doc_type TEXT,
  sale_id TEXT,
  return_id TEXT,
  credit_note_id TEXT,
  invoice_number TEXT,
  original_invoice_number TEXT,
  status TEXT,
  mode TEXT,
  sdc_id TEXT,
  receipt_number TEXT,
  internal_data TEXT,
  signature TEXT,
  mrc TEXT,
  stamped_at TEXT,
  line_item_count INTEGER,
  qr_payload TEXT,
  reprint_needed INTEGER DEFAULT 0,
  last_error TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_fiscal_events_sale ON fiscal_events(store_id, sale_id, updated_at);
CREATE INDEX IF NOT EXISTS idx_fiscal_events_reprint ON fiscal_events(store_id, reprint_needed, status, updated_at);

CREATE TABLE IF NOT EXISTS cash_ups (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  location_id TEXT,
  seller_user_id TEXT,
  period_start TEXT,
  period_end TEXT,
  cash_expected_cents INTEGER DEFAULT 0,
  cash_counted_cents INTEGER DEFAULT 0,
  cash_variance_cents INTEGER DEFAULT 0,
  non_cash_summary TEXT,
  source TEXT,
  van_settlement_id TEXT,
  device_expected_cents INTEGER,
  server_expected_cents INTEGER,
  client_created_at TEXT,
  synced_at TEXT,
  confirmed_by TEXT,
  confirmed_at TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_cash_ups_store_period ON cash_ups(store_id, period_end);

CREATE TABLE IF NOT EXISTS orders (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  customer_id TEXT,
  user_id TEXT,
  status TEXT DEFAULT 'pending',
  source TEXT,
  subtotal_cents INTEGER DEFAULT 0,
  tax_cents INTEGER DEFAULT 0,
  shipping_cents INTEGER DEFAULT 0,
  total_cents INTEGER DEFAULT 0,
  revenue_recognized INTEGER DEFAULT 0,
  payment_confirmed_at TEXT,
  payment_intent_id TEXT,
  shipping_address TEXT,
  fulfillment_status TEXT,
  expected_delivery_at TEXT,
  delivered_at TEXT,
  escrow_status TEXT DEFAULT 'not_applicable',
  payout_status TEXT DEFAULT 'not_ready',
  escrow_hold_reason TEXT,
  escrow_dispute_reason TEXT,
  buyer_confirmation_required INTEGER DEFAULT 0,
  buyer_confirmed_at TEXT,
  buyer_confirmed_by TEXT,
  delivery_confirmation_status TEXT DEFAULT 'not_generated',
  delivery_confirmation_expires_at TEXT,
  delivery_settlement TEXT DEFAULT 'unset',
  delivery_payment_status TEXT DEFAULT 'not_applicable',
  coupon_discount_cents INTEGER DEFAULT 0,
  marketplace_commission_cents INTEGER,
  marketplace_net_payout_cents INTEGER,
  short_supply_goods_cents INTEGER DEFAULT 0,
  short_supply_shipping_cents INTEGER DEFAULT 0,
  customer_name TEXT,
  customer_email TEXT,
  customer_phone TEXT,
  customer_address TEXT,
  institution_id TEXT,
  institution_name TEXT,
  department_id TEXT,
  department_name TEXT,
  payment_method TEXT,
  notes TEXT,
  visit_id TEXT,
  metadata TEXT,
  version INTEGER DEFAULT 1,
  deleted_at TEXT,
  order_date TEXT,
  created_at TEXT,
  updated_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_orders_store_time ON orders(store_id, created_at);
CREATE INDEX IF NOT EXISTS idx_orders_in_escrow ON orders(store_id) WHERE ${isInEscrowSql()};
CREATE INDEX IF NOT EXISTS idx_orders_paid_out ON orders(store_id, created_at) WHERE escrow_status = 'released';

CREATE TABLE IF NOT EXISTS order_items (
  id TEXT PRIMARY KEY,
  order_id TEXT,
  product_id TEXT,
  product_name TEXT,
  quantity REAL DEFAULT 0,
  selected_quantity REAL,
  base_quantity REAL,
  conversion_factor REAL DEFAULT 1,
  selected_uom_id TEXT,
  selected_uom_name TEXT,
  selected_uom_abbreviation TEXT,
  unit_price_cents INTEGER,
  subtotal_cents INTEGER,
  metadata TEXT,
  created_at TEXT,
  fulfilled_selected_quantity REAL,
  unavailable_selected_quantity REAL DEFAULT 0,
  short_reason TEXT,
  updated_at TEXT,
  deleted_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_order_items_order ON order_items(order_id);
CREATE INDEX IF NOT EXISTS idx_order_items_product ON order_items(product_id);

CREATE TABLE IF NOT EXISTS fulfillment_batches (
  id TEXT PRIMARY KEY,
  store_id TEXT,
  code TEXT,
  status TEXT,
  assigned_to TEXT,
  assigned_at TEXT,
  picked_at TEXT,
  packed_at TEXT,
  created_by TEXT,
  version INTEGER DEFAULT 1,
  created_at TEXT,
  updated_at TEXT
);
CREATE INDEX IF NOT EXISTS idx_fulfillment_batches_store_status ON fulfillment_batches(store_id, status);

CREATE TABLE IF NOT EXISTS fulfillment_batch_items (
  batch_id TEXT,
  sale_id TEXT,
  created_at TEXT,
  PRIMARY KEY (batch_id, sale_id)
);
CREATE INDEX IF NOT EXISTS idx_fulfillment_batch_items_sale ON fulfillment_batch_items(sale_id);
`;
