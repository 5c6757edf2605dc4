/*
 * Leads from the check for an update to its start, one alert at a time. An 'ota' answer hands over
 * to the caller's download, and any other kind goes through the update adapter. Before either
 * starts, an open sale and then the session must allow it. A finished download ends in an offer to
 * restart.
 */
import { mayEndSession } from '@/components/navigation/may-end-session';
import { showAlert } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import { blocksUpdate, FINISH_SALE_TITLE, getUpdateAdapter, OPEN_SALE_TEXT } from '@/services/device/app-updates';
import { updateService } from '@/services/device/app-updates/update-service';
import { checkAppUpdateStatus } from '@/services/device/app-updates/update-status';

/**
 * Without the const assertion the style would widen to string and no longer fit a button's fixed
 * set of styles.
 */
const LATER = { text: 'Later', style: 'cancel' } as const;

/** The answer may take half a minute: by then the person may be selling, and have left the page that asked. */
export async function handleCheckForUpdates(onDownload: () => void, isAwaited: () => boolean): Promise<void> {
  const answer = await checkAppUpdateStatus();
  // Asked after the wait, not before: someone who has left gets no alert, not even that there is
  // nothing new.
  if (!isAwaited()) return;
  if (answer.status !== 'update_available') return showAlert(answer.title, answer.message);
  // Both sign out before anything else.
  const unlessSelling = (start: () => void) => async () => {
    // Asked at the press, because a sale may have begun while the alert stood open. The session is
    // asked only when no sale blocks, and a refusal there ends it without a further alert from
    // here.
    if (blocksUpdate()) showAlert(FINISH_SALE_TITLE, OPEN_SALE_TEXT);
    else if (await mayEndSession()) start();
  };
  const action =
    answer.kind === 'ota'
      ? { text: 'Download', onPress: unlessSelling(onDownload) }
      : { text: 'Update', onPress: unlessSelling(() => void apply()) };
  showAlert(answer.title, answer.message, [LATER, action]);
}

/**
 * The button's handler doesn't wait for this, so failures, also from getting the adapter, must be
 * caught here to reach the person.
 */
async function apply(): Promise<void> {
  try {
    const adapter = getUpdateAdapter();
    // It goes by its own last check, which may be older than ours.
    if ((await adapter.checkForUpdate()).updateAvailable) await adapter.applyUpdate();
    else showAlert('Not here yet', 'The new version has not reached this device yet. Try again in a moment.');
  } catch (error) {
    showAlert('Update Failed', messageOr(error, 'Could not start the update.'));
  }
}

export async function handleDownloadUpdate(): Promise<void> {
  // A failure reported in the result has no exception to catch. An empty error text also falls
  // back to the general sentence.
  const { success, error } = await updateService.downloadAndInstallUpdate();
  if (!success) return showAlert('Download Failed', error || 'Failed to download update. Please try again later.');
  showAlert(
    '✅ Update Downloaded',
    'The update has been downloaded successfully.\n\nWould you like to restart the app now to apply the update?',
    [LATER, { text: 'Restart Now', onPress: restart }],
  );
}

/**
 * Only a failure needs an answer, since a successful reload replaces the running app.
 */
function restart(): void {
  updateService
    .reloadApp()
    .catch(() => showAlert('Restart Failed', 'Failed to restart the app. Please close and reopen the app manually.'));
}
