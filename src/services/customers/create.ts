/*
 * Adds a customer on the device and queues the same record for upload within one local write. The
 * checks go from early to binding: name and offline policy, then the server's word on the phone
 * number while online, then the duplicate checks inside the write. The row gets its id before that
 * write begins, so the label, the insert, the profile and the queue entry all name the same
 * customer.
 */
import { withLocalDb } from '@/db';
import { insertOneRow } from '@/db/one-row';
import type { CustomerRow } from '@/db/schema/rows';
import { type CreateCustomerInput, contactsOf, organisationOf, pinOf } from '@/lib/customers/customer';
import { DUPLICATE_PHONE_MESSAGE, formatPhoneForStorage, phoneKindOf } from '@/lib/customers/phone';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { isOnline } from '@/lib/network';
import { trimmedText } from '@/lib/values/words';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { writeLocally } from '@/services/local-write';
import { assertPhoneUniqueOnline, findDuplicateCustomer } from './duplicates';
import { isProfileAtOutlet, keepProfile, profileIdUnder } from './profiles';
import { type Customer, readCustomer, storeCountryCode } from './read';

export async function createCustomer(input: CreateCustomerInput): Promise<Customer> {
  if (!input.name.trim()) throw new Error('Customer name is required');
  await assertCanMutateOffline();

  const { store_id: storeId } = input;
  // An empty formatted number becomes null, which also skips the server check below.
  const phone = formatPhoneForStorage(input.phone, await storeCountryCode(storeId)) || null;
  // The kind 'business' wins over any party_type that came along; otherwise a missing party_type
  // means a person.
  const partyType = input.kind === 'business' ? 'business' : (input.party_type ?? 'person');
  const row = newCustomerRow({ ...input, phone }, partyType, await profileIdFor(input, partyType, phone));
  // Asked before the transaction, so that the local write doesn't wait for the network. Offline,
  // only the local checks decide.
  if (phone && (await isOnline())) await assertPhoneUniqueOnline(storeId, phone, null, phoneKindOf(partyType));

  const change = { reason: 'customer-created', tables: ['customers'], label: `createCustomer:${row.id}` };
  return writeLocally(change, async (write) => {
    // Inside the transaction, so that a second tap finds the customer of the first.
    const duplicate = await findDuplicateCustomer(write.db, storeId, row);
    if (duplicate) throw new Error(duplicate);
    // The chosen profile may already belong to a customer of this outlet, which the user is told
    // as a duplicate number.
    if (row.profile_id && (await isProfileAtOutlet(write.db, storeId, row.profile_id))) {
      throw new Error(DUPLICATE_PHONE_MESSAGE);
    }
    await insertOneRow(write.db, 'customers', row);
    await keepProfile(write, row, input);

    // These fields belong to the profile, not to the customer row, so the upload has to carry them
    // separately.
    const { credit_limit_cents, payment_terms_days, business_type, owner_profile_id, owner_name } = input;
    const forProfile = { credit_limit_cents, payment_terms_days, business_type, owner_profile_id, owner_name };
    const payload = { ...row, kind: phoneKindOf(partyType), ...forProfile };
    await write.enqueue({ entityType: 'customers', entityId: row.id, operation: 'create', payload });
    return (await readCustomer(write.db, row.id)) ?? row;
  });
}

/**
 * Balances and counters start at zero and the version at 1. Both timestamps come from one reading
 * of the clock, so a new row has equal created_at and updated_at.
 */
export function newCustomerRow(input: CreateCustomerInput, partyType = 'person', profileId?: string | null) {
  const now = nowIso();
  return {
    id: newId(),
    store_id: input.store_id,
    ...contactsOf(input),
    name: input.name,
    ...organisationOf(partyType, input),
    ...pinOf(input),
    profile_id: profileId ?? null,
    created_by: input.created_by ?? null,
    primary_owner_id: input.primary_owner_id ?? null,
    credit_balance_cents: 0,
    total_purchases_cents: 0,
    total_visits: 0,
    last_purchase_at: null,
    is_default: input.is_default ? 1 : 0,
    is_active: 1,
    is_demo: 0,
    version: 1,
    created_at: now,
    updated_at: now,
    deleted_at: null,
  } satisfies CustomerRow;
}

/** A business always has a profile, and so has a person with a limit of their own. */
async function profileIdFor(input: CreateCustomerInput, partyType: string, phone: string | null) {
  if (partyType === 'institution') return null;
  const chosen = trimmedText(input.profile_id);
  // A limit of 0 is still a limit: only null and undefined count as none, so a person with 0 gets
  // a profile id.
  if (chosen || (partyType !== 'business' && input.credit_limit_cents == null)) return chosen;
  return withLocalDb((db) => profileIdUnder(db, { store_id: input.store_id, phone, party_type: partyType }));
}
