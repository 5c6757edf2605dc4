/*
 * Changes a product's pictures in the local database and passes the rest on: new photos to the
 * upload queue, later changes to the outbox. Rows and outbox entries are written inside one
 * `writeLocally` call, while files are handled outside it, kept before the row exists and
 * discarded after it has gone. The picture at `display_order` 0 is the primary one. Adding,
 * deleting and reordering single pictures carry its addresses over to the product row, so the two
 * must be changed together.
 */
import { withLocalDb } from '@/db';
import type { ProductImageRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { photoFiles } from '@/platform/files/photo-files';
import type { UploadedImage } from '@/services/documents/photos';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import {
  addressBinds,
  addressesOf,
  copyOntoProduct,
  discardPhoto,
  IMAGE_TABLES,
  readProductImages,
} from './image-rows';
import { imageUploadQueue } from './upload-queue';

export interface NewProductImage {
  localUri: string;
  productId: string;
  storeId: string;
  fileName?: string;
  displayOrder?: number;
  /** By default the product's first photo is. */
  makePrimary?: boolean;
}

export const getProductImages = (productId: string) => withLocalDb((db) => readProductImages(db, productId));

/** The photo shows at once. The server hears of it from the upload, so nothing goes into the outbox. */
export async function addProductImage(photo: NewProductImage): Promise<ProductImageRow> {
  const { productId, storeId } = photo;
  const id = newId();
  // Kept before the row is written, so that the row names a file that exists already.
  const path = await photoFiles.keep(photo.localUri, `photo-${id}.jpg`);
  const change = { reason: 'product-image-added', tables: IMAGE_TABLES };
  const { row, makePrimary } = await writeLocally(change, (write) => insertPhoto(write, id, path, photo)).catch(
    async (error) => {
      // With no row to name it, the file would be left over. `discardPhoto` swallows its own
      // failure, so the caller gets the error of the write.
      await discardPhoto(path);
      throw error;
    },
  );
  const fileName = photo.fileName ?? `product-${productId}-${Date.now()}.jpg`;
  // Taken from the row and not from the request, because a primary photo is stored at 0 whatever
  // position was asked for.
  const displayOrder = row.display_order ?? 0;
  await imageUploadQueue.enqueue({ localUri: path, productId, storeId, fileName, displayOrder, makePrimary });
  return row;
}

async function insertPhoto({ db, touch }: LocalWrite, id: string, path: string, photo: NewProductImage) {
  const { productId } = photo;
  const now = nowIso();
  // Counted before the insert: none makes the new photo primary, and otherwise the count is its
  // default position. With pictures at 0 and 1, the new one goes to 2.
  const count = (await readProductImages(db, productId)).length;
  const { makePrimary = count === 0, displayOrder = count } = photo;
  if (makePrimary) {
    // Frees position 0, so that 0 and 1 become 1 and 2. After the insert, this would move the new
    // photo as well.
    await db.runAsync('UPDATE product_images SET display_order = display_order + 1 WHERE product_id = ?', [productId]);
    // Sets the path alone, since the photo has no server address yet; the product's URL columns
    // keep their values.
    await db.runAsync('UPDATE products SET image_path = ?1, image_updated_at = ?2, updated_at = ?2 WHERE id = ?3', [
      path,
      now,
      productId,
    ]);
  }
  await db.runAsync(
    `INSERT INTO product_images (id, product_id, image_path, display_order, created_at, updated_at)
     VALUES (?1, ?2, ?3, ?4, ?5, ?5)`,
    [id, productId, path, makePrimary ? 0 : displayOrder, now],
  );
  // Read back so that the caller also gets the columns that the INSERT leaves to the database.
  const row = await readImage(db, id);
  if (!row) throw new Error('The photo could not be saved.');
  touch([], [productId]);
  return { row, makePrimary };
}

const readImage = (db: LocalWrite['db'], id: string) =>
  db.getFirstAsync<ProductImageRow>('SELECT * FROM product_images WHERE id = ?', [id]);

/** For a photo that its caller has uploaded itself. */
export function updateImageAfterUpload(imageId: string, upload: UploadedImage): Promise<void> {
  return writeLocally({ reason: 'product-image-uploaded', tables: ['product_images'] }, async ({ db, enqueue }) => {
    const now = nowIso();
    await db.runAsync(
      `UPDATE product_images SET image_path = ?, image_url = ?, image_thumbnail_url = ?, imagekit_file_id = ?,
         uploaded_at = ?, updated_at = ? WHERE id = ?`,
      [...addressBinds(addressesOf(upload)), now, now, imageId],
    );
    const row = await readImage(db, imageId);
    // The image may have been deleted during the upload. The UPDATE then matched no row, and
    // nothing is queued.
    if (!row) return;
    const { id, product_id, image_path, image_url, imagekit_file_id, display_order, created_at } = row;
    // The payload says `thumbnail_url` where the table says `image_thumbnail_url`, so this field
    // is renamed.
    const addresses = { image_path, image_url, thumbnail_url: row.image_thumbnail_url, imagekit_file_id };
    const payload = { id, product_id, ...addresses, display_order, uploaded_at: now, created_at, updated_at: now };
    // A create although the row is already here, because `addProductImage` put nothing about it
    // into the outbox.
    await enqueue({ entityType: 'product_images', entityId: id, operation: 'create', payload });
  });
}

/**
 * Takes versions 1 to 5 in upper or lower case. An image id such as `abc` is replaced by the
 * product's id if that is a UUID; when neither is one, the image id is used as it stands.
 */
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/** The server takes only UUIDs for entity ids, and the image host's file ids may be none. */
export const resolveDeleteSyncEntityId = ({ id, product_id }: Pick<ProductImageRow, 'id' | 'product_id'>): string =>
  !UUID.test(id) && product_id && UUID.test(product_id) ? product_id : id;

function queueDelete({ enqueue }: LocalWrite, image: ProductImageRow): Promise<string> {
  // Carries the image's own id, since the entity id may be the product's.
  const payload = { id: image.id, product_id: image.product_id, imagekit_file_id: image.imagekit_file_id };
  const entityId = resolveDeleteSyncEntityId(image);
  return enqueue({ entityType: 'product_images', entityId, operation: 'delete', payload });
}

/** After the commit. A photo that still waited for its upload would come back with it. */
async function forgetPhoto({ image_path: path }: ProductImageRow, failure?: string): Promise<void> {
  // The upload goes first, so that the queue isn't left with an entry whose file has been
  // discarded.
  if (path) await imageUploadQueue.removeUploadsOf(path);
  await discardPhoto(path, failure);
}

/** False when there is no such image. */
export async function deleteProductImage(imageId: string): Promise<boolean> {
  // Starts with no tables, so that a missing image reports no change; `touch` names them once a
  // row has been deleted.
  const deleted = await writeLocally({ reason: 'product-image-deleted', tables: [] }, async (write) => {
    const { db } = write;
    const image = await readImage(db, imageId);
    if (!image) return null;
    await db.runAsync('DELETE FROM product_images WHERE id = ?', [imageId]);
    // Only the loss of the primary picture needs a successor. Removing 1 from 0, 1, 2 leaves 0 and
    // 2, and the gap doesn't disturb the order.
    if (image.display_order === 0) {
      const at = nowIso();
      // Read after the DELETE, so the first row is the successor and not the picture just removed.
      // Its move to 0 is made locally; the outbox gets the delete alone.
      const [next] = await readProductImages(db, image.product_id);
      if (next)
        await db.runAsync('UPDATE product_images SET display_order = 0, updated_at = ? WHERE id = ?', [at, next.id]);
      // Without a successor, this clears the product's addresses.
      await copyOntoProduct(db, image.product_id, next, { at });
    }
    await queueDelete(write, image);
    write.touch(IMAGE_TABLES, image.product_id ? [image.product_id] : []);
    return image;
  });
  if (deleted) await forgetPhoto(deleted);
  return deleted !== null;
}

/** Tells how many there were. The product's own copy of the addresses is its caller's to clear. */
export async function deleteAllProductImages(productId: string, { triggerSync = true } = {}): Promise<number> {
  const change = { reason: 'product-images-deleted', tables: ['product_images'], askForSync: triggerSync };
  const images = await writeLocally(change, async (write) => {
    const found = await readProductImages(write.db, productId);
    // Each known image is queued by itself because its entry carries the `imagekit_file_id`, which
    // the `delete_all` payload lacks.
    for (const image of found) await queueDelete(write, image);
    // For those that this device has never seen.
    const payload = { id: productId, product_id: productId, delete_all: true };
    await write.enqueue({ entityType: 'product_images', entityId: productId, operation: 'delete', payload });
    // Also removes rows with `deleted_at` set, which `readProductImages` leaves out, so those are
    // neither queued nor counted.
    await write.db.runAsync('DELETE FROM product_images WHERE product_id = ?', [productId]);
    return found;
  });
  for (const image of images) await forgetPhoto(image, 'Failed to delete local file during bulk wipe:');
  return images.length;
}

export function reorderProductImages(
  productId: string,
  order: readonly { id: string; displayOrder: number }[],
): Promise<void> {
  return writeLocally({ reason: 'product-images-reordered', tables: IMAGE_TABLES }, async ({ db, enqueue, touch }) => {
    const at = nowIso();
    for (const { id, displayOrder } of order) {
      // An id that belongs to another product, or to none, changes 0 rows and is therefore not
      // queued. Positions are stored as given, without renumbering.
      const { changes } = await db.runAsync(
        'UPDATE product_images SET display_order = ?, updated_at = ? WHERE id = ? AND product_id = ?',
        [displayOrder, at, id, productId],
      );
      const payload = { id, product_id: productId, display_order: displayOrder, updated_at: at };
      if (changes > 0) await enqueue({ entityType: 'product_images', entityId: id, operation: 'update', payload });
    }
    // Looked up after all the moves. If the given order leaves no picture at 0, the product keeps
    // the copy it had.
    const primary = (await readProductImages(db, productId)).find((image) => image.display_order === 0);
    if (primary) await copyOntoProduct(db, productId, primary, { at });
    touch([], [productId]);
  });
}

export const productImageService = {
  add: addProductImage,
  getProductImages,
  updateImageAfterUpload,
  deleteProductImage,
  deleteAllProductImages,
  reorderProductImages,
};
