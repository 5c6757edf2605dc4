import { isValidEmail } from '@/lib/access/password-rules';
import { normalizePhoneDigits } from '@/lib/countries/phone';
import type { PasswordLogin } from '@/services/access/auth/account-calls';

export interface AccountIdentity {
  email?: string;
  phone?: string;
}

/** Whose account it is: an address has an at sign, everything else is a number. */
export function accountIdentityOf(typed: string): AccountIdentity {
  const identifier = typed.trim();
  return identifier.includes('@') ? { email: identifier.toLowerCase() } : { phone: identifier };
}

/** What to send to the server, or what the person has to mend first. */
export function passwordLoginOf(form: {
  identifier: string;
  password: string;
  lockedPhone?: string;
}): PasswordLogin | { problem: string } {
  const { identifier, password, lockedPhone } = form;
  const identity = lockedPhone ? { phone: lockedPhone } : accountIdentityOf(identifier);
  if (identity.email !== undefined && !isValidEmail(identity.email)) return { problem: 'Enter a valid email address.' };
  if (identity.email === undefined && normalizePhoneDigits(identity.phone).length < 7) {
    return { problem: 'Enter the email or phone on your account.' };
  }
  return password ? { ...identity, password } : { problem: 'Enter your password.' };
}
