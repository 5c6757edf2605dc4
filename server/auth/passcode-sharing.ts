import type { MemberRow, PasscodeRow } from '../data/rows';
import type { Store } from '../data/store';
import { roleInMerchant } from './access';

/** Told also where the passcode itself is kept back: what a device knows from before it opens nothing any more. */
export const passcodeVersionOf = (store: Store, { user_id: userId }: MemberRow): number | null =>
  store.get('user_passcodes', userId)?.version ?? null;

/**
 * What checks somebody's passcode, for the devices of an outlet where they work. Six digits are soon guessed by whoever
 * has it, and open every outlet of their owner: who leads another organisation signs in here with a connection, and who
 * was removed doesn't sign in here any more.
 */
export function passcodeFor(
  store: Store,
  { store_id: storeId, user_id: userId, status }: MemberRow,
): PasscodeRow | null {
  if (status === 'revoked') return null;
  const here = store.get('stores', storeId)?.merchant_id;
  const leadsAnother = store.all('merchants').some(({ id }) => id !== here && roleInMerchant(store, userId, id));
  return leadsAnother ? null : (store.get('user_passcodes', userId) ?? null);
}
