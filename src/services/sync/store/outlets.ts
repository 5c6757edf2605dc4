/*
 * Creates, joins, reads and fills outlets at the server. Each exported function gets its
 * authorization headers first and then makes a single request through apiClient. After creating or
 * joining, the outlet's id is stored for the signed-in user and the cached list of their outlets
 * is dropped, in that order and only once the server has agreed. Failures reach the caller as they
 * were thrown.
 */
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { isRepeatedDigitPasscode, REPEATED_DIGIT_PASSCODE_MESSAGE } from '@/lib/access/passcode-rules';
import { secureStorage } from '@/lib/access/secure-storage';
import { storeCodeOf } from '@/lib/access/store-code';
import { ApiError } from '@/lib/api/api-error';
import { normalizeStoreTargets, type StoreAudience } from '@/lib/settings/store-audience';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { invalidateUserStoresCache } from '@/services/access/auth';
import { rememberOpenStore } from '@/services/access/auth/open-store';
import { apiClient } from '@/services/api';
import { authorization } from '@/services/api/authorization';
import { outletPath } from './server-access';

/**
 * createStore copies these fields into its request one by one, so a field added here isn't sent
 * until it is added there too.
 */
export interface NewOutlet {
  name: string;
  store_code: string;
  currency_code: string;
  country_code: string;
  address_line1?: string | null;
  address_line2?: string | null;
  phone?: string | null;
  city?: string | null;
  state_province?: string | null;
  postal_code?: string | null;
  email?: string | null;
  tax_rate?: number | null;
  timezone?: string | null;
  latitude?: number | null;
  longitude?: number | null;
  town_area?: string | null;
  location_captured_at?: string | null;
  target?: readonly StoreAudience[];
  store_type?: string | null;
  store_category?: string | null;
  store_type_scope?: string | null;
}

export type CreatedOutlet = ServerRow & { readonly id: string };

/** Creates an outlet at the server. It becomes the open one of this device only where none is open. */
export async function createStore(outlet: NewOutlet): Promise<CreatedOutlet> {
  const headers = await authorization();
  // The server knows the device from its next request; it must have its identity by then.
  await getOrCreateDeviceId();
  // Only an empty code is refused here. Its form isn't checked or tidied as it is when joining, so
  // it is sent as the caller wrote it.
  if (!outlet.store_code) throw new ApiError('Store code is required');
  if (!outlet.country_code) throw new ApiError('Country code is required');
  // Anything but a number, undefined included, is sent as null. A latitude of 0 is a real place
  // and stays 0, which a check for truthiness would lose.
  const numberOrNull = (value: unknown) => (typeof value === 'number' ? value : null);
  try {
    const created = await apiClient.post<CreatedOutlet>(
      '/settings/stores',
      {
        name: outlet.name,
        store_code: outlet.store_code,
        currency_code: outlet.currency_code,
        country_code: outlet.country_code,
        address_line1: outlet.address_line1,
        address_line2: outlet.address_line2,
        phone: outlet.phone,
        city: outlet.city,
        state_province: outlet.state_province,
        postal_code: outlet.postal_code,
        email: outlet.email,
        tax_rate: outlet.tax_rate,
        timezone: outlet.timezone,
        latitude: numberOrNull(outlet.latitude),
        longitude: numberOrNull(outlet.longitude),
        town_area: outlet.town_area,
        location_captured_at: outlet.location_captured_at,
        target: outlet.target,
        store_type: outlet.store_type,
        store_category: outlet.store_category,
        store_type_scope: outlet.store_type_scope,
      },
      headers,
    );
    // With an outlet already open, that one stays open and the new id only joins the user's list.
    // Otherwise rememberOpenStore makes the new outlet the current one.
    const isSelling = (await secureStorage.getCurrentStoreId()) !== null;
    await (isSelling
      ? secureStorage.addStoreIdForUser(await secureStorage.getUserId(), created.id)
      : rememberOpenStore(created.id));
    // The cached list was made before this outlet existed and would go on without it.
    invalidateUserStoresCache();
    // Whoever creates an outlet owns it, also on this device and before its first snapshot says so.
    return { ...created, owner_id: created.owner_id ?? (await secureStorage.getUserId()) };
  } catch (error) {
    // Only an ApiError carries a status and field errors; for other failures the message alone is
    // logged.
    const details = error instanceof ApiError ? { status: error.statusCode, errors: error.errors } : {};
    console.error('[StoreService] Failed to create store:', error instanceof Error ? error.message : error, details);
    throw error;
  }
}

export interface JoinRequest {
  storeCode: string;
  passcode: string;
  role?: string;
}

export interface JoinedOutlet {
  store: { id: string; name: string; storeCode: string | null };
  membership: ServerRow;
}

/**
 * The server's own spelling, store_code, which joinStoreByCode turns into storeCode for its
 * callers. The membership may be absent.
 */
interface JoinAnswer {
  store: { id: string; name: string; store_code?: unknown };
  membership?: ServerRow;
}

export async function joinStoreByCode({ storeCode, passcode, role }: JoinRequest): Promise<JoinedOutlet> {
  const headers = await authorization();
  // Both checks run while the body is built, the store code first, so bad input throws before the
  // join request. An absent or empty role leaves no key in the body.
  const body = { storeCode: normalizeStoreCode(storeCode), passcode: checkPasscode(passcode), ...(role && { role }) };
  const { store, membership } = await apiClient.post<JoinAnswer>('/stores/join', body, headers);
  // Joining leaves the open outlet as it is; the new one is only added to those the user can
  // choose.
  await secureStorage.addStoreIdForUser(await secureStorage.getUserId(), store.id);
  invalidateUserStoresCache();
  return {
    store: { id: store.id, name: store.name, storeCode: filledText(store.store_code) },
    membership: { ...membership, passcode: membership?.passcode ?? null },
  };
}

/**
 * Gives the one written form whatever was typed: ' 123 456 gh ' becomes '123-456-GH'. Blank input
 * has its own message, since showing the right form would not tell what is wrong.
 */
function normalizeStoreCode(typed: string): string {
  if (!typed.trim()) throw new ApiError('Store code is required');
  const code = storeCodeOf(typed);
  if (!code) throw new ApiError('Store code must look like 123-456-GH');
  return code;
}

function checkPasscode(passcode: string): string {
  // Nothing is trimmed: ' 135790' has seven characters and is refused. The pattern comes first, so
  // the next check only sees six digits.
  if (!/^\d{6}$/.test(passcode)) throw new ApiError('Passcode must be a 6-digit code');
  if (isRepeatedDigitPasscode(passcode)) throw new ApiError(REPEATED_DIGIT_PASSCODE_MESSAGE);
  return passcode;
}

interface GetStoreOptions {
  /**
   * Passed on as true only when it is exactly true; left out, it becomes false.
   */
  skipSessionInvalidation?: boolean;
  signal?: AbortSignal;
}

/** The outlet as the server knows it now. */
export async function getStore(
  storeId: string,
  { skipSessionInvalidation, signal }: GetStoreOptions = {},
): Promise<ServerRow & { readonly target: StoreAudience[] }> {
  const headers = await authorization();
  try {
    const store = await apiClient.get<ServerRow>(outletPath(storeId), headers, {
      skipSessionInvalidation: skipSessionInvalidation === true,
      signal,
    });
    // The raw target is replaced after the spread, so callers get a list whichever form the server
    // used.
    return { ...store, target: readTarget(store.target) };
  } catch (error) {
    console.error('Failed to get store:', error);
    throw error;
  }
}

/**
 * Takes the target as a value or as JSON text of one. Text that can't be parsed gives ['b2c'] with
 * a warning, so one bad field doesn't fail the reading of the whole outlet.
 */
function readTarget(target: unknown): StoreAudience[] {
  if (typeof target !== 'string') return normalizeStoreTargets(target);
  try {
    return normalizeStoreTargets(JSON.parse(target));
  } catch (error) {
    console.warn('Failed to parse store target from API:', error);
    return ['b2c'];
  }
}

/** Asks the server for something to sell in a new outlet; the next snapshot brings it down. */
export async function seedSampleData(storeId: string): Promise<void> {
  const headers = await authorization();
  try {
    // The answer is ignored, so the caller learns only that the request succeeded.
    await apiClient.post(outletPath(storeId, '/sample-data'), {}, headers);
  } catch (error) {
    console.error('Failed to seed sample data:', error);
    throw error;
  }
}
