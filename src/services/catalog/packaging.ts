/*
 * Loads what is needed to edit one product's packaging: its stock unit, the other units with
 * factor and price, the units to choose from, and the token. The merchant's product and the global
 * units are fetched together, and if either fails the whole load fails.
 */
import type { ProductPackaging } from '@/lib/catalog/packaging-setup';
import type { GlobalUnitChoice } from '@/lib/catalog/unit-editing/unit-choices';
import { mapReaderUnits, readWorkspaceProduct } from '@/lib/catalog/workspace/readers';
import { getMerchantProduct } from './business-api-service/product-units';
import { loadGlobalUnitCatalog } from './units/global-units';

export interface LoadedPackaging extends ProductPackaging {
  /** Goes back with a change. */
  token: string;
  choices: readonly GlobalUnitChoice[];
}

export async function loadProductPackaging(merchantId: string, productId: string): Promise<LoadedPackaging> {
  const [answer, choices] = await Promise.all([getMerchantProduct(merchantId, productId), loadGlobalUnitCatalog()]);
  const product = readWorkspaceProduct(answer.product);
  const units = mapReaderUnits(answer.units);
  const base = units.find(({ uom_id }) => uom_id === product.base_uom_id);
  // Last resort for a unit without a name of its own: the global name, or "Unit" when that is
  // unknown too.
  const nameOf = (uomId: string | null) => choices.find(({ id }) => id === uomId)?.name ?? 'Unit';
  // The base unit appears as stock only, and is left out of both choices and units. A stock price
  // of 0 becomes null, while another unit's 0 stays 0.
  return {
    token: answer.packaging_token,
    choices: choices.filter(({ id }) => id !== product.base_uom_id),
    stock: {
      uomId: product.base_uom_id ?? '',
      name: base?.display_name || base?.uom_name || nameOf(product.base_uom_id),
      priceCents: (base?.sell_price_cents ?? product.price_cents) || null,
    },
    units: units
      .filter((unit) => unit !== base && !unit.deleted_at)
      .map((unit) => ({
        uomId: unit.uom_id,
        name: unit.display_name || unit.uom_name || nameOf(unit.uom_id),
        factor: unit.conversion_factor ?? 1,
        priceCents: unit.sell_price_cents ?? null,
      })),
  };
}
