/*
 * Looks up existing products before new ones are made. `findSimilarStoreProducts` and
 * `findDeletedProducts` ask the local database alone. `listIntakeCatalogKeys` starts from the
 * local rows as well, and when the catalog isn't that of the given outlet, `addServerKeys` adds
 * the server's products to the same array. If that fails the caller still gets a list, with
 * `localOnly` giving the reason.
 */
import { withLocalDb } from '@/db';
import type { ProductRow } from '@/db/schema/rows';
import { ApiError } from '@/lib/api/api-error';
import { rankSimilarProductNames, SIMILAR_NAME_MIN_LENGTH } from '@/lib/catalog/similar-names';
import { accentedGlobSql, fold, foldedGlob, globbedSql } from '@/lib/values/fold';
import { listCatalogDetailProducts } from '../business-api-service';
import { readOutletOwners } from './identifiers';

// What exists already, for the screens that create products.

export type SimilarProduct = Pick<ProductRow, 'id' | 'name' | 'sku' | 'barcode' | 'price_cents' | 'is_active'>;

export async function findSimilarStoreProducts(search: {
  query: string;
  storeId?: string | null;
  merchantId?: string | null;
  excludeProductId?: string | null;
  limit?: number;
}): Promise<SimilarProduct[]> {
  const { storeId, merchantId, excludeProductId = null, limit } = search;
  const query = search.query.trim();
  // Too short a query, or neither an outlet nor a merchant to search in, gives an empty list
  // without a query to the database.
  if (query.length < SIMILAR_NAME_MIN_LENGTH || !(storeId || merchantId)) return [];
  // Bare `?` marks in SQLite take the number after the highest so far, so the two glob patterns
  // must stay behind the four numbered values, the one for the beginning last. `IS NOT ?3` holds
  // for every id when nothing is excluded, where `<>` with null would drop all rows. An empty
  // `storeId` is bound as null and so searches by merchant.
  const letters = foldedGlob(query);
  // Names that begin so come first: "Leather" and "Panther" hold "Thé" as well.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<SimilarProduct>(
      `SELECT p.id, p.name, p.sku, p.barcode, p.price_cents, COALESCE(sp.is_active, p.is_active) AS is_active
       FROM products p LEFT JOIN store_products sp ON sp.product_id = p.id AND sp.store_id = ?1
       WHERE CASE WHEN ?1 IS NULL THEN p.merchant_id = ?2 ELSE sp.product_id IS NOT NULL OR p.store_id = ?1 END
         AND p.deleted_at IS NULL AND p.id IS NOT ?3 AND (p.name LIKE ?4 OR ${accentedGlobSql('p.name')})
       ORDER BY ${globbedSql('p.name')} GLOB ? DESC, p.name LIMIT 20`,
      [storeId || null, merchantId ?? null, excludeProductId, `%${fold(query)}%`, `*${letters}*`, `${letters}*`],
    ),
  );
  // Ranks only the 20 rows at most that the query lets through, so the order in the SQL decides
  // which names get this far.
  return rankSimilarProductNames(query, rows, limit);
}

interface IntakeCatalogKey extends Pick<ProductRow, 'id' | 'name' | 'sku' | 'barcode'> {
  catalogId: string | null;
  /** Base units in the largest pack; not known of a product that is only on the server. */
  packFactor: number | null;
}

export interface IntakeCatalogKeys {
  keys: IntakeCatalogKey[];
  /** Why the server's part of the list is missing. */
  localOnly: false | 'offline' | 'access';
}

/** Of some products, those that were deleted since. */
export async function findDeletedProducts(ids: readonly string[]): Promise<ReadonlySet<string>> {
  // The ids travel as one JSON value, so their number doesn't change the statement. An id that the
  // device has no row for is not reported as deleted.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ id: string }>(
      'SELECT id FROM products WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NOT NULL',
      [JSON.stringify(ids)],
    ),
  );
  return new Set(rows.map(({ id }) => id));
}

const PAGE_SIZE = 200;
const MAX_PAGES = 250;

/**
 * Packs of 6 and 24 give a `packFactor` of 24, and a product without packs gives 1. Catalog and
 * merchant fall back to those of the home outlet where the product names none.
 */
const LOCAL_KEYS_SQL = `
  SELECT p.id, p.name, p.sku, p.barcode, COALESCE(p.catalog_id, home.catalog_id) AS catalogId,
    COALESCE((SELECT MAX(conversion_factor) FROM product_uom_stacks
              WHERE product_id = p.id AND deleted_at IS NULL AND conversion_factor > 0), 1) AS packFactor
  FROM products p LEFT JOIN stores home ON home.id = p.store_id
  WHERE p.deleted_at IS NULL AND COALESCE(p.merchant_id, home.merchant_id) = ?`;

/** The device holds the whole catalog of its own outlet; of another it asks the server. */
export async function listIntakeCatalogKeys(intake: {
  merchantId: string;
  catalogId?: string | null;
  storeId?: string | null;
  online?: boolean;
}): Promise<IntakeCatalogKeys> {
  const { merchantId, catalogId, storeId, online } = intake;
  const keys = await withLocalDb((db) => db.getAllAsync<IntakeCatalogKey>(LOCAL_KEYS_SQL, [merchantId]));
  const outlet = await withLocalDb((db) => readOutletOwners(db, storeId));
  if (!catalogId || outlet?.catalog_id === catalogId) return { keys, localOnly: false };
  // Only an explicit false skips the server; when `online` is left out the request is tried.
  if (online === false) return { keys, localOnly: 'offline' };
  try {
    // Fills `keys` in place, so pages that came before a failure stay in the list that is
    // returned.
    await addServerKeys(keys, merchantId, catalogId);
    return { keys, localOnly: false };
  } catch (error) {
    if (error instanceof ApiError && error.statusCode === 403) return { keys, localOnly: 'access' };
    console.warn('[productService] Catalog products for the intake check failed:', error);
    return { keys, localOnly: 'offline' };
  }
}

async function addServerKeys(keys: IntakeCatalogKey[], merchantId: string, catalogId: string): Promise<void> {
  // Local rows win over the server's, which bring neither barcode nor pack size here. The set also
  // drops a product that turns up on two pages.
  const known = new Set(keys.map(({ id }) => id));
  for (let page = 0, offset = 0; page < MAX_PAGES; page++) {
    const { products = [], total } = await listCatalogDetailProducts(merchantId, catalogId, {
      limit: PAGE_SIZE,
      offset,
    });
    for (const { id, name, sku } of products) {
      if (!known.has(id)) keys.push({ id, name, sku: sku ?? null, barcode: null, catalogId, packFactor: null });
      known.add(id);
    }
    // Moves on by what really came, so a page shorter than asked for skips nothing. With a total
    // of 450 the offsets are 0, 200 and 400, and the third page ends the loop. An empty page ends
    // it too, and `MAX_PAGES` caps it at 50,000 products.
    offset += products.length;
    if (products.length === 0 || offset >= total) return;
  }
}
