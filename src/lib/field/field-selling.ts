// What the screens of a sales rep's day on the road share. A rep sells only to named customers, inside a visit.

export const FIELD_SELL_HUB_HREF = '/(tabs)/stop-hub';
export const FIELD_OPERATIONS_HREF = '/(tabs)/home';
export const FIELD_SELL_CUSTOMERS_HREF = '/(tabs)/customers';

/** The tabs of the field workspace, in their order. */
export const FIELD_TAB_ORDER = ['home', 'sales', 'customers', 'field-stock', 'orders'] as const;

export interface FieldVisit {
  visitId?: string | null;
  customerId?: string | null;
  /** The walk-in customer, whom nobody visits. */
  isDefaultCustomer?: boolean;
}

export function isNamedFieldCustomer(customer: { customerId?: string | null; isDefault?: boolean }): boolean {
  return Boolean(customer.customerId?.trim()) && customer.isDefault !== true;
}

/** The stop hub while a customer is being visited, else the list to pick the next one from. */
export function resolveFieldSellHref({ visitId, customerId, isDefaultCustomer }: FieldVisit): string {
  const isVisiting = Boolean(visitId?.trim()) && isNamedFieldCustomer({ customerId, isDefault: isDefaultCustomer });
  return isVisiting ? FIELD_SELL_HUB_HREF : FIELD_SELL_CUSTOMERS_HREF;
}

export const resolveFieldCustomersTabHref = resolveFieldSellHref;
