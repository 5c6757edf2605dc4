import { FIELD_NAMED_CUSTOMER_REQUIRED_MESSAGE, FIELD_STOCK_UNASSIGNED_MESSAGE } from '@/lib/field/field-selling';
import { DELIVERY_CUSTOMER_MESSAGE } from './checkout-customer';

export interface CheckoutStop {
  title: string;
  message: string;
  opensCustomerPicker?: boolean;
  /** What the button says with which the person goes on all the same. */
  goOn?: string;
}

export interface CheckoutStanding {
  hasStoreAndUser: boolean;
  lineCount: number;
  /** Why sales are read-only, when they are. */
  blockMessage: string | null;
  isReady: boolean;
  lacksRequiredCash: boolean;
  deliversLater: boolean;
  hasNamedCustomer: boolean;
  requireNamedField: boolean;
  lacksVan: boolean;
}

/**
 * Why this cart may not be paid now; null when it may. Questions, after which the person can go on, are asked by
 * `recheckCartStock` (`services/sales/checkout/stock-check.ts`).
 */
export function checkoutStop(cart: CheckoutStanding): Omit<CheckoutStop, 'goOn'> | null {
  const needsCustomer = (message: string) => ({ title: 'Named customer required', message, opensCustomerPicker: true });
  if (!cart.hasStoreAndUser) return { title: 'Error', message: 'Missing store or user information' };
  if (cart.lineCount === 0) return { title: 'Empty Cart', message: 'Add items to cart before checkout' };
  if (cart.blockMessage !== null) return { title: 'Read-only', message: cart.blockMessage };
  if (!cart.isReady) return { title: 'Please wait', message: 'Loading tax settings for this store…' };
  if (cart.lacksRequiredCash) return { title: 'Cash unavailable', message: 'Cash is not enabled for this store.' };
  if (cart.deliversLater && !cart.hasNamedCustomer) return needsCustomer(DELIVERY_CUSTOMER_MESSAGE);
  if (cart.requireNamedField && !cart.hasNamedCustomer) return needsCustomer(FIELD_NAMED_CUSTOMER_REQUIRED_MESSAGE);
  return cart.lacksVan ? { title: 'No Van Inventory', message: FIELD_STOCK_UNASSIGNED_MESSAGE } : null;
}
