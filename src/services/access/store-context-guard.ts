import { secureStorage } from '@/lib/access/secure-storage';
import { useAuthStore } from '@/stores/auth-store';
import { replaceRoute } from '@/stores/navigation';

/** No outlet is open. */
export class StoreContextError extends Error {
  override name = 'StoreContextError';
}

/** The open outlet's id. */
export async function requireStoreId(): Promise<string> {
  const { selectedStore, currentStoreId } = useAuthStore.getState();
  const storeId = selectedStore?.id || currentStoreId || (await secureStorage.getCurrentStoreId());
  if (!storeId) throw new StoreContextError('No store selected. Please select a store first.');
  return storeId;
}

export async function getStoreId(): Promise<string | null> {
  try {
    return await requireStoreId();
  } catch (error) {
    if (error instanceof StoreContextError) return null;
    throw error;
  }
}

/** Like `requireStoreId`, and leads the person to the choice of an outlet when none is open. */
export async function ensureStoreSelected(): Promise<string> {
  try {
    return await requireStoreId();
  } catch (error) {
    if (error instanceof StoreContextError) {
      console.warn('[StoreContext] No store selected, redirecting to store selection');
      replaceRoute('/(auth)/store-selection');
    }
    throw error;
  }
}
