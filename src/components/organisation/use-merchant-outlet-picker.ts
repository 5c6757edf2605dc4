/*
 * Loads the outlets of the active organisation and keeps track of the one that a page is working
 * on. The organisation comes from useActiveMerchantId and the open outlet from the auth store; a
 * change in either, or the page coming to the front, reads the list again. Each new list is
 * checked against the current choice, which is kept where possible. Choosing an outlet here
 * changes local state only, not the outlet that is open in the store.
 */
import { useEffect, useState } from 'react';
import { useIsInFront } from '@/components/data/in-front';
import { openPlace } from '@/components/place';
import { authService } from '@/services/access/auth';
import type { UserStore } from '@/services/access/auth/user-stores';
import { useAuthStore } from '@/stores/auth-store';
import { useActiveMerchantId } from './use-active-merchant';

export type OutletOption = Pick<UserStore, 'id' | 'name' | 'currencyCode' | 'countryCode' | 'timezone'>;

/** Without a list the open outlet stands in as the only one. */
async function listOutlets(merchantId: string | null, openId: string | null): Promise<OutletOption[] | null> {
  try {
    const stores = await authService.getUserStores();
    // While the organisation isn't known, the one that the open outlet has in the list is used. If
    // that gives nothing either, no filter applies and all the person's outlets are returned.
    const organisation = merchantId ?? stores.find(({ id }) => id === openId)?.merchantId;
    return stores.filter((store) => !organisation || store.merchantId === organisation);
  } catch {
    const { storeId, ...place } = openPlace();
    // Null means that nothing could be learnt, unlike an empty list, which means that there are no
    // outlets.
    return openId ? [{ ...place, id: storeId }] : null;
  }
}

/** For pages of the organisation that are about one of its outlets at a time. */
export function useMerchantOutletPicker() {
  const { merchantId, loading: merchantLoading } = useActiveMerchantId();
  const openId = useAuthStore(({ selectedStore }) => selectedStore?.id ?? null);
  const isInFront = useIsInFront();
  const [outlets, setOutlets] = useState<readonly OutletOption[]>([]);
  // The open outlet counts as chosen before any list has confirmed it. Later changes of openId
  // come in through the effect, since useState reads its argument once.
  const [storeId, setManagedStoreId] = useState(openId);
  const [loading, setLoading] = useState(true);

  useEffect(() => {
    if (!isInFront) return;
    let isCurrent = true;
    void listOutlets(merchantId, openId).then((found) => {
      // Organisation or outlet may have changed while the request ran; an answer to the earlier
      // question is dropped.
      if (!isCurrent) return;
      setLoading(false);
      // Without an answer the outlets and the choice stay as they were, though loading has ended.
      if (!found) return;
      setOutlets(found);
      const has = (id: string | null) => found.some((outlet) => outlet.id === id);
      // Works from the latest choice, as one may have been made during the request. With 'b'
      // chosen, 'c' open and a list of 'a' and 'c', the result is 'c'; were 'c' not listed either,
      // it would be 'a', and null for an empty list.
      setManagedStoreId((chosen) => (has(chosen) ? chosen : has(openId) ? openId : (found[0]?.id ?? null)));
    });
    return () => {
      isCurrent = false;
    };
  }, [isInFront, merchantId, openId]);

  return {
    outlets,
    storeId,
    selectedOutlet: outlets.find(({ id }) => id === storeId) ?? null,
    setManagedStoreId,
    needsPicker: outlets.length > 1,
    empty: !loading && outlets.length === 0,
    loading,
    merchantId,
    merchantLoading,
  };
}
