import { router } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { SUPPLIERS_NEW_HREF } from '@/lib/stock/suppliers';

/** Leads to the form for one; null for whoever may not add any. */
export function useNewSupplier(): (() => void) | null {
  const { can } = usePermission();
  const mayAdd = useScreenExists()(SUPPLIERS_NEW_HREF) && can('warehouse', 'update');
  return mayAdd ? () => router.push(SUPPLIERS_NEW_HREF) : null;
}
