import { knownCountryBox } from '@/lib/countries/country-boxes';
import { type DialCountry, normalizeToE164, stripCountryCode } from '@/lib/countries/country-dial-codes';
import { wordOf } from '@/lib/values/words';
import type { CustomerCsvRow } from './mapping';

// From the cells of a row to a customer. Whatever is dropped or changed on the way is told, with the text as it stood.

interface ImportIssue {
  code:
    | 'phone_unusable'
    | 'phone_alternate_used'
    | 'email_invalid'
    | 'gps_incomplete'
    | 'gps_invalid'
    | 'gps_outside_ghana'
    | 'status_unknown';
  message: string;
  original: string;
}

const PHONE_PROBLEMS = {
  placeholder: 'looks like a placeholder',
  too_short: 'is too short',
  too_long: 'is too long',
  truncated: 'was cut off by Excel (format the column as Text)',
  not_a_number: 'is not a phone number',
  no_country_code: 'has no country code (add + and the country code)',
};

type PhoneProblem = keyof typeof PHONE_PROBLEMS;
type ImportPhone = { e164?: string; problem?: PhoneProblem };

const GHANA = '233';
/** Where all numbers have so many digits and most begin with a 0, which a spreadsheet takes off: Benin, Congo, Côte d'Ivoire. */
const DIGITS_WITH_ZERO: Readonly<Record<string, number | undefined>> = { 229: 10, 242: 9, 225: 10 };
export const GHANA_BOUNDS = { minLat: 4.5, maxLat: 11.5, minLng: -3.5, maxLng: 1.5 };

export const describePhoneProblem = (text: string, problem: PhoneProblem): string =>
  `Phone "${text}" ${PHONE_PROBLEMS[problem]} — left empty.`;

export function normalizeImportPhone(typed: string, countryCode = ''): ImportPhone {
  let text = typed.trim();
  if (!text) return {};
  const [, lead, fraction = '', exponent] = /^(\d)(?:[.,](\d+))?e\+?(\d+)$/i.exec(text.replace(/\s/g, '')) ?? [];
  if (lead && fraction.length !== Number(exponent)) return { problem: 'truncated' };
  if (lead) text = lead + fraction;

  const digits = text.replace(/\D/g, '');
  if (!digits || (/[^\d\s()+\-./]/.test(text) && digits.length < 7)) return { problem: 'not_a_number' };
  if (/^0+$/.test(digits)) return { problem: 'placeholder' };
  if (text.startsWith('+')) return checked(digits);
  if (digits.startsWith('00')) return checked(digits.slice(2));

  const code = countryCode.replace(/\D/g, '');
  if (code && code !== GHANA) {
    const national = stripCountryCode(digits, code);
    // So long a number has a code already: the outlet's own, or another country's.
    const isForeign = digits.length >= 11 && !digits.startsWith('0') && national === digits;
    const lostZero = national.length + 1 === DIGITS_WITH_ZERO[code] && !national.startsWith('0') ? '0' : '';
    return checked(isForeign ? digits : normalizeToE164(code, lostZero + national).slice(1));
  }
  if (digits.startsWith(GHANA) && digits.length > 9) return checked(digits);
  if (!code && digits.length > 9 && !digits.startsWith('0')) return { problem: 'no_country_code' };
  return checked(GHANA + digits.replace(/^0/, ''));
}

function checked(international: string): ImportPhone {
  const isGhana = international.startsWith(GHANA);
  const digits = isGhana ? international.replace(/^2330/, GHANA) : international;
  if (digits.length < (isGhana ? 12 : 8)) return { problem: 'too_short' };
  if (digits.length > (isGhana ? 12 : 15)) return { problem: 'too_long' };
  return /0{6}$|^(\d)\1+$/.test(digits.slice(-9)) ? { problem: 'placeholder' } : { e164: `+${digits}` };
}

export const isImportEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text.trim());

/** Where the outlet's country lies; null where nobody knows. */
function limitsOf(country: DialCountry | undefined) {
  if (!country || country.countryCode === 'GH') return GHANA_BOUNDS;
  const box = knownCountryBox(country.countryCode);
  return (
    box && { minLat: box.minLatitude, maxLat: box.maxLatitude, minLng: box.minLongitude, maxLng: box.maxLongitude }
  );
}

export function parseImportPin(latitudeText = '', longitudeText = '', country?: DialCountry) {
  const texts = [latitudeText.trim(), longitudeText.trim()].filter(Boolean);
  const original = texts.join(', ');
  const none = { latitude: null, longitude: null, issue: undefined };
  const cleared = (code: ImportIssue['code'], why: string) => ({
    ...none,
    issue: { code, original, message: `GPS "${original}" ${why} — pin cleared.` },
  });
  const [latitude, longitude] = texts.map((text) => Number(text.replace(/^(-?\d+),(\d+)$/, '$1.$2')));
  if (latitude === undefined) return none;
  if (longitude === undefined) return cleared('gps_incomplete', 'has only one coordinate');
  if (!Number.isFinite(latitude + longitude) || (latitude === 0 && longitude === 0))
    return cleared('gps_invalid', 'is not a valid pin');
  const limits = limitsOf(country);
  const isInside =
    !limits ||
    (latitude >= limits.minLat &&
      latitude <= limits.maxLat &&
      longitude >= limits.minLng &&
      longitude <= limits.maxLng);
  if (isInside) return { ...none, latitude, longitude };
  return cleared('gps_outside_ghana', `is outside ${country?.name ?? 'Ghana'}`);
}

const ACTIVE = ['', ...'active yes y true 1 enabled open current'.split(' ')];
const INACTIVE = 'inactive no n false 0 disabled closed dormant suspended deactivated archived'.split(' ');

export function parseImportStatus(text?: string): { isActive: boolean; unknown: boolean } {
  const isActive = !INACTIVE.includes(wordOf(text));
  return { isActive, unknown: isActive && !ACTIVE.includes(wordOf(text)) };
}

function phonesOf({ values, extraPhones, altPhones }: CustomerCsvRow, outletDialCode: string) {
  const main = [values.phone ?? '', ...extraPhones].filter(Boolean);
  // In Ghana a long number without a code is told as such, as it is where the outlet has no country.
  const isNamed = /\d/.test(values.country_code ?? '');
  const code = isNamed ? values.country_code : outletDialCode.replace('+', '') === GHANA ? '' : outletDialCode;
  const read = [...main, ...altPhones].map((original) => ({ original, ...normalizeImportPhone(original, code) }));
  const [phone, ...others] = new Set(read.flatMap(({ e164 }) => e164 ?? []));
  const issues = read.flatMap(({ original, problem }): ImportIssue[] =>
    problem ? [{ code: 'phone_unusable', message: describePhoneProblem(original, problem), original }] : [],
  );
  if (phone && main.length > 0 && !read.slice(0, main.length).some(({ e164 }) => e164)) {
    const message = `Used alternate phone ${phone} because the main phone was not usable.`;
    issues.push({ code: 'phone_alternate_used', message, original: main.join(' / ') });
  }
  return { phone, others, issues, original: [...main, ...altPhones].join(' / ') || undefined };
}

export function buildCustomerImportRow(csvRow: CustomerCsvRow, country?: DialCountry) {
  const { values, row } = csvRow;
  const { name = '', address, town, latitude, longitude, status } = values;
  const phones = phonesOf(csvRow, country?.dialCode ?? '');
  const [email, ...otherEmails] = (values.email ?? '').split(/[;,\s]+/).filter(isImportEmail);
  const { issue: pinIssue, ...pin } = parseImportPin(latitude, longitude, country);
  const { isActive, unknown } = parseImportStatus(status);

  const warnings = [...phones.issues];
  if (values.email && !email) {
    const message = `Email "${values.email}" does not look like an email address — left empty.`;
    warnings.push({ code: 'email_invalid', message, original: values.email });
  }
  if (pinIssue) warnings.push(pinIssue);
  if (status && unknown) {
    const message = `Status "${status}" is not Active or Inactive — imported as active.`;
    warnings.push({ code: 'status_unknown', message, original: status });
  }

  const listed = (label: string, parts: readonly string[]) => parts.length > 0 && `${label}: ${parts.join(', ')}`;
  const notes = [
    values.notes,
    listed('Other phone', phones.others),
    listed('Other email', otherEmails),
    listed('Plus code', csvRow.plusCodes),
    listed(
      'Source',
      csvRow.sourceRefs.map(({ label, value }) => `${label} ${value}`),
    ),
  ];
  return {
    row,
    name,
    phone: phones.phone,
    email,
    address,
    town,
    notes: notes.filter(Boolean).join(' · ') || undefined,
    isActive,
    ...pin,
    institutionId: values.institution_id,
    departmentId: values.department_id,
    warnings,
    skipReason: name ? undefined : 'Name is blank.',
    original: { name, phone: phones.original, email: values.email, latitude, longitude, status },
  };
}

export type CustomerImportRow = ReturnType<typeof buildCustomerImportRow>;
