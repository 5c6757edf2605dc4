import { useLocalSearchParams } from 'expo-router';
import { type ProductContext, parseProductContext, routeText } from '@/lib/catalog/product-context';
import { useAuthStore } from '@/stores/auth-store';

/** Whether this route shows the open outlet's product or a catalog's. */
export function useProductContext(): ProductContext | null {
  const params = useLocalSearchParams();
  const mode = routeText(params.mode);
  const merchantId = routeText(params.merchantId);
  const catalogId = routeText(params.catalogId);
  const id = useAuthStore((auth) => auth.selectedStore?.id);
  const merchant_id = useAuthStore((auth) => auth.selectedStore?.merchant_id);
  return parseProductContext({ mode, merchantId, catalogId }, id ? { id, merchant_id } : null);
}
