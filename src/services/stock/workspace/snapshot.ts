import { EMPTY_SNAPSHOT, type StockloomPlace, type StockloomSnapshot } from '@/lib/stock/workspace';
import type { LiveCommandDeps } from './context';
import { readBalances } from './read-balances';
import { projectDocuments, readStockRecords } from './read-ledger';
import { readPlaces } from './read-places';
import { readProducts } from './read-products';
import { askOutletWarehouses, askSuppliers, narrowToOutlet } from './server-scope';

export const placeFields = (locations: readonly StockloomPlace[]) => ({
  locations,
  floor: locations.find((place) => place.locationType === 'floor') ?? null,
  openingPlaces: locations.filter((place) => place.locationType !== 'agent_bag'),
});

export async function readProductFields(storeId: string) {
  const products = await readProducts(storeId);
  return { products, productsById: new Map(products.map((product) => [product.id, product])) };
}

export const hasWarehouse = (places: readonly StockloomPlace[]): boolean =>
  places.some((place) => place.locationType === 'warehouse');

/** Everything, once, with the server's answers awaited. Screens follow `createLiveSnapshot` instead. */
export async function loadSnapshot(context: LiveCommandDeps): Promise<StockloomSnapshot> {
  const { storeId, actorUserId, actorName } = context;
  const { merchantId, places } = await readPlaces(context);
  const suppliers = await askSuppliers(context);
  const listed = hasWarehouse(places) ? await askOutletWarehouses(context) : null;
  const locations = narrowToOutlet(places, merchantId, listed);
  return {
    storeId,
    merchantId,
    actorUserId,
    actorName,
    ...placeFields(locations),
    ...(await readProductFields(storeId)),
    balances: await readBalances(storeId, locations),
    documents: await projectDocuments({ storeId }),
    records: (await readStockRecords(storeId)).records,
    suppliers: suppliers ?? EMPTY_SNAPSHOT.suppliers,
    supplierReading: suppliers ? 'ready' : 'failed',
  };
}
