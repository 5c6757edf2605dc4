import { type ReadDb, withLocalDb } from '@/db';
import { isSalesRepJob } from '@/lib/access/job-roles';
import { isUnclaimedCustomer, ownerDisplayName } from '@/lib/customers/owner-book';
import { getStoreMembershipRole } from '@/services/access/permissions/membership-role';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { type Cover, CUSTOMER_BOOK_TABLES, canViewerOpenCustomer, listOpenCoversForCustomer } from './book';
import { loadCustomerPartnerGroup } from './partner-pricing';
import { type Customer, getCustomerById } from './read';

export const CUSTOMER_PAGE_TABLES = [...CUSTOMER_BOOK_TABLES, 'customer_profiles', 'partner_members', 'store_settings'];

interface ProfileFacts {
  limit: number | null;
  terms: number | null;
  businessType: string | null;
  ownerName: string | null;
}

export interface CustomerPage {
  customer: Customer;
  jobRole: string | null;
  /** A rep may only tidy a customer who is in nobody's book, and take them into their own. */
  mode: 'normal' | 'unclaimed_cleanup';
  covers: Cover[];
  profile: ProfileFacts | null;
  /** The credit limit of whoever has none of their own. */
  outletLimit: number | null;
  repName: string | null;
  partner: Awaited<ReturnType<typeof loadCustomerPartnerGroup>>;
  timeZone: string;
}

/** A deleted customer is still found while they owe, so that they can pay, and with `keepsDeleted` afterwards too. */
export async function loadCustomerPage(
  storeId: string,
  customerId: string,
  viewerUserId: string,
  { keepsDeleted = false } = {},
): Promise<CustomerPage | 'not-found' | 'denied'> {
  const customer = await getCustomerById(customerId);
  if (customer?.store_id !== storeId) return 'not-found';
  if (customer.deleted_at && !keepsDeleted && (customer.credit_balance_cents ?? 0) <= 0) return 'not-found';
  if (!(await canViewerOpenCustomer({ storeId, viewerUserId, customer, allowUnclaimed: true }))) return 'denied';

  const jobRole = await getStoreMembershipRole(storeId, viewerUserId);
  const covers = await listOpenCoversForCustomer(storeId, customerId);
  const isCovering = covers.some((cover) => cover.rep_user_id === viewerUserId);
  const isCleanup = isSalesRepJob(jobRole) && !isCovering && isUnclaimedCustomer(customer);
  const timeZone = await loadStoreTimezone(storeId);
  return withLocalDb(async (db) => ({
    customer,
    jobRole,
    mode: isCleanup ? 'unclaimed_cleanup' : 'normal',
    covers,
    timeZone,
    profile: customer.profile_id && !customer.is_default ? await readProfileFacts(db, customer.profile_id) : null,
    outletLimit: await readOutletLimit(db, storeId),
    repName: customer.primary_owner_id && (await readRepName(db, customer.primary_owner_id)),
    partner: await loadCustomerPartnerGroup(db, { storeId, customerId }).catch(() => null),
  }));
}

const readProfileFacts = (db: ReadDb, profileId: string) =>
  db.getFirstAsync<ProfileFacts>(
    `SELECT credit_limit_cents AS "limit", payment_terms_days AS terms, business_type AS businessType,
       (SELECT COALESCE(person.display_name, contact.contact_name) FROM customer_profile_contacts contact
        LEFT JOIN customer_profiles person ON person.id = contact.person_profile_id
        WHERE contact.business_profile_id = ?1 AND contact.role = 'owner' AND contact.deleted_at IS NULL) AS ownerName
     FROM customer_profiles WHERE id = ?1`,
    [profileId],
  );

async function readOutletLimit(db: ReadDb, storeId: string) {
  const policy = await db.getFirstAsync<{ cents: number | null }>(
    'SELECT default_credit_limit_cents AS cents FROM store_settings WHERE store_id = ?',
    [storeId],
  );
  return policy?.cents ?? null;
}

const readRepName = async (db: ReadDb, userId: string) =>
  ownerDisplayName(
    await db.getFirstAsync<Record<'first_name' | 'last_name' | 'username', string | null>>(
      'SELECT first_name, last_name, username FROM users WHERE id = ?',
      [userId],
    ),
  );
