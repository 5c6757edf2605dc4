import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data/use-local-data';
import { isGhanaEvatOn } from '@/services/printing/fiscal/outlet';
import { useAuthStore } from '@/stores/auth-store';

/** The open outlet has e-VAT, and this person may see its figures. */
export function useFiscalInboxOffered(): boolean {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? null);
  const mayOpen = usePermission().can('reports', 'view_financial');
  return useLocalData(mayOpen ? storeId : null, ['store_settings'], () => isGhanaEvatOn(storeId ?? '')).data === true;
}
