import type { Changes } from '@/lib/values/changes';
import { apiClient, ofOutlet } from '@/services/api';

export interface Warehouse {
  id: string;
  merchant_id: string | null;
  code: string | null;
  name: string;
  location_type: 'warehouse';
  is_sellable: boolean;
  is_default: boolean;
  is_active: boolean;
  /** Which outlets it serves, in a word. */
  scope_tag: string | null;
}

interface WarehouseRequest {
  /** Without it, the session's outlet, which another tab may have moved. */
  storeId?: string;
  suppressPermissionDenied?: boolean;
}

/** The warehouses that serve an outlet, as far as the signed-in user may see them. */
export const getWarehouses = ({ storeId, ...options }: WarehouseRequest = {}): Promise<Warehouse[]> =>
  apiClient.get('/warehouse/warehouses', ofOutlet(storeId), options);

/** In base units. What is reserved is promised to orders that aren't packed yet. */
export interface LocationAvailability {
  onHand: number;
  reserved: number;
  available: number;
}

/** `place` is "floor" or a place's id. */
export const getLocationAvailability = (
  place: string,
  productId: string,
  storeId?: string,
): Promise<LocationAvailability> =>
  apiClient.get(
    `/warehouse/locations/${encodeURIComponent(place)}/availability/${encodeURIComponent(productId)}`,
    ofOutlet(storeId),
  );

export interface WarehouseFields {
  name: string;
  code?: string | null;
  address_line1?: string | null;
  latitude?: number;
  longitude?: number;
}

const warehousesPath = (merchantId: string) => `/merchants/${encodeURIComponent(merchantId)}/warehouses`;

export const createWarehouse = ({
  merchant_id,
  ...warehouse
}: WarehouseFields & { merchant_id: string }): Promise<Warehouse> =>
  apiClient.post(warehousesPath(merchant_id), warehouse);

export const updateWarehouse = (
  merchantId: string,
  id: string,
  changes: Changes<WarehouseFields>,
): Promise<Warehouse> => apiClient.patch(`${warehousesPath(merchantId)}/${encodeURIComponent(id)}`, changes);
