/*
 * Creates an outlet for a signed-in owner, or for one who first has to log in with a passcode, and
 * makes it the open one. The onboarding store carries the answers between the steps, along with
 * the store code by which an interrupted attempt is found again. openNewStore finds or creates the
 * outlet, saves its category and the owner's passcode, then switches the session to it. Its
 * progress marks are cleared only after all of that has succeeded.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { authService } from '@/services/access/auth';
import { apiClient } from '@/services/api';
import { generateStoreCode } from '@/services/settings/countries';
import { saveStoreCategory, saveStoreProfile } from '@/services/settings/store-profile';
import { type NewOutlet, storeService } from '@/services/sync/store';
import { outletPath } from '@/services/sync/store/server-access';
import { useAuthStore } from '@/stores/auth-store';
import { onboardingData, updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { registered } from '@/stores/session-state';
import { clearSessionStateOnStoreSwitch } from '../cleanup';
import { outletFieldsOf } from '../landing/owner-setup';
import { assertLeavingStoreSynced } from '../outlet-entry';
import { knownAnswers } from './first-outlet';

/** Whoever is signed in takes the store's steps alone, and from their beginning. */
export function startAnotherStore(): void {
  const { user, selectedStore } = useAuthStore.getState();
  useOnboardingStore.getState().reset();
  const known = user ? knownAnswers(user) : {};
  // Written after the reset, which would otherwise wipe it. The open store's country comes last
  // and so wins over the user's own.
  updateOnboardingData({
    ...known,
    isAddingStoreForSelf: true,
    countryCode: selectedStore?.country_code || known.countryCode,
  });
}

/** Somebody who came from the list of outlets of their passcode has no session yet. */
export async function ensureSession(): Promise<void> {
  // A stored token is enough to return; whether the server still accepts it shows at the next
  // request.
  if (await secureStorage.getAuthToken()) return;
  const { phoneNumber: phone, passcode, tempAuthStoreId: storeId } = onboardingData();
  if (!phone || !passcode || !storeId) throw new Error('Please complete authentication first');
  const { user } = await authService.login({ phone, passcode, storeId }).catch(() => {
    throw new Error('Authentication required. Please try again.');
  });
  useAuthStore.setState(registered(user));
}

export async function issueStoreCode(): Promise<string> {
  const { countryCode } = onboardingData();
  if (!countryCode) throw new Error('Country required to generate code');
  // Comes before the code is generated, since somebody without a session is logged in only here.
  await ensureSession();
  const storeCode = await generateStoreCode(countryCode);
  updateOnboardingData({ storeCode });
  return storeCode;
}

export type StoreDetails = Omit<
  NewOutlet,
  'store_code' | 'country_code' | 'currency_code' | 'tax_rate' | 'store_type_scope'
>;

/** Makes the outlet and opens it. After a failure at any point, the next try goes on with the same outlet. */
export async function openNewStore(details: StoreDetails): Promise<void> {
  // No outlet has this id: any that is open counts as left.
  await assertLeavingStoreSynced('new');
  // Looked up by the pending store code: creating blindly after a lost answer could leave the
  // owner with two outlets.
  const earlierId = await findEarlierTry();
  // It was made as first typed.
  if (earlierId) await saveStoreProfile(earlierId, profileOf(details));
  const storeId = earlierId ?? (await createOutlet(details));
  await saveChosenCategory(storeId);
  await provisionOwnerPasscode(storeId);
  await makeOpen(storeId);
  // Last on purpose. Had the passcode step failed, pendingStoreCode would still be there, and the
  // next call would find the outlet and repeat only the steps after its creation.
  updateOnboardingData({ createdStoreId: storeId, pendingStoreCode: undefined, storeCode: undefined });
}

const profileOf = ({ name, phone, email, address_line1 }: StoreDetails) => ({ name, phone, email, address_line1 });

async function findEarlierTry(): Promise<string | undefined> {
  const { pendingStoreCode } = onboardingData();
  if (!pendingStoreCode) return undefined;
  // A maximum age of zero, because an older list could lack the outlet made moments ago.
  const outlets = await authService.getUserStores({ maxAgeMs: 0 });
  return outlets.find(({ storeCode, role }) => storeCode === pendingStoreCode && role === 'owner')?.id;
}

async function createOutlet(details: StoreDetails): Promise<string> {
  const { countryCode = '', currency = 'GHS', taxPercentage, storeTypeScope, storeCode } = onboardingData();
  const store_code = storeCode ?? (await issueStoreCode());
  // Noted before the request, so the code survives an answer that never arrives. If no outlet
  // turns up under it, storeCode is still set and the next try uses the same one.
  updateOnboardingData({ pendingStoreCode: store_code });
  // taxPercentage holds a fraction: 0.125 becomes 1250, then 12.5, which keeps two decimals of a
  // percent. An unset rate stays undefined and doesn't turn into 0.
  const { id } = await storeService.createStore({
    ...details,
    store_code,
    country_code: countryCode,
    currency_code: currency,
    // In percent, as the other outlets have it.
    tax_rate: taxPercentage === undefined ? undefined : Math.round(taxPercentage * 10_000) / 100,
    store_type_scope: storeTypeScope,
  });
  return id;
}

async function saveChosenCategory(storeId: string): Promise<void> {
  const data = onboardingData();
  const platformChannelId = resolvePlatformChannelId(data);
  // Without a channel nothing is saved, not even a chosen scope or market.
  if (!platformChannelId) return;
  await saveStoreCategory(storeId, {
    platformChannelId,
    storeTypeScope: data.storeTypeScope ?? null,
    openMarketId: data.openMarketId ?? null,
  });
}

/** On the signed-in person's own membership, whoever else owns the outlet. */
export async function provisionOwnerPasscode(storeId: string): Promise<void> {
  // Exactly six digits after trimming, or the membership is left alone. That is no error, since
  // signed-in owners skip the passcode step.
  const passcode = onboardingData().passcode?.trim() ?? '';
  if (!/^\d{6}$/.test(passcode))
    return console.warn('[StoreSetup] No passcode was chosen here; the account keeps its own');
  const [token, userId] = await Promise.all([secureStorage.getAuthToken(), secureStorage.getUserId()]);
  if (!token || !userId) throw new Error('Authentication required to save your passcode.');

  const team = await apiClient.get(outletPath(storeId, '/staff'));
  const entries: unknown[] = isRecord(team) && Array.isArray(team.members) ? team.members : [];
  // Entries without a member record are dropped. The nested user's id is compared first, and
  // user_id only where that is missing. An answer of another shape gives an empty list and ends in
  // the error below.
  const own = entries
    .flatMap((entry) => (isRecord(entry) && isRecord(entry.member) ? [entry.member] : []))
    .find(({ user, user_id }) => ((isRecord(user) && user.id) || user_id) === userId);
  const memberId = filledText(own?.id);
  if (!memberId) throw new Error('We could not find your store membership to store the passcode.');
  await apiClient.patch(outletPath(storeId, `/staff/${encodeURIComponent(memberId)}/passcode`), {
    passcode,
    requireRotation: false,
  });
}

/**
 * The order of the spread matters: is_active is a default the server's fields may override, while
 * the requested id overrides theirs.
 */
const fetchStore = async (id: string) => ({ is_active: true, ...outletFieldsOf(await storeService.getStore(id)), id });

/** For whoever loads the page anew between the making of a store and its download. */
export async function recallNewStore(): Promise<void> {
  const { currentStoreId, setSelectedStore } = useAuthStore.getState();
  if (currentStoreId) setSelectedStore(await fetchStore(currentStoreId));
}

async function makeOpen(storeId: string): Promise<void> {
  // Fetched before anything changes, so a failed request leaves the earlier store selected. Both
  // the selection and the switch of context use this one result.
  const store = await fetchStore(storeId);
  useAuthStore.getState().setSelectedStore(store);
  await clearSessionStateOnStoreSwitch(storeId);
  await authService.switchStoreContext(storeId, store.merchant_id);
}
