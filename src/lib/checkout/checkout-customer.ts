interface CustomerCard {
  id: string;
  name?: string | null;
  phone?: string | null;
  store_id?: string | null;
  is_default?: boolean | number | null;
}
type MaybeCustomer = CustomerCard | null | undefined;
type MaybeText = string | null | undefined;

export const CUSTOMER_OTHER_OUTLET_MESSAGE =
  'This customer card belongs to another outlet. Pick the customer again from this outlet.';
export const DELIVERY_CUSTOMER_MESSAGE = 'Select a named customer for Deliver later — walk-in has no contact details.';
export const DYNAMIC_PRICE_WALK_IN_REASON = 'Choose a customer first';

export const isDefaultCustomer = (customer: MaybeCustomer): boolean => Boolean(customer?.is_default);

export function chooseCheckoutCustomer(found: {
  namedCustomerId: MaybeText;
  loaded: MaybeCustomer;
  cached: MaybeCustomer;
  requireNamedField: boolean;
  walkIn: MaybeCustomer;
}): 'loaded' | 'cached' | 'walk-in' | 'none' {
  const { namedCustomerId, loaded, cached, requireNamedField, walkIn } = found;
  if (!namedCustomerId) return walkIn && !requireNamedField ? 'walk-in' : 'none';
  if (loaded?.id === namedCustomerId && !isDefaultCustomer(loaded)) return 'loaded';
  return cached?.id === namedCustomerId ? 'cached' : 'none';
}

/** The two lines of the customer's card. What the cart has saved stands in while the record is read. */
export function checkoutCustomerLines(card: {
  customer: MaybeCustomer;
  savedCustomerId?: MaybeText;
  savedName?: MaybeText;
  savedPhone?: MaybeText;
  fieldVisit?: boolean;
}): { name: string; meta: string } {
  const { customer, savedCustomerId, savedName, savedPhone, fieldVisit } = card;
  const name = customer?.name?.trim() || (savedCustomerId && savedName?.trim()) || '';
  if (fieldVisit) return { name: name || 'Loading...', meta: 'Field visit customer' };
  if (isDefaultCustomer(customer)) return { name: name || 'Walk-in Customer', meta: 'Walk-in Customer' };
  if (name) return { name, meta: customer?.phone?.trim() || savedPhone?.trim() || 'No phone' };
  return { name: 'Loading...', meta: 'No phone' };
}

export function customerFromOtherOutlet(customer: MaybeCustomer, storeId: MaybeText): boolean {
  const own = customer?.store_id?.trim();
  const here = storeId?.trim();
  return !isDefaultCustomer(customer) && Boolean(own) && Boolean(here) && own !== here;
}

/** Null when prices may be agreed on this sale. */
export function dynamicPriceWalkInReason(sale: {
  customer: MaybeCustomer;
  checkoutCustomerId?: MaybeText;
  visitCustomerId?: MaybeText;
  pendingCustomerId?: MaybeText;
}): string | null {
  const ids = [sale.customer?.id, sale.checkoutCustomerId, sale.visitCustomerId, sale.pendingCustomerId];
  return !isDefaultCustomer(sale.customer) && ids.some((id) => id?.trim()) ? null : DYNAMIC_PRICE_WALK_IN_REASON;
}
