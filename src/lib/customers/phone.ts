import { findCountryByCode, findCountryByDialCode, normalizeToE164 } from '@/lib/countries/country-dial-codes';

// A number is typed in many ways. It is stored in one, and compared by a key made from that.

type Text = string | null | undefined;

/** A person and a business may share a number; two of one kind may not. */
export type PhoneKind = 'person' | 'business';

export const phoneKindOf = (partyType: unknown): PhoneKind => (partyType === 'business' ? 'business' : 'person');

export const DUPLICATE_PHONE_MESSAGE = 'A customer with this phone number already exists.';

const GHANA_CODE = '233';
const GHANA_DIGITS = 9;

/** Islands that share the code 1, where a local number is written without its area code. */
const CODES_WITH_AREA = new Map([
  ['DO', '1809'],
  ['JM', '1876'],
  ['TT', '1868'],
  ['BB', '1246'],
]);

export const normalizeDefaultCountry = (country?: Text): string => country?.trim().toUpperCase() || 'GH';

const callingCodeOf = (country: string): string =>
  CODES_WITH_AREA.get(country) ?? findCountryByCode(country)?.dialCode.slice(1) ?? GHANA_CODE;

/** "+", the calling code and the national number; empty for no number. */
export function formatPhoneForStorage(phone: Text, country?: Text): string {
  const typed = phone?.trim() ?? '';
  const digits = typed.replace(/\D/g, '').replace(/^00(?=\d)/, '');
  if (!digits) return '';
  if (typed.startsWith('+')) return `+${digits}`;

  const home = normalizeDefaultCountry(country);
  const code = callingCodeOf(home);
  if (digits.startsWith('0')) return normalizeToE164(code, digits, home);
  if (home === 'GH' && digits.length === GHANA_DIGITS) return `+${code}${digits}`;
  const isInternational = digits.length >= 11 || (digits.startsWith(code) && digits.length > code.length);
  return isInternational ? `+${digits}` : `+${code}${digits}`;
}

/** Customers abroad were once stored under Ghana's code. Ten digits behind it are none of Ghana's: they are home's. */
export const reachablePhone = (phone: Text, country: Text): string =>
  formatPhoneForStorage(phone, country).replace(
    /^\+233(?=[1-9]\d{9}$)/,
    `+${callingCodeOf(normalizeDefaultCountry(country))}`,
  );

/** Zeros behind the country code don't count: people often leave one standing, or take away one that belongs there. */
export function customerPhoneKey(phone: Text, country?: Text): string | null {
  const stored = reachablePhone(phone, country);
  if (!stored) return null;
  if (stored.startsWith(`+${GHANA_CODE}`)) return `GH:${stored.slice(1).slice(-GHANA_DIGITS)}`;
  const code = findCountryByDialCode(stored)?.dialCode ?? '+';
  return code + stored.slice(code.length).replace(/^0+/, '');
}

/** Under which keys a profile may be kept: those of older versions have the zero that belongs to the number. */
export function profileKeysOf(key: string): [string, string] {
  const code = findCountryByDialCode(key)?.dialCode;
  return [code ? `${code}0${key.slice(code.length)}` : key, key];
}

export function customerPhonesMatch(a: Text, b: Text, country?: Text): boolean {
  const key = customerPhoneKey(a, country);
  return key !== null && key === customerPhoneKey(b, country);
}

/** A complete number, by which a merchant's outlets can know one person. */
export function isProfileGradePhone(phone: Text, country?: Text): boolean {
  const stored = reachablePhone(phone, country);
  return (stored.startsWith(`+${GHANA_CODE}`) ? /^\+233[1-9]\d{8}$/ : /^\+[1-9]\d{7,14}$/).test(stored);
}

/** The digits to look for in stored numbers, which have no leading zero. Null when the text has too few. */
export function phoneSearchDigits(text: string): string | null {
  const digits = text.replace(/\D/g, '');
  return (digits.length >= 3 && digits.replace(/^0+/, '')) || null;
}

/** The same where a name may be looked for as well: null unless the text is a number, as people say it. */
export const searchedPhoneDigits = (text: string): string | null =>
  /^[\d\s()+-]+$/.test(text) ? phoneSearchDigits(text) : null;

/** Tells whether a stored number is the one that is searched for. */
export function phoneSearch(text: string): (phone: Text) => boolean {
  const digits = searchedPhoneDigits(text.trim());
  return (phone) => digits !== null && (phone ?? '').replace(/\D/g, '').includes(digits);
}

/** A customer of the outlet who has a number already. */
export interface OutletPhoneLabel {
  id: string;
  name: string;
  kind: PhoneKind;
  credit_balance_cents: number | null;
  profile_id: string | null;
  isSwitchedOff: boolean;
}

export const formatOutletPhoneLabels = (labels: readonly Pick<OutletPhoneLabel, 'name' | 'kind'>[]): string =>
  labels
    .filter(({ name }) => name.trim())
    .map(({ name, kind }) => `${name.trim()} (${kind === 'business' ? 'business' : 'personal'})`)
    .join(' · ');
