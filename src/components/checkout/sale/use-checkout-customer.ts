import { useEffect } from 'react';
import { useLocalData } from '@/components/data';
import { effectiveCartCustomerId } from '@/lib/cart/records';
import { chooseCheckoutCustomer, isDefaultCustomer } from '@/lib/checkout/checkout-customer';
import { type Customer, customerService } from '@/services/customers';
import { useCartStore } from '@/stores/cart/cart-store';
import { recallCheckoutCustomer, rememberCheckoutCustomer, resetCheckoutCustomerMemory } from './customer-memory';

async function readCustomer(storeId: string, customerId: string | null, requireNamedField: boolean) {
  try {
    if (customerId) return await customerService.getCustomerById(customerId);
    return requireNamedField ? null : await customerService.getOrCreateDefaultCustomer(storeId);
  } catch (error) {
    console.warn('Failed to load checkout customer:', error);
    return null;
  }
}

/** The cart names its customer; the walk-in is nobody. */
function setSelectedCustomer(customer: Customer | null): void {
  const named = isDefaultCustomer(customer) ? null : customer;
  rememberCheckoutCustomer(named);
  useCartStore.getState().setCheckout({ customerId: named?.id ?? null });
}

function followCard({ id, name = null, phone = null }: Customer): void {
  const { checkout, setCheckout } = useCartStore.getState();
  if (checkout.customerId === id && (checkout.customerName !== name || checkout.customerPhone !== phone)) {
    setCheckout({ customerName: name, customerPhone: phone });
  }
}

/** The record of the cart's customer, with a balance that follows the ledger. */
export function useCheckoutCustomer(storeId: string | null, requireNamedField: boolean) {
  const namedCustomerId = useCartStore(effectiveCartCustomerId);
  const read = useLocalData(
    storeId && `${storeId}:${namedCustomerId}:${requireNamedField}`,
    ['customers', 'credit_transactions'],
    () => readCustomer(storeId ?? '', namedCustomerId, requireNamedField),
  );
  const found = read.data ?? null;
  const cached = recallCheckoutCustomer(namedCustomerId);
  const choice = chooseCheckoutCustomer({ namedCustomerId, loaded: found, cached, requireNamedField, walkIn: found });

  useEffect(() => {
    if (choice === 'walk-in') resetCheckoutCustomerMemory();
    if (choice !== 'loaded' || !found) return;
    rememberCheckoutCustomer(found);
    followCard(found);
  }, [choice, found]);

  const selectedCustomer = choice === 'cached' ? cached : choice === 'none' && !isDefaultCustomer(found) ? null : found;
  return {
    selectedCustomer,
    setSelectedCustomer,
    /** Paid now, a named customer's sale would go to nobody. */
    isCustomerLoading: Boolean(namedCustomerId) && !selectedCustomer && read.status === 'loading',
  };
}
