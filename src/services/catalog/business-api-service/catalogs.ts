import { apiClient } from '@/services/api';
import { merchantPath } from './paths';

export interface MerchantCatalog {
  id: string;
  name: string;
  code: string | null;
  is_default: boolean;
  is_active: boolean;
  assigned_stores: { id: string; name: string }[];
}

export const listMerchantCatalogs = (merchantId: string): Promise<MerchantCatalog[]> =>
  apiClient.get(merchantPath(merchantId, 'catalogs'));
