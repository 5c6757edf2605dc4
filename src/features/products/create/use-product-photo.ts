import { useState } from 'react';
import { showAlert, showError } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import { addProductImage } from '@/services/catalog/product-images/images';
import { pickImageFromCamera, pickImageFromGallery } from '@/services/documents/image-picking';
import {
  ensureCameraPermissionWithRecovery,
  ensureMediaLibraryPermissionWithRecovery,
} from '@/services/documents/permission-recovery';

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

/** The one photo that a new product begins with. Its page adds more. */
export function useProductPhoto() {
  const [uri, setUri] = useState<string | null>(null);
  const [isAttached, setIsAttached] = useState(false);

  async function take({ ask, pick, log, failure }: (typeof SOURCES)[keyof typeof SOURCES]) {
    try {
      const picked = (await ask()) && (await pick());
      if (picked) setUri(picked);
    } catch (error) {
      console.error(log, error);
      showError(failure.title, failure.message);
    }
  }

  const showImageOptions = () =>
    showAlert('Add Product Image', `Choose how to add an image (${uri ? 1 : 0}/1)`, [
      { text: 'Take Photo', onPress: () => void take(SOURCES.camera) },
      { text: 'Choose from Device', onPress: () => void take(SOURCES.gallery) },
      { text: 'Cancel', style: 'cancel' },
    ]);

  /** Never fails: the product stays, with or without its photo. */
  async function attachPrimaryImageIfNeeded(productId: string, storeId: string) {
    if (!uri || isAttached) return;
    const fileName = `product-${productId}-${Date.now()}-primary.jpg`;
    try {
      await addProductImage({ productId, storeId, localUri: uri, fileName, displayOrder: 0, makePrimary: true });
      setIsAttached(true);
    } catch (error) {
      console.error('[CreateProductWizard] Failed to save image:', error);
      showError('Image', error instanceof ApiError ? error.message : NOT_ATTACHED);
    }
  }

  return { uri, isAttached, showImageOptions, remove: () => setUri(null), attachPrimaryImageIfNeeded };
}

export type ProductPhoto = ReturnType<typeof useProductPhoto>;
