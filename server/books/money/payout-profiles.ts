import { NO_PAYOUT_NUMBER } from '../../../src/lib/organisation/payout-number';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';

/** How long the stand-in takes to look at a new payout number. */
const CHECKED_AFTER_MS = 30_000;
const UNREGISTERED = '9990';

/** Where an outlet's money goes. A new number is looked at a moment later, when somebody asks. */
export function payoutProfileOf(store: Store, storeId: string): Row | undefined {
  const profile = store.get('payout_profiles', storeId);
  if (profile?.verification_status !== 'pending') return profile;
  if (store.now().getTime() - Date.parse(String(profile.updated_at)) < CHECKED_AFTER_MS) return profile;
  const verification_status = String(profile.account_number).endsWith(UNREGISTERED) ? 'rejected' : 'verified';
  return store.change({}, (write) => write.put('payout_profiles', { store_id: storeId, verification_status }));
}

export const maskedNumber = ({ account_number: number }: Row): string => `•••• ${String(number).slice(-4)}`;

/** Stands for number, name and network as they are now. It gives away nothing of the number. */
export const payoutTokenOf = (profile: Row | undefined): string =>
  profile ? String(profile.snapshot_token ?? 'first') : NO_PAYOUT_NUMBER;

/** Another number, name or network is another profile. */
export const profileIdOf = ({ store_id, version }: Row): string => `${store_id}:${version}`;

export interface PayoutGate {
  ok: boolean;
  code: string | null;
}

const refusedFor = (code: string): PayoutGate => ({ ok: false, code });

/** Whether an outlet can be paid out at all. */
export function payoutGateOf(store: Store, storeId: string): PayoutGate {
  const profile = payoutProfileOf(store, storeId);
  if (profile?.verification_status === 'held') return refusedFor('payout_hold');
  if (profile?.verification_status !== 'verified') return refusedFor('payout_profile');
  const merchant = store.get('merchants', String(store.get('stores', storeId)?.merchant_id));
  return merchant?.kyc_status === 'approved' ? { ok: true, code: null } : refusedFor('merchant_kyc_required');
}
