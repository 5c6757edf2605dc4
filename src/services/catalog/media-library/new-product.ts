import type { ProductImageRow } from '@/db/schema/rows';
import { ApiError, isNotFound } from '@/lib/api/api-error';
import { withinTime } from '@/lib/async/time-limit';
import { triggerForegroundSync } from '@/services/local-write';
import { getProductImages } from '../product-images/images';
import { imageUploadQueue } from '../product-images/upload-queue';
import { attachMediaToProduct, createBusinessMedia, resolveMerchantId, slugifyMediaName } from '.';

const MOST_ATTEMPTS = 3;
const SYNC_LIMIT_MS = 15_000;

interface LibraryPicture {
  mediaAssetId: string;
  /** Where it can be seen. */
  uri: string;
  storeId: string;
}

/**
 * The server may not know a product yet that was made here a moment ago: a sync brings it there first. Without an answer
 * the picture waits among the uploads.
 */
export async function attachMediaToNewProduct(
  productId: string,
  { mediaAssetId, uri, storeId }: LibraryPicture,
): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      await attachMediaToProduct(productId, mediaAssetId, { confirmReuse: true, makePrimary: true });
      return;
    } catch (error) {
      if (!isNotFound(error) || attempt === MOST_ATTEMPTS) {
        if (!isNotFound(error) && isFinal(error)) throw error;
        const upload = { localUri: uri, productId, storeId, fileName: mediaAssetId, mediaAssetId, makePrimary: true };
        await imageUploadQueue.enqueue(upload);
        return;
      }
      await withinTime(triggerForegroundSync('manual', { userRequested: false }), SYNC_LIMIT_MS, 'slow').catch(() => {
        // The next attempt tells whether the product has arrived.
      });
    }
  }
}

const isFinal = (error: unknown) =>
  !(error instanceof ApiError) || (error.statusCode !== undefined && error.statusCode < 500);

interface NewPhoto {
  photo: ProductImageRow;
  storeId: string;
  /** The product's. */
  name: string;
}

/** A new product's photo can serve others too, so the library gets it once it is uploaded. Never fails. */
export function shareWhenUploaded({ photo, storeId, name }: NewPhoto): void {
  const { product_id: productId, image_path: path } = photo;
  const upload = productId && imageUploadQueue.getUploadsForProduct(productId).find((item) => item.localUri === path);
  if (!productId || !upload) return;
  const stop = imageUploadQueue.addListener(({ id, status }) => {
    if (id !== upload.id || status !== 'completed') return;
    stop();
    share(productId, storeId, name).catch((error) =>
      console.warn('[CreateProductWizard] Setup Images gallery mirror failed', error),
    );
  });
}

async function share(productId: string, storeId: string, name: string): Promise<void> {
  const merchantId = await resolveMerchantId(storeId);
  const photo = (await getProductImages(productId)).find((image) => image.imagekit_file_id && image.image_url);
  if (!merchantId || !photo?.imagekit_file_id || !photo.image_url) return;
  const { imagekit_file_id, image_url, image_path, image_thumbnail_url: thumbnail_url } = photo;
  const media = { imagekit_file_id, image_url, thumbnail_url, image_path: image_path || imagekit_file_id };
  const slug = `${slugifyMediaName(name)}-${Date.now()}`;
  await createBusinessMedia(merchantId, { ...media, name, slug }, storeId);
}
