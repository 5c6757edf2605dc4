import { withLocalDb } from '@/db';
import { readActiveStoreId } from '@/services/sync/local-store/outlet';
import { getBootstrapMetadata } from '@/services/sync/store/stamps';
import { useAuthStore } from '@/stores/auth-store';
import { showNotice } from '@/stores/notices';

/**
 * Enters the one outlet that somebody has, which they didn't choose. Who helps out at another outlet's till would sell
 * for their own without knowing. With its data here it may be this till's own, and the owner had only looked at another.
 */
export async function enterOnlyOutlet(storeId: string, enter: () => Promise<void>): Promise<void> {
  const before = await readOutletBefore(storeId).catch(() => null);
  await enter();
  const { selectedStore } = useAuthStore.getState();
  if (!before || selectedStore?.id !== storeId) return;
  showNotice({
    title: `You are in ${selectedStore.name}`,
    message: `${before} was open here before. What you sell now counts at ${selectedStore.name}.`,
  });
}

/** The name of another outlet that this device had open last. Null where it has this one's data. */
async function readOutletBefore(storeId: string): Promise<string | null> {
  if (await getBootstrapMetadata(storeId)) return null;
  return withLocalDb(async (db) => {
    const lastId = await readActiveStoreId(db);
    if (!lastId || lastId === storeId) return null;
    const last = await db.getFirstAsync<{ name: string | null }>('SELECT name FROM stores WHERE id = ?', [lastId]);
    return last?.name ?? null;
  });
}
