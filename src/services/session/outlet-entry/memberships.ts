/*
 * Decides where somebody lands once their memberships are loaded. An only outlet is entered at
 * once; anything else becomes an address for the router. The decision comes from the outlets, the
 * organisations and this device's allowlist, and a single outlet then has to pass a check for a
 * local copy or a line before its entry starts. The organisations that take part in the decision
 * can be fetched here as well, already in the shape it takes.
 */
import {
  type MerchantMembership,
  type PostLoginDestination,
  resolvePostLoginDestination,
  type StoreMembershipSummary,
} from '@/lib/landing/post-login';
import { CONTROL_CENTRE_HOME_HREF, STORE_SELECTION_HREF, WAITING_ROOM_HREF } from '@/lib/landing/routes';
import { isOnline } from '@/lib/network';
import { workspaceModeForMemberRole } from '@/lib/session/workspace-mode';
import { getLocalDeviceAllowlist } from '@/services/access/auth/device-allowlist';
import { listMyMerchants } from '@/services/access/merchants/my-merchants';
import { storeService } from '@/services/sync/store';
import { type EntryRouter, enterOutletAndNavigate } from './enter-and-navigate';
import { enterOnlyOutlet } from './only-outlet';

export { toStoreMembershipSummaries } from '@/lib/landing/post-login';

export const OFFLINE_OUTLET_DOWNLOAD_MESSAGE = 'Connect to the internet to download this shop.';

/** Leads somebody whose memberships have just been loaded to the place that follows from them. */
export async function navigateAfterMemberships(request: {
  stores: readonly StoreMembershipSummary[];
  merchants?: readonly MerchantMembership[];
  router: EntryRouter;
  userId?: string | null;
  onProgress?: (message: string) => void;
}): Promise<void> {
  const { stores, merchants, router, userId, onProgress } = request;
  const destination = resolvePostLoginDestination(stores, getLocalDeviceAllowlist(), merchants);
  // An "auto-enter" whose outlet isn't in the given list ends like any other destination:
  // destinationHref sends it to the list of outlets.
  const outlet = destination.type === 'auto-enter' && stores.find(({ id }) => id === destination.storeId);
  if (!outlet) return router.replace(destinationHref(destination));

  const hasCopy = await hasUsableCopy(outlet.id);
  // Thrown before the entry starts, so that no launch is left hanging over a shop that can't
  // arrive.
  if (!hasCopy && !(await isOnline())) throw new Error(OFFLINE_OUTLET_DOWNLOAD_MESSAGE);
  onProgress?.(hasCopy ? 'Opening outlet…' : 'Downloading…');
  await enterOnlyOutlet(outlet.id, () =>
    enterOutletAndNavigate({
      storeId: outlet.id,
      storeName: outlet.name,
      userId,
      memberRole: outlet.role,
      workspaceMode: workspaceModeForMemberRole(outlet.role),
      router,
      onProgress: ({ message }) => onProgress?.(message),
    }),
  );
}

/** An outlet that is entered at once has no screen of its own: who can't enter it finds it in the list. */
export function destinationHref(destination: PostLoginDestination): string {
  switch (destination.type) {
    case 'waiting-room':
      return withMerchant(WAITING_ROOM_HREF, destination.merchantId);
    case 'merchant-home':
      return withMerchant(CONTROL_CENTRE_HOME_HREF, destination.merchantId);
    case 'merchant-picker':
    case 'account-home':
      return CONTROL_CENTRE_HOME_HREF;
    // "auto-enter" falls through to here.
    default:
      return STORE_SELECTION_HREF;
  }
}

/**
 * An id "m" gives "?merchantId=m" after the address; null or an empty id leaves the address bare.
 */
const withMerchant = (href: string, merchantId: string | null) =>
  merchantId ? `${href}?merchantId=${encodeURIComponent(merchantId)}` : href;

/**
 * A row without metadata counts as no copy, or an offline entry would begin with nothing to sell.
 */
async function hasUsableCopy(storeId: string): Promise<boolean> {
  const { available, metadata } = await storeService.getLocalStoreStatus(storeId);
  return available && metadata !== null;
}

/** For somebody without an outlet: the organisations that may give them one. None when the server can't tell. */
export async function loadMerchantMemberships(): Promise<MerchantMembership[]> {
  try {
    const merchants = await listMyMerchants();
    // A missing name becomes an empty string, and a role key that isn't text becomes null, so the
    // callers needn't check either.
    return merchants.map((merchant) => ({
      id: String(merchant.id),
      name: String(merchant.name ?? ''),
      isOwner: Boolean(merchant.is_owner),
      memberRoleKey: typeof merchant.member_role_key === 'string' ? merchant.member_role_key : null,
    }));
  } catch {
    return [];
  }
}
