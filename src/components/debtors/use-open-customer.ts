/*
 * Gives a function that pushes the customer's page, provided that this app has the route and the
 * viewer may read customers.
 */
import { useRouter } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { buildCustomerDetailHref } from '@/lib/customers/detail-route';

/** Undefined where the viewer can't go to the customer's page. */
export function useOpenCustomer(customerId: string): (() => void) | undefined {
  const router = useRouter();
  const { can } = usePermission();
  // The hook stands first in the condition so that it runs on every render, whatever the
  // permission says.
  return useScreenExists()('/customer/[id]') && can('customers', 'read')
    ? () => router.push(buildCustomerDetailHref(customerId))
    : undefined;
}
