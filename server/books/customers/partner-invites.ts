/*
 * Tells whether an invite to a partner can still be used, and turns whoever takes it up into a
 * customer and a member. The person is matched by phone with the outlet's customers first, and
 * only a new membership raises the invite's `use_count`. `joinByInvite` checks neither status nor
 * places, so that is up to its callers.
 */
import { randomUUID } from 'node:crypto';
import { samePhone } from '../../auth/phone';
import type { Row, StoreRow } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { isActiveCustomer } from './customers';
import { addMember, personOfCustomer } from './partners';
import { profileOfPerson } from './profiles';

export const INVITES = 'partner_invites';
export const JOIN_REQUESTS = 'partner_join_requests';

export const waitingOf = (store: Store, invite: Row): Row[] =>
  store.having(JOIN_REQUESTS, 'invite_id', invite.id).filter(({ status }) => status === 'pending');

/**
 * The order decides what is reported: a disabled invite that has also expired is "disabled". An
 * invite expires at the very instant of `expires_at`, and one without that field never does.
 */
export function inviteStatus(invite: Row, now: Date): 'active' | 'disabled' | 'expired' | 'used_up' {
  if (invite.disabled_at) return 'disabled';
  if (invite.expires_at && Date.parse(String(invite.expires_at)) <= now.getTime()) return 'expired';
  // Requests that wait don't count here. With 8 of 10 uses made and 2 waiting, the status is still
  // "active", while `hasPlaceLeft` already says no.
  const isFull = typeof invite.max_uses === 'number' && Number(invite.use_count) >= invite.max_uses;
  return isFull ? 'used_up' : 'active';
}

/** Each request that waits holds a place: whoever asked within the limit can still be let in. */
export const hasPlaceLeft = (store: Store, invite: Row): boolean =>
  typeof invite.max_uses !== 'number' || Number(invite.use_count) + waitingOf(store, invite).length < invite.max_uses;

/**
 * Where several customers share the number, one that isn't a business comes first. The default
 * customer is never matched.
 */
export const customerWithPhone = (store: Store, storeId: string, phone: unknown): Row | undefined =>
  store
    .ofOutlet('customers', storeId)
    .filter((row) => isActiveCustomer(row) && !row.is_default && samePhone(row.phone, phone))
    .sort((a, b) => Number(a.party_type === 'business') - Number(b.party_type === 'business'))[0];

/** Makes somebody a member, and a customer of the outlet if they weren't one. Who belongs already uses up no place. */
export function joinByInvite(
  write: Writer,
  store: Store,
  { invite, partner, outlet }: { invite: Row; partner: Row; outlet: StoreRow },
  { name, phone }: { name: string; phone: string },
): { customer: Row; created: boolean } {
  const customer =
    customerWithPhone(store, outlet.id, phone) ??
    write.put('customers', {
      id: randomUUID(),
      store_id: outlet.id,
      name,
      phone,
      profile_id: profileOfPerson(write, store, outlet, { name, phone }).id,
      party_type: 'person',
      is_default: false,
      is_active: true,
      credit_balance_cents: 0,
      total_purchases_cents: 0,
      total_visits: 0,
    });
  const { created } = addMember(write, store, partner, personOfCustomer(customer, outlet.merchant_id));
  // The count is read afresh from the store, as the invite passed in may be older than the last
  // use.
  const before = store.get(INVITES, String(invite.id)) ?? invite;
  if (created) write.put(INVITES, { id: invite.id, use_count: Number(before.use_count ?? 0) + 1 });
  return { customer, created };
}
