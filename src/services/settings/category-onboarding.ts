import { type ReadDb, withLocalDb } from '@/db';
import { isCatalogListingMode, SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import { getOplogCursor, OPLOG_START } from '@/db/marks/oplog-cursor';
import { readSalesSince } from '@/db/marks/sales-since';
import { onTurn } from '@/db/on-turn';
import { isOfGoodsSql } from '@/db/sale-sql';
import { nowIso } from '@/lib/dates/time';
import {
  type CategorySetupState,
  type ClassifiableProduct,
  deriveOnboardingStatusFromCatalog,
} from '@/lib/onboarding/category-status';

/** The outlet's products as `p`, without samples, which nobody needs to sort; takes the outlet's id. */
const productsOf = async (db: ReadDb, storeId: string) => {
  const products = (await isCatalogListingMode(db, storeId))
    ? `store_products sp JOIN products p ON p.id = sp.product_id WHERE ${SELLABLE_LISTING_SQL}`
    : 'products p WHERE p.store_id = ? AND p.is_active = 1 AND p.deleted_at IS NULL';
  return `${products} AND COALESCE(p.is_demo, 0) = 0`;
};

export async function countStoreProducts(db: ReadDb, storeId: string) {
  const counts = await db.getFirstAsync<{ total: number; classified: number }>(
    `SELECT COUNT(*) AS total, COUNT(p.taxonomy_leaf_id) AS classified FROM ${await productsOf(db, storeId)}`,
    [storeId],
  );
  const { total = 0, classified = 0 } = counts ?? {};
  return { total, classified, unclassified: total - classified };
}

export interface ProductToClassify {
  id: string;
  name: string;
  spec_values: string | null;
}

export interface OutletToClassify {
  /** Without its data on this device nothing is known of the outlet's products. */
  isHere: boolean;
  total: number;
  /** The outlet's products that have no category, by name. */
  products: ProductToClassify[];
}

const readToClassify = async (storeId: string): Promise<OutletToClassify> => {
  if ((await getOplogCursor(storeId)) === OPLOG_START) return { isHere: false, total: 0, products: [] };
  return withLocalDb(async (db) => ({
    isHere: true,
    total: (await countStoreProducts(db, storeId)).total,
    products: await db.getAllAsync<ProductToClassify>(
      `SELECT p.id, p.name, p.spec_values FROM ${await productsOf(db, storeId)} AND p.taxonomy_leaf_id IS NULL
       ORDER BY p.name COLLATE NOCASE`,
      [storeId],
    ),
  }));
};

const getStatus = (storeId: string) =>
  withLocalDb(async (db) => {
    const products = await db.getAllAsync<ClassifiableProduct>(
      `SELECT p.shelf_label_id, p.taxonomy_leaf_id FROM ${await productsOf(db, storeId)}`,
      [storeId],
    );
    const state = await db.getFirstAsync<CategorySetupState>(
      'SELECT first_inventory_visit_at, category_setup_completed_at, category_setup_skipped FROM store_settings WHERE store_id = ?',
      [storeId],
    );
    const shelfLabelCount = new Set(products.flatMap(({ shelf_label_id }) => shelf_label_id ?? [])).size;
    return deriveOnboardingStatusFromCatalog(products, { ...state, shelfLabelCount });
  });

/** Also what was voided since. An outlet whose older sales aren't on this device has sold. */
const hasSold = async (db: ReadDb, storeId: string) =>
  (await db.getFirstAsync(`SELECT 1 FROM transactions WHERE store_id = ? AND ${isOfGoodsSql('metadata')} LIMIT 1`, [
    storeId,
  ])) !== null || (await readSalesSince(db, storeId)) !== null;

/**
 * Somebody should begin: there are products, none is sorted, nothing was sold yet, and nobody has finished or skipped it
 * on this device. Cheap where one is: the register asks.
 */
const isSetupDue = (storeId: string) =>
  withLocalDb(async (db) => {
    const state = await db.getFirstAsync<CategorySetupState>(
      'SELECT category_setup_completed_at, category_setup_skipped FROM store_settings WHERE store_id = ?',
      [storeId],
    );
    if (state?.category_setup_completed_at || state?.category_setup_skipped === 1) return false;
    if (await hasSold(db, storeId)) return false;
    const products = await productsOf(db, storeId);
    const isThere = async (more: string) =>
      (await db.getFirstAsync(`SELECT 1 FROM ${products} ${more} LIMIT 1`, [storeId])) !== null;
    return (
      !(await isThere('AND (p.taxonomy_leaf_id IS NOT NULL OR p.shelf_label_id IS NOT NULL)')) && (await isThere(''))
    );
  });

const hasOwnProducts = (storeId: string) =>
  withLocalDb(
    async (db) =>
      (await db.getFirstAsync(`SELECT 1 FROM ${await productsOf(db, storeId)} LIMIT 1`, [storeId])) !== null,
  );

const note = (
  storeId: string,
  column: 'category_setup_skipped' | 'category_setup_completed_at',
  value: string | number,
) =>
  onTurn(`categorySetup:${storeId}`, (db) =>
    db.runAsync(`UPDATE store_settings SET ${column} = ? WHERE store_id = ?`, [value, storeId]),
  );

/** How far the outlet's products are sorted into categories. What is noted of it stays on this device. */
export const categoryOnboardingService = {
  getStatus,
  readToClassify,
  isSetupDue,
  hasOwnProducts,
  getProductCounts: (storeId: string) => withLocalDb((db) => countStoreProducts(db, storeId)),
  markSetupSkipped: (storeId: string) => note(storeId, 'category_setup_skipped', 1),

  async autoDetectAndUpdateStatus(storeId: string) {
    const status = await getStatus(storeId);
    if (status.categorySetupCompleted || status.classifiedProductCount === 0) return status;
    await note(storeId, 'category_setup_completed_at', nowIso());
    return getStatus(storeId);
  },
};
