/*
 * Supplies the countries that an outlet can be set up in, with tax rate, currency and banks, and
 * fetches new store codes. A good answer from the server is tidied and copied into the local
 * database, which serves when a later request fails. The cached copy goes through the same tidying
 * when it is read, so both sources give the same shape.
 */
import { withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import { onTurn } from '@/db/on-turn';
import { secureStorage } from '@/lib/access/secure-storage';
import { GHANA_CHEQUE_BANKS } from '@/lib/receivables/cheque-banks';
import { isRecord } from '@/lib/values/guards';
import { ApiError, apiClient } from '@/services/api';

const CACHE_KEY = 'settings_countries_cache';

export interface SettingsCountry {
  code: string;
  name: string;
  /** In percent. */
  tax_rate: number | null;
  currency_code: string | null;
  banks: { code: string; name: string }[];
}

/**
 * Code, name, currency and tax in percent, read by position in builtInCountries.
 */
const BUILT_IN = [
  ['GH', 'Ghana', 'GHS', 20],
  ['NG', 'Nigeria', 'NGN', 7.5],
  ['CI', "Côte d'Ivoire", 'XOF', 18],
  ['SN', 'Senegal', 'XOF', 18],
  ['BJ', 'Benin', 'XOF', 18],
  ['TG', 'Togo', 'XOF', 18],
  ['CM', 'Cameroon', 'XAF', 19.25],
] as const;

/**
 * Builds new objects at each call, banks included, so a caller who changes the list doesn't change
 * the constants.
 */
const builtInCountries = (): SettingsCountry[] =>
  BUILT_IN.map(([code, name, currency_code, tax_rate]) => ({
    code,
    name,
    currency_code,
    tax_rate,
    banks: code === 'GH' ? GHANA_CHEQUE_BANKS.map((bank) => ({ ...bank })) : [],
  }));

/**
 * Entries without a text code are dropped, and a missing name falls back to the code. A missing
 * tax rate stays null, since Number(null) would turn it into 0, a real rate.
 */
const toCountries = (list: unknown[]): SettingsCountry[] =>
  list
    .filter(isRecord)
    .filter(({ code }) => typeof code === 'string')
    .map(({ code, name, tax_rate, currency_code, banks }) => ({
      code: String(code),
      name: String(name ?? code),
      tax_rate: tax_rate == null ? null : Number(tax_rate),
      currency_code: typeof currency_code === 'string' ? currency_code : null,
      banks: (Array.isArray(banks) ? banks : [])
        .filter((bank) => isRecord(bank) && bank.code && bank.name)
        .map((bank) => ({ code: String(bank.code), name: String(bank.name) })),
    }));

async function readCache(): Promise<SettingsCountry[] | null> {
  try {
    // Without a stored copy the text 'null' is parsed, which is no record and so gives null.
    // Broken JSON ends in the catch with the same result.
    const cache: unknown = JSON.parse((await withLocalDb((db) => readAppState(db, CACHE_KEY))) ?? 'null');
    return isRecord(cache) && Array.isArray(cache.countries) ? toCountries(cache.countries) : null;
  } catch {
    return null;
  }
}

/** From the server, else as it last told them. Somebody who isn't signed in yet gets a built-in list at the worst. */
export async function listCountries(): Promise<SettingsCountry[]> {
  // Read before the request, so that what happens after a failure depends on whether there was a
  // token when it began.
  const token = await secureStorage.getAuthToken();
  let answer: unknown;
  try {
    answer = await apiClient.get('/settings/countries');
  } catch (error) {
    return countriesAfterFailure(error, Boolean(token));
  }
  if (!Array.isArray(answer)) {
    console.warn('[settingsService] Unexpected country payload; using cache or public fallback');
    return (await readCache()) ?? builtInCountries();
  }
  const countries = toCountries(answer);
  const cache = JSON.stringify({ countries, cachedAt: Date.now() });
  await onTurn(CACHE_KEY, (db) => writeAppState(db, CACHE_KEY, cache)).catch(() => {
    // The list is good without its copy.
  });
  return countries;
}

async function countriesAfterFailure(error: unknown, hasToken: boolean): Promise<SettingsCountry[]> {
  if (error instanceof ApiError) {
    const { message, statusCode } = error;
    console.warn('[settingsService] Country list request failed:', { message, statusCode, hasToken });
  } else console.warn('[settingsService] Country list request crashed:', error);
  // The cache comes first for everybody, and an empty list counts as none. After that, somebody
  // with a token gets the error, and somebody without one the built-in list.
  const cached = await readCache();
  if (cached?.length) return cached;
  if (hasToken) throw error instanceof Error ? error : new ApiError('Failed to fetch countries');
  console.warn('[settingsService] Falling back to public country list (unauthenticated request)');
  return builtInCountries();
}

export async function generateStoreCode(countryCode?: string | null): Promise<string> {
  if (!(await secureStorage.getAuthToken())) throw new ApiError('Not authenticated');
  // Without a country, or with an empty one, the request carries no body.
  const answer = await apiClient.post('/settings/store-codes', countryCode ? { country_code: countryCode } : undefined);
  // An empty code is refused like a missing one, so the caller gets a usable text or an error.
  if (isRecord(answer) && typeof answer.store_code === 'string' && answer.store_code) return answer.store_code;
  throw new ApiError('Failed to generate store code');
}
