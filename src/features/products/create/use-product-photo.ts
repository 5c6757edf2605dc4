/*
 * Holds the single photo picked for a new product and attaches it once the product exists. A photo
 * comes from the camera, the device or the library, and a new pick replaces the earlier one.
 * Library photos carry an asset id, and that id decides whether the photo is linked or uploaded.
 * Attaching needs a product id, so it has to follow the product's save.
 */
import { useState } from 'react';
import { showAlert, showError } from '@/components/overlays/alerts';
import { API_BASE_URL } from '@/constants/api';
import { ApiError } from '@/lib/api/api-error';
import { withServerHost } from '@/lib/catalog/product-images';
import type { MediaAsset } from '@/services/catalog/media-library';
import { attachMediaToNewProduct, shareWhenUploaded } from '@/services/catalog/media-library/new-product';
import { addProductImage } from '@/services/catalog/product-images/images';
import { pickImageFromCamera, pickImageFromGallery } from '@/services/documents/image-picking';
import {
  ensureCameraPermissionWithRecovery,
  ensureMediaLibraryPermissionWithRecovery,
} from '@/services/documents/permission-recovery';

/**
 * Each source bundles its permission request, its picker and its error texts, so that take can
 * treat both alike.
 */
const SOURCES = {
  camera: {
    ask: ensureCameraPermissionWithRecovery,
    pick: pickImageFromCamera,
    log: 'Error taking photo:',
    failure: { title: 'Camera Error', message: 'Failed to capture photo' },
  },
  gallery: {
    ask: ensureMediaLibraryPermissionWithRecovery,
    pick: pickImageFromGallery,
    log: 'Error picking image:',
    failure: { title: 'Error', message: 'Failed to pick image from gallery' },
  },
};

const NOT_ATTACHED = 'The product saved, but the photo did not upload. You can add it from the product page.';

/**
 * Whether mediaAssetId is set decides how the photo is attached: with it the library item is
 * linked, without it the file at uri is uploaded.
 */
export interface PickedPhoto {
  uri: string;
  /** It comes from the organisation's library. */
  mediaAssetId?: string;
}

/** The one photo that a new product begins with. Its page adds more. */
export function useProductPhoto() {
  const [picked, setPicked] = useState<PickedPhoto | null>(null);
  const [isAttached, setIsAttached] = useState(false);
  const [isInLibrary, setIsInLibrary] = useState(false);

  async function take({ ask, pick, log, failure }: (typeof SOURCES)[keyof typeof SOURCES]) {
    try {
      // A refused permission skips the picker. If no address comes back, the earlier photo stays
      // as it was.
      const uri = (await ask()) && (await pick());
      // Replaces the whole object, so an asset id from an earlier library pick can't stay behind
      // with a device photo.
      if (uri) setPicked({ uri });
    } catch (error) {
      console.error(log, error);
      showError(failure.title, failure.message);
    }
  }

  const showImageOptions = () =>
    showAlert('Add Product Image', `Choose how to add an image (${picked ? 1 : 0}/1)`, [
      { text: 'Take Photo', onPress: () => void take(SOURCES.camera) },
      { text: 'Choose from Device', onPress: () => void take(SOURCES.gallery) },
      { text: 'From Image Gallery', onPress: () => setIsInLibrary(true) },
      { text: 'Cancel', style: 'cancel' },
    ]);

  async function selectMediaAsset({ id, image_url, thumbnail_url }: MediaAsset) {
    // The thumbnail is preferred, with the full image used when it is null or undefined.
    setPicked({ uri: withServerHost(thumbnail_url ?? image_url, API_BASE_URL), mediaAssetId: id });
    setIsInLibrary(false);
  }

  /** Never fails: the product stays, with or without its photo. */
  async function attachPrimaryImageIfNeeded(productId: string, storeId: string, name: string) {
    // Pricing can be saved more than once. After a successful attach later calls do nothing, while
    // a failed one leaves isAttached false, so the next pricing save tries again.
    if (!picked || isAttached) return;
    const { uri, mediaAssetId } = picked;
    try {
      if (mediaAssetId) await attachMediaToNewProduct(productId, { mediaAssetId, uri, storeId });
      else await addPhoto(uri, { productId, storeId, name });
      setIsAttached(true);
    } catch (error) {
      const what = mediaAssetId ? 'attach gallery image:' : 'save image:';
      console.error(`[CreateProductWizard] Failed to ${what}`, error);
      const sorry = mediaAssetId ? 'Failed to attach gallery image.' : NOT_ATTACHED;
      // An ApiError shows its own message; other errors get the fixed sentence for the kind of
      // photo.
      showError('Image', error instanceof ApiError ? error.message : sorry);
    }
  }

  return {
    uri: picked?.uri ?? null,
    isAttached,
    showImageOptions,
    remove: () => setPicked(null),
    // Takes a photo picked elsewhere. Only library addresses go through withServerHost; a local
    // file address is kept unchanged.
    choose: ({ uri, mediaAssetId }: PickedPhoto) =>
      setPicked(mediaAssetId ? { uri: withServerHost(uri, API_BASE_URL), mediaAssetId } : { uri }),
    library: { visible: isInLibrary, onClose: () => setIsInLibrary(false), onSelect: selectMediaAsset },
    attachPrimaryImageIfNeeded,
  };
}

/**
 * The image becomes the primary one, in first position. The timestamp gives a new attempt a
 * different file name, as in "product-p1-1700000000000-primary.jpg". shareWhenUploaded is not
 * awaited, so the caller continues without it.
 */
async function addPhoto(localUri: string, product: { productId: string; storeId: string; name: string }) {
  const { productId, storeId, name } = product;
  const fileName = `product-${productId}-${Date.now()}-primary.jpg`;
  const photo = await addProductImage({ productId, storeId, localUri, fileName, displayOrder: 0, makePrimary: true });
  shareWhenUploaded({ photo, storeId, name });
}

export type ProductPhoto = ReturnType<typeof useProductPhoto>;
