import { apiClient } from '@/services/api';
import type { StoreRef } from './catalogs';
import { merchantPath, withKeys } from './paths';

export type ProductResetMode = 'unlist_all' | 'new_catalog';

export interface ProductResetPreview {
  mode: ProductResetMode;
  store_name: string;
  unlist_count: number;
  /** Others that sell from the same catalog. They are not changed. */
  other_outlets: StoreRef[];
}

export interface ProductResetResult {
  reset_id: string;
  mode: ProductResetMode;
  unlisted_count: number;
  new_catalog: StoreRef | null;
}

export interface ProductReset {
  id: string;
  mode: ProductResetMode;
  new_catalog_name: string | null;
  unlisted_count: number;
  created_at: string;
  undone_at: string | null;
  restored_count: number | null;
}

interface ResetRequest {
  mode: ProductResetMode;
  new_catalog_name?: string;
}

const resetsPath = (merchantId: string, outletId: string, ...parts: string[]) =>
  merchantPath(merchantId, 'outlets', outletId, 'product-resets', ...parts);

export const previewOutletProductReset = (
  merchantId: string,
  outletId: string,
  { mode, new_catalog_name }: ResetRequest,
): Promise<ProductResetPreview> =>
  apiClient.get(withKeys(resetsPath(merchantId, outletId, 'preview'), { mode, new_catalog_name }));

/** Sent again after a lost answer it is answered again, and changes nothing. */
export const runOutletProductReset = (
  merchantId: string,
  outletId: string,
  request: ResetRequest & { confirm_name: string },
): Promise<ProductResetResult> => apiClient.post(resetsPath(merchantId, outletId), request);

/** Newest first, and the one that can still be undone. */
export const listOutletProductResets = (
  merchantId: string,
  outletId: string,
): Promise<{ resets: ProductReset[]; undoable_reset_id: string | null }> =>
  apiClient.get(resetsPath(merchantId, outletId));

/** Those skipped were deleted since, or moved to another catalog. */
export const undoOutletProductReset = (
  merchantId: string,
  outletId: string,
  resetId: string,
): Promise<{ restored_count: number; skipped_count: number }> =>
  apiClient.post(resetsPath(merchantId, outletId, resetId, 'undo'));
