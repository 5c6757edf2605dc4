import { useEffect, useState } from 'react';
import { banksForStoreCountry } from '@/lib/receivables/cheque-banks';
import { listCountries, type SettingsCountry } from '@/services/settings/countries';
import { useAuthStore } from '@/stores/auth-store';

/** The banks of the open outlet's country. */
export function useChequeBanks() {
  const countryCode = useAuthStore((auth) => auth.selectedStore?.country_code);
  const [countries, setCountries] = useState<SettingsCountry[]>([]);
  useEffect(() => {
    listCountries().then(setCountries, () => setCountries([]));
  }, []);
  return banksForStoreCountry(countries, countryCode);
}
