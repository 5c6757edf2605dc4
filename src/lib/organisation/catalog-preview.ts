/*
 * Supplies the texts shown while a catalog is chosen for an outlet but not yet saved. One check
 * decides whether the choice differs from the saved catalog; the others word the notices, the
 * price and the line under a product. Blank names and codes are treated like missing ones.
 */
import { formatCurrency, getCurrencySymbol, moneyWithSign } from '@/lib/money';

/** The outlet sells another catalog until somebody saves. */
export const isCatalogPreview = (chosenCatalogId?: string | null, savedCatalogId?: string | null): boolean =>
  Boolean(chosenCatalogId?.trim()) && chosenCatalogId?.trim() !== (savedCatalogId ?? '').trim();

export function catalogPreviewNotice(savedCatalogName?: string | null): string {
  const name = savedCatalogName?.trim();
  return name ? `This outlet still sells ${name} until you save.` : 'This outlet has no catalog until you save.';
}

export const OUTLET_CATEGORY_PREVIEW_NOTE =
  'These categories stay with this outlet. The product list below is a preview until you save.';

export const EMPTY_CATALOG_PREVIEW = 'There are no products on that catalog yet.';

/** Null without a price. */
export function formatCatalogPreviewPrice(cents: unknown, currency?: string | null): string | null {
  // A numeric string counts as no price, while zero is a price and gets formatted.
  if (typeof cents !== 'number' || !Number.isFinite(cents)) return null;
  const code = currency?.trim().toUpperCase() || 'GHS';
  // Only GHS, which also stands in for a missing code, is shown with its symbol. For usd and 1250
  // cents the sign is "USD " and the amount 12.5.
  return moneyWithSign(code === 'GHS' ? getCurrencySymbol(code) : `${code} `, cents / 100);
}

export function catalogPreviewRowMeta(categoryName?: string | null, priceText?: string | null): string {
  const category = categoryName?.trim() || 'No category';
  return priceText ? `${priceText} · ${category}` : category;
}

/** Null where products go on being sold in the money that they are priced in. */
export const keptFiguresNotice = (from?: string | null, to?: string | null): string | null =>
  from && to && from !== to
    ? `Prices and costs keep their figures: ${formatCurrency(2000, from)} becomes ${formatCurrency(2000, to)}.`
    : null;
