import type { CatalogProduct } from '@/lib/catalog/product';
import { findProducts } from '@/lib/catalog/product-search';
import { findSimilarNames } from '@/lib/catalog/similar-names';
import type { PackagingUnit } from '@/lib/quantities';
import { compareText } from '@/lib/text/compare-text';

/** A product with what the register prepares for it once a load. */
export interface RegisterProduct extends CatalogProduct {
  /** Missing for a product without units, and when those could not be read. */
  packaging?: readonly PackagingUnit[];
  searchText: string;
}

/** Of a large catalogue. Between them the screen gets its turn. */
export const PREPARED_AT_ONCE = 1000;

/** In place of a shelf label: no product has an empty one. */
export const ALL_CATEGORIES = '';

const categoryOf = (product: CatalogProduct) => product.shelf_label_name?.trim() ?? '';

/** In the order of the shelves, which people may have moved. */
export function listCategories(products: readonly CatalogProduct[]): string[] {
  const places = new Map(products.map((product) => [categoryOf(product), product.shelf_label_order ?? 0]));
  const placeOf = (category: string) => places.get(category) ?? 0;
  const named = [...places.keys()].filter(Boolean);
  return [ALL_CATEGORIES, ...named.sort((a, b) => placeOf(a) - placeOf(b) || compareText(a, b))];
}

export const categoryLabel = (category: string): string =>
  category === ALL_CATEGORIES ? 'All' : category.charAt(0).toUpperCase() + category.slice(1);

export function filterProducts(
  products: readonly RegisterProduct[],
  search: string,
  category: string,
): readonly RegisterProduct[] {
  const onShelf =
    category === ALL_CATEGORIES ? products : products.filter((product) => categoryOf(product) === category);
  return findProducts(onShelf, search, ({ searchText }) => searchText);
}

/** To choose from where nothing is called as it was typed, and never for what was scanned. */
export const similarProducts = (products: readonly RegisterProduct[], search: string): readonly RegisterProduct[] =>
  findSimilarNames(products, search, ({ searchText }) => searchText);

/** Products whose stock stays keep their identity, and so does the list: their tiles aren't drawn again. */
export function patchProductStockInCatalog<Product extends Pick<CatalogProduct, 'id' | 'stock_quantity'>>(
  products: readonly Product[],
  stock: ReadonlyMap<string, number>,
): readonly Product[] {
  const patched = products.map((product) => {
    const quantity = stock.get(product.id);
    const isNew = quantity !== undefined && Number.isFinite(quantity) && quantity !== Number(product.stock_quantity);
    return isNew ? { ...product, stock_quantity: quantity } : product;
  });
  return patched.some((product, at) => product !== products[at]) ? patched : products;
}
