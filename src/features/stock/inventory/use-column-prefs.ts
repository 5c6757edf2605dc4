import { useState } from 'react';
import { useLocalData } from '@/components/data';
import {
  DEFAULT_VISIBLE_COLUMN_KEYS,
  type InventoryColumnKey,
  inventoryGridColumnsStorageKey,
  parseStoredColumnKeys,
  visibleColumnDefs,
} from '@/lib/stock/grid/columns';
import { keyValueStore } from '@/platform/storage/key-value';
import { useAuthStore } from '@/stores/auth-store';

/** Each person's choice of columns at an outlet. It can't be changed before it is restored, and one column always stays. */
export function useInventoryColumnPrefs(storeId: string, canViewCosts: boolean) {
  const userId = useAuthStore((auth) => auth.user?.id);
  const storageKey = storeId && userId ? inventoryGridColumnsStorageKey(storeId, userId) : null;
  const stored = useLocalData(storageKey, [], () =>
    keyValueStore.getItem(storageKey ?? '').then(parseStoredColumnKeys),
  );
  const [changed, setChanged] = useState<{ storageKey: string; keys: InventoryColumnKey[] } | null>(null);
  const kept = changed?.storageKey === storageKey ? changed.keys : stored.data;
  const showsAny = (keys: readonly InventoryColumnKey[]) => visibleColumnDefs(keys, canViewCosts).length > 0;
  const visibleKeys = kept && showsAny(kept) ? kept : DEFAULT_VISIBLE_COLUMN_KEYS;
  const isReady = stored.status !== 'loading';

  const toggle = (key: InventoryColumnKey) => {
    const keys = visibleKeys.includes(key) ? visibleKeys.filter((other) => other !== key) : [...visibleKeys, key];
    if (!storageKey || !isReady || !showsAny(keys)) return;
    setChanged({ storageKey, keys });
    keyValueStore.setItem(storageKey, JSON.stringify(keys)).catch(() => {});
  };
  return { isReady, visibleKeys, toggle };
}
