import { router } from 'expo-router';
import { useEffect, useRef } from 'react';
import { useIsInFront } from '@/components/data';
import { ensureFieldActionReady } from '@/components/field';
import { fieldActionBeginHref } from '@/lib/field/action-gate';
import { FIELD_OPERATIONS_HREF, FIELD_SELL_HUB_HREF, resolveFieldSellHref } from '@/lib/field/field-selling';
import { useCartStore } from '@/stores/cart';

/**
 * Leads a sales rep who is with no customer away from the register, unless a visit begins on the spot. Null while it isn't
 * known who works here: the register hasn't been open then.
 */
export function useFieldRegisterGuard(isClosed: boolean | null): void {
  const isInFront = useIsInFront();
  const wasOpen = useRef(false);
  useEffect(() => {
    if (!isInFront) {
      wasOpen.current = false;
      return;
    }
    if (isClosed === null) return;
    if (!isClosed) {
      wasOpen.current = true;
      return;
    }
    // The visit ended just now: nobody is asked to begin one here.
    if (wasOpen.current) return router.replace(FIELD_OPERATIONS_HREF);
    let isCancelled = false;
    void ensureFieldActionReady({ action: 'van_sale' }).then((isReady) => {
      if (isCancelled || isReady) return;
      const href = resolveFieldSellHref(useCartStore.getState().activeVisit ?? {});
      router.replace(href === FIELD_SELL_HUB_HREF ? href : fieldActionBeginHref({ action: 'van_sale' }));
    });
    return () => {
      isCancelled = true;
    };
  }, [isInFront, isClosed]);
}
