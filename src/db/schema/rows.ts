/**
 * Rows as SELECT * gives them. A column is nullable unless the table or every writer says otherwise; flags are 0 or 1,
 * times ISO-8601 text, `_cents` whole minor units, and objects stand as JSON text.
 */

export type { OutboxEntry as SyncQueueRow } from '@/lib/sync/outbox/outbox-row';

/**
 * A DEFAULT in the CREATE TABLE does not make a column non-null here. SQLite applies it only when
 * an INSERT leaves the column out, and an explicit NULL is stored as NULL, which is why version is
 * nullable although it defaults to 1.
 */
export interface SyncMetadataRow {
  /**
   * SQLite lets a TEXT PRIMARY KEY hold NULL unless the column also says NOT NULL, so this plain
   * string rests on every writer supplying an id.
   */
  id: string;
  entity_type: string | null;
  entity_id: string | null;
  version: number | null;
  checksum: string | null;
  last_modified_at: string | null;
  last_modified_by: string | null;
}

export interface SyncDeadLetterRow {
  id: string;
  /**
   * NOT NULL with a default of 'unknown', as is operation. An insert that omits the column reads
   * back as 'unknown', while one that passes NULL is refused.
   */
  table_name: string;
  operation: string;
  payload: string | null;
  error_message: string | null;
  /**
   * Leads the index on (replay_count, created_at), so the letters replayed least come first and,
   * among equals, the oldest. SQLite sorts NULL ahead of 0.
   */
  replay_count: number | null;
  support_reported_at: string | null;
  /**
   * The table's default writes UTC with milliseconds and a closing Z, the shape of
   * Date.toISOString(). A writer that sets its own value must keep that shape, because the index
   * compares the text and not the moment.
   */
  created_at: string | null;
}

export interface StoreRow {
  id: string;
  store_code: string | null;
  name: string | null;
  logo_url: string | null;
  banner_image_url: string | null;
  placeholder_image_url: string | null;
  address_line1: string | null;
  address_line2: string | null;
  city: string | null;
  state_province: string | null;
  postal_code: string | null;
  country_code: string | null;
  phone: string | null;
  email: string | null;
  tax_rate: number | null;
  /**
   * With three possible values, a truthiness test folds null into 0. Compare with 1 or 0 where
   * "not set" has to be told apart from "no".
   */
  tax_included: number | null;
  tax_configuration: string | null;
  currency_code: string | null;
  timezone: string | null;
  is_active: number | null;
  accepts_new_commerce: number | null;
  target: string | null;
  store_type: string | null;
  store_category: string | null;
  store_type_scope: string | null;
  open_market_id: string | null;
  platform_channel_id: string | null;
  merchant_id: string | null;
  catalog_id: string | null;
  owner_id: string | null;
  fulfill_from_warehouse: number | null;
  fulfillment_warehouse_location_id: string | null;
  metadata: string | null;
  created_at: string | null;
  updated_at: string | null;
}

/**
 * There is no id column here: store_id is the one field that cannot be null and identifies the
 * row. Code that handles rows generically by id cannot take this one.
 */
export interface StoreSettingsRow {
  store_id: string;
  receipt_template: string | null;
  /**
   * StoreRow has a tax_configuration, currency_code and timezone too. Nothing in the types ties
   * the two copies together, so a change to one does not show in the other.
   */
  tax_configuration: string | null;
  payment_methods: string | null;
  pos_payment_methods: string | null;
  marketplace_checkout_payment_methods: string | null;
  delivery_pricing_policy: string | null;
  business_hours: string | null;
  offline_mode_enabled: number | null;
  sync_interval_minutes: number | null;
  bootstrap_interval_minutes: number | null;
  auto_lock_minutes: number | null;
  low_stock_alert_enabled: number | null;
  low_stock_threshold: number | null;
  auto_backup_enabled: number | null;
  currency_code: string | null;
  timezone: string | null;
  /**
   * A stored 0 and null are different answers. Supply a fallback with ??, since || would also
   * replace a real 0. The same goes for the other numeric settings in this row.
   */
  max_product_discount_percent: number | null;
  block_business_credit_limit: number | null;
  default_credit_limit_cents: number | null;
  block_partner_minimum_order: number | null;
  cash_up_enabled_for_cashiers: number | null;
  van_render_weekday: number | null;
  van_settlement_frequency: string | null;
  stock_authority: string | null;
  stock_migrated_at: string | null;
  stock_migration_checksum: string | null;
  /**
   * Separate from version just below. The two are independent columns, and neither can be read in
   * place of the other.
   */
  store_protocol_version: number | null;
  version: number | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
  owner_wizard_completed_at: string | null;
  first_inventory_visit_at: string | null;
  category_setup_completed_at: string | null;
  category_setup_skipped: number | null;
  demo_data_seeded_at: string | null;
  demo_data_cleared: number | null;
}

export interface MerchantRow {
  id: string;
  name: string | null;
  slug: string | null;
  owner_user_id: string | null;
  entity_type: string | null;
  legal_name: string | null;
  tin: string | null;
  kyc_status: string | null;
  kyc_submitted_at: string | null;
  status: string | null;
  version: number | null;
  metadata: string | null;
  created_at: string | null;
  updated_at: string | null;
}

export interface UserRow {
  id: string;
  username: string | null;
  email: string | null;
  phone: string | null;
  role: string | null;
  first_name: string | null;
  last_name: string | null;
  country_code: string | null;
  is_active: number | null;
  created_at: string | null;
  updated_at: string | null;
}

/**
 * Joins one user_id to one store_id and carries a role of its own, apart from UserRow.role, so one
 * user may hold different roles in different stores.
 */
export interface StoreMemberRow {
  id: string;
  store_id: string | null;
  user_id: string | null;
  role: string | null;
  status: string | null;
  permissions: string | null;
  invited_by: string | null;
  invited_at: string | null;
  accepted_at: string | null;
  /**
   * One of several marks of standing, beside status, deleted_at and revoked_at. The type does not
   * link them, so an is_active of 1 does not by itself rule out a deleted or revoked row.
   */
  is_active: number | null;
  role_version: number | null;
  role_updated_at: string | null;
  sells_from_location_id: string | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
  revoked_at: string | null;
}

export interface ProductRow {
  id: string;
  store_id: string | null;
  tenant_id: string | null;
  merchant_id: string | null;
  catalog_id: string | null;
  name: string | null;
  description: string | null;
  shelf_label_id: string | null;
  taxonomy_leaf_id: string | null;
  spec_schema_version: number | null;
  spec_values: string | null;
  classification_status: string | null;
  classification_source: string | null;
  classification_confidence: number | null;
  classified_at: string | null;
  classification_manual_override: number | null;
  classification_error: string | null;
  sku: string | null;
  barcode: string | null;
  /**
   * Prices also stand in StoreProductRow.price_cents and ProductUomStackRow.sell_price_cents. Each
   * is nullable by itself, and 0 is a value while null is none, so a choice between them has to
   * test for null.
   */
  price_cents: number | null;
  cost_cents: number | null;
  stock_quantity: number | null;
  low_stock_threshold: number | null;
  is_active: number | null;
  image_url: string | null;
  image_thumbnail_url: string | null;
  image_path: string | null;
  imagekit_file_id: string | null;
  image_updated_at: string | null;
  base_uom_id: string | null;
  tracking_type: string | null;
  metadata: string | null;
  discount_price_cents: number | null;
  discount_percentage: number | null;
  discount_start_date: string | null;
  discount_end_date: string | null;
  tax_exempt: number | null;
  expires_on: string | null;
  expiry_kind: string | null;
  is_demo: number | null;
  version: number | null;
  created_at: string | null;
  updated_at: string | null;
  /**
   * SELECT * returns soft-deleted rows as well. A reader that wants live products must test this
   * for null itself, and the same holds for every row type with a deleted_at.
   */
  deleted_at: string | null;
}

export interface ProductCategoryRow {
  id: string;
  store_id: string | null;
  name: string | null;
  description: string | null;
  sort_order: number | null;
  is_active: number | null;
  is_demo: number | null;
  version: number | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

export interface ProductImageRow {
  id: string;
  product_id: string | null;
  media_asset_id: string | null;
  image_path: string | null;
  image_url: string | null;
  image_thumbnail_url: string | null;
  imagekit_file_id: string | null;
  metadata: string | null;
  /**
   * Null sorts before 0 in an ascending SQLite ORDER BY, so an image without a position comes
   * ahead of the first numbered one unless the query says otherwise.
   */
  display_order: number | null;
  version: number | null;
  deleted_at: string | null;
  uploaded_at: string | null;
  created_at: string | null;
  updated_at: string | null;
}

export interface ProductUomStackRow {
  id: string;
  product_id: string | null;
  uom_id: string | null;
  /**
   * Sale and transaction lines keep a conversion_factor of their own, so a past line can be read
   * without this row and does not follow a later change to it.
   */
  conversion_factor: number | null;
  display_name: string | null;
  display_order: number | null;
  allow_selling: number | null;
  allow_buying: number | null;
  is_default_sell: number | null;
  is_default_buy: number | null;
  is_default_pos: number | null;
  is_default_marketplace: number | null;
  marketplace_enabled: number | null;
  pos_enabled: number | null;
  warehouse_enabled: number | null;
  buy_cost_cents: number | null;
  sell_price_cents: number | null;
  min_sell_quantity: number | null;
  max_sell_quantity: number | null;
  is_fractional: number | null;
  discount_price_cents: number | null;
  discount_percentage: number | null;
  discount_start_date: string | null;
  discount_end_date: string | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

/**
 * The pair of store_id and product_id identifies the row, and there is no id. Both are needed to
 * find or update one, as either alone can match many rows.
 */
export interface StoreProductRow {
  store_id: string;
  product_id: string;
  is_active: number | null;
  marketplace_enabled: number | null;
  price_cents: number | null;
  version: number | null;
  updated_at: string | null;
}

/**
 * Null in served_store_ids is the widest answer, not the narrowest. A reader that turns unparsable
 * text into null would therefore open the warehouse to every outlet of its merchant.
 */
export interface InventoryLocationRow {
  id: string;
  store_id: string | null;
  merchant_id: string | null;
  code: string | null;
  name: string | null;
  location_type: string | null;
  is_active: number | null;
  is_default: number | null;
  is_default_floor: number | null;
  is_sellable: number | null;
  assigned_user_id: string | null;
  /** Of a warehouse: the outlets that it serves, as JSON. Null means all of its merchant's. */
  served_store_ids: string | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

/**
 * Holds created_at but no updated_at, version or deleted_at, so nothing in the row can show that
 * it was changed or withdrawn after it was written.
 */
export interface InventoryAdjustmentRow {
  id: string;
  product_id: string | null;
  store_id: string | null;
  location_id: string | null;
  quantity_before: number | null;
  quantity_change: number | null;
  quantity_after: number | null;
  applies_balance: number | null;
  adjustment_type: string | null;
  reason: string | null;
  adjusted_by: string | null;
  counted_by: string | null;
  reference_id: string | null;
  reference_type: string | null;
  metadata: string | null;
  created_at: string | null;
}

export interface CustomerRow {
  id: string;
  store_id: string | null;
  name: string | null;
  email: string | null;
  phone: string | null;
  address: string | null;
  town: string | null;
  total_purchases_cents: number | null;
  credit_balance_cents: number | null;
  total_visits: number | null;
  last_purchase_at: string | null;
  notes: string | null;
  is_default: number | null;
  is_active: number | null;
  /**
   * Zero is a valid coordinate. Test latitude and longitude against null, not for truthiness, or a
   * point on the equator or the prime meridian counts as missing.
   */
  latitude: number | null;
  longitude: number | null;
  party_type: string | null;
  institution_id: string | null;
  employer_institution_id: string | null;
  department_id: string | null;
  created_by: string | null;
  primary_owner_id: string | null;
  profile_id: string | null;
  is_demo: number | null;
  version: number | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

export interface CreditTransactionRow {
  id: string;
  customer_id: string | null;
  store_id: string | null;
  transaction_id: string | null;
  amount_cents: number | null;
  type: string | null;
  notes: string | null;
  recorded_by: string | null;
  visit_id: string | null;
  cheque_details: string | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

export interface PaymentBalanceAllocationRow {
  id: string;
  store_id: string | null;
  customer_id: string | null;
  credit_transaction_id: string | null;
  amount_cents: number | null;
  status: string | null;
  recorded_by: string | null;
  server_note: string | null;
  version: number | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

export interface TransactionRow {
  id: string;
  store_id: string | null;
  cashier_id: string | null;
  customer_id: string | null;
  visit_id: string | null;
  subtotal_cents: number | null;
  tax_cents: number | null;
  /**
   * Defaults to 0, while total_amount_cents has no default. If an insert omits both, they read 0
   * and null, so a 0 here does not prove that a writer set a total.
   */
  total_cents: number | null;
  total_amount_cents: number | null;
  payment_method: string | null;
  /**
   * The table fills in 'completed' when an insert omits this, so a writer recording a payment that
   * is not finished must name the status outright.
   */
  payment_status: string | null;
  payment_ref: string | null;
  notes: string | null;
  metadata: string | null;
  partner_id: string | null;
  price_book_id: string | null;
  idempotency_key: string | null;
  lifecycle_status: string | null;
  version: number | null;
  /**
   * Null counts as not yet synced: the partial index tests COALESCE(synced, 0) = 0. A query has to
   * use that same expression for SQLite to pick the index.
   */
  synced: number | null;
  upload_intent: number | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

/**
 * Lines are indexed by transaction_id, then created_at, then id, so a sale's lines can be read in
 * order of creation, with id settling ties between lines stamped alike.
 */
export interface TransactionItemRow {
  id: string;
  transaction_id: string | null;
  product_id: string | null;
  product_name: string | null;
  /**
   * Stored as REAL, as are the other quantities, so fractions are allowed and sums can carry
   * floating-point error. The money columns are INTEGER.
   */
  quantity: number | null;
  selected_quantity: number | null;
  base_quantity: number | null;
  conversion_factor: number | null;
  selected_uom_id: string | null;
  selected_uom_name: string | null;
  selected_uom_abbreviation: string | null;
  unit_price_cents: number | null;
  subtotal_cents: number | null;
  tax_cents: number | null;
  price_source: string | null;
  public_unit_price_cents: number | null;
  /**
   * This field, unit_cost_cents and the two agreed_ fields have no counterpart in SaleItemRow, so
   * they can be read only from the till's line.
   */
  prior_unit_price_cents: number | null;
  unit_cost_cents: number | null;
  agreed_approver_user_id: string | null;
  agreed_approved_at: string | null;
  fulfilled_selected_quantity: number | null;
  /**
   * No default in transaction_items, so an omitted value reads null. The column of the same name
   * in sale_items defaults to 0.
   */
  unavailable_selected_quantity: number | null;
  short_reason: string | null;
  metadata: string | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

export interface SaleRow {
  id: string;
  store_id: string | null;
  merchant_id: string | null;
  channel: string | null;
  origin_platform: string | null;
  cashier_id: string | null;
  cashier_name: string | null;
  customer_id: string | null;
  shopper_account_id: string | null;
  /**
   * A sale enters the off-visits index only if both this and fulfillment_visit_id are null and
   * cashier_id is set. Filling either visit column takes it out.
   */
  visit_id: string | null;
  fulfillment_visit_id: string | null;
  subtotal_cents: number | null;
  tax_cents: number | null;
  shipping_cents: number | null;
  discount_cents: number | null;
  total_cents: number | null;
  tax_breakdown: string | null;
  currency: string | null;
  payment_method: string | null;
  payment_ref: string | null;
  buyer_payment_status: string | null;
  amount_paid_cents: number | null;
  store_funds_status: string | null;
  /**
   * Has no default in sales, so it may be null where the matching order reads 'not_applicable'.
   * The value 'released' puts the sale in the paid-out index.
   */
  escrow_status: string | null;
  payout_status: string | null;
  escrow_hold_reason: string | null;
  /** What wallets paid of it through the server: held, or once all is paid out, that. */
  escrow_cents: number | null;
  fulfillment_status: string | null;
  fulfillment_batch_id: string | null;
  lifecycle_status: string | null;
  delivery_settlement: string | null;
  delivery_payment_status: string | null;
  short_supply_goods_cents: number | null;
  short_supply_shipping_cents: number | null;
  marketplace_credit_cents: number | null;
  voucher_cents: number | null;
  voucher_id: string | null;
  partner_id: string | null;
  price_book_id: string | null;
  placed_at: string | null;
  buyer_paid_at: string | null;
  /**
   * The funded-later index keeps sales where this is greater than placed_at. That is a text
   * comparison, so both need the same ISO form, and a null on either side leaves the sale out.
   */
  store_funds_received_at: string | null;
  cancelled_at: string | null;
  cancel_reason: string | null;
  idempotency_key: string | null;
  source: string | null;
  metadata: string | null;
  notes: string | null;
  legacy_transaction_id: string | null;
  legacy_order_id: string | null;
  version: number | null;
  synced: number | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

export interface SaleItemRow {
  id: string;
  sale_id: string | null;
  product_id: string | null;
  product_name: string | null;
  quantity: number | null;
  selected_quantity: number | null;
  base_quantity: number | null;
  conversion_factor: number | null;
  selected_uom_id: string | null;
  selected_uom_name: string | null;
  selected_uom_abbreviation: string | null;
  unit_price_cents: number | null;
  subtotal_cents: number | null;
  tax_cents: number | null;
  price_source: string | null;
  public_unit_price_cents: number | null;
  fulfilled_selected_quantity: number | null;
  unavailable_selected_quantity: number | null;
  short_reason: string | null;
  metadata: string | null;
  version: number | null;
  created_at: string | null;
  updated_at: string | null;
  deleted_at: string | null;
}

export interface OrderRow {
  id: string;
  store_id: string | null;
  customer_id: string | null;
  user_id: string | null;
  /**
   * An omitted status becomes 'pending'. Several other state columns here also start from a word
   * and not null, such as payout_status at 'not_ready' and delivery_settlement at 'unset', so a
   * null check does not find untouched orders.
   */
  status: string | null;
  source: string | null;
  subtotal_cents: number | null;
  tax_cents: number | null;
  shipping_cents: number | null;
  total_cents: number | null;
  revenue_recognized: number | null;
  payment_confirmed_at: string | null;
  payment_intent_id: string | null;
  shipping_address: string | null;
  fulfillment_status: string | null;
  expected_delivery_at: string | null;
  delivered_at: string | null;
  escrow_status: string | null;
  payout_status: string | null;
  escrow_hold_reason: string | null;
  escrow_dispute_reason: string | null;
  buyer_confirmation_required: number | null;
  buyer_confirmed_at: string | null;
  buyer_confirmed_by: string | null;
  delivery_confirmation_status: string | null;
  delivery_confirmation_expires_at: string | null;
  delivery_settlement: string | null;
  delivery_payment_status: string | null;
  coupon_discount_cents: number | null;
  /**
   * This and the net payout have no default, unlike coupon_discount_cents. Null means no figure
   * was written, which differs from a commission of 0.
   */
  marketplace_commission_cents: number | null;
  marketplace_net_payout_cents: number | null;
  short_supply_goods_cents: number | null;
  short_supply_shipping_cents: number | null;
  customer_name: string | null;
  customer_email: string | null;
  customer_phone: string | null;
  customer_address: string | null;
  institution_id: string | null;
  institution_name: string | null;
  department_id: string | null;
  department_name: string | null;
  payment_method: string | null;
  notes: string | null;
  visit_id: string | null;
  metadata: string | null;
  version: number | null;
  deleted_at: string | null;
  order_date: string | null;
  created_at: string | null;
  updated_at: string | null;
}

export interface AgentVisitRow {
  id: string;
  store_id: string | null;
  merchant_id: string | null;
  agent_user_id: string | null;
  customer_id: string | null;
  status: string | null;
  started_at: string | null;
  ended_at: string | null;
  start_latitude: number | null;
  start_longitude: number | null;
  end_latitude: number | null;
  end_longitude: number | null;
  checkin_distance_meters: number | null;
  notes: string | null;
  unproductive_reason: string | null;
  version: number | null;
  deleted_at: string | null;
  created_at: string | null;
  updated_at: string | null;
  /**
   * TransactionRow and SaleRow carry this flag too, but OrderRow does not, so code that looks for
   * unsynced rows by this column cannot cover orders.
   */
  synced: number | null;
}
