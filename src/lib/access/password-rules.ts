/** What is known of the person who chooses a password: it must not be one of these. */
export interface PasswordIdentity {
  firstName?: string;
  lastName?: string;
  phone?: string;
}

export interface PasswordCheck {
  ok: boolean;
  code?: 'too_short' | 'too_long' | 'common' | 'matches_name' | 'matches_phone';
  /** To be shown to the person; empty when the password is fine. */
  message: string;
}

/**
 * Both limits are in UTF-8 bytes, so text beyond ASCII reaches them with fewer characters than the
 * messages say.
 */
const MIN_BYTES = 7;
const MAX_BYTES = 72;

/** All of them long enough to pass the length rule, which refuses the shorter favourites by itself. */
const COMMON_PASSWORDS = new Set([
  'password',
  'password1',
  'password12',
  'password123',
  'passw0rd',
  'p4ssword',
  'qwertyuiop',
  'qwerty1',
  'qwerty123',
  '1234567',
  '12345678',
  '123456789',
  '1234567890',
  'abcdefg',
  'abc1234',
  'abc12345',
  'iloveyou',
  'welcome1',
  'letmein1',
  'football',
  'baseball',
  'sunshine',
  'princess',
  'admin123',
]);

const refuse = (code: PasswordCheck['code'], message: string): PasswordCheck => ({ ok: false, code, message });

const squash = (text: string | undefined) => (text ?? '').toLowerCase().replace(/\s/g, '');

/**
 * Compares the whole password, without blanks or case, with the first name, the last name and the
 * two joined in that order. A name with anything added, or last name first, passes.
 */
function matchesName(password: string, { firstName, lastName }: PasswordIdentity): boolean {
  const first = squash(firstName);
  const last = squash(lastName);
  const names = [first, last, first && last ? first + last : ''];
  return names.some((name) => name !== '' && name === squash(password));
}

function matchesPhone(password: string, { phone }: PasswordIdentity): boolean {
  const digits = (phone ?? '').replace(/\D/g, '');
  if (!digits) return false;
  const local = digits.slice(-9);
  // For +233 24 123 4567 these are 233241234567, the same with a plus, 241234567 and 0241234567. A
  // phone of zeros alone leaves an empty last form; unless it is filtered out, a password of seven
  // hyphens would match it.
  const forms = [digits, `+${digits}`, local, `0${local}`, digits.replace(/^0+/, '')].filter(Boolean);
  return forms.includes(password.toLowerCase().replace(/[\s\-().]/g, ''));
}

/**
 * The first rule that fails gives the code, so the order matters: a common password that is also
 * the person's name is reported as common. Anything but a string counts as too short.
 */
export function validatePassword(password: unknown, identity: PasswordIdentity = {}): PasswordCheck {
  if (typeof password !== 'string') return refuse('too_short', 'Use at least 7 characters.');
  const bytes = new TextEncoder().encode(password).length;
  if (bytes < MIN_BYTES) return refuse('too_short', 'Use at least 7 characters.');
  if (bytes > MAX_BYTES) return refuse('too_long', 'Use at most 72 characters.');
  if (COMMON_PASSWORDS.has(password.toLowerCase())) {
    return refuse('common', 'That password is too common. Choose another.');
  }
  if (matchesName(password, identity)) return refuse('matches_name', 'Do not use your name as your password.');
  if (matchesPhone(password, identity)) {
    return refuse('matches_phone', 'Do not use your phone number as your password.');
  }
  return { ok: true, message: '' };
}

/**
 * Wants one @ with a dot somewhere after it and no blanks inside. Blanks around the address are
 * ignored here but stay in the caller's text.
 */
export function isValidEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim().toLowerCase());
}
