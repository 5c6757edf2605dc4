export type CustomerDetailTab = 'details' | 'credit' | 'purchases';

export const CUSTOMER_DETAIL_BACK_FALLBACK = '/(tabs)/customers';
export const CUSTOMER_DETAIL_HUB_BACK_FALLBACK = '/(tabs)/stop-hub';

export interface CustomerDetailOptions {
  tab?: string | null;
  recordPayment?: boolean;
  purpose?: 'lookup';
  returnToHub?: boolean;
}

export const customerDetailTabOf = (tab: unknown): CustomerDetailTab =>
  tab === 'credit' || tab === 'purchases' ? tab : 'details';

export function buildCustomerDetailHref(customerId: string, options: CustomerDetailOptions = {}): string {
  const tab = customerDetailTabOf(options.tab);
  const pairs = {
    tab: tab !== 'details' && tab,
    recordPayment: options.recordPayment && '1',
    purpose: options.purpose,
    returnToHub: options.returnToHub && '1',
  };
  const query = Object.entries(pairs).flatMap(([name, value]) => (value ? `${name}=${encodeURIComponent(value)}` : []));
  return `/customer/${encodeURIComponent(customerId.trim())}${query.length > 0 ? `?${query.join('&')}` : ''}`;
}

export const customerDetailBackFallback = (returnToHub: boolean): string =>
  returnToHub ? CUSTOMER_DETAIL_HUB_BACK_FALLBACK : CUSTOMER_DETAIL_BACK_FALLBACK;
