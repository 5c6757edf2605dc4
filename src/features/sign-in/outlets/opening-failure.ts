/*
 * Turns an error from opening or downloading an outlet into a message for the person. The causes
 * are tried from the most specific to the most general, and the first that fits ends the function.
 */
import { showAlert } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import { messageOr } from '@/lib/values/error-message';
import { getLoginFailureDetails, isServerUnreachableError } from '@/services/api';
import { handleApiError } from '@/services/session/api-errors';
import { recoverFromBusyDatabase, STILL_SAVING } from '../outlet-opener';

/**
 * Fetch words a lost connection differently from platform to platform, so the text is matched as
 * well.
 */
const NO_CONNECTION = /failed to fetch|network request failed/i;

/** Says why an outlet didn't open, or didn't download, and mends what can be mended here. */
export async function explainOpeningFailure(error: unknown, storeId: string, isDownload: boolean): Promise<void> {
  console.error('[StoreSelectionScreen] Could not open', storeId, error);
  // Without a status code, even an error that carries a reason falls through to the steps below.
  if (error instanceof ApiError && error.statusCode !== undefined && (error.statusCode === 403 || error.reason))
    return handleApiError(error);
  if (await recoverFromBusyDatabase(error, isDownload ? 'store-selection-download' : 'store-selection-existing')) {
    return showAlert(STILL_SAVING.title, STILL_SAVING.message);
  }
  // Only a download goes on to the connection messages; an outlet that was here already gets the
  // general one.
  if (!isDownload)
    return showAlert(
      'Error',
      messageOr(error instanceof Error ? error : null, 'Failed to access store. Please try again.'),
    );
  if (isServerUnreachableError(error) || NO_CONNECTION.test(String(error))) {
    return showAlert("Couldn't Download Store", (await getLoginFailureDetails(error)).message);
  }
  showAlert('Download Failed', messageOr(error, 'The store could not be downloaded. Please try again.'));
}
