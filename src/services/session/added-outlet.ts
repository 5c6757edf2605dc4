import { ApiError } from '@/lib/api/api-error';
import { isOnline } from '@/lib/network';
import {
  type CopySource,
  copiedOutletId,
  type NewOutlet,
  newOutletRequest,
  type OutletDefaults,
} from '@/lib/organisation/new-outlet';
import { isRecord } from '@/lib/values/guards';
import { filledText, readRecord } from '@/lib/values/server-row';
import { authService } from '@/services/access/auth';
import { apiClient } from '@/services/api';
import { listCountries } from '@/services/settings/countries';
import { saveStoreProfile } from '@/services/settings/store-profile';
import { storeService } from '@/services/sync/store';
import { localDataEvents } from '@/stores/local-data-events';

const RUNS_OUTLET = ['owner', 'admin'];

/** The organisation's outlets that the signed-in person runs. Offline their phones aren't known. */
export async function loadCopySources(merchantId: string | null): Promise<CopySource[]> {
  const isHere = (outlet: { merchantId: string | null }) => !merchantId || outlet.merchantId === merchantId;
  const runs = ({ role }: { role: string }) => RUNS_OUTLET.includes(role.toLowerCase());
  if (await isOnline()) {
    const stores = await authService.getUserStores();
    return stores.filter((store) => isHere(store) && (runs(store) || store.orgRole === 'admin'));
  }
  const stores = await storeService.listCachedStores();
  return stores
    .filter((store) => isHere(store) && runs(store))
    .map((store) => ({ ...store, name: store.name ?? '', phone: null }));
}

/** Country, currency and tax rate of an outlet, for a new one beside it. */
export async function loadOutletDefaults(storeId: string): Promise<OutletDefaults> {
  const answer = readRecord(await apiClient.get(`/stores/${encodeURIComponent(storeId)}`)) ?? {};
  const row = readRecord(answer.store) ?? answer;
  return {
    id: storeId,
    country_code: filledText(row.country_code),
    currency_code: filledText(row.currency_code),
    tax_rate: typeof row.tax_rate === 'number' ? row.tax_rate : null,
    platform_channel_id: filledText(row.platform_channel_id),
  };
}

/** Prices that are copied stay in the currency of their outlet. Else the new one is where its phone is. */
export async function defaultsOf(outlet: NewOutlet, sibling: OutletDefaults): Promise<OutletDefaults> {
  const copiedId = copiedOutletId(outlet);
  if (copiedId) return copiedId === sibling.id ? sibling : loadOutletDefaults(copiedId);
  const { countryCode } = outlet.phone;
  if (countryCode === (sibling.country_code || 'GH')) return sibling;
  const country = (await listCountries()).find(({ code }) => code === countryCode);
  if (!country) return sibling;
  const { currency_code, tax_rate } = country;
  return { ...sibling, country_code: countryCode, currency_code, tax_rate };
}

interface AddedOutlet {
  id: string | null;
  /** Else its owner has yet to say what it sells. */
  hasChannel: boolean;
}

/**
 * Adds an outlet to an organisation. Whatever fails once the outlet exists only leaves something to be set later.
 * `attemptKey` stays the same until it succeeds: a lost answer then makes no second outlet.
 */
export async function addOutlet(
  outlet: NewOutlet,
  context: Parameters<typeof newOutletRequest>[1] & { attemptKey: string },
): Promise<AddedOutlet> {
  const sibling = await defaultsOf(outlet, context.sibling);
  const request = newOutletRequest(outlet, { ...context, sibling });
  const answer = readRecord(
    await apiClient.post('/stores/add-for-current-user', { ...request, idempotency_key: context.attemptKey }),
  );
  const store = readRecord(answer?.store) ?? {};
  const id = filledText(store.id) ?? null;
  const channel = filledText(store.platform_channel_id) ?? filledText(store.platformChannelId);
  const hasChannel = Boolean(channel) || (id !== null && (await fillInChannel(id, request.platform_channel_id)));
  await authService
    .refreshUserStores()
    .catch((error) => console.warn('[AddOutlet] membership refresh after create failed', error));
  // Whoever went on meanwhile may be looking at the outlets, and would add it once more.
  localDataEvents.emit({ source: 'local-write', reason: 'outlet-added', tables: ['stores'] });
  return { id, hasChannel };
}

async function fillInChannel(storeId: string, sent: string | null): Promise<boolean> {
  const channel = sent ?? (await siblingChannel(storeId));
  if (!channel) return false;
  try {
    await saveStoreProfile(storeId, { platform_channel_id: channel });
    return true;
  } catch (error) {
    console.warn('[AddOutlet] channel backfill failed', error);
    return false;
  }
}

async function siblingChannel(storeId: string): Promise<string | null> {
  try {
    const stores = await authService.refreshUserStores();
    return stores.find(({ id, platformChannelId }) => id !== storeId && platformChannelId)?.platformChannelId ?? null;
  } catch (error) {
    console.warn('[AddOutlet] could not load sibling channel', error);
    return null;
  }
}

const SAYS_NOTHING = 'Failed to create store';

export function outletCreateFailureMessage(error: unknown): string {
  const own = error instanceof Error ? error.message.trim() : '';
  if (error instanceof ApiError) {
    if (own && own !== SAYS_NOTHING) return own;
    const payload = isRecord(error.payload) ? error.payload : {};
    const told = filledText(payload.error) ?? filledText(payload.message);
    if (told && told !== SAYS_NOTHING) return told;
  }
  return own || 'We could not create this outlet. Try again in a moment.';
}
