import type { ProductImageRow, ProductRow } from '@/db/schema/rows';
import { newId } from '@/lib/ids';
import { changesSince } from '@/lib/values/changes';
import { optimiseImageAsset, type UploadedImage, uploadProductImage } from '@/services/documents/photos';
import { updateProduct } from '../product-service/update';
import { addProductImage, deleteAllProductImages, deleteProductImage, getProductImages } from './images';
import { registerPhoto } from './upload-step';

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

/** Uploads the photo at once. When that fails it waits in the queue, and the failure is given back, not thrown. */
export async function uploadImageForProduct(
  product: PhotoOwner,
  storeId: string,
  picked: { uri: string; source: string },
): Promise<{ queued: false } | { queued: true; failure: unknown }> {
  const productId = product.id;
  const { uri: localUri } = await optimiseImageAsset(picked.uri, { source: picked.source });
  const images = await getProductImages(productId);
  const fileName = `${product.sku || productId}-${Date.now()}.jpg`;
  const photo = {
    localUri,
    productId,
    storeId,
    displayOrder: images.length,
    makePrimary: lacksPrimary(product, images),
  };
  let uploaded: UploadedImage | undefined;
  try {
    const tags = [`product:${productId}`, `store:${storeId}`, 'source:detail-screen'];
    uploaded = await uploadProductImage(localUri, { fileName, tags });
    await registerPhoto({ ...photo, id: newId() }, uploaded);
    return { queued: false };
  } catch (failure) {
    console.warn('[ProductDetailScreen] Direct upload failed, queuing for retry', failure);
    await addProductImage({ ...photo, fileName, uploaded });
    return { queued: true, failure };
  }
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
