import type { ProductImageRow, ProductRow } from '@/db/schema/rows';
import { secureStorage } from '@/lib/access/secure-storage';
import { API_ERROR_REASON } from '@/lib/api/api-error';
import { isOnline } from '@/lib/network';
import { changesSince } from '@/lib/values/changes';
import { optimiseImageAsset } from '@/services/documents/photos';
import { updateProduct } from '../product-service/update';
import { addProductImage, deleteAllProductImages, deleteProductImage, getProductImages } from './images';
import { imageUploadQueue } from './upload-queue';

// What the product's page does with photos.

type PhotoOwner = Pick<ProductRow, 'id' | 'sku' | 'image_url' | 'image_path'>;

/** A first photo that still waits on this device has no web address yet. */
function lacksPrimary({ image_url, image_path }: PhotoOwner, images: readonly ProductImageRow[]): boolean {
  return !images.some((image) =>
    image.image_url
      ? image_url && [image.image_url, image.image_thumbnail_url].includes(image_url)
      : image.image_path === image_path,
  );
}

/**
 * The photo is on this device at once, and goes up by the queue. Tells what became of its first try, where that doesn't
 * take long: `failure` is null while it is still on its way.
 */
export async function uploadImageForProduct(
  product: PhotoOwner,
  storeId: string,
  picked: { uri: string; source: string },
): Promise<{ queued: false } | { queued: true; failure: unknown }> {
  const { uri: localUri } = await optimiseImageAsset(picked.uri, { source: picked.source });
  const images = await getProductImages(product.id);
  const { image_path: path } = await addProductImage({
    localUri,
    productId: product.id,
    storeId,
    fileName: `${product.sku || product.id}-${Date.now()}.jpg`,
    displayOrder: images.length,
    makePrimary: lacksPrimary(product, images),
  });
  if (!(await isOnline())) return { queued: true, failure: { reason: API_ERROR_REASON.DEVICE_OFFLINE } };
  if (!(await secureStorage.getAuthToken())) return { queued: true, failure: { code: 'AUTH_REQUIRED' } };
  const upload = await imageUploadQueue.firstTry(path ?? '');
  if (upload?.status === 'completed') return { queued: false };
  if (!upload) return { queued: true, failure: null };
  const { error: message, errorCode: code, errorStatusCode: statusCode } = upload;
  return { queued: true, failure: { message, code, reason: code, statusCode } };
}

/** The photos themselves stay. */
export async function clearPrimaryPhoto(id: string): Promise<void> {
  await updateProduct(id, changesSince({}, { photo: {} }));
}

/** False when there is no such photo. */
export async function removePhoto(
  product: PhotoOwner,
  image: { id: string; image_url: string | null },
): Promise<boolean> {
  if (!(await deleteProductImage(image.id))) return false;
  if (image.image_url && image.image_url === product.image_url) await clearPrimaryPhoto(product.id);
  return true;
}

/** Tells how many there were. */
export async function removeAllPhotos(productId: string): Promise<number> {
  const removed = await deleteAllProductImages(productId);
  await clearPrimaryPhoto(productId);
  return removed;
}
