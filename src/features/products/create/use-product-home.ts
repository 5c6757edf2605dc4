/*
 * Works out which merchant, catalog and outlets a new product belongs to. In a catalog context the
 * catalog comes from the route, the person's choice or a default; otherwise it comes from the open
 * outlet. The catalog's choosing outlets and the ticked ids then decide where the product will be
 * listed.
 */
import { useState } from 'react';
import { useProductContext } from '@/components/catalog/use-product-context';
import { useLocalData, useServerData } from '@/components/data';
import { listMerchantCatalogs } from '@/services/catalog/business-api-service/catalogs';
import { pickDefaultCatalog } from '@/services/catalog/catalog-routes';
import { readOutletCatalog } from '@/services/catalog/product-service/identifiers';
import type { ProductHome } from './save-product';

/** Where the new product goes: into the open outlet's catalog, or into the one that the route or the person names. */
export function useProductHome(storeId: string, tickedIds: readonly string[]) {
  const context = useProductContext();
  const master = context?.kind === 'catalog' ? context : null;
  const outlet = useLocalData(storeId, ['stores'], () => readOutletCatalog(storeId)).data;
  const merchantId = master?.merchantId ?? outlet?.merchant_id ?? context?.merchantId ?? null;
  const catalogs = useServerData(merchantId, () => listMerchantCatalogs(merchantId ?? '')).data ?? [];
  const [chosenId, chooseCatalog] = useState(master?.catalogId);
  const [assignedId, setAssigned] = useState<string | null>(null);
  // The first value present wins. In a catalog context, the picked or routed id comes before the
  // default; at an outlet, a newly assigned id comes before the stored one.
  const catalogId =
    (master ? (chosenId ?? pickDefaultCatalog(catalogs)?.id) : (assignedId ?? outlet?.catalog_id)) ?? null;
  // Those that list the whole catalog aren't among them, and sell it anyway.
  const catalog = catalogs.find(({ id }) => id === catalogId);
  const choosing = catalog?.choosing_stores ?? [];
  // Only outlets that choose products one by one can be left out, and a tick brings them back in.
  const isLeftOutAt = (outletId: string) => choosing.some(({ id }) => id === outletId) && !tickedIds.includes(outletId);
  const home: ProductHome = {
    storeId,
    merchantId,
    catalogId,
    listAtStore: !master || (catalogId === outlet?.catalog_id && !isLeftOutAt(storeId)),
  };
  // isSoldNowhere stays false until the catalog is found. `every` is true for an empty list, so a
  // catalog with no assigned outlets counts as sold nowhere.
  return {
    home,
    isMaster: master !== null,
    isSoldNowhere: master !== null && catalog?.assigned_stores.every(({ id }) => isLeftOutAt(id)) === true,
    lacksCatalog: !master && outlet !== undefined && !catalogId,
    setAssigned,
    catalogs,
    chooseCatalog,
    outletsToTick: master ? choosing : choosing.filter(({ id }) => id !== storeId),
  };
}

export type ProductWhereabouts = ReturnType<typeof useProductHome>;
