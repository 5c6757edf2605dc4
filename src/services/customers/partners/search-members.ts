import { type ReadDb, withLocalDb } from '@/db';
import { customerPhoneKey, profileKeysOf, searchedPhoneDigits } from '@/lib/customers/phone';
import { DEFAULT_CUSTOMER_NAME } from '@/lib/customers/walk-in';
import { accentedGlobSql, fold, foldedGlob } from '@/lib/values/fold';

/** A customer of the outlet who may become a member. */
export interface MemberCandidate {
  id: string;
  display_name: string;
  phone: string | null;
  local_customer_id: string;
  profile_id: string | null;
}

interface FoundCustomer {
  id: string;
  name: string | null;
  phone: string | null;
  profile_id: string | null;
}

const SHORTEST_QUERY = 2;
const MOST_HITS = 20;

export const escapeLike = (text: string): string => text.replace(/[\\%_]/g, '\\$&');

const findCustomers = (db: ReadDb, storeId: string, wanted: string, phoneKey: string | null) => {
  const digits = searchedPhoneDigits(wanted);
  const patterns = [`%${escapeLike(fold(wanted))}%`, digits && `%${digits}%`, `*${foldedGlob(wanted)}*`];
  return db.getAllAsync<FoundCustomer>(
    `SELECT c.id, c.name, c.phone, c.profile_id
     FROM customers c ${phoneKey === null ? '' : 'LEFT JOIN customer_profiles p ON p.id = c.profile_id AND p.deleted_at IS NULL'}
     WHERE c.store_id = ?1 AND c.deleted_at IS NULL AND COALESCE(c.is_active, 1) = 1 AND COALESCE(c.is_default, 0) = 0
       AND LOWER(c.name) != ?2
       AND (c.name LIKE ?3 ESCAPE '\\' OR COALESCE(c.phone, '') LIKE ?3 ESCAPE '\\' OR c.phone LIKE ?4
         OR ${accentedGlobSql('c.name')} ${phoneKey === null ? '' : 'OR p.phone_key IN (?, ?)'})
     ORDER BY c.name COLLATE NOCASE, c.phone COLLATE NOCASE LIMIT ${MOST_HITS}`,
    [storeId, DEFAULT_CUSTOMER_NAME.toLowerCase(), ...patterns, ...(phoneKey === null ? [] : profileKeysOf(phoneKey))],
  );
};

/** By name or number, from this device alone. A number is found however it is typed. */
export async function searchMerchantProfilesForPartner(storeId: string, query: string): Promise<MemberCandidate[]> {
  const wanted = query.trim();
  if (wanted.length < SHORTEST_QUERY || !storeId) return [];
  const found = await withLocalDb(async (db) => {
    const outlet = await db.getFirstAsync<{ country_code: string | null }>(
      'SELECT country_code FROM stores WHERE id = ?',
      [storeId],
    );
    const phoneKey = customerPhoneKey(wanted, outlet?.country_code || 'GH');
    return findCustomers(db, storeId, wanted, phoneKey).catch(() => findCustomers(db, storeId, wanted, null));
  });
  return found.map(({ id, name, phone, profile_id }) => ({
    id,
    display_name: name ?? '',
    phone: phone || null,
    local_customer_id: id,
    profile_id: profile_id || null,
  }));
}
