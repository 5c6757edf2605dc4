/*
 * Gives the rules by which pulled catalog changes are written, removed or held back, collected in
 * one record by table name. Most rules start from a general one, storedAsSent or writtenBy, and
 * replace only the parts in which their table differs. What is spread first gives way to what is
 * written after it, so the order inside each object matters.
 */
import type { MappingOptions } from '@/db/mapped-row';
import { PARTNER_PRICING_TABLES, type PartnerPricingTable } from '@/lib/pricing/partner-tables';
import {
  applyPriceTierRows,
  applyProductRows,
  applySellOptionRow,
  applySellOptionRows,
  applyStoreProductListings,
  applyUomStackRows,
} from '@/services/catalog/catalog-rows';
import { retireProducts } from '@/services/catalog/retired-products';
import { applyPartnerPricingRow } from '@/services/sync/sync-apply/partner-pricing';
import type { RowChange, TableRule } from '../row-change';
import { deleteRows, deleteTime, isUnsent, neverHeld, rowWithTimes, storedAsSent, writtenBy } from './rule';

const CATEGORY: MappingOptions = {
  aliases: { store_id: ['tenant_id'] },
  defaults: { is_active: 0, sort_order: 0, version: 1 },
};
const categories = storedAsSent('product_categories', { ...CATEGORY, skipOnUpdate: ['created_at', 'store_id'] });
/**
 * Updates through this rule leave the version column out, so the default of 1 can't take the place
 * of a stored 5 when the server sends no version.
 */
const categoriesWithoutVersion = storedAsSent('product_categories', {
  ...CATEGORY,
  skipOnUpdate: ['created_at', 'store_id', 'version'],
});

const productCategories: TableRule = {
  ...categories,
  async write(run, changes) {
    // A version of 0 or null counts as none, just like a missing one.
    const hasVersion = ({ row }: RowChange) => Boolean(row.version);
    await categories.write(run, changes.filter(hasVersion));
    await categoriesWithoutVersion.write(
      run,
      changes.filter((change) => !hasVersion(change)),
    );
  },
};

/** A product that the server gives up goes also while a change of it is unsent: nobody may sell it any more. */
const products: TableRule = {
  ...writtenBy('products', applyProductRows),
  async remove({ db, now }, changes) {
    const retired = changes.map((change) => ({ id: String(change.id), at: deleteTime(change, now) }));
    await retireProducts(db, retired);
  },
  // An update whose row carries deleted_at or deleted isn't held either, since readRowChange has
  // turned its operation into "delete" by then.
  isHeld: (page, change) => change.operation !== 'delete' && isUnsent(page, change),
};

/**
 * The default of uploaded_at is worked out from the row itself: an image without that time takes
 * its created_at.
 */
const images = storedAsSent('product_images', {
  defaults: { version: 1, display_order: 0, uploaded_at: (image) => image.created_at },
});

const productImages: TableRule = {
  ...images,
  async write(run, changes) {
    const placed: RowChange[] = [];
    for (const change of changes) {
      const { row } = change;
      if (row.product_id) {
        // The change is copied, not altered. A thumbnail_url that is null or missing leaves
        // image_thumbnail_url as it came.
        placed.push({ ...change, row: { ...row, image_thumbnail_url: row.thumbnail_url ?? row.image_thumbnail_url } });
      } else {
        console.warn('[backgroundSync] Product image change missing id/product_id:', change.pulled);
        // The outcome has to be set here, because images.write never gets to see this change.
        run.outcomes.set(change, 'skipped');
      }
    }
    await images.write(run, placed);
  },
};

/** Units and prices of a product are deleted for good, and at once when the server's row says when that was. */
const partOfProduct = (table: string, write: typeof applyUomStackRows): TableRule => ({
  ...writtenBy(table, write),
  remove: deleteRows(table),
  // Asks for deleted_at and not for the operation: a bare delete without that time still waits for
  // unsent work on the row.
  isHeld: (page, change) => !change.row.deleted_at && isUnsent(page, change),
});

/** What the outlet itself chose and hasn't sent is kept by the writer. A deleted listing only leaves the list. */
const storeProducts: TableRule = {
  ...writtenBy('store_products', applyStoreProductListings),
  key: ['store_id', 'product_id'],
  async remove({ db, now }, changes) {
    // is_active stands after the spread, so it wins even when the server's row still says true.
    const delisted = changes.map((change) => ({ ...rowWithTimes(change), is_active: false }));
    await applyStoreProductListings(db, delisted, { now });
  },
  isHeld: neverHeld,
};

/**
 * With this key a row is named like s1:p9:u2. A delete that brings only such an entity_id gets its
 * three columns back from withKeyColumns.
 */
const sellOptions: TableRule = {
  ...writtenBy('store_product_sell_options', applySellOptionRows),
  key: ['store_id', 'product_id', 'uom_id'],
  async remove({ db, now }, changes) {
    for (const change of changes) await applySellOptionRow(db, rowWithTimes(change), 'delete', { now });
  },
};

const globalUnits: TableRule = {
  ...storedAsSent('global_units', { defaults: { is_active: 0, conversion_factor: 1 } }),
  remove: deleteRows('global_units'),
  isHeld: neverHeld,
};

/**
 * The writer serves several tables and needs to be told which, so the table is bound here for each
 * rule.
 */
const partnerPricing = (table: PartnerPricingTable): TableRule =>
  writtenBy(table, (db, rows, options) => applyPartnerPricingRow(db, table, rows, options));

/**
 * The keys must be the table names that changes carry, as a rule is looked up by change.table. The
 * partner pricing tables come last and would replace a rule of the same name above them.
 */
export const CATALOG_TABLES: Readonly<Record<string, TableRule>> = {
  product_categories: productCategories,
  global_units: globalUnits,
  products,
  merchant_media_assets: { ...storedAsSent('merchant_media_assets', { defaults: { version: 1 } }), isHeld: neverHeld },
  product_images: productImages,
  product_uom_stacks: partOfProduct('product_uom_stacks', applyUomStackRows),
  product_price_tiers: partOfProduct('product_price_tiers', applyPriceTierRows),
  store_products: storeProducts,
  store_product_sell_options: sellOptions,
  ...Object.fromEntries(PARTNER_PRICING_TABLES.map((table) => [table, partnerPricing(table)])),
};
