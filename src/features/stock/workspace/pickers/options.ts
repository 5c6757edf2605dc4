/*
 * Turns products, places and suppliers into the one shape the pickers draw, and filters such
 * options by typed words. Product options keep only a reference to their product and compute each
 * field on reading, while places and suppliers become plain objects. The search builds one text
 * per option at the first real query and keeps the texts for as long as the same array is in use.
 */
import type { ProductImageSources } from '@/components/catalog/ProductImage';
import { findProducts, searchTextOf } from '@/lib/catalog/product-search';
import { formatGroupedQuantity } from '@/lib/quantities/base';
import {
  inLooseUnits,
  qtyAt,
  qtyTotal,
  type StockBalances,
  type StockloomPlace,
  type StockloomProduct,
  type StockloomSupplier,
} from '@/lib/stock/workspace';

export interface SelectOption {
  id: string;
  label: string;
  /** A second line. */
  meta?: string;
  /** At the right of the label. */
  hint?: string;
  chips?: readonly string[];
  picture?: ProductImageSources;
}

/** There are thousands, of which few are drawn: all but the product itself is worked out when it is asked for. */
class ProductOption implements SelectOption {
  readonly #product: StockloomProduct;
  readonly #hintOf: (product: StockloomProduct) => string | undefined;

  /**
   * The fields are getters on the prototype, so spreading an option into a new object would lose
   * them; read them by name.
   */
  constructor(product: StockloomProduct, hintOf: (product: StockloomProduct) => string | undefined) {
    this.#product = product;
    this.#hintOf = hintOf;
  }
  get id() {
    return this.#product.id;
  }
  get label() {
    return this.#product.name;
  }
  /**
   * With both codes it gives "A1 · 789", with one just that code. `matchingOptions` looks for this
   * same separator, so the two must change together.
   */
  get meta() {
    const { sku, barcode } = this.#product;
    return sku && barcode ? `${sku} · ${barcode}` : sku || barcode;
  }
  get hint() {
    return this.#hintOf(this.#product);
  }
  get chips() {
    return this.#product.uoms.map(({ label }) => label);
  }
  get picture() {
    const { imageUrl, imageThumbnailUrl, imagePath } = this.#product;
    return { imageUrl, thumbnailUrl: imageThumbnailUrl, localPath: imagePath };
  }
}

export function productOptions(
  products: readonly StockloomProduct[],
  balances?: StockBalances,
  placeId?: string,
  suffix = 'in source',
): SelectOption[] {
  // Without balances there is no hint. With a place it is the quantity there followed by `suffix`;
  // without one it is the total over the balances, followed by "in stock".
  const hintOf = (product: StockloomProduct) => {
    if (!balances) return undefined;
    const quantity = placeId ? qtyAt(balances, product.id, placeId) : qtyTotal(balances, product.id);
    return `${formatGroupedQuantity(inLooseUnits(product, quantity))} ${placeId ? suffix : 'in stock'}`;
  };
  return products.map((product) => new ProductOption(product, hintOf));
}

/**
 * The word "Sellable" is part of the label, so a search finds places by it too. An empty tag
 * becomes undefined and leaves no second line.
 */
export const placeOptions = (places: readonly StockloomPlace[]): SelectOption[] =>
  places.map(({ id, name, isSellable, scopeTag }) => ({
    id,
    label: isSellable ? `${name} · Sellable` : name,
    meta: scopeTag || undefined,
  }));

export const supplierOptions = (suppliers: readonly StockloomSupplier[]): SelectOption[] =>
  suppliers.map(({ id, name }) => ({ id, label: name }));

/**
 * Keyed by the array itself: a new array means new texts, and the old ones can be collected with
 * their array. Callers that keep the same array between renders save that work, and must not
 * change it in place once it has been searched.
 */
const searchTexts = new WeakMap<readonly SelectOption[], string[]>();

/** The options whose label and second line hold every typed word. */
export function matchingOptions(options: readonly SelectOption[], query: string): readonly SelectOption[] {
  if (!query.trim()) return options;
  // The separator becomes a line break, so "A1 · 789" is handed over as two lines. Texts stand in
  // the order of the options, because the search below fetches them by index.
  const texts =
    searchTexts.get(options) ??
    options.map(({ label, meta }) => searchTextOf({ name: label, sku: meta?.replace(' · ', '\n') }));
  searchTexts.set(options, texts);
  return findProducts(options, query, (_option, index) => texts[index] ?? '');
}
