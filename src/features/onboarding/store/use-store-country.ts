import { useEffect, useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { parseE164 } from '@/lib/countries/phone';
import { useAuthStore } from '@/stores/auth-store';
import { updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { countryAnswers, findCountry, useCountries } from '../countries';

interface LocatedCountry {
  isoCountryCode: string | null;
  country: string | null;
}

/** The outlet's country: where it was located, else the one chosen earlier, else that of the owner's phone. */
export function useStoreCountry() {
  const countries = useCountries();
  const chosenCode = useOnboardingStore(({ data }) => data.countryCode);
  const phone = useOnboardingStore(({ data }) => data.phoneNumber ?? data.phoneDialCode);
  // After a reload the answers are gone.
  const accountCode = useAuthStore(({ user }) => user?.country_code);
  const [locatedCode, setLocatedCode] = useState<string | null>(null);
  const code = chosenCode ?? locatedCode ?? (phone ? parseE164(phone).countryCode : accountCode);
  const located = findCountry(countries.data, locatedCode);
  const country = located ?? findCountry(countries.data, code);

  useEffect(() => {
    if (country) updateOnboardingData(countryAnswers(country, 'GHS'));
    else if (code) updateOnboardingData({ countryCode: code });
  }, [country, code]);

  /**
   * Gives the country's name, or false when the person was told that it isn't supported. One that arrives before the list
   * is taken once the list is there.
   */
  function noteLocated({ isoCountryCode, country: name }: LocatedCountry): string | null | false {
    const listed = findCountry(countries.data, isoCountryCode);
    if (isoCountryCode && countries.data && !listed) {
      showErrorToast(`${name ?? isoCountryCode} is not yet supported`);
      return false;
    }
    if (isoCountryCode) setLocatedCode(isoCountryCode);
    return listed?.name ?? name;
  }
  return { isLocated: located !== undefined, noteLocated, reload: countries.retry };
}
