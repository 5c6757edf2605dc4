import { apiClient } from '@/services/api';
import type { StoreRef } from './catalogs';
import { merchantPath } from './paths';

export interface MerchantWarehouse {
  id: string;
  merchant_id: string | null;
  code: string | null;
  name: string;
  location_type: string;
  is_sellable: boolean;
  is_default: boolean;
  is_active: boolean;
  /** Which outlets it serves, in a word. */
  scope_tag: string | null;
  address_line1?: string | null;
  latitude?: number | null;
  longitude?: number | null;
  created_at: string;
  updated_at: string;
  assigned_stores: StoreRef[];
  /** What lies there, whichever outlet booked it. */
  sku_count: number;
  unit_count: number;
  open_transfer_count: number;
  open_consignment_count: number;
  linked_seller_count: number;
}

export interface WarehouseOnHandRow {
  product_id: string;
  quantity_base: number;
  quantity_base_label?: string;
  /** The one that the product belongs to. */
  catalog_id?: string | null;
}

const warehousePath = (merchantId: string, warehouseId: string, ...parts: string[]) =>
  merchantPath(merchantId, 'warehouses', warehouseId, ...parts);

export const listMerchantWarehouses = (merchantId: string): Promise<MerchantWarehouse[]> =>
  apiClient.get(merchantPath(merchantId, 'warehouses'));

export const listWarehouseOnHand = (merchantId: string, warehouseId: string): Promise<WarehouseOnHandRow[]> =>
  apiClient.get(warehousePath(merchantId, warehouseId, 'on-hand'));

/** 409 for the last one that is enabled. */
export const setMerchantWarehouseActive = (
  merchantId: string,
  warehouseId: string,
  isActive: boolean,
): Promise<Partial<MerchantWarehouse>> =>
  apiClient.patch(warehousePath(merchantId, warehouseId), { is_active: isActive });

/** 409 for the last one, and while it holds goods, awaits some, or somebody sells from it. */
export const deleteMerchantWarehouse = (merchantId: string, warehouseId: string): Promise<void> =>
  apiClient.delete(warehousePath(merchantId, warehouseId));
