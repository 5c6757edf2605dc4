import { router, useLocalSearchParams } from 'expo-router';
import { usePermission } from '@/components/access/use-permission';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { useMerchantOutletPicker } from './use-merchant-outlet-picker';

/** For a frame around pages, whose own address is that of the first of them. */
export type OutletAddress = { storeId?: string };

/**
 * Price books, partners and imports are the organisation's, but reached through an outlet: the one of the address, where a
 * page was opened from an outlet's own or one was chosen, else the open one, else the first. Rights are asked there, and the page names it.
 */
export function usePriceBookOutletId(address?: OutletAddress) {
  const own = useLocalSearchParams<OutletAddress>();
  const { storeId: asked } = address ?? own;
  const picker = useMerchantOutletPicker();
  const { merchantId } = picker;
  // Somebody may have a shop of their own, and stand at another's till.
  const openId = useAuthStore((auth) => {
    const owner = auth.selectedStore?.merchant_id;
    return owner && merchantId && owner !== merchantId ? null : openStoreIdOf(auth);
  });
  const storeId = asked || openId || (picker.loading ? null : picker.storeId);
  return {
    storeId,
    storeName: picker.outlets.find(({ id }) => id === storeId)?.name ?? null,
    resolving: !storeId && picker.loading,
    choices: picker.outlets,
    /** The address keeps it, also when the page is loaded anew. */
    chooseOutlet: (id: string) => router.setParams({ storeId: id }),
    merchantId,
    merchantLoading: picker.merchantLoading,
  };
}

/** Where the screens of price books and partners work, and what the person may do there. */
export function usePartnersScope(address?: OutletAddress) {
  const { storeId, storeName, choices, chooseOutlet, resolving, merchantId, merchantLoading } =
    usePriceBookOutletId(address);
  const { can, loading } = usePermission(storeId);
  return {
    merchantId,
    storeId,
    storeName,
    choices,
    chooseOutlet,
    loading: merchantLoading || loading || resolving,
    canRead: can('partners', 'read'),
    canCreate: can('partners', 'create'),
    canUpdate: can('partners', 'update'),
    canDelete: can('partners', 'delete'),
    canReadBooks: can('price_books', 'read'),
    canUpdateBooks: can('price_books', 'update'),
    canCreatePromos: can('promotions', 'create'),
    canUpdatePromos: can('promotions', 'update'),
  };
}

export type PartnersScope = ReturnType<typeof usePartnersScope>;
