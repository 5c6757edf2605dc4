/*
 * Takes somebody from choosing an outlet to its workspace. enterOutletAndNavigate starts the
 * launch and handles its failure, while runEntry opens the outlet, finds the job and permissions,
 * picks the workspace, navigates and starts the catch-up in the background. The launch's abort
 * signal is handed along and checked between steps, so that a superseded entry ends early.
 */
import { withUnbrickRetry } from '@/db/faults/unbrick-local-sqlite';
import { canEnterFieldWorkspaceFromPermissions } from '@/lib/access/field-ops-grants';
import { deviceWallHref } from '@/lib/landing/routes';
import { resolveOutletWorkspaceMode, type WorkspaceMode } from '@/lib/session/workspace-mode';
import {
  loadWorkspaceJobRole,
  navigateAfterStoreEntry,
  prepareOwnerSetupForEntry,
  SESSION_CHANGED_MESSAGE,
} from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';
import {
  beginOutletLaunch,
  completeOutletNavigation,
  failOutletLaunch,
  succeedOutletLaunch,
  useOutletLaunchStore,
} from '@/stores/outlet-launch-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { catchUpAfterOutletLaunch } from './catch-up';
import { enterOutlet, type OnEntryProgress, reportProgress } from './enter-outlet';
import { outletOpenFailure } from './failure';
import { prepareOutletPermissions } from './outlet-permissions';

export interface EntryRouter {
  replace(route: string): void;
}

export interface EntryRequest {
  storeId: string;
  storeName?: string | null;
  router: EntryRouter;
  onProgress?: OnEntryProgress;
  /** Without it, whoever is signed in. */
  userId?: string | null;
  forceDownload?: boolean;
  /** The person's job in the outlet, as far as the caller knows it. */
  memberRole?: string | null;
  workspaceMode?: WorkspaceMode;
  /**
   * Makes the entry fail while the outlet being left has changes that couldn't be sent.
   */
  guardLeavingStore?: boolean;
}

/**
 * Leads somebody from a list of outlets into the workspace of one. The launch overlay covers the application meanwhile.
 * A second entry supersedes the first, which then ends without a word.
 */
export async function enterOutletAndNavigate(request: EntryRequest): Promise<void> {
  const { storeId } = request;
  beginOutletLaunch(storeId, 'Checking this device…');
  // Read right after the launch began, so that it is this launch's controller and not that of a
  // later one.
  const launch = useOutletLaunchStore.getState().abortController ?? new AbortController();
  try {
    await runEntry(request, launch.signal);
  } catch (error) {
    // The overlay belongs to the newer launch by now, so this error must neither show there nor
    // reach the caller.
    if (launch.signal.aborted) return;
    failOutletLaunch(outletOpenFailure(error).message);
    throw error;
  }
}

async function runEntry(request: EntryRequest, signal: AbortSignal): Promise<void> {
  const { storeId, storeName, router, onProgress, forceDownload, guardLeavingStore } = request;
  // Settled once at the start, so that the check further down notices when another person has
  // signed in meanwhile.
  const userId = request.userId ?? useAuthStore.getState().user?.id ?? null;
  // Convergence with the server is deferred here because catchUpAfterOutletLaunch does it at the
  // end, when the person can already work.
  const { deviceRequiresAuth } = await enterOutlet({
    storeId,
    userId,
    forceDownload,
    deferConvergence: true,
    guardLeavingStore,
    onProgress,
    signal,
  });
  if (signal.aborted) return;
  // The device wall is a destination and not a failure, so the launch ends as a success. No
  // permissions are loaded and no catch-up starts.
  if (deviceRequiresAuth) {
    completeOutletNavigation();
    succeedOutletLaunch();
    router.replace(deviceWallHref(storeId, storeName ?? ''));
    return;
  }

  // Comes before the permissions because they are prepared for this job.
  const jobRole = await withUnbrickRetry(`outlet-job:${storeId}`, () =>
    loadWorkspaceJobRole({ memberRole: request.memberRole, storeId, userId }),
  );
  if (signal.aborted) return;

  reportProgress('permissions', 'Loading your store permissions…', onProgress);
  const { authMode } = useAuthStore.getState();
  // Neither needs the other's result, so they run together. The hydration goes on to
  // navigateAfterStoreEntry, which then needn't ask the server for the owner's setup again.
  const [grant, hydration] = await Promise.all([
    prepareOutletPermissions({ storeId, userId, memberRole: jobRole, authMode }),
    prepareOwnerSetupForEntry(storeId, { signal }),
  ]);
  if (signal.aborted) return;
  const session = useAuthStore.getState();
  // The waits above leave time to sign out or change outlets. Permissions fetched for one person
  // must not choose the workspace of another.
  if (!session.isAuthenticated || session.selectedStore?.id !== storeId || (session.user?.id ?? null) !== userId) {
    throw new Error(SESSION_CHANGED_MESSAGE);
  }

  // The role in the grant goes before the one found earlier. With no grant, jobRole stays and
  // canEnterFieldWorkspace is null.
  const memberRole = grant?.role ?? jobRole;
  const workspaceMode = resolveOutletWorkspaceMode({
    memberRole,
    workspaceMode: request.workspaceMode,
    canEnterFieldWorkspace: grant && canEnterFieldWorkspaceFromPermissions(grant.permissions),
  });
  const { enterField, leaveField } = useWorkspaceModeStore.getState();
  // Set on every entry, not only for the field: otherwise a mode left from before could outlast a
  // change to a till job.
  await (workspaceMode === 'field' ? enterField : leaveField)(userId, storeId);

  reportProgress('routing', 'Checking store setup…', onProgress);
  const landing = { workspaceMode, memberRole, landingPrepared: true, hydration, signal };
  await navigateAfterStoreEntry(storeId, router, landing);
  // An aborted navigation returns without an error, so without this check the old entry would
  // report the new launch as completed.
  if (signal.aborted) return;

  reportProgress('completed', 'Store is ready. Launching…', onProgress);
  completeOutletNavigation();
  // Not awaited: it waits for the launch to finish by itself, and a failure is only logged because
  // the person is already in the outlet.
  catchUpAfterOutletLaunch(storeId, userId, signal).catch((error) => {
    console.warn('[outlet-entry] Catch-up after launch failed', error);
  });
}
