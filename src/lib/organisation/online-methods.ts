/** Nobody at the marketplace can take cash. */
export const MARKETPLACE_CHECKOUT_METHODS = ['mobile_money', 'card'] as const;

export type MarketplaceCheckoutMethod = (typeof MARKETPLACE_CHECKOUT_METHODS)[number];

export const MARKETPLACE_ONLINE_ONLY_NOTE = 'Marketplace takes card or MoMo only';

export const isMarketplaceCheckoutMethod = (id: unknown): id is MarketplaceCheckoutMethod =>
  MARKETPLACE_CHECKOUT_METHODS.some((method) => method === id);

/**
 * Keeps order and duplicates of the list; what isn't an array counts as having no methods.
 */
export const onlineMarketplaceCheckoutMethods = (list: unknown): MarketplaceCheckoutMethod[] =>
  Array.isArray(list) ? list.filter(isMarketplaceCheckoutMethod) : [];

export function onlineMarketplaceCheckoutMethodsOrDefault(list: unknown): MarketplaceCheckoutMethod[] {
  const methods = onlineMarketplaceCheckoutMethods(list);
  // A list with no known method, such as ['cash'], gives both. The spread makes a new array, so
  // callers can't change the shared constant.
  return methods.length > 0 ? methods : [...MARKETPLACE_CHECKOUT_METHODS];
}
