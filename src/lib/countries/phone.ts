import {
  COUNTRY_DIAL_CODES,
  type DialCountry,
  findCountryByCode,
  findCountryByDialCode,
  internationalDigits,
  isDialCode,
  normalizeToE164,
  stripCountryCode,
} from './country-dial-codes';

export { normalizeToE164 } from './country-dial-codes';

/** What a phone input edits. */
export interface PhoneValue {
  countryCode: string;
  /** With its plus sign. */
  dialCode: string;
  nationalNumber: string;
}

const FALLBACK_COUNTRY = 'GH';
/** Only in these countries does the device's region choose the default. */
const HOME_REGIONS = new Set([
  'GH',
  'NG',
  'CI',
  'TG',
  'BF',
  'SN',
  'ML',
  'BJ',
  'NE',
  'SL',
  'LR',
  'GN',
  'GM',
  'GW',
  'MR',
  'CV',
]);
function deviceRegions(): string[] {
  const locales = globalThis.navigator?.languages ?? [Intl.DateTimeFormat().resolvedOptions().locale];
  return locales.flatMap((locale) => /[-_]([A-Za-z]{2})\b/.exec(locale)?.[1]?.toUpperCase() ?? []);
}

function defaultCountry(): Pick<DialCountry, 'countryCode' | 'dialCode'> {
  const home = deviceRegions().find((region) => HOME_REGIONS.has(region) && findCountryByCode(region));
  return (
    findCountryByCode(home ?? FALLBACK_COUNTRY) ?? COUNTRY_DIAL_CODES[0] ?? { countryCode: 'GH', dialCode: '+233' }
  );
}

export function getDefaultPhoneValue(): PhoneValue {
  const { countryCode, dialCode } = defaultCountry();
  return { countryCode, dialCode, nationalNumber: '' };
}

/** For a number that is to be typed in an outlet: under another country's code it would be somebody else's. */
export function emptyPhoneIn(countryCode: string | null | undefined): PhoneValue {
  const country = findCountryByCode(countryCode || FALLBACK_COUNTRY);
  if (!country) return getDefaultPhoneValue();
  return { countryCode: country.countryCode, dialCode: country.dialCode, nationalNumber: '' };
}

const EXAMPLES = new Map([
  ['GH', '024 123 4567'],
  ['NG', '0803 123 4567'],
  ['CI', '07 08 12 34 56'],
  ['BJ', '01 90 12 34 56'],
  ['TG', '90 12 34 56'],
  ['BF', '70 12 34 56'],
  ['SN', '77 123 45 67'],
  ['KE', '0712 345 678'],
]);

/** How people of a country write a number; nothing where nobody has said. */
export const phoneExample = (countryCode: string | null | undefined): string | undefined =>
  EXAMPLES.get(countryCode || FALLBACK_COUNTRY);

export function toE164({ dialCode, nationalNumber, countryCode }: PhoneValue): string {
  return normalizeToE164(dialCode, nationalNumber, countryCode);
}

/** A plus sign and 7 to 15 digits, the first of them no 0. */
export const isE164 = (text: string): boolean => /^\+[1-9]\d{6,14}$/.test(text);

/** Of a person: landlines may be shorter. Where there is no example, any number will do. */
export function hasMobileLength(phone: PhoneValue): boolean {
  const nationalNumber = phoneExample(phone.countryCode);
  return !nationalNumber || toE164(phone).length === toE164({ ...phone, nationalNumber }).length;
}

export function parseE164(stored: string | null | undefined): PhoneValue {
  const text = stored?.trim();
  if (!text) return getDefaultPhoneValue();
  const { countryCode, dialCode } = findCountryByDialCode(text) ?? defaultCountry();
  return { countryCode, dialCode, nationalNumber: stripCountryCode(text, dialCode) };
}

export function updatePhoneValue(value: PhoneValue, patch: Partial<PhoneValue>): PhoneValue {
  const next = { ...value, ...patch };
  if (next.countryCode && next.dialCode) return next;
  const { countryCode, dialCode } = defaultCountry();
  return { ...next, countryCode, dialCode };
}

export function formatPhoneForDisplay(value: PhoneValue | null | undefined): string {
  if (!value) return '';
  const groups = normalizePhoneDigits(value.nationalNumber).match(/\d{1,3}/g) ?? [];
  return [value.dialCode, ...groups].join(' ');
}

export function normalizePhoneDigits(text: string | null | undefined): string {
  return (text ?? '').replace(/\D/g, '');
}

/** Without its leading zero. With more digits it has its country code. */
const LONGEST_NATIONAL = 10;

const withoutZeros = (digits: string) => digits.replace(/^0+/, '');

/** The digits of an international number, without a zero behind the country code, or the code typed a second time. */
function dialledDigits(international: string): string {
  const code = findCountryByDialCode(international)?.dialCode.slice(1) ?? '';
  const national = (internationalDigits(international) ?? '').slice(code.length);
  return code + withoutZeros(stripCountryCode(withoutZeros(national), code));
}

/**
 * One person's number, written with or without its country code. How many digits follow the code differs from country to
 * country, so a number without one is held against all that follows it.
 */
export function phonesMatch(a: string | null | undefined, b: string | null | undefined): boolean {
  const [first, second] = [a, b].map((text) => {
    const typed = text?.trim() ?? '';
    if (internationalDigits(typed) !== null) return { whole: dialledDigits(typed) };
    const digits = normalizePhoneDigits(typed);
    const national = withoutZeros(digits);
    // Some type a 0 before the country code.
    const isNational = digits.startsWith('0') && national.length <= LONGEST_NATIONAL;
    return { national, whole: isNational ? '' : dialledDigits(`+${national}`) };
  });
  if (!first || !second) return false;
  const isPartOf = (national: string | undefined, whole: string | undefined) =>
    Boolean(national && whole?.endsWith(national) && isDialCode(whole.slice(0, -national.length)));
  return (
    Boolean(first.whole && first.whole === second.whole) ||
    Boolean(first.national && first.national === second.national) ||
    isPartOf(first.national, second.whole) ||
    isPartOf(second.national, first.whole)
  );
}

/** The value after a person typed or pasted into the input, with or without a country code in front. */
export function phoneValueFromTypedText(current: PhoneValue, typed: string): PhoneValue {
  const international = internationalDigits(typed);
  if (international === null) {
    return updatePhoneValue(current, { nationalNumber: stripCountryCode(typed, current.dialCode) });
  }
  const country = findCountryByDialCode(typed);
  if (!country) return updatePhoneValue(current, { nationalNumber: international });
  const nationalNumber = international.slice(country.dialCode.length - 1);
  // A shared dial code keeps the country that was chosen.
  if (normalizePhoneDigits(current.dialCode) === country.dialCode.slice(1)) {
    return updatePhoneValue(current, { nationalNumber });
  }
  return { countryCode: country.countryCode, dialCode: country.dialCode, nationalNumber };
}

/** A stored number, which may lack its plus sign, as a device keeps people's own: then only the country says which it is. */
export const phoneIn = (countryCode: string | null | undefined, stored: string | null | undefined): PhoneValue =>
  countryCode ? phoneValueFromTypedText(emptyPhoneIn(countryCode), stored ?? '') : parseE164(stored);
