import type { DiscountFields } from '../product';
import { liveUnits, type ProductWorkspaceData, type WorkspaceProduct } from './data';

/** The record that the product's page works on. What only an outlet's row has is missing for a catalog's product. */
export interface ScreenProduct extends Omit<WorkspaceProduct, 'is_active' | 'images'>, Partial<DiscountFields> {
  /** At an outlet, the base unit's price in force there. */
  price_cents: number;
  /** 1 while it is on sale here. */
  is_active: number;
  store_id: string | null;
  image_url: string | null;
  image_thumbnail_url: string | null;
  image_path: string | null;
  expires_on?: string | null;
  expiry_kind?: string | null;
  tax_exempt?: number | null;
}

export interface ScreenImage {
  id: string;
  image_url: string | null;
  image_thumbnail_url: string | null;
  image_path?: string | null;
  display_order: number | null;
  /** Of the organisation's library. */
  media_asset_id?: string | null;
}

export function mapCatalogModelToScreen(model: Pick<ProductWorkspaceData, 'product' | 'units' | 'listings'>) {
  const { images: sent, ...record } = model.product;
  const url = (sent.find((image) => image.is_primary) ?? sent[0])?.url ?? null;
  const product: ScreenProduct = {
    ...record,
    is_active: Number(record.is_active),
    store_id: '',
    image_url: url,
    image_thumbnail_url: url,
    image_path: null,
  };
  const images = [...sent]
    .sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0))
    .map(
      (image, at): ScreenImage => ({
        id: image.id ?? `img-${at}`,
        image_url: image.url,
        image_thumbnail_url: image.url,
        display_order: image.sort_order ?? at,
      }),
    );
  return { product, images, uomStack: liveUnits(model.units), listings: model.listings };
}
