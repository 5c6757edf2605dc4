/*
 * Ends the session of somebody who lost their place in an outlet, after trying to upload what they
 * sold. drainSyncThenLogout hands the loss to drain, which finds out the user and outlet, records
 * the loss, uploads, freezes what is left, tells the person and signs out, in that order. A failed
 * upload, freeze or sign-out is logged and doesn't stop the steps after it.
 */
import { isMembershipLossReason, type MembershipLossReason } from '@/lib/access/device-access';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { getSessionTokenUserId } from '@/lib/session/session-token';
import { recordMembershipLoss } from '@/services/access/membership';
import { withUnsentWork } from '@/services/api/unsent-here';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { currentSyncStoreId, syncService } from '@/services/sync/outbox';
import { useAuthStore } from '@/stores/auth-store';
import { showNotice } from '@/stores/notices';
import { openStoreIdOf } from '@/stores/session-state';
import { signOutAndLeave } from './unauthenticated-landing';

export interface MembershipLoss {
  reason: MembershipLossReason;
  /** Shown to the person in place of the usual text. */
  message?: string;
  /**
   * Only false leaves the notice out; undefined shows it, and the sign-out then waits until OK is
   * pressed.
   */
  showAlert?: boolean;
  userId?: string | null;
  /**
   * Without it the outlet is looked up for the freeze, but no loss is recorded.
   */
  storeId?: string | null;
  /** When the access ended. What was done before still counts. */
  cutoffAt?: string | null;
}

/**
 * Status and reason must both fit: a 403 with some other reason is false, and so is an error
 * without a status, which counts as 0.
 */
export function isMembershipLossApiError(error: unknown): boolean {
  return (
    error instanceof ApiError && [401, 403].includes(error.statusCode ?? 0) && isMembershipLossReason(error.reason)
  );
}

let running: Promise<void> | null = null;

/**
 * The user no longer belongs to the outlet: what they sold before goes out first, then they are signed out. Several
 * calls notice it at once and share the one run. Never fails.
 */
export function drainSyncThenLogout(loss: MembershipLoss): Promise<void> {
  // The first caller's loss holds for the whole run: the reason, message and cutoff of those who
  // join are dropped. Once it has ended, the next loss starts a new run.
  running ??= drain(loss).finally(() => {
    running = null;
  });
  return running;
}

async function drain(loss: MembershipLoss): Promise<void> {
  console.warn('[MembershipLoss] drain-then-logout starting', { reason: loss.reason });
  // Read first: the upload may end the session by itself.
  const [affectedUserId, storeId] = await Promise.all([findUser(loss), findOutlet(loss)]);
  // Takes the outlet the caller named, not the one that findOutlet made out, which may merely be
  // the one open now.
  if (affectedUserId && loss.storeId) await recordMembershipLoss(affectedUserId, loss.storeId, loss.reason);
  const cutoffAt = await uploadWhatWasSold(loss.cutoffAt);
  // Has to follow the upload: frozen earlier, the sales would miss their chance to go out, and a
  // cutoff learned from the sync would be lacking.
  await freezeTheRest({ storeId, affectedUserId, cutoffAt });
  // On a bad line that takes minutes, in which the next person may have signed in.
  const { user } = useAuthStore.getState();
  // Somebody else's session is left alone. With no user at all the run goes on, since the upload
  // may have ended the session itself.
  if (user && user.id !== affectedUserId) return;
  if (loss.showAlert !== false) await tellThePerson(loss);
  await signOutAndLeave().catch((error) => console.warn('[MembershipLoss] local sign-out failed', error));
}

/**
 * Goes from the surest source to the weakest: the caller, the session, the stored user id, and
 * last the id inside the stored token.
 */
async function findUser({ userId }: MembershipLoss): Promise<string | null> {
  return (
    userId ||
    useAuthStore.getState().user?.id ||
    (await secureStorage.getUserId()) ||
    getSessionTokenUserId(await secureStorage.getAuthToken())
  );
}

async function findOutlet({ storeId }: MembershipLoss): Promise<string | null> {
  return storeId || (await currentSyncStoreId()) || openStoreIdOf(useAuthStore.getState());
}

async function uploadWhatWasSold(cutoffAt: string | null | undefined): Promise<string | null> {
  try {
    const { membershipCutoffAt } = await triggerForegroundSync('manual');
    // The caller's cutoff wins over the one the sync reports. An empty string counts as none.
    return cutoffAt || membershipCutoffAt || null;
  } catch (error) {
    console.warn('[MembershipLoss] drain sync failed (continuing to logout)', error);
    return cutoffAt || null;
  }
}

async function freezeTheRest(scope: {
  storeId: string | null;
  affectedUserId: string | null;
  cutoffAt: string | null;
}): Promise<void> {
  try {
    await syncService.applyScopedMembershipLossFreeze(scope);
  } catch (error) {
    console.warn('[MembershipLoss] failed to freeze leftover queue', error);
  }
}

/**
 * Reasons without an entry, such as revoked, get the title Removed from Store.
 */
const TITLES: Partial<Record<MembershipLossReason, string>> = {
  suspended: 'Access Suspended',
  not_member: 'Access Ended',
};

async function tellThePerson({ reason, message }: MembershipLoss): Promise<void> {
  const usual =
    reason === 'suspended'
      ? 'Your access was suspended. Any sales made before that are uploading now if possible — then you will be signed out.'
      : 'You are no longer a member of this store. Any sales made before removal are uploading now if possible — then you will be signed out.';
  const text = await withUnsentWork(message || usual);
  // Resolves only through the button, which is what holds back the sign-out in drain.
  return new Promise((read) => {
    showNotice({
      title: TITLES[reason] ?? 'Removed from Store',
      message: text,
      buttons: [{ text: 'OK', onPress: read }],
    });
  });
}
