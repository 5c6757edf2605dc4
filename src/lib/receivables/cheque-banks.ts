/*
 * Decides which banks a person can choose from when recording a cheque, and narrows that list by a
 * search. A country's own list comes first, the built-in Ghanaian one stands in when it is empty,
 * and a single "Other" closes the result in either case.
 */
import { normalizeDefaultCountry } from '@/lib/customers/phone';
import { textSearch } from '@/lib/values/fold';
import { trimmedText, wordOf } from '@/lib/values/words';

export interface ChequeBank {
  code: string;
  name: string;
}

/**
 * Cheque matching compares with this code: under it the customer becomes part of what makes two
 * cheques the same, so it must stay equal to what stored cheques carry.
 */
export const CHEQUE_BANK_OTHER_CODE = 'other';
export const CHEQUE_BANK_OTHER: ChequeBank = { code: CHEQUE_BANK_OTHER_CODE, name: 'Other' };

/** In the order in which they are offered. */
export const GHANA_CHEQUE_BANKS: readonly ChequeBank[] = [
  { code: 'gcb', name: 'GCB Bank' },
  { code: 'ecobank', name: 'Ecobank Ghana' },
  { code: 'absa', name: 'Absa Bank Ghana' },
  { code: 'stanbic', name: 'Stanbic Bank Ghana' },
  { code: 'fidelity', name: 'Fidelity Bank Ghana' },
  { code: 'calbank', name: 'CalBank' },
  { code: 'gtbank', name: 'Guaranty Trust Bank Ghana' },
  { code: 'uba', name: 'United Bank for Africa Ghana' },
  { code: 'zenith', name: 'Zenith Bank Ghana' },
  { code: 'adb', name: 'Agricultural Development Bank' },
  { code: 'republic', name: 'Republic Bank Ghana' },
  { code: 'scb', name: 'Standard Chartered Bank Ghana' },
  { code: 'access', name: 'Access Bank Ghana' },
  { code: 'cbg', name: 'Consolidated Bank Ghana' },
  { code: 'sg', name: 'Societe Generale Ghana' },
  { code: 'prudential', name: 'Prudential Bank' },
  { code: 'fnb', name: 'First National Bank Ghana' },
  { code: 'boa', name: 'Bank of Africa Ghana' },
  { code: 'firstatlantic', name: 'First Atlantic Bank' },
  { code: 'firstbank', name: 'FirstBank Ghana' },
  { code: 'nib', name: 'National Investment Bank' },
  { code: 'omnibsic', name: 'OmniBSIC Bank Ghana' },
  { code: 'umb', name: 'Universal Merchant Bank' },
];

export const resolveStoreCountryCode = normalizeDefaultCountry;

/** The banks to choose from, "Other" last: it is all there is in a country whose banks nobody has listed. */
export function banksForStoreCountry(
  countries: readonly { code: string; banks?: readonly ChequeBank[] | null }[] | null | undefined,
  countryCode: string | null | undefined,
): ChequeBank[] {
  const code = resolveStoreCountryCode(countryCode);
  // Both codes go through wordOf, so the spelling in the list need not match the normalized code
  // exactly.
  const country = countries?.find((entry) => wordOf(entry.code) === wordOf(code));
  // A bank without a code or a name is dropped, since it could not be stored or shown.
  const listed = (country?.banks ?? []).filter((bank) => trimmedText(bank.code) && trimmedText(bank.name));
  // The fallback needs an empty result after that filter. One usable bank listed for Ghana is
  // enough to replace all the built-in ones.
  const banks = listed.length === 0 && code === 'GH' ? GHANA_CHEQUE_BANKS : listed;
  // An "Other" that the country lists itself is taken out first, so the entry appears once and at
  // the end.
  return [...banks.filter((bank) => wordOf(bank.code) !== CHEQUE_BANK_OTHER_CODE), CHEQUE_BANK_OTHER];
}

/**
 * The code counts as well as the name, so "gtbank" finds Guaranty Trust Bank Ghana. "Other" gets
 * no exemption and drops out when the query doesn't match it.
 */
export const filterBanksByQuery = (banks: readonly ChequeBank[], query: string): ChequeBank[] =>
  banks.filter((bank) => [bank.name, bank.code].some(textSearch(query)));
