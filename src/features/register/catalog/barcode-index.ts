import { breathe } from '@/lib/async/breathe';
import { articlesBySku } from '@/lib/catalog/product-search';
import { PREPARED_AT_ONCE } from './register-product';

interface Coded {
  name?: string | null;
  barcode?: string | null;
  sku?: string | null;
}

export interface BarcodeIndex<Product> {
  products: readonly Product[];
  byExactBarcode: Map<string, Product>;
  byLowerBarcode: Map<string, Product>;
}

/** Where products share a code, the first of the catalogue owns it. */
export async function buildProductBarcodeIndex<Product extends Coded>(
  products: readonly Product[],
): Promise<BarcodeIndex<Product>> {
  const index: BarcodeIndex<Product> = { products, byExactBarcode: new Map(), byLowerBarcode: new Map() };
  const enter = (codes: Map<string, Product>, code: string | null | undefined, product: Product) => {
    if (code && !codes.has(code)) codes.set(code, product);
  };
  for (const [at, product] of products.entries()) {
    if (at && at % PREPARED_AT_ONCE === 0) await breathe();
    enter(index.byExactBarcode, product.barcode, product);
    enter(index.byLowerBarcode, product.barcode?.toLowerCase(), product);
  }
  return index;
}

function productBySku<Product extends Coded>(products: readonly Product[], code: string): Product | undefined {
  const [only, another] = articlesBySku(products, code);
  return !another && only?.sku?.startsWith(code) ? only : undefined;
}

export function lookupProductByScan<Product extends Coded>(
  { products, byExactBarcode, byLowerBarcode }: BarcodeIndex<Product>,
  scanned: string,
): Product | undefined {
  const code = scanned.trim();
  return byExactBarcode.get(code) ?? productBySku(products, code) ?? byLowerBarcode.get(code.toLowerCase());
}
