/*
 * Turns product rows from several catalogs into what a list shows: merged pages, a heading, status
 * filters and one line of text for each product. Pages are joined by id as they arrive, and the
 * filters then judge a row by its own switch and its listings. The line of text is put together
 * from small helpers for price, stock and catalog, each with its own fallback for missing values.
 * Nothing here keeps state; rows and catalog names come from the caller.
 */
import { formatCurrency } from '../money';
import { formatCatalogListPrice } from './product-list';

// The products of all of an organisation's catalogs in one list, as the server hands them out.

export const MERCHANT_PRODUCTS_PAGE_SIZE = 200;
export const MERCHANT_PRODUCTS_SEARCH_DEBOUNCE_MS = 350;

interface ListedAt {
  is_listed: boolean;
  is_active: boolean;
}

interface MerchantProductRow {
  sku: string | null;
  catalog_id: string | null;
  /** Its catalog's. */
  currency_code: string | null;
  is_active?: boolean;
  uom_name: string | null;
  stock_quantity: number | string | null;
  /** "11 ctn · 23 pc", where the quantity isn't whole. */
  stock_quantity_label?: string;
  base_price_cents: number | null;
  default_sell_unit?: { price_cents: number | null; label: string | null } | null;
  listings: readonly ListedAt[];
}

/** A row that has moved to the next page meanwhile stays where it is. */
export function mergeCatalogProductPages<Row extends { id: string }>(
  held: readonly Row[],
  page: readonly Row[],
): Row[] {
  // A Map keeps the order of insertion, so held rows stay in front and new ones follow in the
  // order of the page.
  const rows = new Map(held.map((row) => [row.id, row]));
  for (const row of page) if (!rows.has(row.id)) rows.set(row.id, row);
  return [...rows.values()];
}

export function merchantProductsListMeta(list: { filteredCount: number; total: number; loadedCount: number }): string {
  const { filteredCount, total, loadedCount } = list;
  const count = `${filteredCount} ${filteredCount === 1 ? 'PRODUCT' : 'PRODUCTS'}`;
  // Compares with what is loaded, not with what the filter leaves: with 240 in all and 200 loaded,
  // a filter that matches 3 still says "3 PRODUCTS · showing 200 of 240".
  return total > loadedCount ? `${count} · showing ${loadedCount} of ${total}` : count;
}

/**
 * A row that doesn't mention the switch counts as active.
 */
export const isActiveProduct = (product: { is_active?: boolean }): boolean => product.is_active !== false;
export const isSelling = ({ listings }: { listings: readonly ListedAt[] }): boolean =>
  listings.some((listing) => listing.is_active);
/**
 * A product without any listing is unlisted too, and isSelling is false for it.
 */
export const isUnlisted = ({ listings }: { listings: readonly ListedAt[] }): boolean =>
  !listings.some((listing) => listing.is_listed);

/**
 * The keys are the values that hasProductStatus accepts. It looks for own properties, so an
 * unknown status, even "toString", falls back to all and hides nothing.
 */
const STATUSES = {
  all: () => true,
  active: isActiveProduct,
  off: (product: { is_active?: boolean }) => !isActiveProduct(product),
  selling: isSelling,
  unlisted: isUnlisted,
};

/** Whether the list shows the product under a choice of "Status". */
export const hasProductStatus = (
  product: { is_active?: boolean; listings: readonly ListedAt[] },
  status: string,
): boolean => (Object.hasOwn(STATUSES, status) ? STATUSES[status as keyof typeof STATUSES] : STATUSES.all)(product);

export const priceOrDash = (cents: number | null | undefined, currencyCode?: string | null): string =>
  Number.isFinite(cents) ? formatCurrency(cents, currencyCode) : '—';

/**
 * A catalog whose name isn't in the map still gets a label, which keeps it apart from a product
 * without a catalog.
 */
export function catalogLabelOf(catalogId: string | null, names: ReadonlyMap<string, string>): string {
  return catalogId ? (names.get(catalogId) ?? 'Catalog') : 'No catalog';
}

export function merchantStockText({ stock_quantity, stock_quantity_label, uom_name }: MerchantProductRow): string {
  if (stock_quantity_label) return stock_quantity_label;
  // The quantity may come as text: "2.50" is shown as 2.5, while null and text that is no number
  // give 0.
  const quantity = Number(stock_quantity ?? 0);
  return `${Number.isFinite(quantity) ? quantity : 0} ${uom_name || 'piece'}`;
}

export const merchantPriceText = (product: MerchantProductRow): string =>
  formatCatalogListPrice(product, (cents) => priceOrDash(cents, product.currency_code)).text;

export function merchantProductSubtitle(
  product: MerchantProductRow,
  catalogNames: ReadonlyMap<string, string>,
): string {
  const { sku, listings, catalog_id } = product;
  // A missing or empty SKU is filtered out before joining, so no doubled separator is left behind.
  return [
    merchantPriceText(product),
    sku,
    merchantStockText(product),
    catalogLabelOf(catalog_id, catalogNames),
    `${listings.filter((listing) => listing.is_active).length}/${listings.length} selling`,
  ]
    .filter(Boolean)
    .join(' · ');
}
