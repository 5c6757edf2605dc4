import { badRequest } from '../http/errors';

/**
 * Who a row of a table concerns, and what names it.
 *
 * `outlet`: the row is the outlet. `store`: the outlet in `store_id`. `merchant`: every outlet of the row's merchant. `product`: the outlets of the
 * merchant whose product it belongs to. `route`: the outlet of its route, which is written first. `member`: the outlets
 * a user works in. `everyone`: all outlets.
 * `snapshot`: devices get it with the snapshot or by a call of its own, not from the feed. `server`: nobody.
 */
export type Audience =
  'outlet' | 'store' | 'merchant' | 'product' | 'route' | 'member' | 'everyone' | 'snapshot' | 'server';

interface TableRule {
  key: readonly string[];
  audience: Audience;
}

const rule = (audience: Audience, ...key: string[]): TableRule => ({ key: key.length > 0 ? key : ['id'], audience });

const TABLES = {
  merchants: rule('merchant'),
  stores: rule('outlet'),
  store_settings: rule('store', 'store_id'),
  users: rule('member'),
  user_passcodes: rule('snapshot', 'user_id'),
  store_members: rule('store'),
  store_devices: rule('snapshot'),

  // Outlets share products, and these name the shelves of the outlet that made them.
  product_categories: rule('merchant'),
  products: rule('merchant'),
  product_images: rule('product'),
  merchant_media_assets: rule('merchant'),
  product_uom_stacks: rule('product'),
  product_price_tiers: rule('product'),
  global_units: rule('everyone'),
  store_products: rule('store', 'store_id', 'product_id'),
  store_product_sell_options: rule('store', 'store_id', 'product_id', 'uom_id'),

  price_books: rule('merchant'),
  price_book_sell_options: rule('product'),
  partners: rule('merchant'),
  partner_members: rule('merchant'),

  inventory: rule('store', 'store_id', 'product_id'),
  inventory_locations: rule('merchant'),
  inventory_balances: rule('store', 'store_id', 'product_id', 'location_id'),
  inventory_adjustments: rule('store'),
  location_assignments: rule('merchant'),

  customers: rule('store'),
  customer_profiles: rule('merchant'),
  customer_profile_contacts: rule('merchant'),
  institutions: rule('store'),
  departments: rule('store'),
  credit_transactions: rule('store'),
  payment_allocations: rule('store'),
  payment_balance_allocations: rule('store'),
  use_credit_allocations: rule('store'),

  transactions: rule('store'),
  // Lines of a till sale travel inside of it.
  transaction_items: rule('snapshot'),
  sales: rule('store'),
  sale_items: rule('store'),
  orders: rule('store'),
  order_items: rule('store'),
  fulfillment_batch_items: rule('store', 'batch_id', 'sale_id'),
  cash_ups: rule('store'),
  fiscal_events: rule('store'),

  agent_route_stops: rule('route'),

  catalogs: rule('server'),
  payout_profiles: rule('server', 'store_id'),
  customer_delete_recommendations: rule('server'),
  customer_owner_history: rule('server'),
  customer_merges: rule('server'),
  department_texts: rule('server'),
  device_codes: rule('server'),
  device_policies: rule('server', 'store_id'),
  diagnostic_attachments: rule('server'),
  earlier_jobs: rule('server'),
  fiscal_credentials: rule('server', 'store_id'),
  audit_events: rule('server'),
  diagnostic_reports: rule('server'),
  fulfillment_decisions: rule('server'),
  held_ledger_rows: rule('server'),
  identity_documents: rule('server'),
  intake_photo_jobs: rule('server'),
  intake_profiles: rule('server'),
  intake_requests: rule('server'),
  job_exceptions: rule('server'),
  listing_exceptions: rule('server'),
  message_receipts: rule('server'),
  staff_messages: rule('server'),
  push_tokens: rule('server'),
  packed_parcels: rule('server'),
  partner_coupons: rule('server'),
  campaign_opt_ins: rule('server'),
  escrow_batches: rule('server'),
  escrow_events: rule('server'),
  escrow_payments: rule('server'),
  partner_coupon_offers: rule('server'),
  partner_coupon_uses: rule('server'),
  partner_details: rule('server'),
  partner_invites: rule('server'),
  partner_join_requests: rule('server'),
  provider_payments: rule('server'),
  marketplace_campaigns: rule('server'),
  merchant_documents: rule('server'),
  merchant_members: rule('server'),
  merchant_role_packs: rule('server'),
  price_corrections: rule('server'),
  product_resets: rule('server'),
  uploads: rule('server'),
  van_holders: rule('server'),
  van_moves: rule('server'),
  reconciliation_reviews: rule('server'),
  refused_returns: rule('server'),
  credit_to_place: rule('server'),
  returned_edits: rule('server'),
  cancel_rests: rule('server'),
  reset_archives: rule('server'),
  served_outlets: rule('server'),
  sessions: rule('server'),
  store_invitations: rule('server'),
  suppliers: rule('server'),
  consignments: rule('server'),
  stock_counts: rule('server'),
  stock_transfers: rule('server'),
  sync_operations: rule('server'),
  upload_backups: rule('server'),
  user_secrets: rule('server'),
} satisfies Record<string, TableRule>;

const RULES = new Map(Object.entries(TABLES));
const OTHER = rule('store');

export function tableRule(table: string): TableRule {
  return RULES.get(table) ?? OTHER;
}

/** What nobody is told of has no place on the feed, and no history: an older copy would only take up room. */
export const isOnFeed = (table: string): boolean => tableRule(table).audience !== 'server';

export function keyOf(table: string, row: Record<string, unknown>): string {
  return tableRule(table)
    .key.map((column) => {
      const part = row[column];
      if (typeof part !== 'string' || part === '')
        throw badRequest(`${column} is required.`, { errors: { [column]: 'required' } });
      return part;
    })
    .join(':');
}
