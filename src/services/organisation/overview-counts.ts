/*
 * Works out how many products, users and devices an organisation has, or null when there is
 * nothing to count. The server is asked first if there is a merchant id and a connection; if that
 * fails, SQL counts over the outlets held offline take its place. Both paths pass through the same
 * check, so a malformed count becomes null.
 */
import { withLocalDb } from '@/db';
import { isOnline } from '@/lib/network';
import { activeMemberSql } from '@/services/access/membership';
import type { HubOutlet } from '@/services/access/merchants/merchant-records';
import { getMerchantOverview } from '@/services/catalog/business-api-service';

export interface OverviewCounts {
  products: number | null;
  users: number | null;
  devices: number | null;
}

/**
 * NaN, Infinity and numeric strings such as "12" become null; a real 0 stays 0.
 */
const finite = (count: unknown) => (typeof count === 'number' && Number.isFinite(count) ? count : null);

export function overviewCountsFromQuery({
  storeIds,
  failed,
  products,
  users,
  devices,
}: Record<keyof OverviewCounts, unknown> & {
  storeIds: readonly string[];
  failed?: boolean;
}): OverviewCounts | null {
  // Null as a whole means no answer, while a null field inside a result means that just this count
  // is unknown.
  if (failed || storeIds.length === 0) return null;
  return { products: finite(products), users: finite(users), devices: finite(devices) };
}

export const overviewCountLabel = (count: number | null | undefined): string =>
  typeof count === 'number' && Number.isFinite(count) ? String(count) : '—';

/** What this device knows of the outlets whose data it holds. */
async function countHere(storeIds: readonly string[]) {
  // One placeholder per outlet: three ids give "?, ?, ?", and the ids themselves are bound, not
  // written into the SQL.
  const outlets = storeIds.map(() => '?').join(', ');
  const count = (sql: string) =>
    withLocalDb((db) => db.getFirstAsync<{ n: number }>(sql, [...storeIds])).then((row) => row?.n);
  // Products are counted by row, people and devices by distinct id: someone who is a member of two
  // of these outlets adds 1, not 2.
  return {
    products: await count(`SELECT COUNT(*) AS n FROM products WHERE store_id IN (${outlets})`),
    users: await count(
      `SELECT COUNT(DISTINCT user_id) AS n FROM store_members WHERE store_id IN (${outlets}) AND ${activeMemberSql('store_members')}`,
    ),
    devices: await count(
      `SELECT COUNT(DISTINCT device_id) AS n FROM store_devices WHERE store_id IN (${outlets}) AND status = 'active'`,
    ),
  };
}

/** The server knows the whole organisation; a device only the outlets that were opened on it. */
export async function loadOverviewCounts(
  outlets: readonly Pick<HubOutlet, 'id' | 'offlineAvailable'>[],
  merchantId: string | null,
): Promise<OverviewCounts | null> {
  const storeIds = outlets.map(({ id }) => id);
  if (storeIds.length === 0) return null;
  if (merchantId && (await isOnline())) {
    try {
      const { products, people, devices } = await getMerchantOverview(merchantId);
      return overviewCountsFromQuery({ storeIds, products, users: people, devices });
    } catch (error) {
      console.warn('[MerchantHome] The server has no overview', error);
    }
  }
  // The local tables can answer just for outlets available offline, so with 2 of 5 available the
  // counts cover those 2.
  const here = outlets.flatMap(({ id, offlineAvailable }) => (offlineAvailable ? id : []));
  return here.length > 0 ? overviewCountsFromQuery({ storeIds: here, ...(await countHere(here)) }) : null;
}
