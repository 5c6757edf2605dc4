/*
 * Keeps a product's pictures in order and the copy of the first one on the product row.
 * `display_order` alone decides which is first, the lowest number winning. Adding a picture
 * therefore places it, writes it and then refreshes the copy from the order as it now stands.
 */
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

const COPIED = ['image_path', 'image_url', 'image_thumbnail_url', 'imagekit_file_id'];

const orderOf = (image: Row) => Number(image.display_order ?? 0);

export const imagesOf = (store: Store, productId: unknown): Row[] =>
  store
    .ofProduct('product_images', String(productId))
    .filter((image) => !image.deleted_at)
    .sort((a, b) => orderOf(a) - orderOf(b));

/** Behind the product's other pictures, or before them. */
export function addImage(write: Writer, store: Store, image: Row, isPrimary = false): Row {
  const others = imagesOf(store, image.product_id);
  // Moving the others up by one frees place 0: orders 0, 1, 2 become 1, 2, 3.
  if (isPrimary)
    for (const other of others) write.put('product_images', { id: other.id, display_order: orderOf(other) + 1 });
  // The -1 gives a first picture place 0. After orders 0 and 4 the next is 5, so gaps are left
  // alone.
  const place = isPrimary ? 0 : Math.max(-1, ...others.map(orderOf)) + 1;
  const row = write.put('product_images', { ...image, display_order: place, uploaded_at: store.now().toISOString() });
  showFirstImage(write, store, image.product_id);
  return row;
}

/** The product carries a copy of its first picture's addresses, for lists and tiles. */
export function showFirstImage(write: Writer, store: Store, productId: unknown): void {
  const product = store.get('products', String(productId));
  const [first] = imagesOf(store, productId);
  // A missing column counts as null, so an unchanged copy causes no write. Without any picture the
  // copy is cleared to nulls.
  if (!product || COPIED.every((column) => (product[column] ?? null) === (first?.[column] ?? null))) return;
  const copy = Object.fromEntries(COPIED.map((column) => [column, first?.[column] ?? null]));
  write.put('products', { ...copy, id: product.id, image_updated_at: store.now().toISOString() });
}
