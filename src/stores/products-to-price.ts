import { PRICE_UPDATE_MAX_PRODUCTS } from '@/lib/pricing/session/money-cells';

const PATH = '/merchant/price-update';
let chosen: readonly string[] = [];
let times = 0;

/** To new prices for these products. More than a few fit into no address: the page then takes them from here. */
export function priceUpdateRoute(productIds: readonly string[], returnTo: string) {
  if (productIds.length <= PRICE_UPDATE_MAX_PRODUCTS) {
    return { pathname: PATH, params: { product_ids: productIds.join(','), returnTo } } as const;
  }
  chosen = productIds;
  times += 1;
  return { pathname: PATH, params: { chosen: String(times), returnTo } } as const;
}

export const productsToPrice = (): readonly string[] => chosen;
