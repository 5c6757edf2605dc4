/*
 * Asks the server for the enabled open markets, of one country if the trimmed code has two
 * characters: ' ke ' is sent as KE.
 */
import type { OpenMarket } from '@/lib/onboarding/store-type-scope';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';

export async function fetchEnabledOpenMarkets(countryCode?: string | null): Promise<OpenMarket[]> {
  const code = countryCode?.trim().toUpperCase() ?? '';
  const country = code.length === 2 ? `&country_code=${encodeURIComponent(code)}` : '';
  const answer = await apiClient.get(`/open-markets?status=enabled${country}`);
  // An answer of another shape counts as no markets.
  return isRecord(answer) && Array.isArray(answer.markets) ? answer.markets : [];
}
