import { withUnbrickRetry } from '@/db/faults/unbrick-local-sqlite';
import { deviceAuthRequiresWall, deviceDenialReason, isMembershipLossReason } from '@/lib/access/device-access';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError, refusedWith } from '@/lib/api/api-error';
import { isAbortError, throwIfAborted } from '@/lib/async/abort';
import { isSlowServer, withinServerWait } from '@/lib/async/server-or-device';
import { isOnline } from '@/lib/network';
import { getSessionTokenStoreId } from '@/lib/session/session-token';
import { authService } from '@/services/access/auth';
import { readMemberStanding, recordMembershipLoss } from '@/services/access/membership';
import { seedOfflineMembershipsForUser } from '@/services/access/offline-passcode';
import { clearSessionStateOnStoreSwitch } from '@/services/session/cleanup';
import { closeForbiddenOutlet } from '@/services/session/open-outlet';
import { learnPosPaymentMethods } from '@/services/settings/pos-payment-policy';
import {
  type BootstrapDownloadOptions,
  type BootstrapDownloadResult,
  type BootstrapMetadata,
  storeService,
} from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import type { AuthMode, SelectedStore } from '@/stores/session-state';
import { followWithSnapshot } from './follow-with-snapshot';

const NOT_ON_TEAM = 'You have no access to this outlet right now. Ask the store owner.';

export type OpenOutletOptions = Pick<BootstrapDownloadOptions, 'force' | 'skipCatchUp' | 'signal' | 'onProgress'>;

/** Blocked: the outlet's owner has blocked this device, and nothing was opened. */
export type OutletOpening = { isBlocked: true } | ({ isBlocked: false } & BootstrapDownloadResult);

/**
 * The one way in which an outlet becomes the open one on this device: the person is on its team, the device may work there, its data is here, and
 * only then is it open. Where the server can't help, the copy on the device has to do.
 */
export async function openOutlet(storeId: string, options: OpenOutletOptions = {}): Promise<OutletOpening> {
  const copy = await withUnbrickRetry(`outlet-copy:${storeId}`, () => readLocalCopy(storeId));
  const { authMode, isAuthenticated } = useAuthStore.getState();
  // An address can lead here, too.
  if (!isAuthenticated) throw new Error('Sign in again before opening this store.');
  const withoutServer = canOpenCachedOutletWithoutServerSession({
    authMode,
    isAuthenticated,
    hasStoreRow: copy.store !== null,
    hasBootstrapMetadata: copy.metadata !== null,
    forceDownload: options.force,
    serverSessionUsable: authMode === 'online' && (await isServerSessionUsable()),
  });
  throwIfAborted(options.signal);
  if (withoutServer) return openCopy(storeId, copy, options);
  try {
    const hasCopy = !options.force && copy.store !== null && copy.metadata !== null;
    // Of somebody who was never here only the server can say whether they may be.
    const isKnown = hasCopy && (await readMemberStanding(storeId, currentUserId())) !== 'unknown';
    return await openWithServer(storeId, options, isKnown ? withinServerWait : (call) => call);
  } catch (error) {
    // Or the copy would open for them as soon as there is no line.
    if (refusedWith(error, 403) && isMembershipLossReason(error.reason))
      await recordMembershipLoss(currentUserId(), storeId, error.reason);
    if (options.force || !isHiccup(error) || !copy.store || !copy.metadata) throw error;
    // The copy would tell them that they have no access, which nobody has said.
    if ((await readMemberStanding(storeId, currentUserId())) === 'unknown') throw error;
    console.warn('[outlet-entry] Opening the copy on this device: the server could not help', error);
    return openCopy(storeId, copy, options);
  }
}

export function canOpenCachedOutletWithoutServerSession(state: {
  authMode: AuthMode | null;
  isAuthenticated: boolean;
  /** The local `stores` table has the outlet. */
  hasStoreRow: boolean;
  hasBootstrapMetadata: boolean;
  forceDownload?: boolean;
  serverSessionUsable?: boolean;
}): boolean {
  const { authMode, isAuthenticated, hasStoreRow, hasBootstrapMetadata, serverSessionUsable = true } = state;
  const isAlone =
    authMode === 'offline' || authMode === 'reauth_required' || (authMode === 'online' && !serverSessionUsable);
  return isAlone && isAuthenticated && hasStoreRow && hasBootstrapMetadata && !state.forceDownload;
}

const currentUserId = () => useAuthStore.getState().user?.id ?? '';

async function isServerSessionUsable(): Promise<boolean> {
  if (!(await isOnline())) return false;
  const session = await withinServerWait(authService.ensureActiveServerSession()).catch(() => 'unavailable');
  return session === 'active' || session === 'refreshed';
}

interface LocalCopy {
  store: SelectedStore | null;
  metadata: BootstrapMetadata | null;
}

async function readLocalCopy(storeId: string): Promise<LocalCopy> {
  const { available, metadata } = await storeService.getLocalStoreStatus(storeId, { throwOnBusy: true });
  return { store: available ? await storeService.getLocalStore(storeId) : null, metadata };
}

/** For an outlet that is here nobody waits long. A "no" that comes late is stored, and leads to the wall or out. */
type Ask = <T>(call: Promise<T>) => Promise<T>;

async function openWithServer(storeId: string, options: OpenOutletOptions, ask: Ask): Promise<OutletOpening> {
  // Recent data is opened without a download, and nothing else would ask the server whose outlet this is. Whoever has
  // just signed in has its answer.
  const listed = await ask(authService.getUserStores({ maxAgeMs: 10_000 }));
  if (!listed.some(({ id }) => id === storeId)) throw new Error(NOT_ON_TEAM);
  // Recent data may be older than their place on the team, and without it the outlet would stay shut offline.
  await seedOfflineMembershipsForUser(currentUserId(), listed);
  const standing = await ask(useAuthStore.getState().checkDeviceAuth(storeId));
  if (deviceAuthRequiresWall(standing)) return refuse(storeId);
  let result: BootstrapDownloadResult;
  try {
    result = await storeService.downloadAndBootstrapStore(storeId, options);
  } catch (error) {
    if (deviceDenialReason(error) !== 'device_blocked') throw error;
    // Blocked between the check and the download.
    await useAuthStore.getState().checkDeviceAuth(storeId);
    return refuse(storeId);
  }
  // What was written stays on the device, but whoever called the opening off doesn't want to stand in the outlet.
  throwIfAborted(options.signal);
  await makeOpen(result.store);
  // A sign-in at the outlet has brought a session there.
  const isThere = getSessionTokenStoreId(await secureStorage.getAuthToken()) === storeId;
  const rest = Promise.all([
    isThere || authService.switchStoreContext(storeId, result.store.merchant_id),
    // Whoever goes on the road from here has the outlet's tenders, too.
    learnPosPaymentMethods(storeId),
  ]);
  await ask(rest).catch((error) => {
    if (!isSlowServer(error)) throw error;
  });
  if (result.owesSnapshot) followWithSnapshot(storeId);
  return { isBlocked: false, ...result };
}

async function openCopy(
  storeId: string,
  { store, metadata }: LocalCopy,
  { signal }: OpenOutletOptions,
): Promise<OutletOpening> {
  if (!store || !metadata) throw new Error('Connect to the internet to access this store.');
  const userId = currentUserId();
  if ((await readMemberStanding(storeId, userId)) !== 'active') throw new Error(NOT_ON_TEAM);
  const deviceAuthStatus = await authService.getKnownDeviceAuthorization(storeId);
  throwIfAborted(signal);
  // The server may still be asked about it.
  useAuthStore.setState({ deviceAuthStatus, isLoading: false });
  if (deviceAuthRequiresWall(deviceAuthStatus)) return refuse(storeId);
  await makeOpen(store);
  return { isBlocked: false, store, metadata, status: 'fresh' };
}

async function makeOpen(store: SelectedStore): Promise<void> {
  useAuthStore.getState().setSelectedStore(store);
  await clearSessionStateOnStoreSwitch(store.id);
}

async function refuse(storeId: string): Promise<OutletOpening> {
  await closeForbiddenOutlet(storeId);
  return { isBlocked: true };
}

/** The server didn't answer, or not sensibly, or something else did in its place. A refusal is an answer. */
function isHiccup(error: unknown): boolean {
  if (isSlowServer(error)) return true;
  if (!(error instanceof ApiError) || isAbortError(error)) return false;
  const { payload, statusCode = 500 } = error;
  return !payload || statusCode === 429 || statusCode >= 500;
}
