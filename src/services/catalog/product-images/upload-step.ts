import { withLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import { apiClient, ofOutlet } from '@/services/api';
import { getImageSizeBytes, type UploadedImage, uploadProductImage } from '@/services/documents/photos';
import { hasPending, writeLocally } from '@/services/local-write';
import {
  addressBinds,
  addressesOf,
  copyOntoProduct,
  discardPhoto,
  IMAGE_TABLES,
  readProductImages,
} from './image-rows';
import type { UploadItem } from './saved-uploads';

const MOST_ATTEMPTS = 3;

/** The image host is reached through the server, so nothing goes without a session. */
export async function uploadPhoto({ localUri, fileName, productId, storeId }: UploadItem): Promise<UploadedImage> {
  if ((await getImageSizeBytes(localUri)) === null) throw new Error('Local file no longer exists');
  await requireSession();
  return uploadProductImage(localUri, { fileName, tags: [`product:${productId}`, `store:${storeId}`, 'source:queue'] });
}

async function requireSession(): Promise<void> {
  if (await secureStorage.getAuthToken()) return;
  const error = new Error('Please sign in again before retrying this upload.');
  throw Object.assign(error, { statusCode: 401, code: 'AUTH_REQUIRED' });
}

type PlacedPhoto = Pick<UploadItem, 'id' | 'localUri' | 'productId' | 'storeId' | 'displayOrder' | 'makePrimary'>;

/** A photo may have been moved while it waited: its row knows its place. */
async function atPresentPlace(item: PlacedPhoto): Promise<PlacedPhoto> {
  const images = await withLocalDb((db) => readProductImages(db, item.productId));
  const place = images.find((image) => image.image_path === item.localUri)?.display_order;
  return place == null ? item : { ...item, displayOrder: place, makePrimary: place === 0 };
}

export async function registerPhoto(queued: PlacedPhoto, upload: UploadedImage): Promise<void> {
  await requireSession();
  const item = await atPresentPlace(queued);
  const { image_thumbnail_url: thumbnail_url, ...addresses } = addressesOf(upload);
  const body = { ...addresses, thumbnail_url, display_order: item.displayOrder, make_primary: item.makePrimary };
  await apiClient.post(`/products/${encodeURIComponent(item.productId)}/images`, body, ofOutlet(item.storeId));
  await recordUpload(item, upload);
  await discardPhoto(item.localUri);
}

/** The upload's row takes the place of the device's own, or the photo would show twice. */
function recordUpload(item: PlacedPhoto, upload: UploadedImage): Promise<void> {
  const change = { reason: 'product-image-uploaded', tables: IMAGE_TABLES, assertPolicy: false };
  return writeLocally(change, async ({ db, touch }) => {
    const { productId } = item;
    const [at, addresses] = [nowIso(), addressesOf(upload)];
    await db.runAsync('DELETE FROM product_images WHERE product_id = ? AND image_path = ?', [productId, item.localUri]);
    await db.runAsync(
      `INSERT OR REPLACE INTO product_images (image_path, image_url, image_thumbnail_url, imagekit_file_id, id,
         product_id, display_order, uploaded_at, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      [...addressBinds(addresses), upload.fileId || item.id, productId, item.displayOrder, at, at, at],
    );
    // The photo may have become the first while it waited.
    const shown = await db.getFirstAsync('SELECT 1 FROM products WHERE id = ? AND image_path = ?', [
      productId,
      item.localUri,
    ]);
    if (item.makePrimary || shown) await copyOntoProduct(db, productId, addresses, { at, isEdit: false });
    touch([], [productId]);
  });
}

/** The server doesn't know the product yet: its own change is still in the outbox, and the photo follows it. */
export const waitsForProduct = async ({ productId }: UploadItem, thrown: unknown): Promise<boolean> =>
  isRecord(thrown) && thrown.statusCode === 404 && (await hasPending('products', productId));

type Failure = Pick<UploadItem, 'status' | 'retryCount' | 'errorCode' | 'errorStatusCode'> & { error: string };

/** Another session, or somebody else's, may do it. */
export const needsSignIn = (status: unknown, code: unknown): boolean =>
  status === 401 || status === 403 || code === 'AUTH_REQUIRED';

/** What becomes of an item whose attempt failed. */
export function afterFailure({ retryCount }: UploadItem, thrown: unknown): Failure {
  const { message, code, reason, statusCode } = isRecord(thrown) ? thrown : {};
  const error = typeof message === 'string' && message ? message : 'Upload failed';
  console.warn('[ImageUploadQueue] Upload failed:', error);
  const errorCode = [code, reason].find((word) => typeof word === 'string');
  const errorStatusCode = typeof statusCode === 'number' ? statusCode : undefined;
  const failure = { status: 'failed', retryCount, error, errorCode, errorStatusCode } as const;
  // As a word: an id in the message may hold the same digits.
  if (errorStatusCode === 403 || /Forbidden|(^|[^\w-])403($|[^\w-])/.test(error)) {
    const denied = 'Permission denied. Only admins and managers can upload product images.';
    return { ...failure, error: denied, errorCode: 'FORBIDDEN', errorStatusCode: 403 };
  }
  if (errorStatusCode === 401 || errorCode === 'AUTH_REQUIRED') return failure;
  return { ...failure, retryCount: retryCount + 1, status: retryCount + 1 < MOST_ATTEMPTS ? 'pending' : 'failed' };
}
