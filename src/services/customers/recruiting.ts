import { withLocalDb } from '@/db';
import { apiClient } from '@/services/api';

export interface RecruitingCounts {
  created: number;
  owned: number;
}

/** Whom a rep brought in, and who is in their book now. Whoever they only cover isn't. */
export async function countLocalRecruiting(query: {
  storeId: string;
  userId: string;
  fromIso?: string;
}): Promise<RecruitingCounts> {
  const { storeId, userId, fromIso = '' } = query;
  const row = await withLocalDb((db) =>
    db.getFirstAsync<RecruitingCounts>(
      `SELECT COUNT(CASE WHEN created_by = ?2 THEN 1 END) AS created, COUNT(CASE WHEN primary_owner_id = ?2 THEN 1 END) AS owned
       FROM customers WHERE store_id = ?1 AND deleted_at IS NULL AND (created_by = ?2 OR primary_owner_id = ?2)
         AND COALESCE(created_at, '') >= ?3`,
      [storeId, userId, fromIso],
    ),
  );
  return { created: row?.created ?? 0, owned: row?.owned ?? 0 };
}

/** The server's figures for a month, or for the days from `from` to `to`. */
export async function fetchCustomerRecruiting(
  storeId: string,
  period: { month?: string; from?: string; to?: string } = {},
): Promise<unknown> {
  const { month, from, to } = period;
  const asked = Object.entries({ month, from, to }).filter((entry): entry is [string, string] => Boolean(entry[1]));
  const query = asked.length > 0 ? `?${new URLSearchParams(asked)}` : '';
  const answer = await apiClient.get<{ data?: unknown }>(
    `/stores/${encodeURIComponent(storeId)}/customers/recruiting${query}`,
  );
  return answer?.data;
}
