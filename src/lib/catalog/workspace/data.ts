import type { ServerRow } from '@/lib/values/server-row';
import type { DiscountFields, TierChannel } from '../product';
import type { SpecValues } from '../taxonomy/spec-form';
import type { StackFlag } from '../unit-stack';

// One product as its workspace sees it, whether it came from this device or from the server's catalog.

export interface WorkspaceProduct {
  id: string;
  merchant_id: string | null;
  catalog_id: string | null;
  /** The catalog's, where the server tells it. */
  currency_code?: string | null;
  name: string;
  sku: string | null;
  barcode: string | null;
  description: string | null;
  base_uom_id: string | null;
  /** The product's own, not an outlet's. */
  price_cents: number;
  cost_cents: number | null;
  is_active: boolean;
  taxonomy_leaf_id: string | null;
  spec_schema_version: number | null;
  spec_values: SpecValues;
  shelf_label_id: string | null;
  low_stock_threshold: number | null;
  version: number | null;
  updated_at: string | null;
  images: { id: string | null; url: string | null; sort_order: number | null; is_primary: boolean }[];
}

/** A row of the product's unit stack. A flag that the server didn't send is missing. */
export interface WorkspaceUnit extends Partial<Record<StackFlag, boolean>>, Partial<DiscountFields> {
  id?: string;
  uom_id: string;
  conversion_factor: number | null;
  display_name?: string | null;
  uom_name?: string | null;
  uom_abbr?: string | null;
  display_order?: number | null;
  sell_price_cents?: number | null;
  buy_cost_cents?: number | null;
  min_sell_quantity?: number | null;
  max_sell_quantity?: number | null;
  deleted_at?: string | null;
}

/** A unit as one outlet sells it. An override of null follows the catalog. */
export interface OutletListingUnit {
  uom_id: string;
  is_active: boolean;
  pos_enabled: boolean;
  pos_override: boolean | null;
  catalog_pos_enabled: boolean;
  marketplace_enabled: boolean;
  marketplace_override: boolean | null;
  sell_price_cents: number | null;
  has_override: boolean;
}

export interface OutletListing {
  store_id: string;
  store_name: string;
  currency_code?: string | null;
  listed: boolean;
  /** The outlet may switch a unit's in-store channel apart from the catalog. */
  channel_controls_active: boolean;
  units: OutletListingUnit[];
}

export interface WorkspaceTier {
  uomId: string;
  minQuantity: number;
  /** Null is open-ended. */
  maxQuantity: number | null;
  unitPriceCents: number;
  channel: TierChannel | null;
}

export interface BookRate {
  priceBookId: string;
  priceBookName: string;
  uomId: string;
  sellPriceCents: number;
}

export interface UnitDiscount {
  uomId: string;
  discountPriceCents: number;
  percentage?: number | null;
  startDate: string | null;
  endDate: string | null;
}

export interface ProductWorkspaceData {
  product: WorkspaceProduct;
  units: WorkspaceUnit[];
  listings: OutletListing[];
  stock: { store_id: string; quantity: number }[];
  tiers?: WorkspaceTier[];
  bookRates?: BookRate[];
  /** Without it, the units' own discounts count. */
  discounts?: UnitDiscount[];
  permissions: ServerRow | null;
  source: 'catalog' | 'store';
}

type UnitSwitches = Record<'pos_enabled' | 'marketplace_enabled' | 'is_fractional', boolean>;

export interface CatalogUnitRule extends Partial<UnitSwitches> {
  product_id: string;
  product_name?: string;
  uom_id: string;
  uom_name?: string | null;
  /** "count", "mass", "volume" or "length". */
  uom_type?: string;
  is_base?: boolean;
  min_sell_quantity?: number | null;
  max_sell_quantity?: number | null;
  allow_selling?: boolean;
  /** Goes back with a change, which is refused when the rule has changed since. */
  snapshot_token?: string;
  has_fractional_stock?: boolean;
}

/** By unit id. */
export type UnitRules = ReadonlyMap<string, CatalogUnitRule>;

export type UnitRuleChange = {
  product_id: string;
  uom_id: string;
  expected_token: string;
  /** Lets a minimum of a quarter become 1 when the unit is sold whole only. */
  normalize_standard_limits?: boolean;
} & Partial<UnitSwitches>;

export interface UnitRuleResult {
  product_id: string;
  uom_id: string;
  status: 'updated' | 'unchanged' | 'conflict' | 'error';
  code?: string;
  message?: string;
  snapshot_token?: string;
}

/** What an outlet says of a unit; null follows the catalog. */
export interface SellOptionUnit {
  uom_id: string;
  is_active: boolean;
  marketplace_enabled: boolean | null;
  pos_enabled?: boolean | null;
  sell_price_cents: number | null;
}

export const liveUnits = (units: readonly WorkspaceUnit[]) => units.filter((unit) => !unit.deleted_at);

export const unitLabelOf = (unit: Pick<WorkspaceUnit, 'display_name' | 'uom_name' | 'uom_abbr'>): string =>
  unit.display_name?.trim() || unit.uom_name?.trim() || unit.uom_abbr?.trim() || 'Unit';

export const isBaseUnit = (unit: WorkspaceUnit, baseUomId: string | null): boolean =>
  baseUomId ? unit.uom_id === baseUomId : unit.conversion_factor === 1;

export const listingUnitOf = (listing: OutletListing | undefined, uomId: string | null) =>
  listing?.units.find((unit) => unit.uom_id === uomId);
