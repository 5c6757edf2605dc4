/*
 * Turns route parameters into the beginning of a field visit. The hook waits until the screen is
 * ready, clears the parameters and passes on the values it had read. The customer is then looked
 * up and checked against the current store and the viewer's access. One who passes goes to
 * visitCustomer; otherwise the rep is sent to the screen where the action begins.
 */
import { router } from 'expo-router';
import { useEffect } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { fieldActionBeginHref, parseFieldHubAction } from '@/lib/field/action-gate';
import { canViewerOpenCustomer } from '@/services/customers/book';
import { getCustomerById } from '@/services/customers/read';
import { useAuthStore } from '@/stores/auth-store';
import { visitCustomer } from './visit-customer';

type Params = Partial<Record<'startSale' | 'customerId' | 'action', string | string[]>>;

/**
 * A repeated parameter arrives as an array, and its first value counts: ['1', '2'] gives '1', and
 * a missing one gives an empty string.
 */
const first = (value: string | string[] | undefined) => [value].flat()[0]?.trim() ?? '';

/** For the rep's home, which other screens open with `startSale=1` to begin a visit. Each request is followed once. */
export function useStartSaleRequest(params: Params, isReady: boolean): void {
  // Plain strings let the effect compare by value; an array rebuilt on each render would run it
  // again.
  const [startSale, customerId, action] = [first(params.startSale), first(params.customerId), first(params.action)];
  useEffect(() => {
    // A request that comes too early keeps its parameters, and the effect runs again once isReady
    // turns true.
    if (startSale !== '1' || !isReady) return;
    // Coming back to the home later must not begin the visit again.
    router.setParams({ startSale: undefined, customerId: undefined, action: undefined });
    void follow(customerId, action);
  }, [startSale, customerId, action, isReady]);
}

async function follow(customerId: string, asked: string): Promise<void> {
  const action = parseFieldHubAction(asked);
  const { user, currentStoreId: storeId } = useAuthStore.getState();
  if (!user || !storeId) return;
  const customer = customerId ? await getCustomerById(customerId) : null;
  // The store is compared first, so a missing customer or one of another store never reaches the
  // access check.
  const isTheirs =
    customer?.store_id === storeId && (await canViewerOpenCustomer({ storeId, viewerUserId: user.id, customer }));
  if (isTheirs)
    await visitCustomer({ customerId, customerName: customer.name, isDefault: customer.is_default, action });
  else {
    // A request that names no customer is a normal one, so it goes on without an error.
    if (customerId) showErrorToast('This customer isn’t in your book.');
    router.navigate(fieldActionBeginHref({ action }));
  }
}
