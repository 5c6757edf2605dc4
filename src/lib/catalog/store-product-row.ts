import { pickDefaultEligibleUnit } from '@/lib/cart/sell-options';
import type { InventoryStockFilter, InventoryStockStatus } from '@/lib/stock/grid/row';
import type { ExpiryKind, ExpiryTone } from './expiry';

export type ProductStockFilter = InventoryStockFilter | 'expiring';
export type ProductActivityFilter = 'active' | 'inactive' | 'all';

export interface UnitSellPrice {
  uomId: string;
  unitLabel: string;
  priceCents: number;
  isDefaultSell: boolean;
  isDefaultPos: boolean;
}

export interface RowPrices {
  /** Of the default unit. */
  baseSellPriceCents: number;
  extraSellPrices: UnitSellPrice[];
  defaultUnit: UnitSellPrice | null;
  defaultUnitLabel: string | null;
  /** False when the product has units, and this outlet's till sells none of them. */
  availableToSell: boolean;
}

/** One line of the products tab. */
export interface StoreProductRow extends RowPrices {
  id: string;
  storeId: string | null;
  name: string;
  sku: string | null;
  barcode: string | null;
  /** The base unit's at this outlet. */
  priceCents: number;
  lowStockThreshold: number;
  isActive: boolean;
  /** On the floor. */
  displayedQtyBase: number;
  /** "7 pkt" of a carton that is broken down. */
  floorLabel?: string;
  stockStatus: InventoryStockStatus;
  expiresOn: string | null;
  expiryKind: ExpiryKind | null;
  expiryTone: ExpiryTone;
  imageUrl: string | null;
  imageThumbnailUrl: string | null;
  imagePath: string | null;
}

const NO_UNIT = { extraSellPrices: [], defaultUnit: null, defaultUnitLabel: null };

export function rowPrices(units: readonly (UnitSellPrice & { eligible: boolean })[], priceCents: number): RowPrices {
  if (units.length === 0) return { ...NO_UNIT, baseSellPriceCents: priceCents, availableToSell: true };
  const chosen = pickDefaultEligibleUnit(units);
  if (!chosen) return { ...NO_UNIT, baseSellPriceCents: 0, availableToSell: false };
  const { eligible: _, ...defaultUnit } = chosen;
  return {
    baseSellPriceCents: chosen.priceCents,
    extraSellPrices: units.flatMap(({ eligible, ...unit }) => (eligible && unit.uomId !== chosen.uomId ? unit : [])),
    defaultUnit,
    defaultUnitLabel: chosen.unitLabel,
    availableToSell: true,
  };
}
