import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { type FulfilmentMode, isFulfilmentMode } from '@/lib/navigation/fulfilment-menu';
import { isRecord } from '@/lib/values/guards';
import { followOtherTabs, storedPreferences } from '@/lib/values/stored-preferences';

interface FulfilmentModeState {
  overridesByStoreId: Record<string, FulfilmentMode>;
  setOverride(storeId: string, mode: FulfilmentMode): void;
}

function readOverrides(stored: unknown): Record<string, FulfilmentMode> {
  const entries = isRecord(stored) && isRecord(stored.overridesByStoreId) ? stored.overridesByStoreId : {};
  return Object.fromEntries(
    Object.entries(entries).flatMap(([storeId, mode]) => (isFulfilmentMode(mode) ? [[storeId, mode]] : [])),
  );
}

/** How each outlet packs its orders. A preference of this device, never synced. */
export const useFulfilmentModeStore = create<FulfilmentModeState>()(
  persist(
    (set, get) => ({
      overridesByStoreId: {},
      setOverride: (storeId, mode) => set({ overridesByStoreId: { ...get().overridesByStoreId, [storeId]: mode } }),
    }),
    {
      name: 'fulfilment-mode-storage',
      storage: storedPreferences(),
      partialize: ({ overridesByStoreId }) => ({ overridesByStoreId }),
      merge: (stored, current) => ({ ...current, overridesByStoreId: readOverrides(stored) }),
    },
  ),
);
followOtherTabs(useFulfilmentModeStore);
