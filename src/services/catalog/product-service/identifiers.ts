/*
 * Finds products by SKU or barcode in the local database and settles the codes a new or edited
 * product is saved with. The two finders and the check of a typed or made-up code all run through
 * one query, so a lookup and a clash are judged by the same rule. A typed code that another
 * product holds throws, while a blank one is allocated with that query as the test for what is
 * taken.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import { allocateUniqueBarcode, allocateUniqueSku } from '@/lib/catalog/product-codes';
import { type ProductCodeKind, ProductCodeTakenError } from '@/lib/catalog/save-errors';

/** Codes are unique within a merchant; within the outlet while its merchant isn't known. */
export interface CodeScope {
  storeId?: string | null;
  merchantId?: string | null;
  /** A product never clashes with itself. */
  excludeProductId?: string | null;
  /** Only what the outlet sells. */
  sellableOnly?: boolean;
}

interface FoundProduct {
  id: string;
  name: string | null;
}

export function findProductBySku({ sku, ...scope }: CodeScope & { sku: string | null | undefined }) {
  return withLocalDb((db) => findByCode(db, 'sku', sku, scope));
}

export function findProductByBarcode({ barcode, ...scope }: CodeScope & { barcode: string | null | undefined }) {
  return withLocalDb((db) => findByCode(db, 'barcode', barcode, scope));
}

async function findByCode(
  db: ReadDb,
  kind: ProductCodeKind,
  code: string | null | undefined,
  scope: CodeScope,
): Promise<FoundProduct | null> {
  // A blank code matches nothing, so products without a code never clash with one another.
  const wanted = code?.trim();
  if (!wanted) return null;
  // The null default matters: `p.id IS NOT NULL` lets every product with an id through, where `<>`
  // would match none.
  const { storeId, excludeProductId = null, sellableOnly } = scope;
  // A merchant passed in spares the read of the outlet. With neither merchant nor outlet there is
  // nothing to search within, and the answer is null, the same as for a free code.
  const merchantId = scope.merchantId || (await readOutletOwners(db, storeId))?.merchant_id;
  const owner = merchantId || storeId;
  if (!owner) return null;
  // Adds the listing clause and its bind value together, so that the two stay in step. Without a
  // storeId, sellableOnly has no effect.
  const soldAt = sellableOnly && storeId ? [storeId] : [];
  // The plus keeps the planner on the code's index.
  return db.getFirstAsync<FoundProduct>(
    `SELECT p.id, p.name FROM products p
     WHERE lower(trim(p.${kind})) = lower(?) AND +p.${merchantId ? 'merchant_id' : 'store_id'} = ?
       AND p.deleted_at IS NULL AND p.id IS NOT ?
       ${soldAt.length > 0 ? `AND EXISTS (SELECT 1 FROM store_products sp WHERE sp.product_id = p.id AND ${SELLABLE_LISTING_SQL})` : ''}
     LIMIT 1`,
    [wanted, owner, excludeProductId, ...soldAt],
  );
}

export function readOutletOwners(db: ReadDb, storeId: string | null | undefined) {
  return db.getFirstAsync<{ merchant_id: string | null; catalog_id: string | null }>(
    'SELECT merchant_id, catalog_id FROM stores WHERE id = ?',
    [storeId ?? null],
  );
}

export const readOutletCatalog = (storeId: string) => withLocalDb((db) => readOutletOwners(db, storeId));

/** A typed code must be free; an empty one is made up. */
export async function resolveCode(
  db: ReadDb,
  kind: ProductCodeKind,
  typed: string | null | undefined,
  product: CodeScope & { name: string },
): Promise<string> {
  // The trimmed text is both checked and returned: " AB-1 " gives "AB-1", and throws if another
  // product in scope has "ab-1", since case is ignored.
  const code = typed?.trim();
  if (code) {
    const other = await findByCode(db, kind, code, product);
    if (other) throw new ProductCodeTakenError(kind, other.name);
    return code;
  }
  const isTaken = async (made: string) => (await findByCode(db, kind, made, product)) !== null;
  return kind === 'sku' ? allocateUniqueSku({ name: product.name, isTaken }) : allocateUniqueBarcode({ isTaken });
}

export async function resolveCreateIdentifiers(
  product: CodeScope & { name: string; sku?: string | null; barcode?: string | null },
  db?: ReadDb,
): Promise<{ sku: string; barcode: string }> {
  // Without a caller's db, both codes are resolved within a single withLocalDb call.
  if (!db) return withLocalDb((own) => resolveCreateIdentifiers(product, own));
  return {
    sku: await resolveCode(db, 'sku', product.sku, product),
    barcode: await resolveCode(db, 'barcode', product.barcode, product),
  };
}
