import { PRICE_UPDATE_MAX_PRODUCTS } from './session/money-cells';

// Old prices that gave way to the price of a unit, as the people who set them are told.

export interface PriceCorrection {
  product_id: string;
  product_name: string;
  unit_name?: string | null;
  /** In force now. */
  unit_price_cents: number;
  old_price_cents: number;
  /** "outlet_price" for an outlet's own; anything else for the product's. */
  kind: string;
  store_name?: string | null;
  status?: string | null;
  currency_code?: string | null;
}

export interface PriceCorrectionGroup {
  productId: string;
  productName: string;
  unitName: string | null;
  unitPriceCents: number;
  oldPrices: { label: string; cents: number }[];
  currency: string | null;
  /** An old price looks like that of a pack of so many. */
  packOf?: number;
}

export const canSeePriceReview = (role?: string | null): boolean =>
  ['owner', 'admin', 'merchant_admin'].includes(role?.toLowerCase() ?? '');

function labelOf({ kind, store_name, status, unit_name }: PriceCorrection): string {
  if (kind === 'outlet_price') return `Old price at ${store_name || 'an outlet'}`;
  return status === 'keep_current' ? `Old ${unit_name?.toLowerCase() || 'unit'} price` : 'Old product price';
}

function packSizeOf({ old_price_cents: old, unit_price_cents: unit }: PriceCorrection): number | undefined {
  if (!(unit > 0 && old > unit)) return undefined;
  const size = Math.round(old / unit);
  return size >= 2 && Math.abs(old / unit - size) < 0.01 ? size : undefined;
}

/** One for each product. A row that changed nothing isn't told. */
export function groupCorrections(rows: readonly PriceCorrection[]): PriceCorrectionGroup[] {
  const groups = new Map<string, PriceCorrectionGroup>();
  for (const row of rows) {
    if (row.old_price_cents === row.unit_price_cents) continue;
    const group = groups.get(row.product_id) ?? {
      productId: row.product_id,
      productName: row.product_name,
      unitName: row.unit_name ?? null,
      unitPriceCents: row.unit_price_cents,
      oldPrices: [],
      currency: row.currency_code ?? null,
    };
    groups.set(row.product_id, group);
    if (!group.oldPrices.some(({ cents }) => cents === row.old_price_cents)) {
      group.oldPrices.push({ label: labelOf(row), cents: row.old_price_cents });
    }
    group.packOf ??= packSizeOf(row);
  }
  return [...groups.values()];
}

/** To the price update for these products, as far as they fit into an address. */
export function priceUpdateHref(productIds: readonly string[]): string {
  const ids = [...new Set(productIds)].slice(0, PRICE_UPDATE_MAX_PRODUCTS);
  return `/merchant/price-update?product_ids=${ids.map(encodeURIComponent).join(',')}`;
}
