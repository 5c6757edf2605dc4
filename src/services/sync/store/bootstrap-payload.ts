import { PARTNER_PRICING_TABLES } from '@/lib/pricing/partner-tables';
import type { ServerRow } from '@/lib/values/server-row';
import { FIELD_TABLES } from '@/services/field/server-rows';

/** A membership of the outlet with its user, and the passcode record that signs the member in while offline. */
export type BootstrapMember = ServerRow & {
  readonly user?: ServerRow | null;
  readonly passcode?: ServerRow | null;
};

/** A till sale or a commerce sale with its lines. */
export type BootstrapSale = ServerRow & { readonly items: readonly ServerRow[] };

/** Shown to the person after a download; the server may count more kinds. */
export interface BootstrapCounts {
  readonly products?: number;
  readonly customers?: number;
  readonly transactions?: number;
  readonly [kind: string]: number | undefined;
}

/**
 * Lists that the payload always holds, named like their local tables but for `members` (`store_members`), `categories`
 * (`product_categories`), `syncMetadata` (`sync_metadata`), `syncQueue` (`sync_queue`), `devices` (`store_devices`)
 * and `media` (files to keep on the device).
 */
export const BOOTSTRAP_LISTS = [
  'categories',
  'products',
  'global_units',
  'product_uom_stacks',
  'product_price_tiers',
  'inventory',
  'store_products',
  'store_product_sell_options',
  'inventory_locations',
  'inventory_balances',
  'location_assignments',
  'inventory_adjustments',
  'customers',
  'credit_transactions',
  'media',
  'product_images',
  'syncMetadata',
  'syncQueue',
  'devices',
] as const;

/** Families that an older server doesn't know: a missing key says so, an empty list says that there are none. */
export const OPTIONAL_BOOTSTRAP_LISTS = [
  'customer_profiles',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
  'orders',
  'order_items',
  'cash_ups',
  'van_settlements',
  'van_settlement_lines',
  ...FIELD_TABLES,
  'institutions',
  'institution_outlet_terms',
  'departments',
  ...PARTNER_PRICING_TABLES,
] as const;

type PlainList = (typeof BOOTSTRAP_LISTS)[number];
type OptionalList = (typeof OPTIONAL_BOOTSTRAP_LISTS)[number];

/** A list of the payload that is always there, filled or empty. */
export type BootstrapListKey = PlainList | 'members' | 'transactions';

/** Of the snapshot for somebody who waits for a job here: its lists are empty, which says nothing of the outlet. */
export const NO_JOB_WATERMARK = '1';

/** What GET "/stores/{storeId}/bootstrap" answers. Every key may be missing or null; lists hold whole rows. */
export type BootstrapAnswer = {
  readonly [key in PlainList | OptionalList]?: readonly ServerRow[] | null;
} & {
  /** The outlet's `stores` row. */
  readonly store?: ServerRow | null;
  readonly merchant?: ServerRow | null;
  /** Older name of `merchant`. */
  readonly business?: ServerRow | null;
  /** The outlet's `store_settings` row. */
  readonly settings?: ServerRow | null;
  readonly members?: readonly BootstrapMember[] | null;
  /** Till sales. Their lines stand in `items` of each, or in the flat list `transaction_items`. */
  readonly transactions?: readonly ServerRow[] | null;
  readonly transaction_items?: readonly ServerRow[] | null;
  /** Commerce sales, with `items` of each or the flat list `sale_items`. */
  readonly sales?: readonly ServerRow[] | null;
  readonly sale_items?: readonly ServerRow[] | null;

  /** Names this state of the outlet's data; `etag` may stand in for it. */
  readonly version?: string | null;
  readonly etag?: string | null;
  readonly generatedAt?: string | null;
  readonly generated_at?: string | null;
  readonly counts?: BootstrapCounts | null;
  /** Position in the change feed that the snapshot reflects, as decimal digits. */
  readonly oplog_watermark?: string | null;
  /** From this time on the snapshot has every sale; before it, only those that aren't done. */
  readonly sales_since?: string | null;
  /** Proves to the server who made the changes that this device sends. Consumed while the answer is read. */
  readonly outbox_author_token?: string | null;
};

/** An outlet's snapshot as the local writer takes it. */
export type BootstrapPayload = {
  readonly [key in PlainList]: readonly ServerRow[];
} & {
  readonly [key in OptionalList]?: readonly ServerRow[];
} & {
  readonly store?: ServerRow;
  readonly merchant: ServerRow | null;
  readonly settings?: ServerRow;
  readonly members: readonly BootstrapMember[];
  readonly transactions: readonly BootstrapSale[];
  readonly sales?: readonly BootstrapSale[];
  /**
   * Lists that the answer did not carry. They are empty here, but they say nothing about the outlet: the rows stored
   * on the device stay.
   */
  readonly missingLists: readonly BootstrapListKey[];
  readonly version?: string;
  readonly etag?: string;
  readonly generatedAt?: string;
  readonly oplog_watermark: string | null;
  readonly salesSince?: string;
  readonly counts?: BootstrapCounts;
};
