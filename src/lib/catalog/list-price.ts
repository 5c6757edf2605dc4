import { NOT_AVAILABLE_TO_SELL } from './workspace/price-headline';

interface PricedProduct {
  base_price_cents: number | null;
  /** Left out by lists that know no units; null when no unit is sold. */
  default_sell_unit?: { price_cents: number | null; label: string | null } | null;
}

/** What a product of a catalog is sold for, before any outlet has a say. */
export function formatCatalogListPrice(
  { base_price_cents, default_sell_unit: unit }: PricedProduct,
  formatPrice: (cents: number | null) => string,
): { text: string; muted: boolean } {
  if (unit === undefined) return { text: formatPrice(base_price_cents), muted: false };
  if (unit === null || unit.price_cents === null) return { text: NOT_AVAILABLE_TO_SELL, muted: true };
  return { text: [formatPrice(unit.price_cents), unit.label].filter(Boolean).join(' / '), muted: false };
}
