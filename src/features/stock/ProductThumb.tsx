/*
 * Draws a product's picture in a list, either from picture fields the row already has or by
 * looking them up on the device by product id.
 */
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { useLocalData } from '@/components/data';
import type { StockloomProduct } from '@/lib/stock/workspace';
import { type ProductPicture, readProductPicture } from '@/services/stock/workspace';

export function ProductThumb({
  product,
}: {
  /**
   * The picture fields may be missing, and the name and id are then all the thumbnail gets.
   */
  product: Pick<StockloomProduct, 'id' | 'name'> & Partial<ProductPicture>;
}) {
  return (
    <ProductListThumb
      name={product.name}
      seed={product.id}
      imageUrl={product.imageUrl}
      thumbnailUrl={product.imageThumbnailUrl}
      localPath={product.imagePath}
    />
  );
}

/** For a list whose rows come without pictures. Only the rows in view look theirs up. */
export function LookedUpThumb({ id, name }: { id: string; name: string }) {
  // Until the reading is done `data` is undefined, and spreading that adds nothing, so the row
  // isn't held up by its picture.
  const { data } = useLocalData(`product-picture:${id}`, [], () => readProductPicture(id));
  return <ProductThumb product={{ id, name, ...data }} />;
}
