/*
 * Loads the countries once per mount and picks the banks anew on each render, so a change of place
 * needs no second load.
 */
import { useEffect, useState } from 'react';
import { usePlace } from '@/components/place';
import { banksForStoreCountry } from '@/lib/receivables/cheque-banks';
import { listCountries, type SettingsCountry } from '@/services/settings/countries';

/** The banks of the open outlet's country. */
export function useChequeBanks() {
  const { countryCode } = usePlace();
  const [countries, setCountries] = useState<SettingsCountry[]>([]);
  useEffect(() => {
    // A failed load looks like one still under way: no countries.
    listCountries().then(setCountries, () => setCountries([]));
  }, []);
  return banksForStoreCountry(countries, countryCode);
}
