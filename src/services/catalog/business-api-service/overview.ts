import { apiClient } from '@/services/api';
import { merchantPath } from './paths';

export interface MerchantOverview {
  products: number;
  /** Each person once, without those who left. */
  people: number;
  /** Phones and tills that are in use. */
  devices: number;
}

export const getMerchantOverview = (merchantId: string): Promise<MerchantOverview> =>
  apiClient.get(merchantPath(merchantId, 'overview'), undefined, { suppressPermissionDenied: true });
