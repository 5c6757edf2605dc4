/*
 * Opens an outlet chosen on the home and turns a failure into words. The entry itself is left to
 * the session service, whose progress messages are passed on. When it throws, the error is reduced
 * to a message and a busy flag, which decide between a plain alert and an offer to repair the
 * saved data.
 */
import { showAlert } from '@/components/overlays/alerts';
import { unbrickLocalSqlite } from '@/db/unbrick-local-sqlite';
import { workspaceModeForMemberRole } from '@/lib/session/workspace-mode';
import type { HubOutlet } from '@/services/access/merchants/merchant-records';
import {
  type EntryRouter,
  enterOutletAndNavigate,
  outletOpenFailure,
  shouldForceOutletDownload,
} from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';
import { openQuickFixAssistant } from '@/stores/quick-fix-store';

const FAILED = 'Could not open outlet';

/** Words of an error that the saved data, and not the person or the network, is to blame for. */
const DAMAGED_DATA = /finalizing statement|no such column|FOREIGN KEY|SQLITE|database|bootstrap/i;

/** Leads to the outlet's till or field work. Gives the reason when that fails, after telling the person. */
export async function enterFromHome(
  { id, name, role }: HubOutlet,
  router: EntryRouter,
  onProgress: (text: string) => void,
): Promise<string | null> {
  const workspaceMode = workspaceModeForMemberRole(role);
  onProgress(workspaceMode === 'field' ? 'Opening field workspace…' : 'Opening outlet…');
  try {
    await enterOutletAndNavigate({
      storeId: id,
      storeName: name,
      userId: useAuthStore.getState().user?.id,
      forceDownload: shouldForceOutletDownload({}),
      memberRole: role,
      workspaceMode,
      guardLeavingStore: true,
      router,
      onProgress: ({ message }) => onProgress(message),
    });
    return null;
  } catch (error) {
    console.warn('[MerchantHome] enter outlet failed', error);
    const { message, isBusy } = outletOpenFailure(error);
    // Awaited, so with a busy database the attempt to free it is over before the caller gets the
    // reason and lets the person try again.
    await tellFailure(message, isBusy);
    return message;
  }
}

async function tellFailure(message: string, isBusy: boolean): Promise<void> {
  if (isBusy) {
    // Its own failure is only logged, because the person must still be told that the outlet didn't
    // open.
    await unbrickLocalSqlite('hub-enter-outlet').catch((error) => {
      console.warn('[MerchantHome] enter-outlet unbrick failed', error);
    });
    return showAlert(FAILED, message);
  }
  // "no such column: x" goes on to the repair below, while "Request timed out" matches none of the
  // words and is shown as it is.
  if (!DAMAGED_DATA.test(message)) return showAlert(FAILED, message);
  showAlert(
    FAILED,
    'This device needs a quick refresh of its saved data. Tap Fix my device, wait, then open the outlet again.',
    [{ text: 'Fix my device', onPress: () => openQuickFixAssistant('download_failed') }, { text: 'OK' }],
  );
  // Runs without waiting for an answer to the alert; the button there opens the same assistant,
  // but without `auto`.
  openQuickFixAssistant('download_failed', { auto: true });
}
