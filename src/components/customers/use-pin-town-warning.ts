/*
 * Gives the warning for a customer's pin and town, with the Ghana bounds switched by the outlet's
 * country.
 */
import { useLocalData } from '@/components/data';
import { customerPinTownWarning } from '@/lib/customers/pin';
import { customerService } from '@/services/customers';

export function usePinTownWarning(storeId: string, town: string, latitude: unknown, longitude: unknown): string | null {
  const { data: country } = useLocalData(storeId || null, [], () => customerService.storeCountryCode(storeId));
  // The bounds also apply while the country isn't known; "gh" and "233" keep them, "NG" drops
  // them.
  const checkGhanaBounds = !country || ['GH', '233'].includes(country.toUpperCase());
  return customerPinTownWarning(town, latitude, longitude, { checkGhanaBounds });
}
