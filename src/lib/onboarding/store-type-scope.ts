/*
 * Lists the settings that an outlet can trade in, tells whether a chosen setting is complete, and
 * narrows a list of open markets to those that a typed query finds.
 */
import { textSearch } from '@/lib/values/fold';

export const STORE_TYPE_SCOPE_OPTIONS = [
  { value: 'open_market', label: 'Open Market' },
  { value: 'standalone', label: 'Standalone' },
  { value: 'mall', label: 'Mall' },
  { value: 'other', label: 'Other' },
] as const;

/**
 * Derived from the options, so a new option widens the type by itself.
 */
export type StoreTypeScope = (typeof STORE_TYPE_SCOPE_OPTIONS)[number]['value'];

/** What an outlet mainly sells, and in what setting. */
export interface StoreCategory {
  platformChannelId: string;
  storeTypeScope: StoreTypeScope | null;
  openMarketId: string | null;
}

export interface OpenMarket {
  id: string;
  name: string;
  region: string;
  country_name?: string | null;
}

/**
 * Only an open market needs an id as well; for the other scopes the id is ignored.
 */
export const isStoreTypeScopeComplete = (scope?: StoreTypeScope | null, openMarketId?: string | null): boolean =>
  scope === 'open_market' ? Boolean(openMarketId) : Boolean(scope);

export function filterMarkets(markets: readonly OpenMarket[], query: string): OpenMarket[] {
  // Built once for the query and then used for each market.
  const isFound = textSearch(query);
  return markets.filter(({ name, region, country_name }) => isFound(`${name} ${region} ${country_name ?? ''}`));
}
