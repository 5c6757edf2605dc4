import { showAlert } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import { getLoginFailureDetails, isServerUnreachableError } from '@/services/api';
import { handleApiError } from '@/services/session/api-errors';
import { recoverFromBusyDatabase, STILL_SAVING } from '../outlet-opener';

const NO_CONNECTION = /failed to fetch|network request failed/i;

/** Says why an outlet didn't open, or didn't download, and mends what can be mended here. */
export async function explainOpeningFailure(error: unknown, storeId: string, isDownload: boolean): Promise<void> {
  console.error('[StoreSelectionScreen] Could not open', storeId, error);
  if (error instanceof ApiError && error.statusCode !== undefined && (error.statusCode === 403 || error.reason))
    return handleApiError(error);
  if (await recoverFromBusyDatabase(error, isDownload ? 'store-selection-download' : 'store-selection-existing')) {
    return showAlert(STILL_SAVING.title, STILL_SAVING.message);
  }
  const message = error instanceof Error ? error.message : String(error);
  if (!isDownload) {
    return showAlert('Error', error instanceof Error ? message : 'Failed to access store. Please try again.');
  }
  if (isServerUnreachableError(error) || NO_CONNECTION.test(message)) {
    return showAlert("Couldn't Download Store", (await getLoginFailureDetails(error)).message);
  }
  showAlert('Download Failed', message);
}
