// The organisation's pictures, which any of its products can show.

import { withLocalDb } from '@/db';
import { ApiError } from '@/lib/api/api-error';
import type { Changes } from '@/lib/values/changes';
import { isRecord } from '@/lib/values/guards';
import { apiClient, ofOutlet } from '@/services/api';
import { merchantPath, withKeys } from '../business-api-service/paths';

export { slugifyMediaName } from '@/lib/catalog/media-names';

export interface MediaAsset {
  id: string;
  name: string;
  slug: string;
  image_url: string;
  thumbnail_url: string | null;
  image_path: string | null;
  /** How many products show it. */
  link_count?: number;
}

export type MediaStatus = 'all' | 'used' | 'unused';

/**
 * To read on, pass next_cursor as the cursor of the next listBusinessMedia call; null means that
 * no page follows.
 */
export interface MediaPage {
  data: MediaAsset[];
  next_cursor: string | null;
}

export interface NewMedia {
  name: string;
  slug: string;
  image_path: string;
  imagekit_file_id: string;
  image_url: string;
  thumbnail_url: string | null;
}

/** A picture of a product, as the server has it. */
export interface AttachedImage {
  id: string;
  image_url: string | null;
  thumbnail_url: string | null;
  image_path: string | null;
  display_order: number | null;
  media_asset_id: string | null;
}

/**
 * The code in a 409's payload that tells a refused reuse from other conflicts. Callers can test
 * for it before they ask again with confirmReuse.
 */
export const MEDIA_REUSE_CONFIRM_REQUIRED = 'MEDIA_REUSE_CONFIRM_REQUIRED';

/** The organisation of an outlet. Null when this device doesn't know. */
export async function resolveMerchantId(storeId: string | null | undefined): Promise<string | null> {
  // Null, undefined and an empty id all end here, without a query.
  if (!storeId) return null;
  try {
    const outlet = await withLocalDb((db) =>
      db.getFirstAsync<{ merchant_id: string | null }>('SELECT merchant_id FROM stores WHERE id = ? LIMIT 1', [
        storeId,
      ]),
    );
    // An outlet without a row and one with an empty merchant_id both come out as null.
    return outlet?.merchant_id || null;
  } catch (error) {
    // A failed read is logged and answered like an unknown outlet, so callers handle one null and
    // need no catch of their own.
    console.warn('[product-media] resolveMerchantId failed', error);
    return null;
  }
}

export const resolveBusinessId = resolveMerchantId;

export function listBusinessMedia(
  merchantId: string,
  options: {
    q?: string;
    status?: MediaStatus;
    limit?: number;
    cursor?: string | null;
    storeId?: string | null;
  } = {},
): Promise<MediaPage> {
  const { q, status, limit, cursor, storeId } = options;
  // "all" is turned into undefined, the same as leaving the status out, so it sets no filter.
  const keys = { q, status: status === 'all' ? undefined : status, limit, cursor };
  return apiClient.get(withKeys(merchantPath(merchantId, 'media'), keys), ofOutlet(storeId));
}

/**
 * Marked idempotent for the client's retries, so the same picture may be posted more than once
 * when an answer gets lost.
 */
export const createBusinessMedia = (
  merchantId: string,
  media: NewMedia,
  storeId?: string | null,
): Promise<MediaAsset> =>
  apiClient.post(merchantPath(merchantId, 'media'), media, ofOutlet(storeId), { retry: 'idempotent' });

export const updateBusinessMedia = (
  merchantId: string,
  mediaId: string,
  changes: Changes<Pick<NewMedia, 'name' | 'slug'>>,
  storeId?: string | null,
): Promise<MediaAsset> => apiClient.patch(merchantPath(merchantId, 'media', mediaId), changes, ofOutlet(storeId));

export async function deleteBusinessMedia(merchantId: string, mediaId: string, storeId?: string | null): Promise<void> {
  await apiClient.delete(merchantPath(merchantId, 'media', mediaId), undefined, ofOutlet(storeId));
}

/**
 * Puts a picture of the library on a product. One that another product shows needs `confirmReuse`: without it the call
 * fails with 409, and the payload's `linked_products` says which.
 */
export async function attachMediaToProduct(
  productId: string,
  mediaId: string,
  { confirmReuse = false, makePrimary = false }: { confirmReuse?: boolean; makePrimary?: boolean } = {},
): Promise<AttachedImage> {
  // Both flags are sent even when false, so reuse and becoming the primary picture each have to be
  // asked for.
  const body = { media_asset_id: mediaId, confirm_reuse: confirmReuse, make_primary: makePrimary };
  try {
    const path = `/products/${encodeURIComponent(productId)}/images/from-media`;
    return await apiClient.post(path, body, undefined, { retry: 'idempotent' });
  } catch (error) {
    // Only the refusal of a reuse is rebuilt. Other errors pass through untouched, because
    // attachMediaToNewProduct decides by their status whether to sync, queue or give up.
    throw isReuseRefusal(error) ? withLinkedProducts(error) : error;
  }
}

/**
 * Status and code must both match: a 409 for another cause isn't taken for a reuse that the user
 * could confirm.
 */
const isReuseRefusal = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.statusCode === 409 && error.payload?.code === MEDIA_REUSE_CONFIRM_REQUIRED;

/**
 * Callers may read linked_products without a check: it is an array here even when the answer left
 * it out or sent something else.
 */
function withLinkedProducts({ message, errors, payload, reason }: ApiError): ApiError {
  const linked = isRecord(payload) && Array.isArray(payload.linked_products) ? payload.linked_products : [];
  // The payload is spread first so that the code and the checked list win over what it holds.
  const told = { ...payload, code: MEDIA_REUSE_CONFIRM_REQUIRED, linked_products: linked };
  // The error's own message is kept only when the payload brought a text; otherwise this fixed
  // sentence takes its place.
  const says = payload?.error || payload?.message ? message : 'This image is already linked to another product';
  return new ApiError(says, 409, errors, told, reason);
}
