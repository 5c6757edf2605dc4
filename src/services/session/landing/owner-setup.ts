import type { AuthUser } from '@/lib/access/auth-user';
import { withinServerWait } from '@/lib/async/server-or-device';
import type { OwnerSetupRefresh } from '@/lib/landing/store-entry';
import { isOnline } from '@/lib/network';
import { resolvePlatformChannelId } from '@/lib/settings/platform-channel';
import type { StoreAudience } from '@/lib/settings/store-audience';
import type { ServerRow } from '@/lib/values/server-row';
import { authService } from '@/services/access/auth';
import { useAuthStore } from '@/stores/auth-store';
import { type SelectedStore, storeChosen } from '@/stores/session-state';

interface RefreshOptions {
  signal?: AbortSignal;
}

/** Takes the profile and the open outlet's record anew, since what is missing in them decides the landing. */
export async function hydrateOwnerSetupFromServer(
  storeId: string,
  { signal }: RefreshOptions = {},
): Promise<OwnerSetupRefresh> {
  const userId = useAuthStore.getState().user?.id;
  const isCurrent = () => {
    const { user, selectedStore } = useAuthStore.getState();
    return !signal?.aborted && user?.id === userId && selectedStore?.id === storeId;
  };
  const refreshed = Promise.all([refreshOutlet(storeId, isCurrent, signal), refreshProfile(isCurrent, signal)]);
  // What comes later still counts, but nobody waits for it in front of an outlet that is open.
  const [storeFetched] = await withinServerWait(refreshed).catch(() => [false]);
  return { storeFetched };
}

/** Null when there is no server to ask: the landing then goes by what this device knows. */
export async function prepareOwnerSetupForEntry(
  storeId: string,
  { signal }: RefreshOptions = {},
): Promise<OwnerSetupRefresh | null> {
  const { user, authMode } = useAuthStore.getState();
  if (!user || authMode !== 'online' || !(await isOnline())) return null;
  if (signal?.aborted || useAuthStore.getState().user?.id !== user.id) return null;
  return hydrateOwnerSetupFromServer(storeId, { signal });
}

async function refreshProfile(isCurrent: () => boolean, signal?: AbortSignal): Promise<void> {
  try {
    const fetched = await authService.refreshProfileFromServer({ signal, isCurrent });
    if (!fetched || !isCurrent()) return;
    const { user, setUser } = useAuthStore.getState();
    const merged = { ...user, ...fetched };
    // Everything that draws the user would redraw for the same person.
    if (!user || SHOWN_FIELDS.some((field) => user[field] !== merged[field])) setUser(merged);
  } catch (error) {
    console.warn('[OwnerPostEntry] Profile hydrate skipped (offline or failed):', error);
  }
}

const SHOWN_FIELDS = [
  'id',
  'username',
  'first_name',
  'last_name',
  'phone',
  'email',
  'role',
] as const satisfies readonly (keyof AuthUser)[];

async function refreshOutlet(storeId: string, isCurrent: () => boolean, signal?: AbortSignal): Promise<boolean> {
  try {
    const { storeService } = await import('@/services/sync/store');
    const fetched = await storeService.getStore(storeId, { skipSessionInvalidation: true, signal });
    if (!isCurrent()) return false;
    const fields = outletFieldsOf(fetched);
    // Here alone: for the device, another tab may have opened another outlet, whose work is sent first.
    useAuthStore.setState((state) =>
      storeChosen(state, { is_active: true, ...state.selectedStore, ...fields, id: storeId }),
    );
    return true;
  } catch (error) {
    console.warn('[OwnerPostEntry] Store hydrate skipped (offline or failed):', error);
    return false;
  }
}

const TEXT_FIELDS = [
  'name',
  'store_code',
  'logo_url',
  'banner_image_url',
  'placeholder_image_url',
  'address_line1',
  'address_line2',
  'city',
  'state_province',
  'postal_code',
  'country_code',
  'phone',
  'email',
  'currency_code',
  'timezone',
  'store_type',
  'store_category',
  'store_type_scope',
  'open_market_id',
  'merchant_id',
  'catalog_id',
  'owner_id',
  'role',
] as const satisfies readonly (keyof SelectedStore)[];

/** What the session shows of an outlet. The rest comes to the device with the next sync. */
export function outletFieldsOf(row: ServerRow & { target: StoreAudience[] }): Partial<SelectedStore> {
  const fields: Partial<SelectedStore> = { target: row.target, platform_channel_id: resolvePlatformChannelId(row) };
  for (const field of TEXT_FIELDS) {
    const value = row[field];
    if (typeof value === 'string' || value === null) fields[field] = value;
  }
  if (typeof row.tax_rate === 'number') fields.tax_rate = row.tax_rate;
  if (typeof row.is_active === 'boolean') fields.is_active = row.is_active;
  return fields;
}
