/*
 * Lists the marketplace campaigns of a store and reads, sets or removes its products' opt-ins
 * through the API. The product list joins two sources by product id: the products on this device
 * and the server's opt-ins. Opt-ins that match no listed product are looked up once more in the
 * local table and added at the end as off sale.
 */
import { withLocalDb } from '@/db';
import type { CampaignOptIn, CampaignProduct, MarketplaceCampaign } from '@/lib/promotions/campaigns';
import { apiClient } from '../api';
import { getProductsLocal } from './product-service';

/**
 * Ids are encoded, so that a slash in one can't change the path.
 */
const campaignsPath = (storeId: string) => `/marketplace-promotions/stores/${encodeURIComponent(storeId)}/campaigns`;
const optInsPath = (storeId: string, campaignId: string) =>
  `${campaignsPath(storeId)}/${encodeURIComponent(campaignId)}/opt-ins`;

export const listCampaigns = async (storeId: string): Promise<MarketplaceCampaign[]> =>
  (await apiClient.get<MarketplaceCampaign[] | null>(campaignsPath(storeId))) ?? [];

type Described = Pick<CampaignProduct, 'id' | 'name' | 'sku' | 'image_url' | 'image_thumbnail_url'>;

/** Back on sale, they would be sold at their discount again. */
const readOffSale = (ids: readonly string[]) =>
  withLocalDb((db) =>
    db.getAllAsync<Described>(
      `SELECT id, COALESCE(name, '') AS name, sku, image_url, image_thumbnail_url FROM products
       WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL ORDER BY name, id`,
      [JSON.stringify(ids)],
    ),
  );

/** The outlet's products from this device, with what the marketplace knows of them. */
export async function listCampaignProducts(storeId: string, campaignId: string): Promise<CampaignProduct[]> {
  // Both are asked at once, and if either fails there is no list at all. An answer without opt_ins
  // counts as no opt-ins.
  const [products, { opt_ins: optIns = [] }] = await Promise.all([
    getProductsLocal(storeId),
    apiClient.get<{ opt_ins?: (CampaignOptIn & { product_id: string })[] }>(optInsPath(storeId, campaignId)),
  ]);
  const byProduct = new Map(optIns.map((optIn) => [optIn.product_id, optIn]));
  const onSale = products.map((product) => ({
    id: product.id,
    name: product.name,
    sku: product.sku ?? null,
    price_cents: product.price_cents,
    image_url: product.image_url ?? null,
    image_thumbnail_url: product.image_thumbnail_url ?? null,
    subscription: byProduct.get(product.id) ?? null,
  }));
  // Has to come after onSale has picked its opt-ins. With opt-ins for A, B and C and only A and B
  // listed, C is what remains to be looked up.
  for (const { id } of products) byProduct.delete(id);
  // An opt-in whose product is deleted or has no row here drops out. Those found get a price of 0,
  // so isOffSale tells them apart, not the price.
  const offSale = await readOffSale([...byProduct.keys()]);
  return [
    ...onSale,
    ...offSale.map((product) => ({
      ...product,
      price_cents: 0,
      subscription: byProduct.get(product.id) ?? null,
      isOffSale: true as const,
    })),
  ];
}

/** Also changes the discount of a product that takes part already. */
export const optInProduct = (at: {
  storeId: string;
  campaignId: string;
  productId: string;
  priceCents: number;
  discount: number;
}): Promise<unknown> =>
  apiClient.post(optInsPath(at.storeId, at.campaignId), {
    product_id: at.productId,
    price_cents: at.priceCents,
    discount_percentage: at.discount,
  });

export const removeOptIn = (storeId: string, campaignId: string, productId: string): Promise<unknown> =>
  apiClient.delete(`${optInsPath(storeId, campaignId)}/${encodeURIComponent(productId)}`);
