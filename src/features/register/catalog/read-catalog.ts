import { breathe } from '@/lib/async/breathe';
import type { CatalogProduct } from '@/lib/catalog/product';
import { isMadeUpSku } from '@/lib/catalog/product-codes';
import { numberBesideName, searchTextOf } from '@/lib/catalog/product-search';
import { overlayCatalogWithFieldStock } from '@/lib/field/field-selling';

import { productService } from '@/services/catalog/product-service';
import { getPackagingByProductLocal } from '@/services/catalog/units/packaging';
import {
  getLocalAgentBagLocationId,
  getLocalSellsFromWarehouseStock,
  getWarehouseStockByLocation,
  type StockByProduct,
} from '@/services/stock';
import { PREPARED_AT_ONCE, patchProductStockInCatalog, type RegisterProduct } from './register-product';

/** Whose register it is, and so whose stock it shows. */
export interface RegisterScope {
  storeId: string;
  userId: string | null;
  /** Only what the sales rep's van holds. */
  isVan: boolean;
  /** An order is booked for later: all that the outlet sells, still with the van's quantities. */
  takesOrder?: boolean;
}

export async function readRegisterProducts(scope: RegisterScope, limit?: number): Promise<RegisterProduct[]> {
  const catalog = await productService.loadRegisterCatalog(scope.storeId, limit);
  const nameOf = namesIn(catalog);
  const products = await (scope.isVan ? inVan(catalog, scope) : withSellsFromStock(catalog, scope));
  const packagingRead = getPackagingByProductLocal(products.map(({ id }) => id)).catch((error) =>
    console.warn('[POSScreen] Packaging stack preload failed', error),
  );
  // While the database reads, the pauses cost no time.
  const prepared: RegisterProduct[] = [];
  for (const [at, product] of products.entries()) {
    if (at && at % PREPARED_AT_ONCE === 0) await breathe();
    // The records are this read's own, and copying 20,000 of them takes longer than preparing them.
    prepared.push(Object.assign(product, { searchText: searchTextOf(product), name: nameOf(product) }));
  }
  const packaging = await packagingRead;
  for (const product of prepared) product.packaging = packaging?.get(product.id);
  return prepared;
}

/** What shares its name with another article is told apart by the SKU that somebody gave it, down to the receipt. */
function namesIn(catalog: readonly CatalogProduct[]): (product: CatalogProduct) => string {
  const keyOf = ({ name }: CatalogProduct) => name.trim().toLowerCase();
  const [seen, shared] = [new Set<string>(), new Set<string>()];
  for (const key of catalog.map(keyOf)) (seen.has(key) ? shared : seen).add(key);
  return (product) => {
    const { name, sku } = product;
    return sku && shared.has(keyOf(product)) && !isMadeUpSku(sku, name)
      ? `${name.trim()} ${numberBesideName(name, sku)}`
      : name;
  };
}

export async function readVanStock({ storeId, userId }: RegisterScope): Promise<StockByProduct> {
  const vanId = userId && (await getLocalAgentBagLocationId(storeId, userId));
  return vanId ? getWarehouseStockByLocation(vanId) : new Map();
}

/** What the van doesn't hold counts as 0 there. */
export const stockInVan = (stock: StockByProduct, productIds: Iterable<string>): StockByProduct =>
  new Map([...productIds].map((id) => [id, stock.get(id) ?? 0]));

/** A van that can't be read is an empty one: a rep never sells the floor's stock. */
async function inVan(catalog: CatalogProduct[], scope: RegisterScope): Promise<readonly CatalogProduct[]> {
  try {
    const stock = await readVanStock(scope);
    if (scope.takesOrder) {
      const ofAll = stockInVan(
        stock,
        catalog.map(({ id }) => id),
      );
      return patchProductStockInCatalog(catalog, ofAll);
    }
    const rows = [...stock].map(([product_id, quantity_base]) => ({ product_id, quantity_base }));
    return overlayCatalogWithFieldStock(catalog, rows);
  } catch (error) {
    console.warn('[POSScreen] Van Inventory scope failed', error);
    return [];
  }
}

async function withSellsFromStock(
  catalog: CatalogProduct[],
  { storeId, userId }: RegisterScope,
): Promise<readonly CatalogProduct[]> {
  try {
    const stock = await getLocalSellsFromWarehouseStock(
      storeId,
      userId,
      catalog.map(({ id }) => id),
    );
    return stock ? patchProductStockInCatalog(catalog, stock) : catalog;
  } catch (error) {
    console.warn('[POSScreen] Sells-from warehouse stock failed', error);
    return catalog;
  }
}
