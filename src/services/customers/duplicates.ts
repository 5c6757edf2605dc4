import { type ReadDb, withLocalDb } from '@/db';
import type { CustomerRow } from '@/db/schema/rows';
import { saysNothing } from '@/lib/api/api-error';
import { isSlowServer, withinServerWait } from '@/lib/async/server-or-device';
import {
  customerPhoneKey,
  DUPLICATE_PHONE_MESSAGE,
  type OutletPhoneLabel,
  type PhoneKind,
  phoneKindOf,
  profileKeysOf,
} from '@/lib/customers/phone';
import { ApiError, apiClient } from '@/services/api';
import { readStoreCountryCode } from './read';

type Text = string | null | undefined;
type PhoneHolder = Pick<
  CustomerRow,
  'id' | 'name' | 'phone' | 'party_type' | 'credit_balance_cents' | 'profile_id' | 'is_active'
>;

/**
 * The outlet's customers who have this number, those who are switched off only where they are asked for. A stored number may be written in any way, so SQL only keeps those
 * in which the last four digits occur, and the key decides among these few.
 */
export async function readPhoneHolders(db: ReadDb, storeId: string, phone: Text, { switchedOff = false } = {}) {
  const country = await readStoreCountryCode(db, storeId);
  const key = customerPhoneKey(phone, country);
  if (!key) return { key, holders: [] };
  const candidates = await db.getAllAsync<PhoneHolder>(
    `SELECT id, name, phone, party_type, credit_balance_cents, profile_id, is_active FROM customers
     WHERE store_id = ? AND (is_active = 1 OR ?) AND deleted_at IS NULL AND (phone LIKE ? OR LENGTH(phone) BETWEEN 1 AND 6)`,
    [storeId, Number(switchedOff), `%${[...key.replace(/\D/g, '').slice(-4)].join('%')}%`],
  );
  return { key, holders: candidates.filter((customer) => customerPhoneKey(customer.phone, country) === key) };
}

async function isPhoneTaken(db: ReadDb, storeId: string, phone: Text, excludeId: Text, kind: PhoneKind) {
  const { holders } = await readPhoneHolders(db, storeId, phone);
  return holders.some((customer) => customer.id !== excludeId && phoneKindOf(customer.party_type) === kind);
}

export const checkDuplicatePhone = (storeId: string, phone: Text, excludeId?: Text, kind: PhoneKind = 'person') =>
  withLocalDb((db) => isPhoneTaken(db, storeId, phone, excludeId, kind));

interface Contact {
  name?: Text;
  phone?: Text;
  email?: Text;
  party_type?: Text;
}

const SHARED_NAMES = ['walk-in customer', 'unknown customer'];

/** Why the outlet can't have this customer a second time; null when it has none like them. */
export async function findDuplicateCustomer(
  db: ReadDb,
  storeId: string,
  { name, phone, email, party_type }: Contact,
  excludeId?: Text,
): Promise<string | null> {
  const hasOther = async (condition: string, value: string) =>
    null !==
    (await db.getFirstAsync(
      `SELECT 1 FROM customers WHERE store_id = ? AND is_active = 1 AND id IS NOT ? AND ${condition}`,
      [storeId, excludeId ?? null, value],
    ));

  if (phone && (await isPhoneTaken(db, storeId, phone, excludeId, phoneKindOf(party_type)))) {
    return DUPLICATE_PHONE_MESSAGE;
  }
  if (email && (await hasOther('email = ? COLLATE NOCASE', email))) {
    return 'A customer with this email address already exists.';
  }
  if (phone || email || !name || SHARED_NAMES.includes(name.toLowerCase())) return null;
  const isNamesake = await hasOther(
    "name = ? COLLATE NOCASE AND COALESCE(phone, '') || COALESCE(email, '') = ''",
    name,
  );
  return isNamesake ? 'A customer with this exact name and no contact info already exists.' : null;
}

export const checkDuplicateCustomer = (storeId: string, customer: Contact, excludeId?: Text) =>
  withLocalDb((db) => findDuplicateCustomer(db, storeId, customer, excludeId));

export const saysAlreadyExists = (error: unknown): boolean =>
  error instanceof Error && /already exists/i.test(error.message);

/** Another till may have added the number since this one last synced. */
export async function assertPhoneUniqueOnline(
  storeId: string,
  phone: string,
  excludeId?: Text,
  kind: PhoneKind = 'person',
): Promise<void> {
  if (!phone.trim()) return;
  try {
    const asked = { store_id: storeId, phone, exclude_customer_id: excludeId ?? undefined, kind, party_type: kind };
    // Somebody stands at the till. A server that is silent for so long is none, and this device's own check decides.
    await withinServerWait(apiClient.post('/sync/customers/check-phone', asked));
  } catch (error) {
    if (error instanceof ApiError && error.statusCode === 409) throw new Error(DUPLICATE_PHONE_MESSAGE);
    if (saysAlreadyExists(error)) throw error;
    if (isSlowServer(error) || saysNothing(error)) return;
    throw new Error('Unable to verify phone uniqueness online. Please try again.', { cause: error });
  }
}

/** Whom the outlet knows by this number: its holders, and the businesses that such a person owns. */
export function findOutletPhoneLabels(storeId: string, phone: Text): Promise<OutletPhoneLabel[]> {
  return withLocalDb(async (db) => {
    const { key, holders } = await readPhoneHolders(db, storeId, phone, { switchedOff: true });
    const owned = key ? await readOwnedBusinesses(db, storeId, key).catch(() => []) : [];
    return [...holders, ...owned.filter(({ id }) => !holders.some((holder) => holder.id === id))].map((customer) => ({
      id: customer.id,
      name: customer.name ?? '',
      kind: phoneKindOf(customer.party_type),
      credit_balance_cents: customer.credit_balance_cents,
      profile_id: customer.profile_id,
      isSwitchedOff: customer.is_active === 0,
    }));
  });
}

const readOwnedBusinesses = (db: ReadDb, storeId: string, key: string) =>
  db.getAllAsync<PhoneHolder>(
    `SELECT DISTINCT c.id, c.name, NULL AS phone, 'business' AS party_type, c.credit_balance_cents, NULL AS profile_id,
       c.is_active
     FROM customer_profile_contacts contact
     CROSS JOIN customer_profiles person ON person.id = contact.person_profile_id
     CROSS JOIN customer_profiles business ON business.id = contact.business_profile_id
     CROSS JOIN customers c ON c.profile_id = business.id AND +c.store_id = ?1 AND c.deleted_at IS NULL
     WHERE contact.role = 'owner' AND COALESCE(contact.deleted_at, '') = '' 
       AND (person.phone_key IN (?2, ?3) OR business.phone_key IN (?2, ?3))`,
    [storeId, ...profileKeysOf(key)],
  );
