/*
 * Loads the catalogs, warehouses and suppliers of an organisation side by side, for its outlets to
 * pick from. Each list fails by itself, so one that can't be read doesn't take the others with it.
 */
import {
  listMerchantCatalogs,
  listMerchantSuppliers,
  listMerchantWarehouses,
  type MerchantCatalog,
  type MerchantSupplier,
  type MerchantWarehouse,
} from '@/services/catalog/business-api-service';

/** What the organisation's outlets choose from. Null for a list that couldn't be read. */
export interface OutletLibrary {
  catalogs: MerchantCatalog[] | null;
  warehouses: MerchantWarehouse[] | null;
  suppliers: MerchantSupplier[] | null;
}

export async function loadOutletLibrary(merchantId: string): Promise<OutletLibrary> {
  // Catches before `Promise.all` sees the rejection. An empty list still means that there are
  // none.
  const orNull = <T>(request: Promise<T>) =>
    request.catch((error) => {
      console.warn('[outlet] A list of the organisation could not be read', error);
      return null;
    });
  const [catalogs, warehouses, suppliers] = await Promise.all([
    orNull(listMerchantCatalogs(merchantId)),
    orNull(listMerchantWarehouses(merchantId)),
    orNull(listMerchantSuppliers(merchantId)),
  ]);
  return { catalogs, warehouses, suppliers };
}
