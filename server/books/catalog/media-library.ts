import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';

/** An organisation's pictures, the newest first. */
export const libraryOf = (store: Store, merchantId: string): Row[] =>
  store
    .having('merchant_media_assets', 'merchant_id', merchantId)
    .filter((asset) => !asset.deleted_at)
    .sort((a, b) => (placeOf(a) < placeOf(b) ? 1 : -1));

/** Where a picture stands in its library. It stays there when others come or go, so a page can begin after it. */
export const placeOf = ({ created_at, id }: Row) => `${created_at} ${id}`;

/** The products that show a picture, also those from which it came into the library. */
export function productsShowing(store: Store, { id, imagekit_file_id: fileId, merchant_id }: Row): Row[] {
  const pictures = [
    ...store.having('product_images', 'media_asset_id', id),
    ...(fileId ? store.having('product_images', 'imagekit_file_id', fileId) : []),
  ];
  const shown = new Set(pictures.filter((picture) => !picture.deleted_at).map(({ product_id }) => String(product_id)));
  return [...shown]
    .map((productId) => store.get('products', productId))
    .filter((product) => product !== undefined)
    .filter((product) => product.merchant_id === merchant_id && !product.deleted_at);
}
