import { mayLeavePage } from '@/components/navigation/safe-back';
import { showAlert } from '@/components/overlays/alerts';
import { unbrickLocalSqlite } from '@/db/faults/unbrick-local-sqlite';
import { REGISTER_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import { workspaceModeForMemberRole } from '@/lib/session/workspace-mode';
import { whenIdle } from '@/platform/when-idle';
import {
  type EntryRouter,
  enterOutletAndNavigate,
  outletOpenFailure,
  shouldForceOutletDownload,
} from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';
import { openQuickFixAssistant } from '@/stores/quick-fix-store';
import { openStoreIdOf } from '@/stores/session-state';

const FAILED = 'Could not open outlet';

/** Words of an error that the saved data, and not the person or the network, is to blame for. */
const DAMAGED_DATA = /finalizing statement|no such column|FOREIGN KEY|SQLITE|database|bootstrap/i;

interface OutletToEnter {
  id: string;
  name: string;
  /** The person's job there, where the caller knows it. */
  role?: string;
}

/** Leads to the outlet's till or field work. Gives the reason when that fails, after telling the person. */
export async function enterFromHome(
  { id, name, role }: OutletToEnter,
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
    await tellFailure(message, isBusy, id);
    return message;
  }
}

const LANDINGS: readonly string[] = [TILL_HOME_HREF, REGISTER_HREF];

/**
 * To one screen of an outlet; false when it couldn't be opened, or somebody stays for what they typed. Whoever has to do
 * something first, a device check or a setup, lands there instead.
 */
export async function openAtOutlet(
  outlet: OutletToEnter,
  href: string,
  router: EntryRouter & { push(href: string): void },
): Promise<boolean> {
  if (openStoreIdOf(useAuthStore.getState()) === outlet.id) {
    router.push(href);
    return true;
  }
  // Opening another outlet closes the pages of this one.
  if (!(await mayLeavePage())) return false;
  const landing = { replace: (route: string) => router.replace(LANDINGS.includes(route) ? href : route) };
  if ((await enterFromHome(outlet, landing, () => {})) !== null) return false;
  // The till's tabs say themselves when they show. This screen may stand outside them, under the launch's cover.
  whenIdle(succeedOutletLaunch);
  return true;
}

async function tellFailure(message: string, isBusy: boolean, storeId: string): Promise<void> {
  if (isBusy) {
    await unbrickLocalSqlite('hub-enter-outlet').catch((error) => {
      console.warn('[MerchantHome] enter-outlet unbrick failed', error);
    });
    return showAlert(FAILED, message);
  }
  if (!DAMAGED_DATA.test(message) || /timed out/i.test(message)) return showAlert(FAILED, message);
  showAlert(
    FAILED,
    'This device needs a quick refresh of its saved data. Tap Fix my device, wait, then open the outlet again.',
    [{ text: 'Fix my device', onPress: () => openQuickFixAssistant('download_failed', { storeId }) }, { text: 'OK' }],
  );
  openQuickFixAssistant('download_failed', { auto: true, storeId });
}
