import { type LocalDb, type ReadDb, withLocalDb } from '@/db';
import type { CustomerRow } from '@/db/schema/rows';
import { customerFacingMerchantName } from '@/lib/access/merchant-identity';
import { type CreditVerdict, evaluateBusinessCreditLimit } from '@/lib/customers/credit-limit';
import { customerPhoneKey, type PhoneKind, phoneKindOf, profileKeysOf } from '@/lib/customers/phone';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import type { LocalWrite } from '@/services/local-write';
import { readPhoneHolders } from './duplicates';

// A profile is what all outlets of a merchant know of one person or business, the credit limit among it.

export interface CustomerProfile {
  id: string;
  merchant_id: string;
  phone_key: string;
  kind: PhoneKind;
  display_name: string | null;
  deleted_at: string | null;
}

export const readProfileByPhoneKey = (db: ReadDb, storeId: string, phoneKey: string, kind: PhoneKind) =>
  db.getFirstAsync<CustomerProfile>(
    `SELECT p.id, p.merchant_id, p.phone_key, p.kind, p.display_name, p.deleted_at
     FROM stores s JOIN customer_profiles p ON p.merchant_id = s.merchant_id
     WHERE s.id = ? AND p.phone_key IN (?, ?) AND p.kind = ? AND COALESCE(p.deleted_at, '') = ''`,
    [storeId, ...profileKeysOf(phoneKey), kind],
  );

export async function isProfileAtOutlet(db: ReadDb, storeId: string, profileId: string): Promise<boolean> {
  const sql = 'SELECT 1 FROM customers WHERE profile_id = ? AND +store_id = ? AND deleted_at IS NULL';
  return (await db.getFirstAsync(sql, [profileId, storeId])) !== null;
}

type Contact = Pick<CustomerRow, 'store_id' | 'phone' | 'party_type'>;

/** The profile that the merchant keeps under this number, or a new one. */
export async function profileIdUnder(db: ReadDb, { store_id, phone, party_type }: Contact): Promise<string> {
  const key = customerPhoneKey(phone);
  const known = key && (await readProfileByPhoneKey(db, store_id ?? '', key, phoneKindOf(party_type)));
  return known ? known.id : newId();
}

interface Terms {
  business_type?: string | null;
  credit_limit_cents?: number | null;
  payment_terms_days?: number | null;
}

/** So that the limit holds before the first sync. The server's copy takes this one's place, and brings the phone key. */
export async function keepProfile(
  { db, touch }: LocalWrite,
  { profile_id, store_id, name, party_type }: Contact & Pick<CustomerRow, 'profile_id' | 'name'>,
  { business_type = null, credit_limit_cents = null, payment_terms_days = null }: Terms,
): Promise<void> {
  if (!profile_id) return;
  await db.runAsync(
    `INSERT INTO customer_profiles (id, merchant_id, kind, display_name, business_type, credit_limit_cents,
       payment_terms_days, created_at) VALUES (?, (SELECT merchant_id FROM stores WHERE id = ?), ?, ?, ?, ?, ?, ?)
     ON CONFLICT(id) DO UPDATE SET credit_limit_cents = COALESCE(excluded.credit_limit_cents, credit_limit_cents),
       payment_terms_days = COALESCE(excluded.payment_terms_days, payment_terms_days)`,
    [
      profile_id,
      store_id,
      phoneKindOf(party_type),
      name,
      business_type,
      credit_limit_cents,
      payment_terms_days,
      nowIso(),
    ],
  );
  touch(['customer_profiles']);
}

/** Somebody chose to leave them only on this device. */
export const isOnlyHere = ({ version }: Pick<CustomerRow, 'version'>) => version === 0;

/**
 * Whom somebody left only on this device goes to the server with all but their limit, as whoever serves them needn't be one
 * who may set it. By this version it outlasts the server's answer.
 */
export async function keepLimitOfLeftCustomer(
  db: LocalDb,
  customer: Pick<CustomerRow, 'version' | 'profile_id'>,
): Promise<void> {
  if (!isOnlyHere(customer)) return;
  const sql = 'UPDATE customer_profiles SET version = 0 WHERE id = ? AND version IS NULL';
  await db.runAsync(sql, [customer.profile_id]);
}

export interface PersonProfileLookup {
  phoneKey: string | null;
  merchantId: string | null;
  merchantName: string | null;
  sameOutletPhoneDuplicate: boolean;
  profiles: CustomerProfile[];
  /** Those of the profiles that a customer of this outlet carries already. */
  outletProfileIds: string[];
}

/** Whether another outlet of the merchant knows the person whose number is being typed. */
export function findPersonProfileForOutlet(storeId: string, phone: string): Promise<PersonProfileLookup> {
  return withLocalDb(async (db) => {
    const { key, holders } = await readPhoneHolders(db, storeId, phone);
    const nothing: PersonProfileLookup = {
      phoneKey: key,
      merchantId: null,
      merchantName: null,
      sameOutletPhoneDuplicate: holders.some((customer) => phoneKindOf(customer.party_type) === 'person'),
      profiles: [],
      outletProfileIds: [],
    };
    if (!key || nothing.sameOutletPhoneDuplicate) return nothing;
    const merchant = await readMerchantOf(db, storeId);
    if (!merchant?.id) return nothing;

    const profile = await readProfileByPhoneKey(db, storeId, key, 'person');
    return {
      ...nothing,
      merchantId: merchant.id,
      merchantName: customerFacingMerchantName(merchant),
      profiles: profile ? [profile] : [],
      outletProfileIds: profile && (await isProfileAtOutlet(db, storeId, profile.id)) ? [profile.id] : [],
    };
  });
}

const readMerchantOf = (db: ReadDb, storeId: string) =>
  db.getFirstAsync<Record<'id' | 'name' | 'legalName' | 'entityType' | 'storeName' | 'firstStoreName', string | null>>(
    `SELECT TRIM(s.merchant_id) AS id, m.name, m.legal_name AS legalName, m.entity_type AS entityType, s.name AS storeName,
       (SELECT name FROM stores WHERE merchant_id = s.merchant_id ORDER BY created_at, id LIMIT 1) AS firstStoreName
     FROM stores s LEFT JOIN merchants m ON m.id = s.merchant_id WHERE s.id = ?`,
    [storeId],
  );

/** Whether a sale may raise the customer's due by this much. A limit that can't be read stops no sale. */
export async function businessCreditVerdict(
  customerId: string,
  storeId: string,
  deltaCents: number,
): Promise<CreditVerdict> {
  try {
    const account = await withLocalDb((db) =>
      db.getFirstAsync<Record<'balanceCents' | 'limitCents' | 'storeDefaultCents' | 'block', number | null>>(
        `SELECT c.credit_balance_cents AS balanceCents, p.credit_limit_cents AS limitCents,
           s.default_credit_limit_cents AS storeDefaultCents, s.block_business_credit_limit AS block
         FROM customers c LEFT JOIN customer_profiles p ON p.id = c.profile_id LEFT JOIN store_settings s ON s.store_id = ?
         WHERE c.id = ? AND c.is_default IS NOT 1`,
        [storeId, customerId],
      ),
    );
    return evaluateBusinessCreditLimit({ ...account, isNamed: account !== null, deltaCents });
  } catch (error) {
    console.warn('[CustomerService] The credit limit could not be read', error);
    return { action: 'allow' };
  }
}
