import { badRequest } from '../http/errors';
import { type Input, requiredName } from '../http/input';

/** Phone numbers are typed in many forms; their last nine digits tell people apart. */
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

export const samePhone = (a: unknown, b: unknown) => phoneKey(a).length === 9 && phoneKey(a) === phoneKey(b);
