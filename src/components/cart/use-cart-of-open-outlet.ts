import { useEffect } from 'react';
import { useAuthStore } from '@/stores/auth-store';
import { cartRestored, takeCartTo, useCartStore } from '@/stores/cart';

/** A sale that was kept at another outlet is parked there. One that has no outlet yet keeps the visit or order it was begun for. */
export function useCartOfOpenOutlet(): void {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  useEffect(() => {
    void cartRestored.then(() => {
      if (!storeId || storeId !== useAuthStore.getState().selectedStore?.id) return;
      if (useCartStore.getState().storeId === null) useCartStore.setState({ storeId });
      else takeCartTo(storeId);
    });
  }, [storeId]);
}
