/*
 * Turns products, catalogs, warehouses and suppliers, as the business API returns them, into rows
 * with the same texts, so that one list can show them side by side. `type` tells the rows apart
 * and opens the fields of each kind. Products, catalogs and suppliers are converted one at a time,
 * but warehouses as a whole list, because what may be done to one depends on the others.
 */
import { productCatalogLabel } from '@/lib/catalog/catalog-label';
import { formatCatalogListPrice } from '@/lib/catalog/product-list';
import { productBackHref } from '@/lib/catalog/product-routes';
import { getCurrencySymbol, moneyWithSign } from '@/lib/money';
import { storeNamesFromRefs } from '@/lib/organisation/assigned-stores';
import { warehouseLibraryRules } from '@/lib/organisation/warehouse-stock';
import type {
  CatalogProduct,
  MerchantCatalog,
  MerchantSupplier,
  MerchantWarehouse,
} from '@/services/catalog/business-api-service';

// Whatever the organisation owns, as rows of one list.

interface AssetTexts {
  /** Of all kinds together: "catalog-…". */
  id: string;
  /** The server's. */
  entityId: string;
  name: string;
  /** Shown under the name. */
  code: string;
  /** What matters of its kind. */
  facts: readonly string[];
  /**
   * A word to show, which differs by kind: a working warehouse is "Operational", another asset
   * "Active". Logic should read `isActive`.
   */
  status: string;
  isActive: boolean;
}

export interface ProductAsset extends AssetTexts {
  type: 'product';
  catalogId: string | null;
  /** Its prices'. */
  currency: string | null;
  outlets: string;
  /** It can be sold in more than one size. */
  hasPacks: boolean;
  href: string;
  /** Changes with whatever its prices and units show. */
  version: string;
}

export interface CatalogAsset extends AssetTexts {
  type: 'catalog';
  record: MerchantCatalog;
  storeNames: readonly string[];
}

export interface WarehouseAsset extends AssetTexts {
  type: 'warehouse';
  record: MerchantWarehouse;
  storeNames: readonly string[];
  /** Why it can't be switched off, or deleted. */
  toggleBlockReason?: string;
  deleteBlockReason?: string;
}

export interface SupplierAsset extends AssetTexts {
  type: 'supplier';
  record: MerchantSupplier;
  storeNames: readonly string[];
}

export type MerchantAsset = ProductAsset | CatalogAsset | WarehouseAsset | SupplierAsset;

/**
 * Stands in where a record has no code of its own. It is meant for reading; lookups need the whole
 * `entityId`.
 */
const shortId = (id: string) => id.slice(0, 8);
const activeWord = (isActive: boolean) => (isActive ? 'Active' : 'Inactive');

/**
 * Takes the currency first and returns the formatter that the list price is built with. Cents
 * become units, so 1250 is shown as 12.50. A price of 0 is shown as a price, while null, undefined
 * and NaN give a dash.
 */
const priceText = (currency: string | null | undefined) => (cents: number | null | undefined) =>
  typeof cents === 'number' && Number.isFinite(cents)
    ? moneyWithSign(`${getCurrencySymbol(currency)} `, cents / 100)
    : '—';

export function productToAsset(
  product: CatalogProduct,
  of: { merchantId: string; catalog?: Pick<MerchantCatalog, 'name'> },
): ProductAsset {
  const { id, name, sku, barcode, currency_code: currency, listings = [] } = product;
  // A missing flag counts as active, here and in the other converters; only an explicit `false`
  // switches an asset off.
  const isActive = product.is_active !== false;
  // A blank id becomes null, so that the label and the link treat the product as one without a
  // catalog.
  const catalogId = product.catalog_id?.trim() || null;
  // With one of three listings switched on, the row says "1/3" and "1 of 3 outlets". With none
  // switched on it says "0 of 3 outlets"; "Unlisted" is kept for a product without listings.
  const listed = listings.filter(({ is_listed }) => is_listed).length;
  const price = formatCatalogListPrice(product, priceText(currency));
  // `||` lets an empty sku fall through to the barcode, while `??` keeps an explicit `false` for
  // packs even if the unit count is above 1.
  return {
    type: 'product',
    id: `product-${id}`,
    entityId: id,
    name,
    code: sku || barcode || shortId(id),
    facts: [
      `Price: ${price.text}`,
      `Listings: ${listed}/${listings.length}`,
      productCatalogLabel(catalogId, of.catalog?.name),
    ],
    status: activeWord(isActive),
    isActive,
    catalogId,
    currency,
    outlets: listings.length > 0 ? `${listed} of ${listings.length} outlets` : 'Unlisted',
    hasPacks: product.has_alternate_sell_units ?? product.sellable_unit_count > 1,
    href: productBackHref(id, { kind: 'catalog', merchantId: of.merchantId, catalogId }),
    version: [product.updated_at, price.text, product.sellable_unit_count].join('|'),
  };
}

export function catalogToAsset(record: MerchantCatalog): CatalogAsset {
  const isActive = record.is_active !== false;
  return {
    type: 'catalog',
    id: `catalog-${record.id}`,
    entityId: record.id,
    name: record.name,
    code: record.code || shortId(record.id),
    facts: [record.is_default ? 'Default catalog' : 'Secondary catalog', activeWord(isActive)],
    status: record.is_default ? 'Active Main' : activeWord(isActive),
    isActive,
    record,
    storeNames: storeNamesFromRefs(record.assigned_stores),
  };
}

export function warehousesToAssets(records: readonly MerchantWarehouse[]): WarehouseAsset[] {
  // Needs the full list: given a filtered one, the rules would judge a warehouse without seeing
  // the others that could remain. An id without rules spreads nothing, which leaves both block
  // reasons unset.
  const rules = warehouseLibraryRules(records);
  return records.map((record) => {
    const { id, latitude, longitude } = record;
    // Both coordinates are needed, and 0 is a valid one, hence the test against null. 5.60372 is
    // shown as 5.6037.
    const pin = latitude != null && longitude != null ? `${latitude.toFixed(4)}, ${longitude.toFixed(4)}` : null;
    const isActive = record.is_active !== false;
    // Coordinates take the second fact when there are any, so whether it is the default warehouse
    // is told just for one without a pin.
    return {
      type: 'warehouse',
      id: `warehouse-${id}`,
      entityId: id,
      name: record.name,
      code: record.code || shortId(id),
      facts: [
        record.address_line1?.trim() || (pin ? 'GPS pinned' : 'No address'),
        pin ?? (record.is_default ? 'Default warehouse' : 'Additional warehouse'),
      ],
      status: isActive ? 'Operational' : 'Disabled',
      isActive,
      record,
      storeNames: storeNamesFromRefs(record.assigned_stores),
      ...rules.get(id),
    };
  });
}

export function supplierToAsset(record: MerchantSupplier): SupplierAsset {
  const { id, contact_name, contact_phone, contact_email, address, description } = record;
  const isActive = record.is_active !== false;
  // Missing parts are filtered out before joining, so a lone phone number gets no stray separator.
  // The second fact is the first of email, address and description that isn't empty.
  return {
    type: 'supplier',
    id: `supplier-${id}`,
    entityId: id,
    name: record.name,
    code: shortId(id),
    facts: [
      [contact_name, contact_phone].filter(Boolean).join(' · ') || 'No contact',
      contact_email || address || description || '—',
    ],
    status: activeWord(isActive),
    isActive,
    record,
    storeNames: storeNamesFromRefs(record.assigned_stores),
  };
}
