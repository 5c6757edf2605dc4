import { withLocalDb } from '@/db';
import { readActiveStoreId } from '@/services/sync/local-store/outlet';
import { getBootstrapMetadata } from '@/services/sync/store/stamps';
import { useAuthStore } from '@/stores/auth-store';
import { showNotice } from '@/stores/notices';

/** Enters the one outlet that somebody has. They didn't choose it, so at another one's till they are told. */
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

/** The name of the outlet that this device sells for, unless it's this one. */
async function readOutletBefore(storeId: string): Promise<string | null> {
  const outlets = await withLocalDb((db) => db.getAllAsync<OutletSales>(RECENT_SALES_SQL));
  const own = outlets.find(({ id }) => id === storeId)?.sales ?? 0;
  // Who helps out here sells for their own outlet: whoever works here every day isn't told because of them. Nor because of a
  // few sales where nobody pays in cash: what is charged online is sold by the server.
  const other = outlets.find(({ id, sales }) => id !== storeId && sales > 3 * Math.max(own, 1));
  return other || own > 0 ? (other?.name ?? null) : readOutletOpenBefore(storeId);
}

interface OutletSales {
  id: string;
  name: string | null;
  sales: number;
}

/** What this device sold lately, for which outlet: the outbox keeps it for a week. ";" follows ":", so an index answers. */
const RECENT_SALES_SQL = `
  SELECT stores.id, name, COUNT(*) AS sales FROM stores
  JOIN sync_queue ON entity_type = 'transactions' AND entity_id > stores.id || ':' AND entity_id < stores.id || ';'
  GROUP BY stores.id ORDER BY sales DESC`;

/** Without sales, the one that was open last. Where this one's data is here too, somebody may only have looked at it. */
async function readOutletOpenBefore(storeId: string): Promise<string | null> {
  if (await getBootstrapMetadata(storeId)) return null;
  return withLocalDb(async (db) => {
    const lastId = await readActiveStoreId(db);
    if (!lastId || lastId === storeId) return null;
    const last = await db.getFirstAsync<{ name: string | null }>('SELECT name FROM stores WHERE id = ?', [lastId]);
    return last?.name ?? null;
  });
}
