import { useEffect, useState } from 'react';
import { useLocalData } from '@/components/data';
import type { ProductContext } from '@/lib/catalog/product-context';
import { peekCachedUserStores } from '@/services/access/auth/user-stores';
import { loadMembershipStores } from '@/services/session/outlet-entry';
import { isOneOfSeveral } from '@/services/settings/active-outlet';
import { useAuthStore } from '@/stores/auth-store';
import { type OutletFacts, type Place, placeOf, usePlace } from './place';

/** Each outlet that the person belongs to. Null until the list is known, which it mostly is since they signed in. */
export function useOutletPlaces(): readonly OutletFacts[] | null {
  const authMode = useAuthStore((auth) => auth.authMode);
  const [outlets, setOutlets] = useState<readonly OutletFacts[] | null>(peekCachedUserStores);
  useEffect(() => {
    let isCurrent = true;
    const show = (found: readonly OutletFacts[]) => {
      if (isCurrent) setOutlets(found);
    };
    // Without a list every page is where the open outlet is.
    loadMembershipStores({ authMode, later: show }).then(show, () => show([]));
    return () => {
      isCurrent = false;
    };
  }, [authMode]);
  return outlets;
}

/** Whether its organisation has other outlets, as far as this device knows. */
export function useIsOneOfSeveral(): boolean {
  const { storeId } = usePlace();
  const { data = false } = useLocalData(
    storeId ? `is-one-of-several:${storeId}` : null,
    ['stores', 'inventory_locations'],
    () => isOneOfSeveral(storeId),
  );
  return data;
}

/** Null while it isn't known: `PlaceOf` then changes nothing. */
export function useOutletPlace(storeId: string | null | undefined): Place | null {
  const outlet = useOutletPlaces()?.find(({ id }) => id === storeId);
  return outlet ? placeOf(outlet) : null;
}

/** For a catalog's product: the first outlet that lists it, else the first of its organisation, in the catalog's money. Null for an outlet's own. */
export function useProductPlace(
  context: ProductContext | null,
  listings: readonly { store_id: string; listed: boolean }[] = [],
  currencyCode?: string | null,
): Place | null {
  const outlets = useOutletPlaces();
  const here = usePlace();
  if (context?.kind !== 'catalog') return null;
  const { store_id: listedAt } = listings.find(({ listed }) => listed) ?? {};
  const outlet =
    outlets?.find(({ id }) => id === listedAt) ?? outlets?.find(({ merchantId }) => merchantId === context.merchantId);
  const place = outlet ? placeOf(outlet) : null;
  return currencyCode ? { ...(place ?? here), currencyCode } : place;
}
