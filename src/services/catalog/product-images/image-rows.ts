/*
 * Turns an uploaded picture into the four address columns that image rows and product rows share,
 * and writes them onto the product. `addressesOf` names the values after the columns, and
 * `addressBinds` puts them in the order of the SQL placeholders. `copyOntoProduct` relies on that
 * order.
 */
import type { LocalDb, ReadDb } from '@/db';
import type { ProductImageRow } from '@/db/schema/rows';
import { photoFiles } from '@/platform/files/photo-files';
import type { UploadedImage } from '@/services/documents/photos';

export const IMAGE_TABLES = ['product_images', 'products'];

export type ImageAddresses = Pick<
  ProductImageRow,
  'image_path' | 'image_url' | 'image_thumbnail_url' | 'imagekit_file_id'
>;

/**
 * Equal positions are sorted by id, so the order stays the same from read to read. A null product
 * id finds nothing, as `= NULL` is never true in SQL.
 */
export const readProductImages = (db: ReadDb, productId: string | null): Promise<ProductImageRow[]> =>
  db.getAllAsync(
    'SELECT * FROM product_images WHERE product_id = ? AND deleted_at IS NULL ORDER BY display_order, id',
    [productId],
  );

export const addressesOf = ({ path, url, thumbnailUrl, fileId }: UploadedImage): ImageAddresses => ({
  image_path: path,
  image_url: url,
  image_thumbnail_url: thumbnailUrl || url,
  imagekit_file_id: fileId || null,
});

/**
 * This order must match the columns of each UPDATE that spreads it. No image gives four nulls,
 * which clears the columns.
 */
export const addressBinds = (image: ImageAddresses | undefined) =>
  [image?.image_path, image?.image_url, image?.image_thumbnail_url, image?.imagekit_file_id].map(
    (text) => text ?? null,
  );

/** The product carries a copy of its primary image's addresses, for lists and tiles. */
export async function copyOntoProduct(
  db: LocalDb,
  productId: string | null,
  image: ImageAddresses | undefined,
  { at, isEdit = true }: { at: string; isEdit?: boolean },
): Promise<void> {
  // `image_updated_at` always moves; without `isEdit` the null bind lets COALESCE keep the
  // product's own `updated_at`.
  await db.runAsync(
    `UPDATE products SET image_path = ?, image_url = ?, image_thumbnail_url = ?, imagekit_file_id = ?,
       image_updated_at = ?, updated_at = COALESCE(?, updated_at) WHERE id = ?`,
    [...addressBinds(image), at, isEdit ? at : null, productId],
  );
}

/** Never fails, and touches no file outside of the folder of product pictures. */
export async function discardPhoto(path: string | null, failure = 'Failed to delete local file:'): Promise<void> {
  try {
    if (path) await photoFiles.discard(path);
  } catch (error) {
    console.warn(`[productImageService] ${failure}`, error);
  }
}
