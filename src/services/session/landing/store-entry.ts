import { throwIfAborted } from '@/lib/async/abort';
import { MIGRATION_WAITING_HREF, OWNER_SETUP_HREF, type SetupRoute, type StoreEntryRoute } from '@/lib/landing/routes';
import type { LandingOptions, OwnerSetupRefresh } from '@/lib/landing/store-entry';
import { isOnline } from '@/lib/network';
import { useAuthStore } from '@/stores/auth-store';
import { resolveWorkspaceLanding } from './cold-entry';
import { getStoreMigrationStatus, markOwnerWizardComplete } from './migration-status';
import { hydrateOwnerSetupFromServer } from './owner-setup';

export const SESSION_CHANGED_MESSAGE = 'The active session changed while opening this store. Please try again.';

/** Where a newly opened outlet is entered. */
export const resolvePostStoreEntryRoute = async (
  storeId: string,
  options: LandingOptions = {},
): Promise<StoreEntryRoute> => (await findSetupRoute(storeId, options)) ?? resolveWorkspaceLanding(storeId, options);

/**
 * An outlet whose setup is incomplete first goes to its owner, and the others wait. Null for any other one, and without
 * the server, when nobody is held up.
 */
export async function findSetupRoute(
  storeId: string,
  options: Pick<LandingOptions, 'signal' | 'hydrate' | 'hydration'> = {},
): Promise<SetupRoute | null> {
  const { signal, hydrate = true } = options;
  const { user, authMode } = useAuthStore.getState();
  const isAlone = !user || authMode === 'offline' || authMode === 'reauth_required' || !(await isOnline());
  throwIfAborted(signal);
  if (isAlone) return null;

  const readStatus = (refresh?: OwnerSetupRefresh | null) => {
    const session = useAuthStore.getState();
    return getStoreMigrationStatus(storeId, user.id, session.user, session.selectedStore, refresh ?? {});
  };
  const mustAsk = hydrate === 'if-incomplete' ? (await readStatus()).needsMigration : hydrate;
  const refresh = options.hydration ?? (mustAsk ? await hydrateOwnerSetupFromServer(storeId, { signal }) : null);
  throwIfAborted(signal);
  const status = await readStatus(refresh);
  throwIfAborted(signal);
  await markOwnerWizardComplete(storeId, status);
  if (!status.needsMigration) return null;
  return status.isOwner ? OWNER_SETUP_HREF : MIGRATION_WAITING_HREF;
}

/**
 * The last step of every way into an outlet. Nobody waits there for the server to say that all is set up: the workspace
 * asks it again, and leads them out if it isn't.
 */
export async function navigateAfterStoreEntry(
  storeId: string,
  router: { replace(route: StoreEntryRoute): void },
  options: LandingOptions = {},
): Promise<void> {
  const { signal } = options;
  const userId = useAuthStore.getState().user?.id;
  if (signal?.aborted) return;
  const route = await resolvePostStoreEntryRoute(storeId, { hydrate: 'if-incomplete', ...options }).catch((error) => {
    if (signal?.aborted) return null;
    throw error;
  });
  if (!route || signal?.aborted) return;
  const session = useAuthStore.getState();
  if (signal && (session.user?.id !== userId || session.selectedStore?.id !== storeId)) {
    throw new Error(SESSION_CHANGED_MESSAGE);
  }
  router.replace(route);
}
