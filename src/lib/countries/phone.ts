import {
  COUNTRY_DIAL_CODES,
  type DialCountry,
  findCountryByCode,
  findCountryByDialCode,
  internationalDigits,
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
/** Two numbers that end alike this far are the same person's, with or without country code or trunk zero. */
const SIGNIFICANT_DIGITS = 9;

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

export function toE164({ dialCode, nationalNumber, countryCode }: PhoneValue): string {
  return normalizeToE164(dialCode, nationalNumber, countryCode);
}

/** A plus sign and 7 to 15 digits, the first of them no 0. */
export const isE164 = (text: string): boolean => /^\+[1-9]\d{6,14}$/.test(text);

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

export function phonesMatch(a: string | null | undefined, b: string | null | undefined): boolean {
  const [first, second] = [normalizePhoneDigits(a), normalizePhoneDigits(b)];
  if (!first || !second) return false;
  return first === second || first.slice(-SIGNIFICANT_DIGITS) === second.slice(-SIGNIFICANT_DIGITS);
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
