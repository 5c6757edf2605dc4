/*
 * Offers two ways to add products, from a list or one by one, while the outlet has none of its
 * own. The permission decides whether the local data is asked at all, and the answer decides
 * whether the strip shows.
 */
import { router } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { Button } from '@/components/kit';
import { STORE_TILL_CREATE_PRODUCT_HREF } from '@/services/catalog/catalog-routes';
import { categoryOnboardingService } from '@/services/settings/category-onboarding';
import { useAuthStore } from '@/stores/auth-store';
import { NoticeStrip } from './NoticeStrip';

/** Leads whoever may add products from a new outlet's sample to goods of its own. */
export function OwnProductsNotice({ storeId }: { storeId: string }) {
  const mayAdd = usePermission(storeId).can('products', 'create');
  const catalogId = useAuthStore(({ selectedStore }) => selectedStore?.catalog_id);
  // Without the permission the key is null in place of the store id. The two table names tell
  // which data the answer depends on.
  const hasOwn = useLocalData(mayAdd ? storeId : null, ['products', 'store_products'], () =>
    categoryOnboardingService.hasOwnProducts(storeId),
  );
  // Compared with false on purpose: an answer that is still undefined must not count as "none", or
  // the strip would flash up before the data has been read.
  if (hasOwn.data !== false) return null;
  return (
    <NoticeStrip
      tone="info"
      icon="pricetags-outline"
      title="Add your own products"
      subtitle="Only a sample is here yet"
    >
      <Button
        size="sm"
        variant="outline"
        title="From a list"
        onPress={() => router.push({ pathname: '/merchant/bulk', params: { catalogId } })}
      />
      <Button
        size="sm"
        variant="outline"
        title="One by one"
        onPress={() => router.push(STORE_TILL_CREATE_PRODUCT_HREF)}
      />
    </NoticeStrip>
  );
}
