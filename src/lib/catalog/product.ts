/** A discount holds between its dates; a missing one leaves that end open. */
export interface DiscountFields {
  discount_price_cents: number | null;
  discount_percentage: number | null;
  discount_start_date: string | null;
  discount_end_date: string | null;
}

/** One unit in which an outlet sells a product. */
export interface SellOption extends DiscountFields {
  uom_id: string;
  uom_name: string | null;
  uom_abbreviation: string | null;
  uom_type: string | null;
  display_name: string | null;
  display_order: number;
  /** Base units in one of this unit. */
  conversion_factor: number;
  allow_selling: boolean;
  is_default_sell: boolean;
  is_default_pos: boolean;
  /** The outlet's price, else the unit's own. */
  sell_price_cents: number | null;
  pos_enabled: boolean;
  marketplace_enabled: boolean;
  is_fractional: boolean;
  /** A pack of what is kept by weight: two of them seldom weigh the same. */
  is_weighed?: boolean;
  min_sell_quantity: number | null;
  max_sell_quantity: number | null;
  /** What the outlet says itself, for a product of which it overrides anything; null leaves it to the unit. */
  marketplace_override?: boolean | null;
  pos_override?: boolean | null;
}

export type TierChannel = 'b2c' | 'b2b' | 'both';

/** One volume break of one unit. */
export interface PriceTier {
  id: string;
  product_id: string;
  uom_id: string | null;
  min_quantity: number;
  /** Null is open-ended. */
  max_quantity: number | null;
  unit_price_cents: number;
  channel: TierChannel;
  display_order: number;
}

export interface ProductSellOptions {
  sell_options: SellOption[];
  default_sell_option: SellOption | null;
  /** The product's units before any was filtered out: tells "none is sold here" from "it has no units". */
  sell_option_unit_rows: number;
}

/** A product as one outlet sells it. Tiers and sell options are there where the read attached them. */
export interface CatalogProduct extends DiscountFields, Partial<ProductSellOptions> {
  id: string;
  /** The outlet that was asked for, whichever made the product. */
  store_id: string;
  name: string;
  description: string | null;
  shelf_label_id: string | null;
  shelf_label_name: string | null;
  shelf_label_order?: number | null;
  taxonomy_leaf_id: string | null;
  spec_schema_version: number | null;
  spec_values: string | null;
  sku: string | null;
  barcode: string | null;
  /** The list price of the base unit at the outlet. */
  price_cents: number;
  /** In which the outlet sells. */
  currency_code?: string | null;
  cost_cents: number | null;
  /** On the floor, in base units. */
  stock_quantity: number;
  low_stock_threshold: number | null;
  /** Flags are 0 or 1 from this device and booleans from the server. */
  is_active: number | boolean | null;
  marketplace_enabled: number | boolean | null;
  tax_exempt: number | boolean | null;
  image_url: string | null;
  image_thumbnail_url: string | null;
  image_path: string | null;
  imagekit_file_id?: string | null;
  base_uom_id: string | null;
  tracking_type: string | null;
  metadata: string | null;
  created_at: string | null;
  updated_at: string | null;
  price_tiers?: PriceTier[];
  sell_options_loaded?: boolean;
}
