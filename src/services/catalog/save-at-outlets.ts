import type { OutletListingUnit, SellOptionUnit } from '@/lib/catalog/workspace/data';
import { buildStoreSellOptionUnits, draftFromUnit } from '@/lib/catalog/workspace/switch-payloads';
import { type Changes, laidOver } from '@/lib/values/changes';
import {
  getProductStoreSellOptions,
  type ProductListing,
  syncStoreProductSellOptionsLocally,
  syncStoreProductsLocally,
  updateProductCatalogListings,
  updateProductStoreSellOptions,
} from './business-api-service/product-units';

// What single outlets do with a product of their catalog. The server has the say; this device shows it at once.

/** The server has saved it by now, and the next pull brings it anyway. */
const notShownYet = (error: unknown) => console.warn('[SaveAtOutlets] Saved, but not yet shown here', error);

/** What somebody changed of a unit at one outlet. */
export interface OutletUnitEdit {
  uom_id: string;
  changes: Changes<Omit<SellOptionUnit, 'uom_id'>>;
}

/** The server takes a unit whole, so what nobody touched here goes back as it stands there now. Gives what it has saved. */
export async function saveOutletUnits(
  merchantId: string,
  productId: string,
  storeId: string,
  edits: readonly OutletUnitEdit[],
): Promise<OutletListingUnit[]> {
  const { stores } = await getProductStoreSellOptions(merchantId, productId);
  const outlet = stores.find(({ store_id }) => store_id === storeId);
  if (!outlet) throw new Error('You can no longer change what this outlet sells.');
  const channelControlsActive = outlet.channel_controls_active === true;
  const units = buildStoreSellOptionUnits(outlet.units.map(draftFromUnit), { channelControlsActive }).flatMap((now) => {
    const edit = edits.find(({ uom_id }) => uom_id === now.uom_id);
    return edit ? laidOver(now, edit.changes) : [];
  });
  const saved = await updateProductStoreSellOptions(merchantId, productId, storeId, units);
  await syncStoreProductSellOptionsLocally(
    saved.units.map((own) => ({
      store_id: storeId,
      product_id: productId,
      uom_id: own.uom_id,
      is_active: own.is_active,
      marketplace_enabled: own.marketplace_override === undefined ? own.marketplace_enabled : own.marketplace_override,
      pos_enabled: own.pos_override ?? null,
      sell_price_cents: own.sell_price_cents ?? null,
      has_override: own.has_override,
    })),
  ).catch(notShownYet);
  return saved.units;
}

export interface ListingChange {
  store_id: string;
  /** Left out, it stays as it is. */
  is_active?: boolean;
  /** Null follows the catalog again; left out, the outlet's price stays. */
  price_cents?: number | null;
}

/** Which outlets sell the product, and for how much. Gives the listings as they stand now. */
export async function saveListings(
  merchantId: string,
  productId: string,
  changes: readonly ListingChange[],
): Promise<ProductListing[]> {
  const { listings } = await updateProductCatalogListings(merchantId, productId, changes);
  await syncStoreProductsLocally(
    listings.map(({ store_id, is_active, marketplace_override, price_cents }) => ({
      store_id,
      product_id: productId,
      is_active,
      marketplace_enabled: marketplace_override ?? null,
      price_cents: price_cents ?? null,
    })),
  ).catch(notShownYet);
  return listings;
}
