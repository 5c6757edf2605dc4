import { phonesMatch } from '../../src/lib/countries/phone';
import { badRequest } from '../http/errors';
import { type Input, requiredName } from '../http/input';

/** Phone numbers are typed in many forms: tries to sign in are counted by their last nine digits. */
export function phoneKey(phone: unknown): string {
  return typeof phone === 'string' ? phone.replace(/\D/g, '').slice(-9) : '';
}

const PHONE = /^\+?[\d\s().-]{7,30}$/;

/** A number that somebody wants to prove is theirs. */
export function requiredPhone(input: Input, key: string): string {
  const phone = requiredName(input, key);
  if (PHONE.test(phone) && phoneKey(phone).length >= 7) return phone;
  throw badRequest('This is no phone number.', { errors: { [key]: 'a phone number' } });
}

export const samePhone = (a: unknown, b: unknown) =>
  typeof a === 'string' && typeof b === 'string' && phoneKey(b).length >= 7 && phonesMatch(a, b);
