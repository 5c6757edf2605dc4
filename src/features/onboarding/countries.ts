/*
 * Loads the countries for the sign-up, finds one by its code and turns it into onboarding answers.
 */
import { useServerData } from '@/components/data';
import { findCountryByCode } from '@/lib/countries/country-dial-codes';
import { listCountries, type SettingsCountry } from '@/services/settings/countries';
import type { OnboardingData } from '@/stores/onboarding-store';

export const useCountries = () => useServerData('sign-up-countries', listCountries);

/**
 * Case is ignored, so 'ke' finds 'KE'; a missing list or code gives undefined.
 */
export const findCountry = (countries: readonly SettingsCountry[] | undefined, code?: string | null) =>
  countries?.find((country) => country.code.toUpperCase() === code?.toUpperCase());

/** What follows from a country. What it doesn't say stays as it was. */
export function countryAnswers(
  { code, name, currency_code, tax_rate }: SettingsCountry,
  otherCurrency: string,
): Partial<OnboardingData> {
  const dial = findCountryByCode(code);
  // The rate becomes a fraction: 16 is stored as 0.16. A rate of 0 is kept, while null leaves the
  // key out and so leaves the earlier answer standing.
  return {
    countryCode: code,
    countryName: name,
    currency: currency_code ?? otherCurrency,
    ...(tax_rate !== null && { taxPercentage: tax_rate / 100 }),
    ...(dial && { phoneCountryCode: dial.countryCode, phoneDialCode: dial.dialCode }),
  };
}
