import { apiClient } from '@/services/api';
import type { StoreRef } from './catalogs';
import { merchantPath } from './paths';

export interface SupplierFields {
  name: string;
  contact_name?: string | null;
  contact_phone?: string | null;
  contact_email?: string | null;
  address?: string | null;
  description?: string | null;
}

export interface MerchantSupplier extends SupplierFields {
  id: string;
  is_active: boolean;
  assigned_stores: StoreRef[];
}

export const listMerchantSuppliers = (merchantId: string): Promise<MerchantSupplier[]> =>
  apiClient.get(merchantPath(merchantId, 'suppliers'));

export const createMerchantSupplier = (merchantId: string, supplier: SupplierFields): Promise<MerchantSupplier> =>
  apiClient.post(merchantPath(merchantId, 'suppliers'), supplier);

export const updateMerchantSupplier = (
  merchantId: string,
  supplierId: string,
  changes: Partial<SupplierFields> & { is_active?: boolean },
): Promise<MerchantSupplier> => apiClient.patch(merchantPath(merchantId, 'suppliers', supplierId), changes);
