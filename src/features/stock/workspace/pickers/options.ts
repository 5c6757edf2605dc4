import type { ProductImageSources } from '@/components/catalog/ProductImage';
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

export function productOptions(
  products: readonly StockloomProduct[],
  balances?: StockBalances,
  placeId?: string,
  suffix = 'in source',
): SelectOption[] {
  const hintOf = (product: Pick<StockloomProduct, 'id' | 'uoms'>, held: StockBalances) => {
    const quantity = placeId ? qtyAt(held, product.id, placeId) : qtyTotal(held, product.id);
    return `${formatGroupedQuantity(inLooseUnits(product, quantity))} ${placeId ? suffix : 'in stock'}`;
  };
  return products.map(({ id, name, sku, barcode, uoms, ...product }) => ({
    id,
    label: name,
    picture: {
      imageUrl: product.imageUrl,
      thumbnailUrl: product.imageThumbnailUrl,
      localPath: product.imagePath,
    },
    meta: sku && barcode ? `${sku} · ${barcode}` : sku || barcode,
    // Worked out only for the rows that are drawn.
    get hint() {
      return balances && hintOf({ id, uoms }, balances);
    },
    get chips() {
      return uoms.map(({ label }) => label);
    },
  }));
}

export const placeOptions = (places: readonly StockloomPlace[]): SelectOption[] =>
  places.map(({ id, name, isSellable, scopeTag }) => ({
    id,
    label: isSellable ? `${name} · Sellable` : name,
    meta: scopeTag || undefined,
  }));

export const supplierOptions = (suppliers: readonly StockloomSupplier[]): SelectOption[] =>
  suppliers.map(({ id, name }) => ({ id, label: name }));

const searchTexts = new WeakMap<readonly SelectOption[], string[]>();

/** The options whose label and second line hold every typed word; first those that begin with the first word. */
export function matchingOptions(options: readonly SelectOption[], query: string): readonly SelectOption[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return options;
  const texts = searchTexts.get(options) ?? options.map(({ label, meta }) => `${label} ${meta ?? ''}`.toLowerCase());
  searchTexts.set(options, texts);
  const beginning: SelectOption[] = [];
  const others: SelectOption[] = [];
  options.forEach((option, index) => {
    const text = texts[index] ?? '';
    if (words.every((word) => text.includes(word))) (text.startsWith(words[0] ?? '') ? beginning : others).push(option);
  });
  return beginning.concat(others);
}
