import type { MemberRow, PasscodeRow } from '../data/rows';
import type { Store } from '../data/store';
import { hiredBy } from './organisation-members';

// A passcode opens every outlet of its owner, and anybody can put a phone number on their team. So a merchant sets it
// only for an account that it made. Its devices get what checks it, for signing in offline, once that person has entered.

/** For an account that comes onto a team and wasn't made for it. */
export function isStrangerTo(store: Store, storeId: string, userId: string): boolean {
  const merchantOf = (id: string) => store.get('stores', id)?.merchant_id;
  const isKnown = (row: MemberRow) =>
    row.user_id === userId && !row.passcode_withheld && merchantOf(row.store_id) === merchantOf(storeId);
  if (store.all('store_members').some(isKnown)) return false;
  const hired = hiredBy(store, merchantOf(storeId), userId);
  return !hired?.is_own_account;
}

export function passcodeFor(store: Store, member: MemberRow): PasscodeRow | null {
  const isWithheld =
    member.passcode_withheld && !member.has_entered && isStrangerTo(store, member.store_id, member.user_id);
  return isWithheld ? null : (store.get('user_passcodes', member.user_id) ?? null);
}

/** The person has entered the outlet. */
export function shareOwnPasscode(store: Store, member: MemberRow): void {
  if (!member.passcode_withheld || member.has_entered) return;
  store.change({}, (write) => write.put('store_members', { id: member.id, has_entered: true }));
}
