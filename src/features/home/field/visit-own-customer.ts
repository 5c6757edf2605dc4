/*
 * Starts a visit for a customer after checking that the signed-in viewer may still open them, and
 * otherwise sends the rep to the screen for beginning one. The requested action is carried along
 * on both routes.
 */
import { router } from 'expo-router';
import { visitCustomer } from '@/components/field';
import { showInfoToast } from '@/components/overlays/toast';
import { type FieldHubAction, fieldActionBeginHref } from '@/lib/field/action-gate';
import { canViewerOpenCustomer } from '@/services/customers/book';
import { getCustomerById } from '@/services/customers/read';
import { useAuthStore } from '@/stores/auth-store';

/** Somebody who was given to a colleague since is not visited: the rep chooses among their own customers. */
export async function visitOwnCustomer(customerId: string, action: FieldHubAction | null): Promise<void> {
  const { user, selectedStore } = useAuthStore.getState();
  const customer = await getCustomerById(customerId);
  const viewer = { storeId: selectedStore?.id, viewerUserId: user?.id, customer };
  if (customer && !customer.is_default && (await canViewerOpenCustomer(viewer))) {
    await visitCustomer({ customerId, customerName: customer.name, action });
    return;
  }
  // A real customer who is out of reach is named in a toast. One that was not found, or the
  // default customer, leads to the same screen without a message.
  if (customer && !customer.is_default) showInfoToast(`${customer.name} isn’t one of your customers any more.`);
  router.navigate(fieldActionBeginHref({ action }));
}
