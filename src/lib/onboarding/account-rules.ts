import { normalizePhoneDigits } from '@/lib/countries/phone';
import { fold } from '@/lib/values/fold';
import { randomBytes } from '@/platform/random';

/** Without the letters and digits that look like others. */
const PASSWORD_ALPHABET = 'abcdefghijkmnopqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const PASSWORD_LENGTH = 24;
/** Bytes from here on would favour the first characters. */
const FAIR_BYTES = 256 - (256 % PASSWORD_ALPHABET.length);

/** A name of another alphabet leaves no letter. */
export const generateUsername = (firstName: string, phone: string): string =>
  (fold(firstName)
    .replace(/[^a-z]/g, '')
    .slice(0, 12) || 'user') + normalizePhoneDigits(phone).slice(-3);

export function generatePassword(): string {
  let password = '';
  while (password.length < PASSWORD_LENGTH) {
    for (const byte of randomBytes(PASSWORD_LENGTH)) {
      if (byte < FAIR_BYTES) password += PASSWORD_ALPHABET[byte % PASSWORD_ALPHABET.length];
    }
  }
  return password.slice(0, PASSWORD_LENGTH);
}

/** Of the trimmed name; null when it will do. */
export function firstNameError(name: string): string | null {
  if (!name) return 'Please enter your first name';
  if (name.length < 2) return 'Name must be at least 2 characters';
  // Phone keyboards make the apostrophe a curly one.
  return /^[\p{L}\p{M}\s'’-]+$/u.test(name) ? null : 'Name can only contain letters, spaces, hyphens, and apostrophes';
}

/** Five of the last six digits are the same. */
export function looksLikeDemoNumber(nationalNumber: string): boolean {
  const last = [...normalizePhoneDigits(nationalNumber).slice(-6)];
  return last.length === 6 && last.some((digit) => last.filter((other) => other === digit).length >= 5);
}
