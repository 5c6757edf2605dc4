/*
 * Carries out what the photo tab offers: pick and upload, attach from the library, delete, reorder
 * and wipe. Each action calls a service and then tells the person how it went, except that a
 * successful attach or move shows no alert. Failures of those services are logged and turned into
 * an alert here, so the caller gets a settled result and not an error to handle.
 */
import { confirm, showAlert } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import type { ScreenImage, ScreenProduct } from '@/lib/catalog/workspace/screen-product';
import { attachMediaToProduct, type MediaAsset } from '@/services/catalog/media-library';
import { reorderProductImages } from '@/services/catalog/product-images/images';
import {
  clearPrimaryPhoto,
  removeAllPhotos,
  removePhoto,
  uploadImageForProduct,
} from '@/services/catalog/product-images/product-photos';
import { pickImageFromCamera, pickImageFromGallery } from '@/services/documents/image-picking';
import {
  ensureCameraPermissionWithRecovery,
  ensureMediaLibraryPermissionWithRecovery,
} from '@/services/documents/permission-recovery';
import { logFailure } from '../workspace';
import { classifyUploadFailure } from './upload-texts';

export type PhotoSource = 'camera' | 'gallery';

/** Null when access was refused or the picker closed. */
async function pickPhoto(source: PhotoSource): Promise<string | null> {
  // The picker opens only after access is granted. Its errors aren't caught here but by
  // handlePickImage.
  if (source === 'camera')
    return (await ensureCameraPermissionWithRecovery()) ? pickImageFromCamera({ quality: 0.55 }) : null;
  return (await ensureMediaLibraryPermissionWithRecovery()) ? pickImageFromGallery({ quality: 0.6 }) : null;
}

/**
 * Makes a rejection handler that returns nothing. After .catch the awaited value is therefore
 * undefined, and the callers' checks for a missing value stop there without a second alert.
 */
const failed = (what: string, title: string, message: string) => (error: unknown) => {
  logFailure(what, error);
  showAlert(title, message);
};

export async function handlePickImage(product: ScreenProduct, storeId: string, source: PhotoSource): Promise<void> {
  const uri = await pickPhoto(source).catch(
    failed('Image picker error', 'Image Error', 'Unable to capture or select that photo.'),
  );
  if (!uri) return;
  const result = await uploadImageForProduct(product, storeId, { uri, source }).catch(
    failed('uploadImageForProduct failed', 'Image Error', 'Unable to process that photo. Please try again.'),
  );
  if (!result) return;
  // A queued result wasn't uploaded now, so it gets no success message; the text is chosen from
  // the failure that came with it.
  if (!result.queued) return showAlert('Success', 'Image uploaded successfully.');
  const { title, message } = classifyUploadFailure(result.failure);
  showAlert(title, message);
}

/** Null once the person has been told why not. The picture's own row comes with the next sync. */
export async function handleSelectMediaAsset(
  product: ScreenProduct,
  asset: MediaAsset,
  choice: { confirmReuse: boolean; isFirst: boolean },
): Promise<ScreenImage | null> {
  try {
    const { confirmReuse, isFirst: makePrimary } = choice;
    const image = await attachMediaToProduct(product.id, asset.id, { confirmReuse, makePrimary });
    // What the service leaves out is filled from the chosen asset, so that a tile can be drawn at
    // once. The thumbnail has three tries: the service's, the asset's, then the asset's full
    // picture.
    return {
      id: image.id || asset.id,
      image_url: image.image_url ?? asset.image_url,
      image_thumbnail_url: image.thumbnail_url ?? asset.thumbnail_url ?? asset.image_url,
      image_path: image.image_path ?? asset.image_path ?? null,
      display_order: image.display_order,
      media_asset_id: image.media_asset_id ?? asset.id,
    };
  } catch (error) {
    logFailure('gallery image not attached', error);
    // Only an ApiError's own message is shown; for other errors the person gets the fixed text and
    // the details go to the log.
    showAlert('Image Error', error instanceof ApiError ? error.message : 'Unable to attach that gallery image.');
    return null;
  }
}

/**
 * Resolving with false means there was no such photo, which is told as an error though nothing was
 * thrown.
 */
export const handleDeleteImage = (product: ScreenProduct, image: ScreenImage) =>
  removePhoto(product, image).then(
    (wasThere) => (wasThere ? showAlert('Success', 'Image deleted.') : showAlert('Error', 'Image not found.')),
    failed('image delete failed', 'Error', 'Failed to delete image.'),
  );

/** The first one becomes the primary photo. */
export async function movePhoto(
  productId: string,
  images: readonly ScreenImage[],
  from: number,
  to: number,
): Promise<void> {
  const order = images.map(({ id }) => id);
  // The inner splice runs first, so the target counts in the list without the moved photo. Moving
  // a from 0 to 2 in a, b, c, d leaves b, c, d and then gives b, c, a, d.
  order.splice(to, 0, ...order.splice(from, 1));
  const known = new Map(images.map((image) => [image.id, image.display_order]));
  // The new display order is the position, from 0. If a to d had 0 to 3 before that move, b, c and
  // a are sent with 0, 1 and 2, while d keeps 3 and is left out.
  const moved = order.map((id, displayOrder) => ({ id, displayOrder }));
  await reorderProductImages(
    productId,
    moved.filter(({ id, displayOrder }) => known.get(id) !== displayOrder),
  ).catch(failed('image order not saved', 'Error', 'The order of the photos could not be saved.'));
}

export const handleDeletePrimaryImage = (product: ScreenProduct) =>
  clearPrimaryPhoto(product.id).then(
    () => showAlert('Success', 'Primary image deleted. You can upload a new one now.'),
    failed('primary image delete failed', 'Error', 'Failed to delete primary image.'),
  );

/**
 * Nothing is removed unless the person confirms; declining ends it without a message.
 */
export async function confirmWipeAllImages(product: ScreenProduct): Promise<void> {
  const question = 'This will delete all photos for this product across synced devices. Continue?';
  if (!(await confirm('Remove All Photos', question, { confirmText: 'Delete All', destructive: true }))) return;
  await removeAllPhotos(product.id).then(
    (count) =>
      showAlert('Success', `Removed ${count} image${count === 1 ? '' : 's'}. You can upload a new primary image now.`),
    failed('image wipe failed', 'Error', 'Failed to remove all images.'),
  );
}
