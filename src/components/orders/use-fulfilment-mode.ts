import { router, usePathname } from 'expo-router';
import { useEffect } from 'react';
import { useIsInFront } from '@/components/data';
import { type FulfilmentMode, isFulfilmentPathHidden, resolveFulfilmentMode } from '@/lib/navigation/fulfilment-menu';
import { useAuthStore } from '@/stores/auth-store';
import { useFulfilmentModeStore } from '@/stores/fulfilment-mode-store';

export function useOutletFulfilmentMode(storeId?: string | null) {
  const override = useFulfilmentModeStore((state) => (storeId ? state.overridesByStoreId[storeId] : undefined));
  const setMode = (mode: FulfilmentMode) => {
    if (storeId) useFulfilmentModeStore.getState().setOverride(storeId, mode);
  };
  return { mode: resolveFulfilmentMode({ override }), setMode };
}

export const useFulfilmentMode = () => useOutletFulfilmentMode(useAuthStore((auth) => auth.selectedStore?.id));

/** Leaves a screen that the outlet's way of packing doesn't have. */
export function useFulfilmentModeRouteGuard(): void {
  const path = usePathname();
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const { mode } = useOutletFulfilmentMode(storeId);
  const isHidden = useIsInFront() && Boolean(storeId) && isFulfilmentPathHidden(path, mode);
  useEffect(() => {
    if (isHidden) router.replace('/(tabs)/orders');
  }, [isHidden]);
}
