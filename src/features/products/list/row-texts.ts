/*
 * Holds the filter choices of the product list and turns a product row into the texts and badge
 * tones shown for it. The functions keep no state: what they return follows from their arguments
 * and the constants here. A row's price is built in two steps, first as separate parts and then,
 * for places that want one string, joined from those same parts. Stock tones come from one table,
 * which the card variant overrides for a single status.
 */
import type { ProductActivityFilter, ProductStockFilter, StoreProductRow } from '@/lib/catalog/store-product-row';
import { NOT_AVAILABLE_TO_SELL } from '@/lib/catalog/workspace/price-headline';
import { formatCurrency } from '@/lib/money';
import { formatStockStatusLabel, type InventoryStockStatus } from '@/lib/stock/grid/row';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';

export const STORE_PRODUCTS_ACTIVITY_FILTERS: readonly { value: ProductActivityFilter; label: string }[] = [
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Inactive' },
  { value: 'all', label: 'All' },
];

/**
 * The three stock statuses take their labels from the shared formatter, so the filter and other
 * users of that formatter word them alike.
 */
export const STORE_PRODUCTS_STOCK_FILTERS: readonly { value: ProductStockFilter; label: string }[] = [
  { value: 'all', label: 'All' },
  ...(['in_stock', 'low_stock', 'out_of_stock'] as const).map((value) => ({
    value,
    label: formatStockStatusLabel(value),
  })),
  { value: 'expiring', label: 'Expiring' },
];

export const STORE_PRODUCTS_KPI_CHIPS = [
  { filter: 'all', label: 'Products' },
  { filter: 'in_stock', label: 'In stock' },
  { filter: 'expiring', label: 'Expiring' },
] as const;

export const STORE_PRODUCTS_TABLE_BREAK = KIT_WIDE_BREAKPOINT;

/**
 * The comparison is strict: a window exactly as wide as the break gets the table.
 */
export const shouldUseProductsListCards = (width: number) => width < STORE_PRODUCTS_TABLE_BREAK;

/**
 * While loading, the count is ignored, whatever it is.
 */
export function formatStoreProductsMetaTitle(count: number, loading: boolean): string {
  // A negative count becomes 0 and a fraction is cut off, so -1 reads "0 products" and 1.9 reads
  // "1 product".
  const whole = Math.max(0, Math.floor(count));
  if (loading) return 'Loading products…';
  return whole === 1 ? '1 product' : `${whole} products`;
}

/**
 * Pressing the chosen chip again clears it: in_stock on in_stock gives all, while expiring on
 * in_stock gives expiring.
 */
export const toggleProductsKpiFilter = (current: ProductStockFilter, chip: ProductStockFilter): ProductStockFilter =>
  chip === current ? 'all' : chip;

export const productsKpiChipLabel = (label: string, count: number) => `${label} · ${count}`;

/**
 * Missing and blank codes drop out before joining, so a row with just a barcode has no stray
 * separator, and one with neither gives an empty string.
 */
export const productRowSubtitle = ({ sku, barcode }: Pick<StoreProductRow, 'sku' | 'barcode'>) =>
  [sku?.trim(), barcode?.trim()].filter(Boolean).join(' · ');

export const productVisibilityBadge = (isActive: boolean) => (isActive ? null : 'Inactive');

const STOCK_TONES = { in_stock: 'success', low_stock: 'warning', out_of_stock: 'danger' } as const;

export const productStockBadgeTone = (status: InventoryStockStatus) => STOCK_TONES[status];

/** On a card only what needs attention has a colour. */
export const productStockTrailingTone = (status: InventoryStockStatus) =>
  status === 'in_stock' ? 'neutral' : STOCK_TONES[status];

/** Changes whenever the row's overview would. */
export const productRowVersion = (row: StoreProductRow) =>
  [
    Number(row.isActive),
    Number(row.availableToSell),
    row.baseSellPriceCents,
    row.defaultUnit?.uomId ?? '',
    row.extraSellPrices.map(({ uomId, priceCents }) => `${uomId}:${priceCents}`).join(','),
  ].join('|');

export function formatRowPriceParts(row: StoreProductRow, currencyCode: string) {
  // Checked before the price is formatted, so a product that can't be sold never shows its stored
  // amount.
  if (!row.availableToSell) return { amount: NOT_AVAILABLE_TO_SELL, unit: null, muted: true };
  const unit = row.defaultUnitLabel ? `/ ${row.defaultUnitLabel}` : null;
  return { amount: formatCurrency(row.baseSellPriceCents, currencyCode), unit, muted: false };
}

export function formatRowPrice(row: StoreProductRow, currencyCode: string) {
  const { amount, unit, muted } = formatRowPriceParts(row, currencyCode);
  return { text: unit ? `${amount} ${unit}` : amount, muted };
}
