import { customerPhoneKey } from '../../../src/lib/customers/phone';
import type { Store } from '../../data/store';

/** How an outlet's devices tell customers' numbers apart: a number without its code is one of the outlet's country. */
export function phoneKeysOf(store: Store, storeId: string): (phone: unknown) => string | null {
  const country = String(store.get('stores', storeId)?.country_code ?? '');
  return (phone) => (typeof phone === 'string' ? customerPhoneKey(phone, country) : null);
}

const lastDigits = (phone: unknown) => (typeof phone === 'string' ? phone.replace(/\D/g, '').slice(-6) : '');
/** A piece of a number, or a placeholder, makes nobody the same person. */
const LEAST_DIGITS = 9;

/** To look for a number among many. */
export function isPhoneLike(phone: unknown, store: Store, storeId: string): (other: unknown) => boolean {
  const keyOf = phoneKeysOf(store, storeId);
  const [key, last] = [keyOf(phone), lastDigits(phone)];
  if (!key || key.replace(/\D/g, '').length < LEAST_DIGITS) return () => false;
  return (other) => lastDigits(other) === last && keyOf(other) === key;
}
