import { skuMatcher } from '@/lib/catalog/product-search';

interface Coded {
  name?: string | null;
  barcode?: string | null;
  sku?: string | null;
}

export interface BarcodeIndex<Product> {
  products: readonly Product[];
  byExactBarcode: Map<string, Product>;
  byExactSku: Map<string, Product>;
  byLowerBarcode: Map<string, Product>;
}

/** Where products share a code, the first of the catalogue owns it. */
export function buildProductBarcodeIndex<Product extends Coded>(products: readonly Product[]): BarcodeIndex<Product> {
  const index: BarcodeIndex<Product> = {
    products,
    byExactBarcode: new Map(),
    byExactSku: new Map(),
    byLowerBarcode: new Map(),
  };
  const enter = (codes: Map<string, Product>, code: string | null | undefined, product: Product) => {
    if (code && !codes.has(code)) codes.set(code, product);
  };
  for (const product of products) {
    enter(index.byExactBarcode, product.barcode, product);
    enter(index.byLowerBarcode, product.barcode?.toLowerCase(), product);
    enter(index.byExactSku, product.sku, product);
  }
  return index;
}

/** Of several makes that have the number somebody chooses. */
function partByNumber<Product extends Coded>(products: readonly Product[], number: string): Product | undefined {
  const [only, another] = products.filter(skuMatcher(number));
  return !another && only?.sku?.startsWith(`${number} `) ? only : undefined;
}

export function lookupProductByScan<Product extends Coded>(
  index: BarcodeIndex<Product>,
  scanned: string,
): Product | undefined {
  const code = scanned.trim();
  return (
    index.byExactBarcode.get(code) ??
    index.byExactSku.get(code) ??
    index.byLowerBarcode.get(code.toLowerCase()) ??
    partByNumber(index.products, code)
  );
}
